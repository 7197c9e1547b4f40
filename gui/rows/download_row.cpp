#include "gui/rows/download_row.h"

#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "engine/item/video_downloader.h"
#include "gui/controls/elided_label.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/switch.h"
#include "gui/desktop/desktop.h"
#include "gui/rows/choice_panel.h"
#include "gui/rows/row_help.h"
#include "gui/rows/row_views.h"
#include "gui/rows/thumbnail.h"
#include "gui/rows/title_edit.h"
#include "gui/rows/title_panel.h"
#include "gui/theme/scale.h"
#include "gui/theme/theme.h"

#include <QBoxLayout>
#include <QFileInfo>
#include <QProgressBar>
#include <QPropertyAnimation>
#include <QPushButton>
#include <QTextDocument>
#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr int border = 1;
constexpr int bar_steps = 1000;

QString short_address(const QString &url)
{
    QString address = url.section("://"_L1, 1);
    if (address.startsWith("www."_L1))
        address.remove(0, 4);
    return address.isEmpty() ? url : address;
}

} // namespace

DownloadRow::DownloadRow(Tvideo_downloader &item, const RowHost &host, RowViews &views)
    : item_(item),
      host_(host),
      views_(views),
      picture_(new Thumbnail),
      title_(new TitleEdit([this](const QString &name) { item_.set_final_name(name); })),
      status_(new ElidedLabel),
      address_(new ElidedLabel),
      facts_(new QLabel),
      bar_(new QProgressBar),
      line_(new QHBoxLayout),
      expand_(new QPushButton(translate(u"SHOW PLAYLIST"_s))),
      choose_(icon_button(u"sliders"_s, translate(u"Format, subtitles and conversion"_s))),
      start_(new Switch),
      folder_(icon_button(u"folder"_s, translate(u"Show the file in its folder"_s))),
      remove_(icon_button(u"close"_s, translate(u"Remove from the list"_s)))
{
    setProperty("role", u"card"_s);
    QToolButton *information = icon_button(u"info"_s, translate(u"Media information"_s));

    line_->setContentsMargins(10, 0, 8, 0);
    line_->setSpacing(12);
    line_->addWidget(picture_);
    line_->addSpacing(-TitleEdit::indent);
    line_->addLayout(make_texts(), 1);
    // What comes and goes stands on the left, so that the others keep their place.
    for (QWidget *control : QList<QWidget *>{folder_, expand_, choose_, start_, information, remove_})
        line_->addWidget(control);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addLayout(line_);
    line_->addStrut(line_height() - 2 * border);

    start_->setToolTip(translate(u"Start or stop this download"_s));
    start_->setAccessibleName(start_->toolTip());
    expand_->setProperty("role", u"quiet"_s);
    expand_->setCheckable(true);
    choose_->setCheckable(true);
    QSizePolicy keeps_its_place = remove_->sizePolicy();
    keeps_its_place.setRetainSizeWhenHidden(true);
    remove_->setSizePolicy(keeps_its_place);

    connect(expand_, &QPushButton::toggled, this, &DownloadRow::open_titles);
    connect(choose_, &QToolButton::toggled, this, &DownloadRow::open_choices);
    connect(start_, &Switch::clicked, this, &DownloadRow::switch_to);
    connect(folder_, &QToolButton::clicked, this, &DownloadRow::show_file);
    connect(information, &QToolButton::clicked, this, [this] { host_.show_information(item_); });
    connect(remove_, &QToolButton::clicked, this, [this] { item_.delete_item(true, false); });
    connect(&item_, &Tvideo_downloader::OnYdlThumbnailReceived, picture_, &Thumbnail::show_picture);
    picture_->show_picture(item_.thumbnail_path());
    refresh();
}

int DownloadRow::line_height()
{
    return scaled(58);
}

QBoxLayout *DownloadRow::make_texts()
{
    for (QLabel *second : {static_cast<QLabel *>(address_), facts_})
        second->setProperty("role", u"second"_s);
    address_->setText(short_address(item_.url()));
    address_->setToolTip(Qt::convertFromPlainText(item_.url()));
    address_->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    bar_->setTextVisible(false);

    auto *first_line = new QHBoxLayout;
    first_line->addWidget(title_, 1);
    first_line->addWidget(status_);
    auto *second_line = new QHBoxLayout;
    second_line->setSpacing(0);
    second_line->setContentsMargins(TitleEdit::indent, 0, 0, 0);
    second_line->addWidget(address_);
    second_line->addWidget(facts_);
    second_line->addStretch();

    auto *third_line = new QHBoxLayout;
    third_line->setContentsMargins(TitleEdit::indent, 2, 0, 0);
    third_line->addWidget(bar_);

    auto *texts = new QVBoxLayout;
    texts->setSpacing(2);
    texts->addStretch();
    texts->addLayout(first_line);
    texts->addLayout(second_line);
    texts->addLayout(third_line);
    texts->addStretch();
    return texts;
}

void DownloadRow::refresh()
{
    const RowView view = views_.view(item_);
    set_style_property(*this, "state", !glow_.isEmpty() ? glow_ : view.is_error ? u"error"_s : QString());
    picture_->show_icon(view.icon);

    title_->setVisible(!view.is_pending);
    title_->show_title(view.title.isEmpty() ? short_address(item_.url()) : view.title);
    address_->setVisible(!view.is_pending && !view.title.isEmpty());
    facts_->setText(view.facts.isEmpty() ? QString() : u" · "_s + view.facts);
    status_->setText(view.status);
    status_->setToolTip(view.is_error ? Qt::convertFromPlainText(item_.error()) : QString());
    status_->setContentsMargins(view.is_pending ? TitleEdit::indent : 0, 0, 0, 0);
    status_->setAlignment(Qt::AlignVCenter | (view.is_pending ? Qt::AlignLeft : Qt::AlignRight));
    set_style_property(*status_, "role", view.is_error ? u"title"_s : QString());
    set_style_property(*status_, "state", view.is_error ? u"error"_s : u"soft"_s);

    const bool is_unknown = view.is_at_work && view.percent <= 0; // the bar then moves to and fro
    bar_->setVisible(!view.is_error);
    bar_->setRange(0, is_unknown && host_.settings.value(setting::gui_enable_anim) ? 0 : bar_steps);
    bar_->setValue(int(view.percent / 100 * bar_steps));
    set_style_property(*bar_, "state", view.is_converting ? u"convert"_s : QString());

    if (!view.can_choose)
        choose_->setChecked(false);
    const bool is_usable = !view.is_error && !view.is_pending;
    choose_->setVisible(is_usable);
    choose_->setEnabled(view.can_choose);
    start_->setVisible(is_usable || item_.state() == yst_ready); // its analysis was broken off
    start_->setChecked(item_.autostart() || item_.in_download_queue() || item_.in_postprocess_queue());
    expand_->setVisible(item_.is_playlist() && !choices_);
    folder_->setVisible(view.has_file);
    remove_->setVisible(view.can_remove);
    show_help(view.help);
    if (titles_)
        titles_->refresh();
    setAccessibleName(title_->text());
    setAccessibleDescription(view.status);
}

void DownloadRow::show_help(RowHelps help)
{
    if (help == shown_help_)
        return;
    shown_help_ = help;
    if (help_) {
        help_->hide();
        help_->deleteLater(); // a click on it may have brought us here
    }
    help_ = new QWidget;
    auto *layout = new QHBoxLayout(help_);
    layout->setContentsMargins(0, 0, 0, 0);
    for (const HelpAction &action : help_actions(item_, host_, help)) {
        auto *button = new QPushButton(action.caption);
        if (action.help == RowHelp::retry)
            button->setProperty("role", u"primary"_s);
        connect(button, &QPushButton::clicked, this, action.act);
        layout->addWidget(button);
    }
    line_->insertWidget(line_->indexOf(folder_), help_);
}

void DownloadRow::glow(const QString &state)
{
    glow_ = state;
    refresh();
    QTimer::singleShot(1500ms, this, [this] {
        glow_.clear();
        refresh();
    });
}

bool DownloadRow::is_in_use() const
{
    return choices_ || titles_ || isAncestorOf(window()->focusWidget());
}

void DownloadRow::switch_to(bool on)
{
    if (on)
        item_.set_autostart(true);
    else if (item_.autostart())
        item_.set_autostart(false);
    else
        item_.stop_async(); // it was started with all the others
    refresh();
}

void DownloadRow::show_file()
{
    const QList<Tvideo_downloader *> titles = item_.list_children();
    const auto done = std::ranges::find(titles, yst_done, &Tvideo_downloader::state);
    const QString path = done == titles.end() ? item_.final_path() : (*done)->final_path();
    const QString folder = QFileInfo(path).path();
    if (QFileInfo::exists(path))
        return show_in_finder({path});
    if (QFileInfo::exists(folder))
        return show_in_finder({folder});
    host_.tell(translate_fmt(u"Final path \"%s\" not found"_s, {path}));
    glow(u"error"_s);
}

void DownloadRow::open_choices(bool open)
{
    if (open == bool(choices_))
        return;
    if (!open) {
        std::exchange(choices_, nullptr)->deleteLater();
        return refresh();
    }
    choices_ = new ChoicePanel(item_, host_);
    line_->insertWidget(line_->indexOf(choose_), choices_);
    slide_in(*choices_, "maximumWidth");
    refresh();
}

void DownloadRow::open_titles(bool open)
{
    expand_->setMinimumWidth(expand_->width()); // whatever it says now
    expand_->setText(open ? translate(u"HIDE PLAYLIST"_s) : translate(u"SHOW PLAYLIST"_s));
    if (!open) {
        std::exchange(titles_, nullptr)->deleteLater();
        return;
    }
    titles_ = new TitlePanel(item_, host_, views_);
    layout()->addWidget(titles_);
    slide_in(*titles_, "maximumHeight");
}

void DownloadRow::slide_in(QWidget &panel, const QByteArray &side)
{
    if (!host_.settings.value(setting::gui_enable_anim))
        return;
    const QSize size = panel.sizeHint();
    auto *animation = new QPropertyAnimation(&panel, side, &panel);
    animation->setDuration(200);
    animation->setEasingCurve(QEasingCurve::OutCubic);
    animation->setStartValue(0);
    animation->setEndValue(side == "maximumWidth" ? size.width() : size.height());
    animation->start(QAbstractAnimation::DeleteWhenStopped);
    connect(animation, &QAbstractAnimation::finished, &panel,
            [&panel] { panel.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX); });
}

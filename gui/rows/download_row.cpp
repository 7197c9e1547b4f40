/*
 * Shows one download as a card and carries out what the user does on it. refresh() is the centre:
 * it asks views_ for the item's RowView and sets picture, buttons, texts and bar from it, and
 * handlers that change the item or open a panel end there. Two panels come on demand: the choices,
 * which are made and deleted with each opening and stand beside the texts or below them, and the
 * titles of a playlist, which stay once made. Item, host and views are held by reference and must
 * outlive the row.
 */
#include "gui/rows/download_row.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/log/secrets.h"
#include "core/settings/fetchora_settings.h"
#include "core/tasks/worker.h"
#include "engine/item/video_downloader.h"
#include "gui/controls/elided_label.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/layouts.h"
#include "gui/controls/progress_line.h"
#include "gui/controls/switch.h"
#include "gui/controls/window_parts.h"
#include "gui/desktop/desktop.h"
#include "gui/rows/choice_panel.h"
#include "gui/rows/head_line.h"
#include "gui/rows/row_help.h"
#include "gui/rows/row_views.h"
#include "gui/rows/thumbnail.h"
#include "gui/rows/title_edit.h"
#include "gui/rows/title_panel.h"
#include "gui/theme/motion.h"
#include "gui/theme/theme.h"

#include <QFileInfo>
#include <QPushButton>
#include <QResizeEvent>
#include <QTextDocument>
#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// The frame around the card as line_height() counts it: of its 58, 2 * 1 and the margins of 5 + 5
// go, which leaves 46 for the strut.
constexpr int border = 1;
constexpr int least_width_for_words = 700; // on the buttons of an error
constexpr int least_text_width = 240;      // beside the choices
constexpr int choices_index = 3;           // in the line: behind the picture, its gap and the texts

// section() gives nothing where there is no "://", and the whole text comes back then, so the
// result is empty only for an empty one.
QString short_address(const QString &url)
{
    QString address = url.section("://"_L1, 1);
    if (address.startsWith("www."_L1))
        address.remove(0, 4);
    return address.isEmpty() ? url : address;
}

// Its page names one, and it has neither come nor failed.
bool awaits_picture(const Tvideo_downloader &item)
{
    return item.state() >= yst_info_avail && !in_error_state(item.state()) &&
           !item.metainfo().thumbnails.isEmpty() && item.progress().thumbnail_fqpath.isEmpty();
}

// One that is being stopped has still something to end.
bool is_on(const Tvideo_downloader &item)
{
    // With autostart the switch is on whatever the queues say. Without it the item must be in a
    // queue, as when all were started together, and not be held.
    return item.autostart() ||
           (item.wish() != Wish::held && (item.in_download_queue() || item.in_postprocess_queue()));
}

bool awaits_titles(const Tvideo_downloader &item) // which the user chooses
{
    return item.is_playlist() && item.wanted_count() == 0;
}

// So that the controls of all rows stand below each other, and all bars are equally long.
void keep_place(QWidget &control, bool keeps = true)
{
    QSizePolicy policy = control.sizePolicy();
    policy.setRetainSizeWhenHidden(keeps);
    control.setSizePolicy(policy);
}

} // namespace

DownloadRow::DownloadRow(Tvideo_downloader &item, const RowHost &host, const RowViews &views)
    : item_(item),
      host_(host),
      views_(views),
      picture_(new Thumbnail),
      head_(new HeadLine([this](const QString &name) { host_.rename(item_, name); })),
      address_(new ElidedLabel(u"second"_s)),
      facts_(new ElidedLabel(u"second"_s)),
      error_(new ElidedLabel(u"second"_s)),
      bar_(new ProgressLine),
      line_(new QHBoxLayout),
      actions_(new QHBoxLayout),
      below_(new QHBoxLayout),
      expand_(make_button({}, u"small"_s)),
      folder_(icon_button(u"folder"_s, translate(u"Show the file in its folder"_s), [this] { show_file(); })),
      choose_(icon_button(u"sliders"_s, translate(u"Format, subtitles and conversion"_s))),
      start_(new Switch),
      again_(icon_button(u"retry"_s, translate(u"Download again"_s))),
      remove_(icon_button(u"close"_s, translate(u"Remove from the list"_s), [this] { host_.remove(item_); }))
{
    setProperty("role", u"card"_s);
    line_->setContentsMargins(10, 5, 8, 5); // an error has a line more than fits into the usual height
    line_->setSpacing(12);
    line_->addWidget(picture_);
    // The title's text begins that much inside its field. The field is pulled back by it, and the
    // other lines get it as a left margin, so that the texts begin at one edge.
    line_->addSpacing(-TitleEdit::indent);
    line_->addLayout(make_texts(), 1);
    line_->addLayout(actions_);
    line_->addStrut(line_height() - 2 * border - 10);

    make_actions();

    lay_out(*this, in_column({line_, below_}, 0));

    // Connected before a fetch can be started, so that a picture isn't missed however early it
    // comes.
    connect(&item_, &Tvideo_downloader::OnYdlThumbnailReceived, picture_, &Thumbnail::show_picture);
    picture_->show_picture(item_.thumbnail_path());
    if (awaits_picture(item_)) // the program may have ended before it came
        item_.start_get_thumbnail(-1);
    refresh();
}

int DownloadRow::line_height()
{
    return 58;
}

// Title above address and facts fill the column that stretches; the two buttons beside them reach
// over both rows. Bar and error share the line below and take turns, as refresh() and show_texts()
// show one or the other.
QBoxLayout *DownloadRow::make_texts()
{
    error_->setProperty("state", u"error"_s);
    address_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // it gives way to the facts
    expand_->setCheckable(true);
    // toggled comes for setChecked(), too, and so switch_to() can open the titles just by checking
    // the button.
    connect(expand_, &QPushButton::toggled, this, &DownloadRow::open_titles);

    QBoxLayout *second_line = in_row({{address_, 1}, facts_, free_room()}, 0);
    second_line->setContentsMargins(TitleEdit::indent, 0, 0, 0);

    auto *texts = new QGridLayout;
    texts->setHorizontalSpacing(12);
    texts->setVerticalSpacing(1);
    texts->addWidget(head_, 0, 0);
    texts->addLayout(second_line, 1, 0);
    texts->setColumnStretch(0, 1);
    // Above the bar, which is as long in every row, and in line with the buttons beside it.
    folder_->setProperty("role", u"low"_s);
    texts->addWidget(expand_, 0, 1, 2, 1, Qt::AlignBottom);
    texts->addWidget(folder_, 0, 2, 2, 1, Qt::AlignBottom);

    // An error is a whole sentence, which has no room beside the title.
    QBoxLayout *bar_line = in_row({bar_, error_});
    bar_line->setContentsMargins(TitleEdit::indent, 0, 0, 0);
    return in_column({free_room(), texts, bar_line, free_room()}, 3);
}

void DownloadRow::make_actions()
{
    QToolButton *information =
        icon_button(u"info"_s, translate(u"Media information"_s), [this] { host_.show_information(item_); });
    start_->setToolTip(translate(u"Start or stop this download"_s));
    start_->setAccessibleName(start_->toolTip());
    choose_->setCheckable(true);
    // It takes the switch's place, and with another width the buttons would shift when a download
    // ends.
    again_->setFixedWidth(start_->sizeHint().width());
    keep_place(*remove_);

    connect(choose_, &QToolButton::toggled, this, &DownloadRow::open_choices);
    connect(start_, &Switch::clicked, this, &DownloadRow::switch_to);
    connect(again_, &QToolButton::clicked, this, [this] {
        item_.set_autostart(false); // it may still be on from the last time
        switch_to(true);
    });

    folder_->setStatusTip(folder_->toolTip());
    actions_->setSpacing(6);
    for (QWidget *control : QList<QWidget *>{choose_, start_, again_, information, remove_}) {
        control->setStatusTip(control->toolTip());
        actions_->addWidget(control);
    }
}

void DownloadRow::refresh()
{
    const RowView view = views_.view(item_);
    set_style_property(*this, "state", !glow_.isEmpty() ? glow_ : view.is_error ? u"error"_s : QString());
    picture_->show_icon(view.icon);
    const bool is_animated = host_.settings.value(setting::gui_enable_anim);
    picture_->show_loading(is_animated && (view.is_pending ? view.is_at_work : awaits_picture(item_)));
    // Goes before the texts: it may uncheck choose_, which closes the panel and refreshes once
    // more from within, and show_texts() then has to find choices_ gone. The inner call finds the
    // button unchecked already, so it ends there.
    show_actions(view);
    show_texts(view);

    bar_->setVisible(!view.is_error);
    if (view.is_at_work && view.percent <= 0 && is_animated)
        bar_->show_busy();
    else
        bar_->show_percent(view.percent);
    set_style_property(*bar_, "state", view.is_converting ? u"convert"_s : QString());
    if (titles_)
        titles_->refresh();
}

void DownloadRow::show_texts(RowView view)
{
    // Beside the button of a playlist, a narrow row has room for one of the two.
    const bool has_facts_alone = item_.is_playlist() && width() < least_width_for_words;
    // Hidden while pending, as the state's text quotes the address then, and without a title, as
    // the address becomes the title below.
    address_->setVisible(!view.is_pending && !view.title.isEmpty() && !has_facts_alone);
    const QString address = short_address(view.address);
    address_->setText(address);
    address_->setMaximumWidth(address_->sizeHint().width());
    // isHidden() asks for the label's own flag. isVisible() would be false as long as the row
    // isn't on screen, as in the constructor, and the facts would lose their dot.
    facts_->setText(address_->isHidden() ? view.facts : join_texts({u" · "_s, view.facts}));
    facts_->setVisible(!view.facts.isEmpty());

    if (view.title.isEmpty())
        view.title = address;
    setAccessibleName(view.title);
    setAccessibleDescription(view.status);
    error_->setVisible(view.is_error);
    if (view.is_error) {
        error_->setText(view.status);
        QStringList whole{view.status, view.advice, without_secrets(item_.error())};
        whole.removeAll(QString());
        // Turned into HTML, so that the words are shown as they are, signs like < included, and
        // long lines wrap.
        error_->setToolTip(Qt::convertFromPlainText(whole.join(u'\n'), Qt::WhiteSpaceNormal));
        error_->setStatusTip(view.advice);
    }
    // An error is told by error_ already, and a panel beside the texts leaves the status no room.
    // An empty below_ means that the panel is beside.
    if (view.is_error || (choices_ && below_->isEmpty()))
        view.status.clear();
    head_->show_view(view);
}

void DownloadRow::show_actions(const RowView &view)
{
    if (!view.can_choose)
        choose_->setChecked(false);
    const bool is_usable = !view.is_error && !view.is_pending;
    const bool is_over = view.is_done && !item_.is_playlist(); // of a playlist, more titles may be chosen
    // Asked before anything is hidden, since hiding a control takes the focus from it.
    const bool had_focus = start_->hasFocus() || again_->hasFocus();
    // A key that should stop it begins nothing.
    QWidget *const after_end = start_->hasFocus() ? choose_ : again_;
    choose_->setVisible(is_usable || view.can_choose);
    choose_->setEnabled(view.can_choose);
    again_->setVisible(is_over);
    start_->setVisible((is_usable && !is_over) || item_.state() == yst_ready); // its analysis was broken off
    // Starts nothing: switch_to() hangs on clicked, which setChecked() doesn't send.
    start_->setChecked(is_on(item_));
    folder_->setVisible(view.has_file);
    remove_->setVisible(view.can_remove);
    keep_place(*choose_, view.is_pending);
    keep_place(*start_, view.is_pending);
    show_help(view.help, width() < least_width_for_words);
    // There is no break, so the last visible one gets it. If a download ends while the switch has
    // the focus, choose_ takes it and not again_; after an error it is the last of the help
    // buttons.
    if (had_focus) // it goes on to what has taken the place
        for (QWidget *next :
             QWidgetList{is_over ? after_end : nullptr, start_, help_ ? help_->focusProxy() : nullptr})
            if (next && next->isVisibleTo(this))
                next->setFocus();

    const bool is_open = expand_->isChecked();
    expand_->setVisible(item_.is_playlist() && !choices_);
    expand_->setText(is_open ? translate(u"HIDE PLAYLIST"_s) : translate(u"SHOW PLAYLIST"_s));
    set_style_property(*expand_, "state", awaits_titles(item_) && !is_open ? u"call"_s : QString());
    set_style_property(*start_, "state", view.awaits_start && !start_->isChecked() ? u"call"_s : QString());
}

void DownloadRow::show_help(const WaysOut &help, bool as_icons)
{
    // Refreshes come often. Without this each would replace the buttons and take the focus or a
    // half-done click with them.
    if (help == shown_help_ && as_icons == is_help_in_icons_)
        return;
    shown_help_ = help;
    is_help_in_icons_ = as_icons;
    if (help_) {
        help_->hide();
        std::exchange(help_, nullptr)->deleteLater(); // a click on it may have brought us here
    }
    if (help == WaysOut())
        return;
    help_ = as_widget(in_row({}), {0, 0, 6, 0});
    for (const HelpAction &action : help_actions(item_, host_, help)) {
        QAbstractButton *button = nullptr;
        if (as_icons)
            button = icon_button(action.icon, action.caption);
        else
            button = make_button(action.caption, action.help == help.solution ? u"primary"_s : QString());
        connect(button, &QAbstractButton::clicked, this, action.act);
        help_->layout()->addWidget(button);
        // Each button replaces the one before, so the last stays: the solution, if there is one.
        help_->setFocusProxy(button);
    }
    actions_->insertWidget(0, help_);
}

void DownloadRow::glow(const QString &state)
{
    glow_ = state;
    refresh();
    // Bound to the row, so it does nothing once the row has gone.
    QTimer::singleShot(1500ms, this, [this] {
        glow_.clear();
        refresh();
    });
}

bool DownloadRow::is_in_use() const
{
    // The window remembers its focus widget while another window is active, so that counts, too.
    // With none, isAncestorOf() gets null and says no.
    return choices_ || expand_->isChecked() || isAncestorOf(window()->focusWidget());
}

void DownloadRow::switch_to(bool on)
{
    if (on && awaits_titles(item_)) {
        choose_->setChecked(false); // it hides the way to them
        expand_->setChecked(true);
    }
    if (on)
        item_.set_autostart(true);
    else if (item_.autostart())
        item_.set_autostart(false);
    else
        item_.stop_async(); // it was started with all the others
    // The click has turned the switch already; this sets it to what the item really does.
    refresh();
}

void DownloadRow::show_file()
{
    QStringList paths = item_.delivered_paths();
    for (const Tvideo_downloader *title : item_.list_children())
        paths += title->delivered_paths();
    // Runs on a worker, as a drive may answer slowly, and so holds its own copy of the paths and
    // doesn't touch the item. It answers with the first file that exists, else the first folder
    // that does, else nothing.
    const auto find = [paths] {
        for (const QString &path : paths)
            if (QFileInfo::exists(path))
                return path;
        for (const QString &path : paths) // the user may see there what has become of it
            if (const QString folder = QFileInfo(path).path(); QFileInfo::exists(folder))
                return folder;
        return QString();
    };
    run_on_worker(this, find, [this, paths](const QString &found) {
        if (paths.contains(found))
            return show_in_finder({found});
        // What isn't one of the paths is a folder. It is opened, and the user is told all the same
        // that the file wasn't found.
        if (!found.isEmpty())
            open_document(found);
        item_.look_for_file(); // so that the row tells, too
        host_.tell(translate_fmt(u"Final path \"%s\" not found"_s, {paths.value(0, item_.final_path())}));
        glow(u"error"_s);
    });
}

void DownloadRow::open_choices(bool open)
{
    if (open == bool(choices_))
        return;
    if (open) {
        choices_ = new ChoicePanel(item_, host_);
        // place_choices() has to run before the panel slides, as it puts it into a layout; its
        // answer picks the side that grows.
        slide_in(*choices_, place_choices() ? "maximumWidth" : "maximumHeight");
    } else {
        choices_->hide();
        std::exchange(choices_, nullptr)->deleteLater();
    }
    refresh();
}

// Beside the texts, which the answer tells, or else below them, as under an error's whole sentence. They are
// never cut.
bool DownloadRow::place_choices()
{
    // Measures what the texts would keep. With a width of 1000, 90 left of the title, 200 from
    // choose_ to the edge and 400 wanted, 310 remain, which is at least 240: beside. At 900 it is
    // 210, so below.
    const int left = head_->x();
    const int right = width() - choose_->x();
    // A panel that stands below has a left margin from here, which it wouldn't need beside.
    const int wanted = choices_->sizeHint().width() - choices_->contentsMargins().left();
    const bool is_beside = error_->isHidden() && width() - left - right - wanted >= least_text_width;
    if ((is_beside ? line_ : below_)->indexOf(choices_) >= 0)
        return is_beside;
    line_->removeWidget(choices_);
    below_->removeWidget(choices_);
    choices_->setContentsMargins(is_beside ? QMargins() : QMargins(picture_->x(), 0, 0, 10));
    if (is_beside)
        line_->insertWidget(choices_index, choices_);
    else
        below_->addWidget(choices_);
    return is_beside;
}

void DownloadRow::changeEvent(QEvent *event)
{
    QFrame::changeEvent(event);
    if (event->type() != QEvent::LanguageChange)
        return;
    QTimer::singleShot(0, this, [this] { // once its controls know what room their new texts take
        // First the place, since show_texts() reads from below_ whether the status has room.
        if (choices_)
            place_choices();
        refresh();
    });
}

void DownloadRow::resizeEvent(QResizeEvent *event)
{
    // Only the width changes what has room. The height changes with each step of a panel that
    // slides in, and needs no refresh.
    if (event->size().width() == event->oldSize().width())
        return;
    if (choices_)
        place_choices();
    refresh();
}

// The panel stays when it is closed, with the sizes that the user gave it.
void DownloadRow::open_titles(bool open)
{
    if (!titles_) {
        titles_ = new TitlePanel(item_, host_, views_);
        layout()->addWidget(titles_);
        connect(&titles_->model(), &QAbstractItemModel::dataChanged, this, &DownloadRow::refresh);
    }
    titles_->setVisible(open);
    item_.set_open(open);
    if (open) {
        titles_->show_news();
        slide_in(*titles_, "maximumHeight");
    }
    refresh();
}

void DownloadRow::slide_in(QWidget &panel, const QByteArray &side)
{
    if (!host_.settings.value(setting::gui_enable_anim))
        return;
    const QSize size = panel.sizeHint();
    // Grows from nothing to the size hint by way of the limit. Afterwards free_size lifts both
    // limits, or the panel would stay cut at the size it had at first.
    panel.setProperty(side.constData(), 0);
    const auto free_size = [&panel] { panel.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX); };
    animate(panel, side.constData(), side == "maximumWidth" ? size.width() : size.height(), 200ms, free_size,
            QEasingCurve::OutCubic);
}

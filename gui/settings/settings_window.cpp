#include "gui/settings/settings_window.h"

#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/window_parts.h"
#include "gui/settings/setting_row.h"
#include "gui/settings/working_settings.h"
#include "gui/theme/frameless.h"
#include "gui/theme/icon.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>

using namespace Qt::StringLiterals;

namespace {

constexpr int edge = 18;

void set_bold(QListWidgetItem *entry, bool bold)
{
    if (!entry)
        return;
    QFont font = entry->font();
    font.setBold(bold);
    entry->setFont(font);
}

} // namespace

TSettingsForm::TSettingsForm(TAppSettings &settings, const QList<TOptionChoice> &browsers,
                             const CredentialEditor &edit_credential, QWidget *parent)
    : QDialog(parent),
      settings_(settings),
      search_(new QLineEdit),
      entries_(new QListWidget),
      scroll_(new QScrollArea)
{
    new Frameless(this, Frameless::Edges::resizable);
    setWindowTitle(translate(u"Preferences"_s));

    scroll_->setWidgetResizable(true);
    scroll_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroll_->setFocusPolicy(Qt::NoFocus);

    auto *close = icon_button(u"close"_s, translate(u"Close"_s));
    connect(close, &QToolButton::clicked, this, &QDialog::reject);
    auto *heading = new QHBoxLayout;
    heading->setContentsMargins(0, 0, edge, 0);
    heading->addWidget(make_label(windowTitle(), u"heading"_s));
    heading->addStretch();
    heading->addWidget(close);

    auto *content = new QVBoxLayout;
    content->setContentsMargins(edge, 12, 0, 14);
    content->setSpacing(6);
    content->addLayout(heading);
    content->addWidget(scroll_, 1);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(1, 1, 1, 1);
    layout->setSpacing(0);
    layout->addWidget(make_side());
    layout->addLayout(content, 1);
    setMinimumSize(640, 360);
    resize(840, 504);

    make_sections(browsers, edit_credential);
    content->addLayout(make_buttons()); // after the settings, where the Tab key looks for them
    refresh_visibility();
    const auto first =
        std::ranges::find_if(sections_, [](const Section &section) { return !section.entry->isHidden(); });
    entries_->setCurrentItem(first->entry);
}

QWidget *TSettingsForm::make_side()
{
    search_->setPlaceholderText(translate(u"search in settings"_s));
    search_->addAction(theme_icon(u"search"_s), QLineEdit::TrailingPosition);
    connect(search_, &QLineEdit::textChanged, this, &TSettingsForm::refresh_visibility);

    entries_->setProperty("role", u"side"_s);
    entries_->setAccessibleName(translate(u"Preferences"_s));
    entries_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(entries_, &QListWidget::currentItemChanged, this,
            [this](QListWidgetItem *entry, QListWidgetItem *previous) {
                set_bold(previous, false);
                set_bold(entry, true);
                jump_to(entry, false);
            });
    connect(entries_, &QListWidget::itemClicked, this,
            [this](const QListWidgetItem *entry) { jump_to(entry, false); });
    connect(entries_, &QListWidget::itemActivated, this,
            [this](const QListWidgetItem *entry) { jump_to(entry, true); });

    auto *level = new QComboBox;
    for (const QString &name : {u"Basic"_s, u"Intermediate"_s, u"Advanced"_s, u"Expert"_s})
        level->addItem(translate(name));
    level->setCurrentIndex(int(settings_.value(setting::settings_expertise)));
    connect(level, &QComboBox::activated, this, [this](int index) {
        settings_.commit_value(setting::settings_expertise, EAppSettingExpertise(index));
        refresh_visibility();
    });
    auto *level_label = make_label(translate(u"Settings level"_s), u"second"_s);
    level_label->setBuddy(level);

    auto *side = new QWidget;
    side->setProperty("role", u"side"_s);
    side->setAttribute(Qt::WA_StyledBackground);
    side->setFixedWidth(200);
    auto *layout = new QVBoxLayout(side);
    layout->setContentsMargins(12, 14, 12, 14);
    layout->setSpacing(10);
    layout->addWidget(search_);
    layout->addWidget(entries_, 1);
    layout->addWidget(level_label);
    layout->addWidget(level);
    return side;
}

QLayout *TSettingsForm::make_buttons()
{
    auto *defaults = make_button(translate(u"Reset To Defaults"_s), u"quiet"_s);
    auto *cancel = make_button(translate(u"Cancel"_s));
    auto *apply = make_button(translate(u"Apply"_s));
    auto *ok = make_button(translate(u"Ok"_s), u"primary"_s);
    connect(defaults, &QPushButton::clicked, this, [this] {
        settings_.editing_set_defaults();
        for (const Section &section : sections_)
            for (const Row &row : section.rows)
                row.row->refresh();
    });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(apply, &QPushButton::clicked, this, [this] { settings_.editing_apply(); });
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);

    auto *buttons = new QHBoxLayout;
    buttons->setContentsMargins(0, 0, edge, 0);
    buttons->setSpacing(10);
    buttons->addWidget(defaults);
    buttons->addStretch();
    for (QPushButton *end_button : {cancel, apply, ok})
        buttons->addWidget(end_button);
    return buttons;
}

// From the outside in: a widget that moves into another has the style of all that it holds worked out again.
void TSettingsForm::make_sections(const QList<TOptionChoice> &browsers,
                                  const CredentialEditor &edit_credential)
{
    auto *panel = new QWidget;
    panel->setProperty("role", u"list"_s);
    scroll_->setWidget(panel);
    auto *layout = new QVBoxLayout(panel);
    layout->setSpacing(6);
    // The scroll bar stands in the margin, so that nothing moves when it comes and goes.
    const QScrollBar *bar = scroll_->verticalScrollBar();
    const auto leave_margin = [=](int, int maximum) {
        layout->setContentsMargins(0, 0, maximum > 0 ? edge - bar->sizeHint().width() : edge, 0);
    };
    connect(bar, &QScrollBar::rangeChanged, layout, leave_margin);
    leave_margin(0, 0);

    for (const TAppSettingGroup &group : working_settings(settings_.groups())) {
        Section section{make_label(translate(group.title), u"title"_s), new QFrame,
                        new QListWidgetItem(translate(group.title), entries_)};
        section.entry->setToolTip(translate(group.hint));
        section.title->setContentsMargins(0, 8, 0, 0);
        section.card->setProperty("role", u"card"_s);
        layout->addWidget(section.title);
        layout->addWidget(section.card);

        auto *card_layout = new QVBoxLayout(section.card);
        card_layout->setContentsMargins(16, 12, 10, 12);
        card_layout->setSpacing(14);
        for (SettingDescription setting : group.settings) {
            if (setting.key == setting::cookie_from_browser.name)
                setting.choices += browsers;
            auto *row = new SettingRow(settings_, setting, edit_credential, section.card);
            auto *entry = new QListWidgetItem("   "_L1 + translate(setting.title), entries_);
            QFont small;
            small.setPixelSize(11);
            entry->setFont(small);
            section.rows += {row, entry};
            card_layout->addWidget(row);
        }
        sections_ += section;
    }
    layout->addStretch(1); // all the height that the cards don't need
}

void TSettingsForm::refresh_visibility()
{
    const QString term = search_->text();
    const auto level = settings_.value(setting::settings_expertise);
    for (const Section &section : sections_) {
        bool has_rows = false;
        for (const auto &[row, entry] : section.rows) {
            const bool shown = is_shown(row->setting(), level, term);
            row->setVisible(shown);
            entry->setHidden(!shown || term.trimmed().isEmpty());
            has_rows |= shown;
        }
        section.title->setVisible(has_rows);
        section.card->setVisible(has_rows);
        section.entry->setHidden(!has_rows);
    }
}

void TSettingsForm::jump_to(const QListWidgetItem *entry, bool focus)
{
    for (const Section &section : sections_) {
        if (section.entry == entry)
            scroll_->verticalScrollBar()->setValue(section.title->y());
        for (const Row &row : section.rows) {
            if (row.entry != entry)
                continue;
            scroll_->ensureWidgetVisible(row.row);
            if (focus)
                row.row->focus_control();
        }
    }
}

void TSettingsForm::done(int result)
{
    if (result == Accepted)
        settings_.editing_apply();
    else
        settings_.editing_cancel();
    QDialog::done(result);
}

void TSettingsForm::keyPressEvent(QKeyEvent *event)
{
    // The Return key in a field doesn't close the window.
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        QDialog::keyPressEvent(event);
}

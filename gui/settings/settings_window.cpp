/*
 * Builds the settings dialog and decides when the edit values are applied. The constructor puts a
 * search field, a list and a level choice on the left, and a scrolled card of rows for each titled
 * group on the right. Search text, level and the settings last pointed at meet in
 * refresh_visibility, which shows or hides rows and list entries together. The list and the scroll
 * bar follow each other, and is_in_step_ keeps one from answering the other. Ok and Apply go
 * through fulfil, which may have to wait in wish_ for checks that rows are still running; done
 * ends each way out.
 */
#include "gui/settings/settings_window.h"

#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "core/text/html.h"
#include "gui/controls/edit_menu.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/icon_label.h"
#include "gui/controls/layouts.h"
#include "gui/controls/note.h"
#include "gui/controls/scroll_anchor.h"
#include "gui/controls/window_parts.h"
#include "gui/language/translation_engine.h"
#include "gui/settings/language_choice.h"
#include "gui/settings/setting_row.h"
#include "gui/theme/frameless.h"
#include "gui/theme/icon.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QScrollArea>
#include <QScrollBar>
#include <QSplitter>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Free space at the right in pixels. The scroll bar has to fit into it, for make_sections takes
// the width of the bar off this.
constexpr int edge = 18;
constexpr int side_width = 226;

void set_bold(QListWidgetItem *entry, bool bold)
{
    // The list reports no previous entry at the first choice, and no current one when a search
    // finds nothing.
    if (!entry)
        return;
    QFont font = entry->font();
    font.setBold(bold);
    entry->setFont(font);
}

// In the order of the enumeration.
QStringList level_names()
{
    // The position counts: the level box turns its index into the enumeration, and
    // refresh_visibility picks a name by the value of the level.
    return {translate(u"Basic"_s), translate(u"Intermediate"_s), translate(u"Advanced"_s),
            translate(u"Expert"_s)};
}

QWidget *make_group_title(const TAppSettingGroup &group)
{
    auto *icon = new IconLabel(theme_icon(group.icon, ThemeRole::accent));
    QLabel *caption = make_label(translate(group.title), u"title"_s);
    QWidget *title = as_widget(in_row({icon, {caption, 1}}, 8), {2, 10, 0, 0});
    title->setToolTip(translate(group.hint));
    return title;
}

QString translator_hint(const QUrl &page)
{
    // The address goes into an attribute of the markup, so it is encoded first.
    return translate_fmt(
        u"Set a <a href=\"%s\">Translator ID</a> to load your own translation of the software"_s,
        {html_encode(page.toString())});
}

} // namespace

// The order of the steps matters. The title is set before make_content copies it into the heading,
// the rows exist before hook_languages looks for two of them, and refresh_visibility comes when
// all sections are there.
TSettingsForm::TSettingsForm(TAppSettings &settings, const QList<TOptionChoice> &browsers,
                             const CredentialEditor &edit_credential, QWidget *parent,
                             TTranslationEngine *languages)
    : QDialog(parent),
      settings_(settings),
      languages_(languages),
      search_(new QLineEdit),
      entries_(new QListWidget),
      scroll_(new QScrollArea),
      nothing_found_(make_paragraph({})),
      problem_count_(new Note),
      problem_(make_problem())
{
    new Frameless(this, Frameless::Edges::resizable);
    setWindowTitle(translate(u"Preferences"_s));

    auto *splitter = new QSplitter;
    lay_out(*this, in_row({splitter}), {1, 1, 1, 1});
    QWidget *content = make_content();
    splitter->addWidget(make_side());
    splitter->addWidget(content);
    splitter->setChildrenCollapsible(false);
    // Index 1 is the content, so it takes the width that is gained when the window grows, while
    // the side keeps its own.
    splitter->setStretchFactor(1, 1);
    setMinimumSize(640, 360);
    resize(840, 504);
    // Comes after resize, whose width it reads: 840 leaves 614 for the content.
    splitter->setSizes({side_width, width() - side_width});

    make_sections(browsers, edit_credential);
    new ScrollAnchor(scroll_, {rows_.begin(), rows_.end()});
    if (languages_)
        hook_languages();
    // After the settings, where the Tab key looks for them.
    static_cast<QBoxLayout *>(content->layout())->addLayout(make_buttons());
    refresh_visibility();
    search_->setFocus();
}

QWidget *TSettingsForm::make_content()
{
    connect(scroll_->verticalScrollBar(), &QScrollBar::valueChanged, this, &TSettingsForm::follow_scrolling);

    QToolButton *close = icon_button(u"close"_s, translate(u"Close"_s), [this] { reject(); });
    QBoxLayout *heading = in_row({make_label(windowTitle(), u"heading"_s), free_room(), problem_, close});
    heading->setContentsMargins(0, 0, edge, 0);
    return as_widget(in_column({heading, {scroll_, 1}}, 6), {edge - 4, 12, 0, 14});
}

// Runs in the initializer list and uses problem_count_, which therefore has to stay declared
// before problem_.
QWidget *TSettingsForm::make_problem()
{
    QPushButton *verify = make_button(translate(u"Verify"_s), u"small"_s, [this] { inspect(); });
    problem_count_->setWordWrap(false);
    QWidget *problem = as_widget(in_row({{problem_count_, 0, Qt::AlignVCenter}, verify}));
    // Stays hidden until fulfil has something to report.
    problem->hide();
    return problem;
}

QWidget *TSettingsForm::make_side()
{
    search_->setPlaceholderText(translate(u"search in settings"_s));
    search_->addAction(theme_icon(u"search"_s), QLineEdit::TrailingPosition);
    give_edit_menu(*search_);
    connect(search_, &QLineEdit::textChanged, this, &TSettingsForm::refresh_visibility);

    entries_->setProperty("role", u"side"_s);
    entries_->setIconSize({16, 16});
    entries_->setWordWrap(true);
    entries_->setTextElideMode(Qt::ElideNone);
    entries_->setAccessibleName(translate(u"Preferences"_s));
    entries_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Moves the bold mark, and scrolls only if the user chose the entry. When follow_scrolling or
    // refresh_visibility chose it, is_in_step_ is set and the scroll position stays.
    connect(entries_, &QListWidget::currentItemChanged, this,
            [this](QListWidgetItem *entry, QListWidgetItem *previous) {
                set_bold(previous, false);
                set_bold(entry, true);
                if (!is_in_step_)
                    jump_to(entry, false);
            });
    // A click on the entry that is already current changes nothing in the list, so the signal
    // above doesn't come; this still leads back to its place.
    connect(entries_, &QListWidget::itemClicked, this,
            [this](const QListWidgetItem *entry) { jump_to(entry, false); });
    // Activating an entry, as with the Return key, also puts the focus into the control of a
    // setting. For a group it only scrolls.
    connect(entries_, &QListWidget::itemActivated, this,
            [this](const QListWidgetItem *entry) { jump_to(entry, true); });

    auto *level = new QComboBox;
    level->addItems(level_names());
    level->setCurrentIndex(int(settings_.value(setting::settings_expertise)));
    // This signal comes from the user's choice alone, not from setCurrentIndex above. The level is
    // stored before the refresh, which reads it back from the settings.
    connect(level, &QComboBox::activated, this, [this](int index) {
        settings_.commit_value(setting::settings_expertise, EAppSettingExpertise(index));
        refresh_visibility();
    });
    auto *level_label = make_label(translate(u"Settings level"_s), u"second"_s);
    level_label->setBuddy(level);

    QWidget *side = as_widget(in_column({search_, {entries_, 1}, level_label, level}, 10), {12, 14, 12, 14});
    side->setProperty("role", u"side"_s);
    side->setAttribute(Qt::WA_StyledBackground);
    side->setMinimumWidth(120);
    return side;
}

QLayout *TSettingsForm::make_buttons()
{
    // Only edit values change here, so Apply or Ok is still needed. The rows don't notice by
    // themselves, hidden ones included, and are told one by one.
    QPushButton *defaults = make_button(translate(u"Reset To Defaults"_s), u"quiet"_s, [this] {
        settings_.editing_set_defaults();
        for (SettingRow *row : rows_)
            row->refresh();
    });
    QPushButton *cancel = make_button(translate(u"Cancel"_s), {}, [this] { reject(); });
    QPushButton *apply = make_button(translate(u"Apply"_s), {}, [this] { fulfil(Wish::apply); });
    QPushButton *ok = make_button(translate(u"Ok"_s), u"primary"_s, [this] { accept(); });
    QBoxLayout *buttons = in_row({defaults, free_room(), cancel, apply, ok}, 10);
    buttons->setContentsMargins(0, 0, edge, 0);
    return buttons;
}

// From the outside in: a widget that moves into another has the style of all that it holds worked out again.
void TSettingsForm::make_sections(const QList<TOptionChoice> &browsers,
                                  const CredentialEditor &edit_credential)
{
    auto *panel = new QWidget;
    scroll_down(*scroll_, panel);
    auto *layout = new QVBoxLayout(panel);
    layout->setSpacing(6);
    // The scroll bar stands in the margin, so that nothing moves when it comes and goes.
    const QScrollBar *bar = scroll_->verticalScrollBar();
    // A maximum above 0 means that there is something to scroll. With a bar 10 wide the margin
    // shrinks from 18 to 8, and the cards keep their width.
    const auto leave_margin = [=](int, int maximum) {
        layout->setContentsMargins(0, 0, maximum > 0 ? edge - bar->sizeHint().width() : edge, 0);
    };
    connect(bar, &QScrollBar::rangeChanged, layout, leave_margin);
    // The signal comes only when the range changes, so the first margin is set by hand.
    leave_margin(0, 0);

    QPixmap blank(16, 16);
    blank.fill(Qt::transparent);
    const QIcon no_icon(blank); // keeps a setting in line with its group
    for (const TAppSettingGroup &group : settings_.groups()) {
        // Settings of a group without a title get no row, so neither a search nor point_at can
        // find them.
        if (group.title.isEmpty())
            continue;
        Section section{make_group_title(group), new QFrame,
                        new QListWidgetItem(theme_icon(group.icon), translate(group.title), entries_)};
        section.entry->setToolTip(translate(group.hint));
        section.card->setProperty("role", u"card"_s);
        layout->addWidget(section.title);
        layout->addWidget(section.card);

        auto *card_layout = new QVBoxLayout(section.card);
        card_layout->setContentsMargins(16, 12, 10, 12);
        card_layout->setSpacing(14);
        // A copy, since the choices and the hint are altered for this window only.
        for (SettingDescription setting : group.settings) {
            if (setting.editor == SettingEditor::Browser)
                setting.choices += browsers;
            if (setting.editor == SettingEditor::TranslatorId && languages_ &&
                !languages_->translator_page().isEmpty())
                setting.hint = translator_hint(languages_->translator_page());
            auto *row = new SettingRow(settings_, setting, edit_credential, section.card);
            // Takes up an Ok or Apply that was waiting for this check. With no wish waiting it
            // merely brings the count of problems up to date.
            connect(row, &SettingRow::checked, this, [this] { fulfil(wish_); });
            auto *entry = new QListWidgetItem(no_icon, translate(setting.title), entries_);
            QFont small;
            small.setPixelSize(11);
            entry->setFont(small);
            section.rows += {row, entry};
            rows_ += row;
            card_layout->addWidget(row);
        }
        // Stored as a copy, so it has to come after the loop that fills its rows.
        sections_ += section;
    }
    nothing_found_->setProperty("state", u"soft"_s);
    nothing_found_->setAlignment(Qt::AlignCenter);
    nothing_found_->setContentsMargins(0, 120, 0, 0);
    layout->addWidget(nothing_found_);
    layout->addStretch(1); // all the height that the cards don't need
}

// Needs a row for the program language and one for the translator ID, for what the search finds is
// used without a test. The casts below also rely on the kind of control that these two editors
// get.
void TSettingsForm::hook_languages()
{
    const auto control = [&](SettingEditor editor) {
        return &(*std::ranges::find(rows_, editor, [](const SettingRow *row) {
                    return row->setting().editor;
                }))->control();
    };
    auto *choice = static_cast<LanguageChoice *>(control(SettingEditor::ProgramLanguage));
    auto *id = static_cast<QLineEdit *>(control(SettingEditor::TranslatorId));
    choice->follow(*languages_, [id] { return id->text().trimmed(); });
    // The field also reports the end of editing when it merely loses the focus. The modified flag
    // tells whether the user typed, and clearing it makes each edit count once. Three characters
    // are too few to point at the refresh, four are enough.
    connect(id, &QLineEdit::editingFinished, choice, [=] {
        if (id->isModified() && id->text().size() > 3)
            choice->point_at_refresh();
        id->setModified(false);
    });
}

void TSettingsForm::refresh_visibility()
{
    const QString term = search_->text();
    const auto level = settings_.value(setting::settings_expertise);
    const QStringList names = level_names();
    QListWidgetItem *first = nullptr;
    for (const Section &section : sections_) {
        bool has_rows = false;
        for (const auto &[row, entry] : section.rows) {
            // What point_at asked for is shown at any level, but only while the search is blank. A
            // search term sets it aside, and clearing the term brings it back.
            const bool is_meant = term.trimmed().isEmpty() && meant_.contains(row->setting().key);
            const bool shown = is_meant || is_shown(row->setting(), level, term);
            row->setVisible(shown);
            // A row above the user's level names the level it takes: at Basic, an advanced setting
            // that a search found is labelled Advanced.
            row->tell_level(row->setting().level > level ? names[int(row->setting().level)] : QString());
            // Without a search the list holds groups only; the entries of single settings appear
            // as results.
            entry->setHidden(!shown || term.trimmed().isEmpty());
            has_rows |= shown;
        }
        section.title->setVisible(has_rows);
        section.card->setVisible(has_rows);
        section.entry->setHidden(!has_rows);
        if (has_rows && !first)
            first = section.entry;
    }
    nothing_found_->setText(translate_fmt(u"No setting is called \"%s\"."_s, {term.trimmed()}));
    nothing_found_->setVisible(!first);

    // Keeps the new current entry from scrolling and the scrolling from choosing another entry.
    // With nothing found, first is null and no entry is current.
    const QScopedValueRollback in_step(is_in_step_, true);
    entries_->setCurrentItem(first);
    scroll_->verticalScrollBar()->setValue(0);
}

// Marks the group whose title has last passed the top, or at the very end the last one.
void TSettingsForm::follow_scrolling()
{
    if (is_in_step_)
        return;
    const QScopedValueRollback in_step(is_in_step_, true);
    const QScrollBar &bar = *scroll_->verticalScrollBar();
    // If everything fits, value and maximum are both 0. That must not count as the end, or the
    // last group would be marked instead of the first.
    const bool is_at_end = bar.value() > 0 && bar.value() == bar.maximum();
    QListWidgetItem *entry = nullptr;
    // Relies on the sections being in order from top to bottom, as the last match wins. With
    // titles 30 high at 0 and 300, the second group is marked from a scroll value of 270 on.
    for (const Section &section : sections_)
        if (!section.entry->isHidden() &&
            (!entry || is_at_end || section.title->y() <= bar.value() + section.title->height()))
            entry = section.entry;
    entries_->setCurrentItem(entry);
}

void TSettingsForm::jump_to(const QListWidgetItem *entry, bool focus)
{
    // Without this the scrolling would choose an entry again. A short group near the end can't
    // reach the top, and the mark would jump from it to the last group.
    const QScopedValueRollback in_step(is_in_step_, true);
    for (const Section &section : sections_) {
        if (section.entry == entry)
            scroll_->verticalScrollBar()->setValue(section.title->y());
        for (const Row &row : section.rows) {
            if (row.entry != entry)
                continue;
            // Scrolls no further than needed, whereas a group is brought to the top.
            scroll_->ensureWidgetVisible(row.row);
            if (focus)
                row.row->focus_control();
        }
    }
}

// Doesn't close the window by itself: fulfil calls done once everything could be applied.
void TSettingsForm::accept()
{
    fulfil(Wish::apply_and_close);
}

// Nothing is applied while a value is marked red, and that may take a moment to find out.
void TSettingsForm::fulfil(Wish wish)
{
    // If Ok is pressed while two rows are being checked, the wish is kept. The first checked
    // signal finds the other row still busy and keeps it again; the second finds none, clears it
    // and goes on. A later press of Apply replaces a waiting Ok.
    wish_ = std::ranges::any_of(rows_, &SettingRow::is_being_checked) ? wish : Wish::none;
    if (wish_ != Wish::none)
        return;
    const auto refused = std::ranges::count_if(rows_, &SettingRow::is_refused);
    problem_count_->tell(Severity::error, translate_fmt(u"%d setting(s) must be checked."_s, {int(refused)}));
    // A refused value raises the note only once the user wants to apply. From then on each
    // finished check updates it, and it goes away when the count reaches 0.
    problem_->setVisible(refused > 0 && (wish != Wish::none || problem_->isVisible()));
    if (wish == Wish::none || refused > 0)
        return;
    settings_.editing_apply();
    if (wish == Wish::apply_and_close)
        done(Accepted);
}

void TSettingsForm::inspect()
{
    // Goes through point_at, so that the row is found even if the level or a search hides it.
    if (const auto refused = std::ranges::find_if(rows_, &SettingRow::is_refused); refused != rows_.end())
        point_at({(*refused)->setting().key});
}

void TSettingsForm::point_at(const SettingNames &settings)
{
    const auto first = std::ranges::find_if(
        rows_, [&](const SettingRow *row) { return settings.contains(row->setting().key); });
    if (first == rows_.end())
        return;
    // Set before the refresh that reads it. Clearing the search triggers a refresh only if there
    // was text in it, hence the explicit one.
    meant_ = settings;
    search_->clear();
    refresh_visibility();
    (*first)->focus_control();
    QTimer::singleShot(0, *first, [this, row = *first] { // once the window knows where its rows are
        const auto group = std::ranges::find_if(
            sections_, [row](const Section &section) { return section.card->isAncestorOf(row); });
        // Making the group current scrolls to its title, so the row is brought into view after
        // that, not before. The row is the context of the timer, which drops the call if the row
        // is gone.
        entries_->setCurrentItem(group->entry);
        scroll_->ensureWidgetVisible(row);
    });
}

void TSettingsForm::done(int result)
{
    // A check may finish after the window has closed, and must not find a wish to apply then.
    // After Ok the values are applied already, so what is cancelled next is only what was left
    // unapplied.
    wish_ = Wish::none;
    settings_.editing_cancel();
    QDialog::done(result);
}

void TSettingsForm::keyPressEvent(QKeyEvent *event)
{
    // The Return key in a field doesn't close the window.
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        QDialog::keyPressEvent(event);
}

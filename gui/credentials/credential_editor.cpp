/*
 * Builds the form in which a credential is edited from two tables, one of authentication types and
 * one of the fields that belong to them. edit_ holds the original and an edited copy, and the
 * controls write into the copy. An edit to the credential then runs check(), which gets a verdict
 * from check_credential and sets marks, comment and buttons by it. The start functions fill edit_
 * and go through start() to do_reset_credential(), which brings the values into the controls.
 * Applying is left to the owner, who hears of it by a signal and can call finish_item_editor() for
 * a download.
 */
#include "gui/credentials/credential_editor.h"

#include "core/locale/translation.h"
#include "core/net/origin.h"
#include "core/paths/file_system.h"
#include "core/settings/fetchora_settings.h"
#include "engine/cookies/browsers.h"
#include "engine/cookies/netscape_cookies.h"
#include "gui/controls/layouts.h"
#include "gui/controls/note.h"
#include "gui/controls/path_edit.h"
#include "gui/controls/wheel_guard.h"
#include "gui/controls/window_parts.h"
#include "gui/theme/theme.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QPointer>
#include <QStandardItemModel>

#include <algorithm>

using namespace Qt::StringLiterals;
using enum ECrendential_Editor_Mode;
using enum ECredentialType;

namespace {

// An entry in the list of types. The hint serves both as the entry's tooltip and as the paragraph
// below the list. A type without a caption gets no group of fields.
struct Type {
    ECredentialType type;
    const char16_t *text;
    const char16_t *hint;
    const char16_t *caption = nullptr; // over its fields
};
constexpr Type types[] = {
    {ct_noauth, translatable(u"No authentication (anonymous download)"),
     translatable(u"No personal identification data will be used to download this content")},
    {ct_cookies_from_browser, translatable(u"Cookies from browser (recommended)"),
     translatable(u"Data contained in cookies from a given browser will be used as authentification data"),
     translatable(u"COOKIES FROM BROWSER")},
    {ct_cookies_from_file, translatable(u"Cookies from file"),
     translatable(u"Data contained in cookies from a file will be used as authentification data"),
     translatable(u"COOKIES FILE")},
    {ct_videopass, translatable(u"Video password"),
     translatable(u"Provide access to a password protected video (Vimeo, Zoom, Dropbox, ...)"),
     translatable(u"VIDEO PASSWORD (dropbox, gofile, patreon, vimeo, wistia, zoom, ...)")},
    {ct_username_password, translatable(u"Username / Password"),
     translatable(
         u"Authentification with a user name and a password. Prefer cookies from browser if possible."),
     translatable(u"USERNAME + PASSWORD")},
    {ct_client_certificate, translatable(u"Client certificate"),
     translatable(
         u"For authentication based on a client certificate, with private key and optional password."),
     translatable(u"CLIENT CERTIFICATE")},
    {ct_twofactor, translatable(u"Two factor"),
     translatable(u"For authentication based on a 2 factor / One Time Password token. Work only for very few "
                  u"website."),
     translatable(u"2 FACTOR AUTHENTICATION")},
    {ct_ap_mso, translatable(u"Adobe Multiple-system Operator"),
     translatable(u"For authentication with username and password of your cable TV provider."),
     translatable(u"ADOBE PASS MULTIPLE-SYSTEM OPERATOR")},
    {ct_netrc, translatable(u"netRC authentication"),
     translatable(u"Use netRC data and command for authentication purpose."),
     translatable(u"NETRC AUTHENTICATION")},
};

// Ties an input to the member of TCredential that it edits. A row with a picker title becomes a
// PathEdit, one without it a plain line edit, except that a choice becomes a combo box.
struct Field {
    enum Kind : quint8 { choice, text, secret, file, folder };

    ECredentialType type;
    QString TCredential::*value;
    Kind kind;
    const char16_t *prompt;
    const char16_t *picker = nullptr; // the title of the window to look for a path in
};
// Rows of the same type share a group and appear there in this order. A row needs a type that has
// a caption in `types`, or no group is made to hold it.
constexpr Field fields[] = {
    {ct_cookies_from_browser, &TCredential::cookies_browser, Field::choice,
     translatable(u"Cookies from browser")},
    {ct_cookies_from_file, &TCredential::cookies_file, Field::file,
     translatable(u"Path to cookies file (Netscape format)"),
     translatable(u"Select Cookies file (Netscape format)")},
    {ct_videopass, &TCredential::videopass, Field::secret,
     translatable(u"Enter password to access the video")},
    {ct_username_password, &TCredential::username, Field::text, translatable(u"Enter username")},
    {ct_username_password, &TCredential::password, Field::secret, translatable(u"Enter password")},
    {ct_client_certificate, &TCredential::client_cert_pem, Field::file,
     translatable(u"Enter path to client certificate file in PEM format, may include the private key."),
     translatable(u"Select Client certificate (PEM format)")},
    {ct_client_certificate, &TCredential::client_cert_pk, Field::file,
     translatable(u"Enter path to client certificate private key."),
     translatable(u"Select client certificate private key")},
    {ct_client_certificate, &TCredential::client_cert_pw, Field::secret,
     translatable(u"Enter password for private key file")},
    {ct_twofactor, &TCredential::twofactor, Field::secret, translatable(u"Enter 2FA / OTP Token")},
    {ct_ap_mso, &TCredential::ap_mso, Field::choice, translatable(u"Adobe Multiple-system Operator")},
    {ct_ap_mso, &TCredential::ap_username, Field::text,
     translatable(u"Enter your multiple-system operator account login")},
    {ct_ap_mso, &TCredential::ap_password, Field::secret,
     translatable(u"Enter your multiple-system operator account password")},
    {ct_netrc, &TCredential::netrc_location, Field::folder,
     translatable(u"Enter NETRC location (Default ~/.netrc)"),
     translatable(u"Select location of netRC folder")},
    {ct_netrc, &TCredential::netrc_command, Field::secret,
     translatable(u"Enter command to execute to get the credentials")},
};

QString translated(const char16_t *text)
{
    // The constexpr tables can hold only the literals, so the translation is looked up when the
    // widgets are built.
    return translate(QString::fromUtf16(text));
}

} // namespace

// The name is the key: a credential with a known name replaces that entry, another is appended. In
// a list of two, index 1 overwrites the second entry, while index 2 means that the name wasn't
// found and makes a third.
bool store_global(TAppSettings &settings, const TCredential &credential)
{
    QList<TCredential> list = settings.value(setting::auth_credentials);
    const qsizetype index = credential_index(list, credential.friendly_name);
    if (index < list.size())
        list[index] = credential;
    else
        list += credential;
    // Works on a copy of the list, so a refused commit leaves the settings as they were and the
    // caller gets false.
    return settings.commit_value(setting::auth_credentials, list);
}

Tframe_credential_edit::Tframe_credential_edit(TDownloadRepo &repo, Place place)
    : repo_(repo), place_(place), comment_(new Note), meant_for_(new Note)
{
    // The list in braces is evaluated from left to right, so the match area exists before the type
    // list. The groups of fields follow in the order of `types`.
    QBoxLayout *groups = in_column({meant_for_, make_match_area(), make_type_list()}, 12);
    for (const Type &type : types)
        if (type.caption)
            groups->addWidget(make_fields(type.type, translated(type.caption)));
    groups->addStretch();

    QWidget *form = as_widget(groups);
    QWidget *buttons = make_buttons();
    lay_out(*this,
            in_column({place == Place::part_of_form ? form : make_scrolled(form), comment_, buttons}, 10));
    // The buttons are made even for a form that hides them, because check() sets their state and
    // text after each change.
    buttons->setVisible(place != Place::part_of_form);
    as_setting_->setVisible(place == Place::tab);
}

QWidget *Tframe_credential_edit::make_match_area()
{
    name_ = new QLineEdit;
    name_->setPlaceholderText(translate(u"Enter a friendly name to uniquely identify this credential"_s));
    add_text(&TCredential::friendly_name, name_);
    auto *pattern = new QLineEdit;
    pattern->setPlaceholderText(translate(u"Enter a regular expression to match URL"_s));
    add_text(&TCredential::match_string, pattern);
    // The test address is no part of the credential: it has no entry in controls_, and typing it
    // renews the test result without running check().
    test_address_ = new QLineEdit;
    test_address_->setPlaceholderText(translate(u"Enter a test URL to match the regular expression"_s));
    connect(test_address_, &QLineEdit::textChanged, this, &Tframe_credential_edit::test_match);

    auto *layout = new QVBoxLayout;
    add_field(*layout, translate(u"Friendly name"_s), name_);
    add_field(*layout, translate(u"Matching regular expression"_s), pattern);
    add_field(*layout, translate(u"Test URL"_s), test_address_);
    layout->addWidget(test_result_ = new Note);
    return match_area_ = make_group({}, layout);
}

QWidget *Tframe_credential_edit::make_type_list()
{
    const bool has_browsers = !browser_list().isEmpty();
    // Without an engine there is nobody to ask for the TV providers, so that type is left out of
    // the list below.
    const bool has_engine = repo_.surroundings().engines.engines_available(false);
    types_ = new QComboBox;
    new WheelGuard(types_);
    for (const Type &type : types) {
        if (type.type == ct_ap_mso && !has_engine)
            continue;
        // The type itself is the entry's data. Rows are looked up by it and not by position, which
        // shifts when a type is left out.
        types_->addItem(translated(type.text), int(type.type));
        types_->setItemData(types_->count() - 1, translated(type.hint), Qt::ToolTipRole);
    }
    if (!has_browsers) { // other texts recommend it, so it isn't just left out
        // QComboBox uses a QStandardItemModel unless it is given another model, which the cast
        // relies on. The entry is sure to be found, as the loop above leaves out no type but
        // ct_ap_mso.
        QStandardItem *entry = static_cast<QStandardItemModel *>(types_->model())
                                   ->item(types_->findData(int(ct_cookies_from_browser)));
        entry->setEnabled(false);
        entry->setText(translate(u"Cookies from browser (no browser found)"_s));
        entry->setToolTip(translate(u"No browser whose cookies can be read was found for this user."_s));
    }
    // `activated` comes only from a choice by the user, so selecting an entry in
    // do_reset_credential() doesn't run this. Values typed for the former type stay in
    // edit_.edited; their group is just hidden.
    connect(types_, &QComboBox::activated, this, [this] {
        edit_.edited.credential_type = ECredentialType(types_->currentData().toInt());
        show_type();
        check();
    });

    const QString caption = translate(u"AUTHENTICATION TYPE"_s);
    types_->setAccessibleName(caption);
    auto *layout = new QVBoxLayout;
    layout->addWidget(types_);
    layout->addWidget(type_hint_ = make_paragraph({}, u"second"_s));
    return make_group(place_ == Place::part_of_form ? translate(u"CREDENTIALS"_s) : caption, layout);
}

// Makes the inputs for the rows of `fields` with this type and files their group in groups_, where
// show_type() finds it to show or hide.
QWidget *Tframe_credential_edit::make_fields(ECredentialType type, const QString &caption)
{
    auto *layout = new QVBoxLayout;
    for (const Field &field : fields) {
        if (field.type != type)
            continue;
        const QString prompt = translated(field.prompt);
        if (field.kind == Field::choice) {
            layout->addWidget(add_choice(field.value, prompt));
            continue;
        }
        auto *edit = field.picker ? new PathEdit(field.kind == Field::folder ? PathEdit::Kind::folder
                                                                             : PathEdit::Kind::file,
                                                 translated(field.picker))
                                  : new QLineEdit;
        // The prompt has to be set before add_secret(), which replaces it with an explanation when
        // passwords can't be enciphered.
        edit->setPlaceholderText(prompt);
        edit->setAccessibleName(prompt);
        if (field.kind == Field::secret)
            add_secret(field.value, edit);
        else
            add_text(field.value, edit);
        layout->addWidget(edit);
    }
    QWidget *group = groups_[type] = make_group(caption, layout);
    if (type == ct_username_password) {
        auto *warning = new Note;
        layout->addWidget(warning);
        warning->tell(
            Severity::warning,
            translate(
                u"This authentication method doesn't work on many important website such as YouTube. If you are not sure,  use the \"Cookies from browser\" method."_s));
    }
    return group;
}

// These buttons store nothing themselves. Two of them emit signals for the owner, and Revert goes
// back to edit_.original.
QWidget *Tframe_credential_edit::make_buttons()
{
    as_setting_ =
        make_button(translate(u"Edit as setting"_s), {}, [this] { emit edit_as_setting_clicked(); });
    revert_ = make_button(translate(u"Revert"_s), {}, [this] { do_reset_credential(); });
    revert_->setToolTip(translate(u"Cancel the changes and restore the saved values."_s));
    // The text is empty here because check() chooses between "Apply" and "Close".
    apply_ = make_button({}, u"primary"_s, [this] { emit apply_clicked(); });
    apply_->setToolTip(translate(u"Apply the changed values to this download item"_s));
    return as_widget(in_row({as_setting_, free_room(), revert_, apply_}, 10));
}

void Tframe_credential_edit::add_text(QString TCredential::*field, QLineEdit *edit)
{
    // `textEdited` is silent on setText(), so showing a value doesn't write it back. The name is
    // trimmed in the credential but not in the field, where cutting a space would disturb typing:
    // "my site " is kept as "my site".
    connect(edit, &QLineEdit::textEdited, this, [this, field](const QString &text) {
        edit_.edited.*field = field == &TCredential::friendly_name ? text.trimmed() : text;
        check();
    });
    controls_.push_back({field, edit, [this, field, edit] { edit->setText(edit_.edited.*field); }});
}

// The field holds what can be stored of the text: nothing without a cipher.
void Tframe_credential_edit::add_secret(QString TCredential::*field, QLineEdit *edit)
{
    const ItemStorage &storage = repo_.surroundings().storage;
    edit->setEchoMode(QLineEdit::Password);
    // A trial run tells whether the cipher really works, as it can be present and still give
    // nothing. The early return leaves the field out of controls_: a stored secret then stays in
    // edit_.edited untouched, and the field is neither filled nor marked.
    if (!storage.encrypt || !storage.encrypt(u"test"_s)) {
        edit->setEnabled(false);
        edit->setPlaceholderText(translate(u"Passwords can't be stored safely on this computer"_s));
        return;
    }
    connect(edit, &QLineEdit::textEdited, this,
            [this, field, encrypt = storage.encrypt](const QString &text) {
                // An empty text is stored as empty and not enciphered, so that a missing password
                // can be told from a given one. If enciphering fails, the member becomes empty too
                // and doesn't keep the previous secret.
                edit_.edited.*field = text.isEmpty() ? QString() : encrypt(text).value_or(QString());
                check();
            });
    // Showing a secret can change the credential: one that can't be deciphered is cleared in
    // edit_.edited, which then differs from the original. That is why do_reset_credential() checks
    // only after the controls are shown.
    controls_.push_back({field, edit, [this, field, edit, decrypt = storage.decrypt] {
                             QString &secret = edit_.edited.*field;
                             const std::optional<QString> text = secret.isEmpty() ? secret : decrypt(secret);
                             edit->setText(text.value_or(QString()));
                             if (!text)
                                 secret.clear(); // it has to be typed again
                         }});
}

QComboBox *Tframe_credential_edit::add_choice(QString TCredential::*field, const QString &name)
{
    auto *box = new QComboBox;
    new WheelGuard(box);
    box->setAccessibleName(name);
    box->setPlaceholderText(name);
    connect(box, &QComboBox::activated, this, [this, field, box] {
        edit_.edited.*field = box->currentData().toString();
        check();
    });
    // MatchFixedString ignores case, so a stored "Firefox" finds the entry "firefox". A value
    // without an entry gives index -1, which shows the placeholder, while edit_.edited keeps the
    // value until the user picks another.
    controls_.push_back({field, box, [this, field, box] {
                             box->setCurrentIndex(
                                 box->findData(edit_.edited.*field, Qt::UserRole, Qt::MatchFixedString));
                         }});
    // This box starts empty, since its entries have to be asked for. show_type() has them loaded
    // when the type is first shown.
    if (field == &TCredential::ap_mso) {
        tv_providers_ = box;
        return box;
    }
    for (const Tydl_browser_item &browser : browser_list()) {
        box->addItem(browser.display_name, browser.browser_name);
        box->setItemData(box->count() - 1, browser.display_hint, Qt::ToolTipRole);
    }
    return box;
}

// Begins with the item's own credential and adds a note that says which server the login is meant
// for.
void Tframe_credential_edit::start_item_editor(const Tvideo_downloader &item)
{
    TCredential credential = item.credential();
    // A download that stopped for want of a video password opens on that type. The type is set
    // before editing begins and so is part of the original: preselecting it doesn't count as a
    // change.
    if (item.download_stop_reason() == ydsr_film_password)
        credential.credential_type = ct_videopass;
    start_item_editor(credential);
    login_page_ = item.login_page();
    // A login page without an origin gives no server, and the note is then told an empty text.
    const std::optional<Origin> server = origin_of(login_page_);
    const QString text =
        !server             ? QString()
        : item.may_log_in() ? translate_fmt(u"The login is for %s"_s, {server->address()})
                            : translate_fmt(u"%s gets no password, as others could read it on the way. Paste "
                                            u"its own address in Manual mode to log in there."_s,
                                            {server->address()});
    meant_for_->tell(item.may_log_in() ? Severity::good : Severity::warning, text);
}

void Tframe_credential_edit::start_item_editor(const TCredential &credential)
{
    // Assigning a whole new CredentialEdit also resets the mode to item_credential and drops the
    // other names of an earlier global edit.
    edit_ = {.original = credential};
    start();
}

bool Tframe_credential_edit::finish_item_editor(Tvideo_downloader &item, TAppSettings &settings)
{
    if (!has_unsaved_changes())
        return false;
    // A mended password goes back to the settings, where the credential came from; anything else
    // goes to the item, with the login page noted when editing began. On a refusal edit_ stays as
    // it is, so the user can try again.
    if (!(verdict_.mends_setting ? store_global(settings, edit_.edited)
                                 : item.update_credentials(edit_.edited, login_page_))) {
        comment_->tell_refusal();
        return false;
    }
    // Starting again makes the item's present credential the new original, so the same change
    // isn't offered a second time.
    start_item_editor(item);
    return true;
}

void Tframe_credential_edit::start_global_editor(const QList<TCredential> &list, qsizetype index,
                                                 const QString &test_address, const TCredential &draft)
{
    // An index at or past the end stands for a new credential, and the list is then not read at
    // that place. With three entries, index 3 starts from the draft and gathers all three names
    // below; index 1 edits the second entry and gathers the names of the first and third.
    const bool is_new = index >= list.size();
    edit_ = {.mode = is_new ? new_global_credential : existing_global_credential,
             .original = is_new ? draft : list[index]};
    for (qsizetype i = 0; i < list.size(); ++i)
        if (i != index)
            edit_.other_names += list[i].friendly_name;
    // This already triggers test_match(), but edit_.edited is still empty and so has no pattern to
    // test. start() copies the original and repeats the test.
    test_address_->setText(test_address);
    start();
}

void Tframe_credential_edit::start()
{
    // Only a new credential can be named. store_global() finds entries by name, so an existing one
    // under another name would be added beside the old entry instead of replacing it.
    const bool can_be_named = edit_.mode == new_global_credential;
    match_area_->setVisible(edit_.mode != item_credential);
    name_->setReadOnly(!can_be_named);
    set_style_property(*name_, "role", can_be_named ? QString() : u"value"_s);
    // Whoever gives the editor the focus reaches the first input that is of use: the name of a new
    // credential, otherwise the type.
    setFocusProxy(can_be_named ? static_cast<QWidget *>(name_) : types_);
    do_reset_credential();
}

// The order matters: the copy comes first because the controls read it, and check() last because
// showing a secret may clear it. Setting the controls here sends neither `textEdited` nor
// `activated`, so nothing is written back meanwhile.
void Tframe_credential_edit::do_reset_credential()
{
    edit_.edited = edit_.original;
    for (const Control &control : controls_)
        control.show();
    types_->setCurrentIndex(types_->findData(int(edit_.edited.credential_type)));
    show_type();
    check();
}

void Tframe_credential_edit::show_type()
{
    const ECredentialType type = edit_.edited.credential_type;
    type_hint_->setText(types_->currentData(Qt::ToolTipRole).toString());
    // ct_noauth has no group, so with it every group is hidden.
    for (const auto &[group_type, group] : groups_)
        group->setVisible(group_type == type);
    // Asked for only when needed. If the answer was empty, the count is still 0 and the next
    // showing of this type asks again.
    if (type == ct_ap_mso && tv_providers_->count() == 0)
        load_tv_providers();
}

// yt-dlp knows them, and takes a moment to tell.
void Tframe_credential_edit::load_tv_providers()
{
    // The answer may come after the editor is gone, which the QPointer tells. Leaving the type and
    // returning before the first answer sends a second request; whichever answer comes later finds
    // the box filled and is dropped.
    const auto take = [editor = QPointer(this)](const QList<TMSO> &providers) {
        if (!editor || editor->tv_providers_->count() > 0)
            return;
        QComboBox &box = *editor->tv_providers_;
        for (const TMSO &provider : providers) {
            box.addItem(provider.mso_name, provider.mso_id);
            box.setItemData(box.count() - 1,
                            translate_fmt(u"Adobe multiple-system operator name: %s"_s, {provider.mso_name}),
                            Qt::ToolTipRole);
        }
        // The stored provider couldn't be selected while the box was empty, so it is looked up
        // again now.
        box.setCurrentIndex(box.findData(editor->edit_.edited.ap_mso, Qt::UserRole, Qt::MatchFixedString));
    };
    repo_.list_mso(EMSOSortStyle::sort_by_name, take);
}

// Renews whatever depends on edit_, and has to run after each change to it: has_unsaved_changes()
// reads the verdict stored here and doesn't compute a new one.
void Tframe_credential_edit::check()
{
    verdict_ = check_credential(
        edit_,
        {.exists = [](const QString &path) { return TPath::PathExists(path); },
         .is_netscape_cookies_file = &is_netscape_cookies_file,
         .is_browser_available = [](const QString &browser) { return browser_find(browser).has_value(); }});
    for (const Control &control : controls_) {
        // A control without a mark is set to good, which takes away the mark of an earlier check.
        const auto mark = std::ranges::find(verdict_.marks, control.field, &CredentialVerdict::Mark::field);
        const bool is_marked = mark != verdict_.marks.end();
        mark_field(*control.widget, is_marked ? mark->severity : Severity::good);
    }
    // Within a larger form a good verdict is passed over in silence; the note then gets an empty
    // text.
    const bool is_worth_telling = place_ != Place::part_of_form || verdict_.severity != Severity::good;
    comment_->tell(verdict_.severity, is_worth_telling ? verdict_.comment : QString());
    test_match();

    // In a list of credentials the button closes the window where there is nothing to apply.
    const bool is_item = edit_.mode == item_credential;
    // Revert needs only a change, not a valid one, so a faulty entry can be undone while Apply is
    // not on offer.
    revert_->setEnabled(verdict_.is_changed);
    apply_->setEnabled(!is_item || verdict_.can_apply());
    apply_->setText(is_item || verdict_.can_apply() ? translate(u"Apply"_s) : translate(u"Close"_s));
    // Comes last, so that listeners who read verdict() or credential() get the new state.
    emit checked();
}

// The order of the cases matters: without an address or a pattern there is nothing to say, and an
// invalid expression is reported before a match is tried.
void Tframe_credential_edit::test_match()
{
    const QString address = test_address_->text().trimmed();
    const TCredentialHandler handler(edit_.edited);
    if (address.isEmpty() || edit_.edited.match_string.trimmed().isEmpty())
        test_result_->tell({}, {});
    else if (!handler.regex_is_valid())
        test_result_->tell(Severity::error, translate_fmt(u"RegEx problem: %s"_s, {handler.error_text}));
    else if (handler.matches(address))
        test_result_->tell(Severity::good, translate(u"The test string matched the URL"_s));
    else
        test_result_->tell(Severity::warning, translate(u"The test string has not matched the URL"_s));
}

// The Return key in a field applies what is complete. It reaches no other button.
void Tframe_credential_edit::keyPressEvent(QKeyEvent *event)
{
    const bool is_return = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // QLineEdit passes Return on to its parent, so it arrives here. A key event counts as accepted
    // unless the base class ignores it; leaving out that call keeps it from the dialog, which
    // would press its default button. With nothing to apply the key does nothing.
    if (!is_return || place_ == Place::part_of_form)
        QWidget::keyPressEvent(event);
    else if (has_unsaved_changes())
        emit apply_clicked();
}

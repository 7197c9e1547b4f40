#include "gui/downloads/infos_form.h"

#include "core/files/file_content.h"
#include "core/locale/translation.h"
#include "core/log/log.h"
#include "core/log/secrets.h"
#include "core/paths/file_system.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"
#include "core/settings/fetchora_settings.h"
#include "core/tasks/while_alive.h"
#include "core/tasks/worker.h"
#include "core/text/addresses.h"
#include "core/text/html.h"
#include "engine/model/credential.h"
#include "gui/controls/bubble.h"
#include "gui/controls/file_dialog.h"
#include "gui/controls/height_grip.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/layouts.h"
#include "gui/controls/note.h"
#include "gui/controls/one_line.h"
#include "gui/controls/read_picture.h"
#include "gui/controls/window_parts.h"
#include "gui/credentials/credentials_form.h"
#include "gui/desktop/desktop.h"
#include "gui/downloads/header_edit.h"
#include "gui/downloads/raw_log_view.h"
#include "gui/theme/screen_room.h"

#include <QFileDialog>
#include <QPainter>
#include <QTabBar>
#include <QTabWidget>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize picture_size(144, 81);
constexpr int name_width = 130;
constexpr int longest_heading = 200;
constexpr int longest_error = 600; // the log tab has all of it

enum Tab { general_tab, details_tab, credential_tab, headers_tab, log_tab };

QImage rounded(const QImage &picture)
{
    QImage result(picture.size(), QImage::Format_ARGB32_Premultiplied);
    result.fill(Qt::transparent);
    QPainter painter(&result);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(picture);
    painter.drawRoundedRect(result.rect(), result.height() / 10.0, result.height() / 10.0);
    return result;
}

QString heading(const Tvideo_downloader &item)
{
    return discreet(one_line(item.title().isEmpty() ? item.url() : shown_title(item))).left(longest_heading);
}

// For all pages of the site. A login follows a page to another scheme or port only where the pattern names
// it.
QString site_pattern(const QString &address)
{
    static const QRegularExpression usual(uR"(^https://(?:www\.)?(.*?)(?::443)?$)"_s,
                                          QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression special(uR"(([][(){}*+?|^$\\]))"_s); // as in an IPv6 address
    QString server = strip_url_query(address).section(u'/', 0, 2);
    return server.replace(usual, u"\\1"_s).replace(special, uR"(\\1)"_s);
}

// What yt-dlp or ffmpeg said, to read and to copy.
QWidget *make_error_card(Note *note)
{
    note->setTextInteractionFlags(Qt::TextSelectableByMouse);
    note->setMinimumWidth(1); // a long address is cut rather than widening the window
    QBoxLayout *layout = in_column({note});
    QWidget *group = make_group({}, layout);
    layout->parentWidget()->setProperty("state", u"error"_s);
    return group;
}

QWidget *make_page()
{
    return as_widget(in_column({}));
}

void fill_page(QWidget &page, QWidget *content)
{
    if (const std::unique_ptr<QLayoutItem> former{page.layout()->takeAt(0)})
        delete former->widget();
    page.layout()->addWidget(content);
    content->show(); // at once: a page that is empty for a moment scrolls to its top
}

} // namespace

TInfosForm::TInfosForm(Tvideo_downloader &item, TDownloadRepo &repo, TAppSettings &settings,
                       TnotificationService &questions, QWidget *parent)
    : QDialog(parent),
      item_(item),
      repo_(repo),
      settings_(settings),
      questions_(questions),
      picture_(make_picture()),
      heading_(make_paragraph({}, u"heading"_s)),
      error_(new Note),
      error_card_(make_error_card(error_)),
      tabs_(new QTabWidget),
      general_{make_page()},
      details_{make_page()},
      message_(new Note)
{
    setAttribute(Qt::WA_DeleteOnClose);
    QBoxLayout *layout = frame_window(*this, heading_, Frameless::Edges::resizable, picture_);
    setWindowTitle(translate(u"MEDIA INFO"_s));
    connect(&item, &Tvideo_downloader::removed, this, [this] { done(Rejected); });
    connect(&item, &Tvideo_downloader::OnYdlThumbnailReceived, this, &TInfosForm::show_picture);
    connect(&item, &Tvideo_downloader::OnYdlOperation, this, &TInfosForm::show_item);

    layout->addWidget(error_card_);
    tabs_->addTab(make_scrolled(general_.widget), translate(u"General"_s));
    tabs_->addTab(make_scrolled(details_.widget), translate(u"Details"_s));
    tabs_->addTab(make_credential(), translate(u"Credential"_s));
    tabs_->addTab(make_headers(), translate(u"Headers"_s));
    tabs_->addTab(make_page(), translate(u"Log"_s));
    layout->addWidget(tabs_, 1);
    show_item();
    show_picture();

    QPushButton *close = make_button(translate(u"Close"_s), {}, [this] { reject(); });
    close->setDefault(true);
    layout->addLayout(in_row({{message_, 1}, free_room(), close}));
    close->setVisible(!is_low(*screen())); // there the cross has to do
    close->setFocus();
    resize(620, 680);
}

// What the user is changing, the credential and the headers, stays as it is.
void TInfosForm::show_item()
{
    heading_->setText(heading(item_));
    const QString error = in_error_state(item_.state()) ? item_.error() : QString();
    error_->tell(Severity::error, without_secrets(error).trimmed().right(longest_error));
    error_card_->setVisible(!error.isEmpty());

    show_facts(general_, general_facts(item_));
    tabs_->tabBar()->setVisible(!item_.is_playlist());
    if (item_.is_playlist())
        return tabs_->setCurrentIndex(general_tab);
    show_facts(details_, detail_facts(item_));
    fill_page(*tabs_->widget(log_tab), make_log());
    tabs_->setTabVisible(log_tab, !item_.raw_log().isEmpty());
}

// Someone may be reading or copying there.
void TInfosForm::show_facts(FactsPage &page, const QList<MediaFacts> &groups)
{
    if (std::exchange(page.shown, groups) != groups)
        fill_page(*page.widget, make_facts(groups));
}

void TInfosForm::show_picture()
{
    picture_->setVisible(!item_.thumbnail_path().isEmpty());
    if (picture_->isHidden())
        return;
    const qreal ratio = qMax(2.0, devicePixelRatio()); // an icon is made smaller, but never larger
    const auto read = [path = item_.thumbnail_path(), size = picture_size * ratio] {
        return rounded(read_picture(path, size));
    };
    run_on_worker(this, read, [this, ratio](QImage image) {
        image.setDevicePixelRatio(ratio);
        picture_->setIcon(QPixmap::fromImage(image));
    });
}

QToolButton *TInfosForm::make_picture()
{
    auto *picture = new QToolButton;
    picture->setProperty("role", u"picture"_s);
    picture->setToolTip(translate(u"Open the picture in the browser"_s));
    picture->setAccessibleName(picture->toolTip());
    picture->setFocusPolicy(Qt::StrongFocus);
    picture->setIconSize(is_low(*screen()) ? picture_size * 2 / 3 : picture_size);
    connect(picture, &QToolButton::clicked, this, [this] {
        if (const auto &pictures = item_.metainfo().thumbnails; !pictures.isEmpty())
            open_web_address(pictures.first().url);
    });

    auto *save = icon_button(u"save"_s, translate(u"Save the picture"_s), [this, picture] {
        save_file(
            *picture, translate(u"Select location to save the thumbnail image"_s),
            TPath::MakeValidFileNameOnly(item_.title()) + ".png"_L1,
            [source = item_.thumbnail_path()](const QString &path) { return QImage(source).save(path); },
            translatable(u"Thumbnail image saved to disk in \"%s\"."_s),
            translatable(u"Unable to write thumbnail image to \"%s\""_s));
    });

    auto *layout = new QVBoxLayout(picture);
    layout->addWidget(save, 0, Qt::AlignBottom | Qt::AlignRight);
    return picture;
}

QWidget *TInfosForm::make_facts(const QList<MediaFacts> &groups)
{
    QBoxLayout *layout = in_column({});
    for (const MediaFacts &group : groups) {
        auto *grid = new QGridLayout;
        grid->setVerticalSpacing(4);
        grid->setColumnMinimumWidth(0, name_width);
        grid->setColumnStretch(1, 1);
        for (const MediaFact &fact : group.facts) {
            const int row = grid->rowCount();
            QLabel *name = make_paragraph(fact.name, u"second"_s);
            grid->addWidget(name, row, 0);
            if (fact.kind == MediaFact::Kind::long_text) {
                auto *text = new QPlainTextEdit(fact.value);
                text->setReadOnly(true);
                text->setTabChangesFocus(true);
                text->setAccessibleName(fact.name);
                text->setFixedHeight(68);
                grid->setAlignment(name, Qt::AlignTop);
                name->setContentsMargins(0, 12, 0, 0); // beside the first line
                grid->addWidget(text, row, 1, 1, 2);
                grid->addWidget(new HeightGrip(text, 34, 1000), row + 1, 1, 1, 2);
                continue;
            }
            grid->addWidget(make_value(discreet(one_line(fact.value)), fact.name), row, 1);
            if (fact.kind == MediaFact::Kind::web_address)
                grid->addWidget(icon_button(u"globe"_s, translate(u"Open in the browser"_s),
                                            [address = fact.value] { open_web_address(address); }),
                                row, 2);
            else if (fact.kind == MediaFact::Kind::file)
                grid->addWidget(icon_button(u"folder"_s, translate(u"Show the file"_s),
                                            [this, path = fact.value] { show_file(path); }),
                                row, 2);
        }
        layout->addWidget(make_group(group.title, grid));
    }
    layout->addStretch();
    return as_widget(layout);
}

void TInfosForm::show_file(const QString &path)
{
    const auto take = [this, path](bool is_there) {
        if (is_there)
            return show_in_finder({path});
        questions_.PushNotification({
            .uid = u"path_not_found"_s,
            .title = translate(u"Warning!"_s),
            .body = translate_fmt(
                u"<div>There is no file \"%s\".</div><div>Download it first, or again if it has gone.</div>"_s,
                {html_encode(path)}),
        });
    };
    run_on_worker(
        this, [path] { return TPath::PathExists(path); }, take);
}

QWidget *TInfosForm::make_credential()
{
    credential_ = new Tframe_credential_edit(repo_, Tframe_credential_edit::Place::tab);
    credential_->start_item_editor(item_);
    connect(credential_, &Tframe_credential_edit::apply_clicked, this, &TInfosForm::save_credential);
    connect(credential_, &Tframe_credential_edit::edit_as_setting_clicked, this,
            &TInfosForm::edit_as_setting);
    return credential_;
}

// Makes the credential one for all addresses of the site.
void TInfosForm::edit_as_setting()
{
    const QString address = without_login(item_.login_page());
    GlobalCredential edited{.list = settings_.value(setting::auth_credentials),
                            .test_address = discreet(address),
                            .draft = item_.credential()};
    QString &name = edited.draft.friendly_name;
    edited.index = name.isEmpty() ? edited.list.size() : credential_index(edited.list, name);
    if (edited.index == edited.list.size()) {
        name = QUrl(address).host();
        edited.draft.match_string = site_pattern(address);
    }

    const auto apply = [this, address](const TCredential &credential) {
        const bool is_stored = store_global(settings_, credential);
        // A download that was refused may be at work with it already.
        const bool has_it = same_as(item_.credential(), credential, true);
        if (!is_stored || (!has_it && !item_.update_credentials(credential, address)))
            message_->tell_refusal();
        credential_->start_item_editor(item_);
    };
    edit_global(repo_, edited, apply, this);
}

QWidget *TInfosForm::make_headers()
{
    headers_ = new HeaderEdit;
    headers_->setMinimumHeight(34);
    headers_->set_headers(item_.request().headers);
    connect(headers_, &QPlainTextEdit::textChanged, this, &TInfosForm::refresh_headers);
    headers_warning_ = new Note;
    revert_headers_ =
        make_button(translate(u"Revert"_s), {}, [this] { headers_->set_headers(item_.request().headers); });
    apply_headers_ = make_button(translate(u"Apply changes"_s), u"primary"_s, [this] { apply_headers(); });

    QBoxLayout *buttons = in_row({free_room(), revert_headers_, apply_headers_});
    QWidget *content = as_widget(in_column({make_paragraph(translate(u"EXTRA HEADERS"_s), u"group"_s),
                                            {headers_, 1},
                                            headers_warning_,
                                            buttons}));
    refresh_headers();
    return content;
}

void TInfosForm::refresh_headers()
{
    const bool is_changed = headers_->is_changed();
    const QString warning = translate(
        u"Use it at your own risk.\nModification of headers must be done only if you perfectly know what you are doing."_s);
    headers_warning_->tell(Severity::warning, is_changed ? warning : QString());
    revert_headers_->setEnabled(is_changed);
    apply_headers_->setEnabled(is_changed);
}

bool TInfosForm::apply_headers()
{
    const bool is_stored = item_.update_headers(headers_->headers());
    if (is_stored)
        headers_->set_headers(item_.request().headers);
    else
        message_->tell_refusal();
    return is_stored;
}

QWidget *TInfosForm::make_log()
{
    const QList<TrawLogEntry> entries = item_.raw_log();
    QPushButton *save = make_button(translate(u"Save"_s), {}, [this, entries] {
        const QString film = item_.final_path().isEmpty() ? u"Fetchora"_s : item_.final_path();
        save_file(
            *tabs_->tabBar(), translate(u"Select location to save the raw log file"_s),
            TPath::ChangeExtension(film, u".rawlog.txt", TPath::Dot::Last),
            [entries](const QString &path) { return TFile::WriteTextFile(path, raw_log_text(entries)); },
            translatable(u"Raw log saved to disk in \"%s\"."_s),
            translatable(u"Unable to write raw log file to \"%s\""_s));
    });
    auto *log =
        new RawLogView(entries, [save] { show_bubble(translate(u"Raw log copied to clipboard."_s), *save); });
    return as_widget(in_column(
        {make_paragraph(translate(u"RAW LOG"_s), u"group"_s), {log, 1}, {save, 0, Qt::AlignRight}}));
}

void TInfosForm::save_file(QWidget &source, const QString &title, const QString &name,
                           const std::function<bool(const QString &path)> &write, const QString &success,
                           const QString &failure)
{
    QFileDialog *dialog = file_dialog(this, title);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->selectFile(name);
    connect(dialog, &QFileDialog::fileSelected, this, [=, this, &source](const QString &path) {
        const auto tell = [=, this, &source](bool is_written) {
            if (is_written)
                return show_bubble(translate_fmt(success, {path}), source);
            log_event(LK_ERROR, failure, path);
            message_->tell(Severity::error, translate_fmt(failure, {path}));
        };
        run_on_worker(
            this, [write, path] { return write(path); }, tell);
    });
    dialog->open();
}

void TInfosForm::reject()
{
    if (credential_->has_unsaved_changes() || headers_->is_changed())
        ask_to_save();
    else
        QDialog::reject();
}

void TInfosForm::ask_to_save()
{
    if (std::exchange(is_asking_, true))
        return;
    raise(); // the question is about what it shows, and others may lie over it
    const auto take = [this](const TAnswer &given) {
        is_asking_ = false;
        if (given.modal_result == answer::No || (given.modal_result == answer::Yes && save()))
            done(Rejected);
    };
    questions_.PushNotification({
        .uid = u"downloaditem_unsaved_changes"_s,
        .title = translate(u"Unsaved changes"_s),
        .body = translate(
            u"<div>Credential or headers has been modified.</div><div>Do you want to save the changes ?</div>"_s),
        .dialog_buttons = {standard_button(answer::Yes), standard_button(answer::No),
                           standard_button(answer::Cancel)},
        .completed = while_alive(this, take),
        .is_immediate = true, // whoever closes this window can wait for the answer
    });
}

bool TInfosForm::save()
{
    return (!headers_->is_changed() || apply_headers()) &&
           (!credential_->has_unsaved_changes() || save_credential());
}

bool TInfosForm::save_credential()
{
    const bool is_saved = credential_->finish_item_editor(item_, settings_);
    if (is_saved)
        item_.try_again();
    return is_saved;
}

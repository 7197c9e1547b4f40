#include "gui/downloads/advanced_add.h"

#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "core/text/addresses.h"
#include "engine/repository/repo_settings.h"
#include "gui/controls/dropped.h"
#include "gui/controls/height_grip.h"
#include "gui/controls/layouts.h"
#include "gui/controls/note.h"
#include "gui/controls/path_edit.h"
#include "gui/controls/switch.h"
#include "gui/controls/wheel_guard.h"
#include "gui/controls/window_parts.h"
#include "gui/credentials/credential_editor.h"
#include "gui/downloads/header_edit.h"

#include <QComboBox>
#include <QDragEnterEvent>
#include <QMimeData>
#include <QScreen>
#include <QScrollArea>
#include <QtConcurrent>

using namespace Qt::StringLiterals;
using enum EGPCheckResult;

namespace {

// Takes the address alone out of what is dropped on it.
class AddressEdit : public QLineEdit {
public:
    using QLineEdit::QLineEdit;

protected:
    void dragEnterEvent(QDragEnterEvent *event) override
    {
        accept_as_link(*event, may_be_address(*event->mimeData()));
    }
    void dropEvent(QDropEvent *event) override
    {
        accept_as_link(*event, may_be_address(*event->mimeData()));
        read_addresses(*event->mimeData(), this, [this](const QString &text) {
            if (const QString address = extract_first_url(text); !address.isEmpty())
                setText(address);
        });
    }
};

// Takes the height of what it shows whenever that changes, within bounds. In between the user may choose one.
class FittedArea : public QScrollArea {
public:
    static constexpr int least = 100;
    static constexpr int most = 400;

    explicit FittedArea(QWidget *content) { scroll_down(*this, content); }

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Resize) {
            const int wanted = widget()->heightForWidth(width());
            if (std::exchange(wanted_, wanted) != wanted)
                setFixedHeight(qBound(least, wanted, most));
        }
        return QScrollArea::event(event);
    }

private:
    int wanted_ = 0;
};

void show_hint(QLabel &label, const FieldCheck &check)
{
    label.setText(check.hint);
    label.setVisible(!check.hint.isEmpty());
    mark_field(label, check.severity);
}

} // namespace

TFormAdvancedAdd::TFormAdvancedAdd(TDownloadRepo &repo, const TAppSettings &settings, const QString &address,
                                   const Add &add, QWidget *parent)
    : QDialog(parent), repo_(repo), settings_(settings)
{
    setAttribute(Qt::WA_DeleteOnClose);
    QBoxLayout *layout =
        frame_window(*this, translate(u"ADVANCED ADD DOWNLOAD"_s), Frameless::Edges::resizable);

    credential_ = new Tframe_credential_edit(repo, Tframe_credential_edit::Place::part_of_form);
    headers_ = new HeaderEdit;
    headers_->setFixedHeight(80);
    auto *credential_area = new FittedArea(credential_);
    auto *credential_grip = new HeightGrip(credential_area, FittedArea::least, FittedArea::most);
    QBoxLayout *headers = in_column({headers_, new HeightGrip(headers_, 68, 3000)});
    QBoxLayout *groups =
        in_column({make_source(address), make_settings(), in_column({credential_area, credential_grip}, 0),
                   make_group(translate(u"EXTRA HTTP HEADERS (key:value)"_s), headers), free_room()},
                  14);
    layout->addWidget(make_scrolled(as_widget(groups)), 1);

    QPushButton *cancel = make_button(translate(u"Cancel"_s), u"quiet"_s, [this] { reject(); });
    start_ = make_button(translate(u"Start analyse"_s), u"primary"_s, [this, add] {
        add(make_item());
        accept();
    });
    start_->setDefault(true);
    layout->addLayout(in_row({free_room(), cancel, start_}));

    for (const QLineEdit *edit : {source_, name_})
        connect(edit, &QLineEdit::textChanged, this, &TFormAdvancedAdd::check_edit);
    connect(folder_, &QLineEdit::textChanged, this, &TFormAdvancedAdd::check_folder);
    connect(&folder_check_, &QFutureWatcherBase::finished, this, [this] {
        folder_verdict_ = folder_check_.result();
        check_edit();
    });
    connect(credential_, &Tframe_credential_edit::checked, this, &TFormAdvancedAdd::check_edit);
    connect(source_, &QLineEdit::textChanged, this, &TFormAdvancedAdd::match_credential);
    match_credential();
    check_folder();
    source_->setFocus();
    setMinimumSize(QSize(410, 500).boundedTo(screen()->availableSize()));
    resize(543, 630);
}

QWidget *TFormAdvancedAdd::make_source(const QString &address)
{
    source_ = new AddressEdit(address);
    source_->setPlaceholderText(translate(u"Enter the link (URL) you want to analyse for download"_s));
    source_->setToolTip(translate(u"Link to the content to be downloaded."_s));
    source_->setAccessibleName(source_->toolTip());
    return make_group(translate(u"SOURCE LINK"_s), in_column({source_}));
}

QWidget *TFormAdvancedAdd::make_settings()
{
    const QString folder_prompt =
        translate(u"Enter the target directory in which the download will be written"_s);
    folder_ = new PathEdit(PathEdit::Kind::folder, folder_prompt);
    folder_->setText(settings_.value(setting::target_folder));
    folder_->setPlaceholderText(folder_prompt);
    folder_->setAccessibleName(folder_prompt);
    folder_->setToolTip(translate(
        u"Decide the directory in which the final file name will be written. This directory must be writable."_s));
    name_ = new QLineEdit;
    name_->setPlaceholderText(translate(u"Final file name, leave empty for automatic"_s));
    name_->setToolTip(translate(u"Name of the final file"_s));
    name_->setAccessibleName(name_->toolTip());
    profile_ = new QComboBox;
    new WheelGuard(profile_);
    for (const TOptionChoice &choice : settings_.description(setting::conversion_profile.name).choices) {
        profile_->addItem(translate(choice.title), int(*choice.value.get<EConversionProfile>()));
        profile_->setItemData(profile_->count() - 1, translate(choice.hint), Qt::ToolTipRole);
    }
    profile_->setCurrentIndex(profile_->findData(int(settings_.value(setting::conversion_profile))));
    profile_->setToolTip(translate(
        u"Select the target format for the downloaded file. Please not that conversion may take a very long time."_s));
    profile_->setAccessibleName(translate(u"Conversion profile"_s));

    const auto make_switch = [](const QString &text, const QString &hint, bool is_on) {
        auto *box = new Switch(text);
        box->setToolTip(hint);
        box->setChecked(is_on);
        return box;
    };
    prefer_playlist_ = make_switch(
        translate(u"Prefer Playlist"_s),
        translate(
            u"If a playlist can be found at the given link, use it. Otherwise download single video."_s),
        false);
    normalize_ = make_switch(translate(u"Loudness normalize"_s),
                             translate(u"Apply EBU r128 loudness normalisation to audio."_s),
                             settings_.value(setting::audio_normalize));
    autostart_ =
        make_switch(translate(u"Auto start download"_s),
                    translate(u"Automatically start to download the video once the analysis in completed."_s),
                    settings_.value(setting::autostart_download));

    folder_hint_ = make_paragraph({}, u"second"_s);
    name_hint_ = make_paragraph({}, u"second"_s);
    QBoxLayout *fields = in_column(
        {folder_, folder_hint_, name_, name_hint_, profile_, prefer_playlist_, normalize_, autostart_}, 8);
    return make_group(translate(u"SETTINGS"_s), fields);
}

// What belongs to one site is nothing for another.
void TFormAdvancedAdd::match_credential()
{
    const QString address = extract_first_url(source_->text());
    if (!credential_->verdict().is_changed)
        credential_->start_item_editor(repo_.credentials().match_credential(address, address).credential);
}

// On a worker, because it asks the disk.
void TFormAdvancedAdd::check_folder()
{
    folder_check_.setFuture(QtConcurrent::run(check_target_folder, folder_->text()));
}

void TFormAdvancedAdd::check_edit()
{
    const FieldCheck source = check_source(source_->text());
    const FieldCheck name = check_final_name(name_->text());
    mark_field(*source_, source.severity);
    mark_field(*folder_, folder_verdict_.severity);
    mark_field(*name_, name.severity);
    show_hint(*folder_hint_, folder_verdict_);
    show_hint(*name_hint_, name);
    start_->setEnabled(source.result == ok && folder_verdict_.result == ok &&
                       credential_->verdict().result == ok);
}

std::unique_ptr<Tvideo_downloader> TFormAdvancedAdd::make_item() const
{
    auto item = repo_.create_unreferenced_downloader(extract_first_url(source_->text()));
    item->set_target_folder(folder_->text().trimmed());
    if (credential_->verdict().is_changed) // else the settings know, or the address itself
        item->update_credentials(credential_->credential(), item->url());
    if (const QString headers = headers_->headers(); !headers.isEmpty())
        item->update_headers(headers);
    if (const QString name = name_->text().trimmed(); !name.isEmpty())
        item->set_final_name(name);
    apply_defaults(*item, settings_);
    item->set_target_container(container_for(EConversionProfile(profile_->currentData().toInt())));
    item->set_prefer_playlist(prefer_playlist_->isChecked());
    item->set_audio_normalize(normalize_->isChecked());
    const bool starts = autostart_->isChecked();
    if (starts != settings_.value(setting::autostart_download))
        item->set_title_start(starts ? TitleStart::by_itself : TitleStart::by_hand);
    item->set_autostart(starts);
    return item;
}

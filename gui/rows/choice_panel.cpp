/*
 * Puts three drop-down lists in a row and keeps them in step with one download. The download holds
 * the truth: lists are filled from it, a user's choice is written to it at once, and what it made
 * of that is read back. A new container refills the formats, and the progress of fetching
 * subtitles refills the subtitles. Both the download and the host are held by reference, so they
 * must outlive the panel.
 */
#include "gui/rows/choice_panel.h"

#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "core/types/enum_names.h"
#include "engine/item/video_downloader.h"
#include "gui/controls/choice_box.h"
#include "gui/controls/label.h"
#include "gui/controls/layouts.h"
#include "gui/controls/wheel_guard.h"
#include "gui/rows/row_host.h"
#include "gui/rows/subtitle_picker.h"

#include <QAbstractItemView>
#include <QCoreApplication>
#include <QLineEdit>
#include <QStatusTipEvent>
#include <QTextDocumentFragment>

using namespace Qt::StringLiterals;

namespace {

// Tells the status line what the entry is that the user is at, as long as the list is open.
class EntryHints : public QObject {
public:
    // The box is the parent: it deletes this object, and it is also where the tips are sent.
    explicit EntryHints(QComboBox *box) : QObject(box)
    {
        box->view()->installEventFilter(this);
        // The tool tip is read as HTML and loses its tags here, since the status line gets plain
        // text.
        connect(box, &QComboBox::highlighted, this, [this, box](int index) {
            if (box->view()->isVisible())
                tell(QTextDocumentFragment::fromHtml(box->itemData(index, Qt::ToolTipRole).toString())
                         .toPlainText());
        });
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        // The list has closed, so an empty tip clears the line. The event itself goes on to the
        // view.
        if (event->type() == QEvent::Hide)
            tell({});
        return false;
    }

private:
    void tell(const QString &hint) const
    {
        // Qt passes a status tip up through the parents until one accepts it, so the box needn't
        // know the window. It is delivered before sendEvent() returns, which lets it live on the
        // stack.
        QStatusTipEvent tip(hint);
        QCoreApplication::sendEvent(parent(), &tip);
    }
};

// Clearing also drops the current entry, so the caller has to set it again afterwards. A list
// without choices hides its box.
void fill(QComboBox &box, const RowChoices &choices)
{
    box.clear();
    for (const RowChoice &choice : choices) {
        box.addItem(choice_flag(choice), choice.text, choice.value);
        // addItem() takes no tool tip, so it is set on the entry just added, which is the last
        // one.
        box.setItemData(box.count() - 1, plain_tool_tip(choice.hint), Qt::ToolTipRole);
    }
    box.setVisible(!choices.isEmpty());
    box.setSizeAdjustPolicy(QComboBox::AdjustToContents);
}

} // namespace

ChoicePanel::ChoicePanel(Tvideo_downloader &item, const RowHost &host)
    : item_(item),
      host_(host),
      formats_(new ChoiceBox),
      subtitles_(new TComboLang(Eselectmethod::checkbox)),
      containers_(new ChoiceBox)
{
    lay_out(*this, in_row({formats_, subtitles_, containers_, free_room()}));
    for (QComboBox *box : QList<QComboBox *>{formats_, subtitles_, containers_}) {
        new EntryHints(box);
        new WheelGuard(box);
    }
    formats_->setPlaceholderText(translate(u"Automatic"_s)); // for a format that has a better twin
    formats_->setAccessibleName(translate(u"Format"_s));
    subtitles_->lineEdit()->setPlaceholderText(translate(u"No subtitles"_s));
    subtitles_->setAccessibleName(translate(u"Subtitles"_s));
    containers_->setAccessibleName(translate(u"Conversion"_s));

    fill_formats();
    fill_subtitles();
    fill(*containers_, container_choices(host_.settings));
    show_container();
    // activated comes only from the user, not from setCurrentIndex(). Refilling the list therefore
    // never writes a format back to the download.
    connect(formats_, &QComboBox::activated, this,
            [this] { item_.select_download_ids(formats_->currentData().toString(), false); });
    connect(subtitles_, &TComboLang::languages_changed, this,
            [this](const QString &languages) { item_.set_subtitle_languages(languages); });
    connect(containers_, &QComboBox::activated, this, &ChoicePanel::choose_container);

    // Each signal rebuilds the list, because the states of its entries depend on the flag. One
    // subtitle that has arrived leaves the flag on, as others may still be under way.
    const auto follow_fetch = [this](bool is_fetching) {
        is_fetching_subtitles_ = is_fetching;
        fill_subtitles();
    };
    connect(&item_, &Tvideo_downloader::OnYdlSubtitlesStart, this, [=] { follow_fetch(true); });
    connect(&item_, &Tvideo_downloader::OnYdlSubtitleReceived, this, [=] { follow_fetch(true); });
    connect(&item_, &Tvideo_downloader::OnYdlSubtitlesDone, this, [=] { follow_fetch(false); });
}

void ChoicePanel::fill_formats()
{
    if (!item_.is_playlist()) {
        const RowChoices formats = format_choices(item_.metainfo(), item_.format(), item_.target_container());
        fill(*formats_, formats);
        // An index of -1 leaves nothing selected, and the box shows its placeholder.
        return formats_->setCurrentIndex(
            chosen_format(formats, item_.metainfo(), item_.format(), item_.target_container()));
    }
    fill(*formats_, resolution_choices(host_.settings));
    // A playlist's format is looked up among the names of resolutions. Where it is none of them,
    // the resolution from the settings is shown, without being written to the download.
    const int chosen = formats_->findData(item_.format());
    const QString preset = enum_value_to_name(host_.settings.value(setting::target_resolution));
    formats_->setCurrentIndex(chosen >= 0 ? chosen : formats_->findData(preset));
}

void ChoicePanel::fill_subtitles()
{
    const bool with_automatic = host_.settings.value(setting::automatic_subtitles);
    const RowChoices choices = item_.is_playlist() ? subtitle_choices_of_playlists()
                                                   : subtitle_choices(item_.metainfo(), item_.progress(),
                                                                      with_automatic, is_fetching_subtitles_);
    QList<TLangItem> items;
    for (const RowChoice &choice : choices)
        items += subtitle_item(choice);
    subtitles_->set_items(items);
    // The selection is kept by the download, not by the list, so it is set anew after every
    // refill.
    subtitles_->set_languages(item_.subtitle_languages());
    subtitles_->setToolTip(subtitle_picker_hint(choices));
    subtitles_->setVisible(!choices.isEmpty());
}

void ChoicePanel::show_container()
{
    // The entries carry the names of containers as strings, so the value is turned into such a
    // string to be found.
    containers_->setCurrentIndex(
        containers_->findData(QString(enum_value_to_name(item_.target_container()))));
}

void ChoicePanel::choose_container(int index)
{
    const etarget_container before = item_.target_container();
    const QString chosen = containers_->itemData(index).toString();
    // A name that stands for no container keeps the present one.
    item_.set_target_container(enum_name_to_value<etarget_container>(chosen).value_or(before));
    show_container(); // it may refuse another one
    if (item_.target_container() == before)
        return;
    // Which formats are offered, and which one is chosen, depends on the container. Where that
    // stayed the same, the list is left alone.
    fill_formats();
}

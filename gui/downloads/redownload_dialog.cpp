/*
 * Asks whether a download that is already there should be made again, and hands the answer on as a
 * bool. The dialog offers four choices, two of which accept and two reject. ask_redownload passes
 * a function that builds the dialog to the notification service, so the dialog is made when the
 * service asks for it, and the answer arrives later through the callback.
 */
#include "gui/downloads/redownload_dialog.h"

#include "core/locale/translation.h"
#include "core/tasks/while_alive.h"
#include "gui/controls/choice_list.h"
#include "gui/controls/window_parts.h"
#include "gui/desktop/desktop.h"

#include <QBoxLayout>

using namespace Qt::StringLiterals;

TFrmRedownload::TFrmRedownload(Tvideo_downloader &item, QWidget *parent) : QDialog(parent)
{
    QBoxLayout *layout =
        frame_window(*this, translate(u"Re-download already downloaded content"_s), Frameless::Edges::fixed);
    layout->addWidget(make_paragraph(translate(
        u"You are about to re-download a video/audio that is already downloaded. Are you sure you want to do this ?"_s)));
    layout->addWidget(make_value(item.final_path(), translate(u"Final path:"_s)));

    auto *choices = new ChoiceList;
    choices->add(
        translate(u"Yes, proceed with a new name"_s),
        translate(
            u"A new name for the downloaded content will be generated so the already downloaded content will not be lost"_s),
        [this, &item, choices] {
            // The new name arrives by callback, so the choices are shut until then and no second
            // one can be made. while_alive ties the callback to this dialog, which may be closed
            // before.
            choices->setEnabled(false);
            item.suggest_new_name(while_alive(this, [this] { accept(); }));
        });
    // Accepts at once and leaves the name as it is.
    choices->add(translate(u"Yes, ask me when completed"_s),
                 translate(u"When the new download will be completed, ask me what to do"_s),
                 [this] { accept(); });
    choices->add(translate(u"No, show me the target"_s),
                 translate(u"Open the folder in which the already downloaded content is stored."_s),
                 [this, &item] {
                     // Showing the folder counts as a no, so the download isn't started again.
                     show_in_finder({item.final_path()});
                     reject();
                 });
    choices->add(translate(u"No, don't re-start download"_s), translate(u"Don't retry to download"_s),
                 [this] { reject(); });
    layout->addWidget(choices);
    choices->setFocus();
    // The choices above use the item by reference, so the dialog can't stay open after it is
    // removed.
    connect(&item, &Tvideo_downloader::removed, this, &QDialog::reject);
}

void ask_redownload(TnotificationService &questions, Tvideo_downloader &item,
                    const std::function<void(bool yes)> &answer)
{
    // The item may be gone by the time the dialog is wanted. The QPointer is null then, and no
    // dialog is made. Any result other than Ok reaches the caller as false.
    questions.PushNotification({
        .uid = u"redownload"_s,
        .dialog = [item = QPointer(&item)](QWidget *parent) -> QDialog * {
            return item ? new TFrmRedownload(*item, parent) : nullptr;
        },
        .completed = [answer](const TAnswer &given) { answer(given.modal_result == answer::Ok); },
    });
}

/*
 * Deletes a download, at once if it keeps no recording and otherwise only after the user has
 * agreed. Both ways end in the same call of delete_item.
 */
#include "gui/downloads/removal.h"

#include "core/locale/translation.h"
#include "core/tasks/while_alive.h"

using namespace Qt::StringLiterals;

void remove_download(TnotificationService &questions, Tvideo_downloader &item)
{
    if (!item.keeps_recording())
        return void(item.delete_item(true, false));
    // The call returns before there is an answer. The callback is bound to the item, which may be
    // deleted while the question is open. Any answer but Yes leaves the download as it is.
    questions.PushNotification({
        .uid = u"remove_recording"_s,
        .title = translate(u"Delete the recording?"_s),
        .body = translate(u"This download holds a recording that is not saved yet and can't be made again. "
                          "To save it, keep the download and start it."_s),
        .dialog_buttons = {create_button(translate(u"Keep it"_s), answer::No),
                           create_button(translate(u"Delete the recording"_s), answer::Yes)},
        .completed = while_alive(&item,
                                 [&item](const TAnswer &given) {
                                     if (given.modal_result == answer::Yes)
                                         item.delete_item(true, false);
                                 }),
    });
}

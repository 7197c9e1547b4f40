/*
 * Puts together the body of a question from several texts, and a whole question from a set of
 * answers.
 */
#include "gui/questions/notification_instance.h"

#include "core/locale/retranslation.h"
#include "core/text/html.h"

using namespace Qt::StringLiterals;

QString paragraphs(const QStringList &texts)
{
    return compose([texts] {
        QString html;
        // The untranslated text decides, so a translation can't change whether the paragraph is
        // added.
        for (const QString &text : texts)
            html += untranslated(text).startsWith(u'<') ? retranslate(text)
                                                        : html_element(u"p"_s, retranslate(text));
        return html;
    });
}

TNotificationInstance build_message_dialog(const QString &uid, const QString &title, const QString &body,
                                           const std::set<int> &answers, QLatin1StringView ioption)
{
    using namespace answer;
    TNotificationInstance question{.uid = uid, .title = title, .body = body, .ioption = ioption};
    // The set is sorted by number and would put Cancel (2) before Yes (6). Answers not listed
    // here, such as TryAgain, get no button.
    for (const int offered : {Yes, No, Ok, Cancel, Abort, Retry, Ignore, All, NoToAll, YesToAll, Help, Close})
        if (answers.contains(offered))
            question.dialog_buttons += standard_button(offered);
    return question;
}

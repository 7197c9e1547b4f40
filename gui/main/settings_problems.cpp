#include "gui/main/settings_problems.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/log/log.h"
#include "core/text/html.h"
#include "gui/questions/notification_service.h"

using namespace Qt::StringLiterals;

namespace {

QString load_text(const SettingsLoad &load)
{
    QString text = translate(u"The settings could not be read, so the program's own are in use."_s);
    if (!load.defaulted.isEmpty())
        text = translate_fmt(u"These settings could not be read: %s."_s, {load.defaulted.join(u", "_s)});
    if (!load.kept_as.isEmpty())
        text =
            join_texts({text, translate_fmt(u"The old file is kept as \"%s\"."_s, {load.kept_as})}, u" "_s);
    return text;
}

TNotificationInstance notice(const QString &uid, const QString &text)
{
    return {.uid = uid, .title = translate(u"Settings"_s), .body = derive(text, html_encode)};
}

} // namespace

void SettingsProblems::take_load(const SettingsLoad &load)
{
    if (load.error != 0)
        log_event(LK_ERROR, u"The settings can't be read: %s"_s, qt_error_string(load.error));
    else if (!load.kept_as.isEmpty())
        log_event(LK_ERROR, u"The settings file is damaged (%s). It is kept as \"%s\"."_s,
                  load.defaulted.isEmpty() ? u"all of it"_s : load.defaulted.join(u", "_s), load.kept_as);
    else
        return;
    bad_load_ = load;
    tell();
}

void SettingsProblems::take_save_error(int error)
{
    log_event(LK_ERROR, u"The settings can't be saved: %s"_s, qt_error_string(error));
    save_error_ = error;
    tell();
}

void SettingsProblems::tell_through(TnotificationService &questions)
{
    questions_ = &questions;
    tell();
}

void SettingsProblems::tell()
{
    if (!questions_)
        return;
    if (const auto load = std::exchange(bad_load_, {}))
        questions_->PushNotification(notice(u"settings_problem"_s, load_text(*load)));
    if (const int error = std::exchange(save_error_, 0))
        questions_->PushNotification(notice(
            u"settings_not_saved"_s,
            translate_fmt(
                u"The settings could not be saved (%s). What was changed holds only until the program ends."_s,
                {qt_error_string(error)})));
}

#include "core/locale/amount_text.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/text/format.h"

using namespace Qt::StringLiterals;

QString size_in_mb_text(qint64 bytes)
{
    constexpr qint64 mebibyte = 1 << 20;
    const QString number = bytes >= mebibyte ? format_safe(u"%u", {bytes / mebibyte})
                                             : format_safe(u"%.2f", {double(bytes) / mebibyte});
    return join_texts({number, translate(u"MB."_s)}, u" "_s);
}

QString file_size_text(qint64 bytes)
{
    return bytes < 100'000 ? translate_fmt(u"%.0f kB"_s, {double(bytes) / (1 << 10)})
                           : translate_fmt(u"%.1f Mb"_s, {double(bytes) / (1 << 20)});
}

QString duration_text(qint64 seconds)
{
    constexpr qint64 minute = 60;
    constexpr qint64 hour = 60 * minute;
    constexpr qint64 day = 24 * hour;
    constexpr qint64 year = 365 * day;
    constexpr qint64 month = year / 12;
    if (seconds < 0)
        return u"-"_s;
    if (seconds < 90)
        return translate_fmt(u"%d Second(s)"_s, {seconds});
    if (seconds < 90 * minute)
        return translate_fmt(u"%d Minute(s)"_s, {seconds / minute});
    if (seconds < 30 * hour)
        return translate_fmt(u"%d Hour(s)"_s, {seconds / hour});
    if (seconds < 30 * day)
        return translate_fmt(u"%d Day(s)"_s, {seconds / day});
    if (seconds < 18 * month)
        return translate_fmt(u"%d Month(s)"_s, {qMax<qint64>(seconds / month, 1)});
    return translate_fmt(u"%d Year(s)"_s, {seconds / year});
}

QString clock_time(double seconds)
{
    const auto whole = qint64(seconds);
    if (whole < 1)
        return {};
    return format_safe(u"%.2d:%.2d:%.2d", {whole / 3600, whole / 60 % 60, whole % 60});
}

/*
 * Makes the texts of an event and turns them into lines for reading. An entry is put into English
 * and formatted once, when it is made, but keeps its format and arguments so that
 * translated_text() can format it anew. The helpers of TLogEvent append entries through
 * AddLogText, which also moves last_ticks forward, and text_list() reads them back with their
 * symbols.
 */
#include "core/log/log_event.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/locale/translator.h"
#include "core/text/format.h"

#include <QRegularExpression>

#include <boost/core/demangle.hpp>

#include <typeinfo>

using namespace Qt::StringLiterals;

namespace {

QString formatted(const QString &format, const TVarRecArray &params)
{
    // Without arguments nothing is parsed, so a text such as "100% done" stays as it is.
    if (params.isEmpty())
        return format;
    if (const std::optional<QString> text = format_text(format, params))
        return *text;

    // A wrong format must not cost the entry: its text becomes the format, with quotes doubled,
    // and one line for each argument.
    const QString quoted = QString(format).replace(u'"', u"\"\""_s);
    QString text = u"Log entry \"%1\" led to exception the arguments don't fit the format\n"_s.arg(quoted);
    text += u"Param(s) dump (%1)\n"_s.arg(params.size());
    for (const TVarRec &argument : params)
        text += u"  "_s + varrec_to_text(argument) + u'\n';
    return text;
}

// The log stays English, whatever is on show.
TVarRecArray in_english(TVarRecArray arguments)
{
    // Ends at once when no translation is in use. Only strings are turned back; other arguments
    // have no language.
    for (qsizetype index = 0; translation_locale() && index < arguments.size(); ++index)
        if (auto *text = std::get_if<QString>(&arguments[index].value))
            *text = untranslated(*text);
    return arguments;
}

} // namespace

// The members are set in the order of their declaration, so `format` and `params` must stay
// declared before `text`, which is made from them.
TLogTextFormatEntry::TLogTextFormatEntry(const QString &text_format, const TVarRecArray &arguments,
                                         ECheckValue symbol)
    : format(untranslated(text_format)),
      params(in_english(arguments)),
      checked(symbol),
      text(formatted(format, params))
{
}

QString TLogTextFormatEntry::translated_text() const
{
    return formatted(translate(format), params);
}

TLogEvent &TLogEvent::AddLogTextArray(const QString &title, const QStringList &list,
                                      const QString &list_prefix)
{
    if (!title.isEmpty())
        AddLogText(title);
    // Each item is a format without arguments, so percent signs in it do no harm.
    for (const QString &item : list)
        AddLogText(list_prefix + untranslated(item));
    return *this;
}

TLogEvent &TLogEvent::add_exception(const std::exception &error, const QString &text)
{
    // typeid looks through the reference, so a std::runtime_error passed as std::exception is
    // named as what it is.
    AddLogText(u"Class name: %s"_s, QString::fromStdString(boost::core::demangle(typeid(error).name())));
    AddLogText(u"Message: %s"_s, QString::fromUtf8(error.what()));
    return text.isEmpty() ? *this : AddLogText(text);
}

TLogEvent &TLogEvent::add_oserror(int error)
{
    // Error 2 on Linux gives: OS Error 0x00000002 - "No such file or directory".
    return AddLogText(u"OS Error 0x%.8X - \"%s\""_s, error, qt_error_string(error));
}

QStringList TLogEvent::text_list(bool translated) const
{
    static const QRegularExpression line_break(u"[\r\n]+"_s);
    QStringList lines;
    for (const TLogTextFormatEntry &entry : texts) {
        QString text = translated ? entry.translated_text() : entry.text;
        // Added before the text is cut, so only its first line bears the symbol.
        if (entry.checked != ECheckValue::cv_nothing)
            text.prepend(layout().check_string(entry.checked));
        // "a\r\n\r\nb" gives the two lines "a" and "b". A text without breaks is added even if it
        // is empty.
        if (text.contains(u'\n') || text.contains(u'\r'))
            lines += text.split(line_break, Qt::SkipEmptyParts);
        else
            lines += text;
    }
    return lines;
}

QDateTime TLogEvent::last_when() const
{
    // Derived from the ticks: with `when` at 12:00:00 and 1500 ms between the two stamps, this is
    // 12:00:01.500.
    return when.addMSecs((last_ticks - when_ticks).AsMilliseconds());
}

/*
 * Brings a subtitle's bytes to UTF-8, cuts a WebVTT down to its header and cues, and tells whether
 * a text has anything to show. The encoding is guessed from the surest sign to the weakest: byte
 * order mark, zero bytes, valid UTF-8, and at last the language. The other two functions read the
 * bytes as Latin-1, so what stands above ASCII passes through without being understood.
 */
#include "engine/model/subtitle_text.h"

#include "core/locale/international.h"

#include <QRegularExpression>
#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace {

const char *usual_encoding(const QString &lang_code)
{
    constexpr struct {
        const char *encoding;
        QStringView languages;
    } encodings[] = {
        {"Shift_JIS", u"ja"},
        {"windows-949", u"ko"},
        {"GB18030", u"zh"},
        {"windows-874", u"th"},
        {"windows-1250", u"bs cs hr hu pl ro sk sl sq"},
        {"windows-1251", u"be bg kk ky mk mn ru sr tg uk"},
        {"windows-1253", u"el"},
        {"windows-1254", u"az tr"},
        {"windows-1255", u"he yi"},
        {"windows-1256", u"ar fa ps ur"},
        {"windows-1257", u"et lt lv"},
        {"windows-1258", u"vi"},
    };
    const TLocaleItem *locale = get_international().find_lang(lang_code, false);
    const QString language = locale ? locale->iso639_1_lang_code() : lang_code;
    if (language == "zh"_L1 &&
        QStringList{u"TW"_s, u"HK"_s, u"MO"_s}.contains(locale->iso3166_country_code()))
        return "Big5";
    for (const auto &[encoding, languages] : encodings)
        if (languages.split(u' ').contains(language))
            return encoding;
    return "windows-1252";
}

// Without a mark, a "1" is 31 00 in UTF-16LE and 00 31 in UTF-16BE, so one zero among the first
// two bytes tells the order.
const char *encoding_of(const QByteArray &file, const QString &lang_code)
{
    if (file.startsWith("\xFF\xFE"))
        return "UTF-16LE";
    if (file.startsWith("\xFE\xFF"))
        return "UTF-16BE";
    // The first sign of every kind of subtitle is an ASCII one.
    if (file.size() > 1 && (file[0] == 0) != (file[1] == 0))
        return file[0] == 0 ? "UTF-16BE" : "UTF-16LE";
    // Plain ASCII passes for UTF-8 too, so the language counts just for what fails this test.
    return file.isValidUtf8() ? "UTF-8" : usual_encoding(lang_code);
}

} // namespace

QByteArray subtitle_in_utf8(const QByteArray &file, const QString &lang_code)
{
    return QString(QStringDecoder(encoding_of(file, lang_code))(file)).toUtf8();
}

QByteArray cues_alone(const QByteArray &text)
{
    static const QRegularExpression times(u"\\d:\\d+\\.\\d+[ \\t]*-->[ \\t]*\\d+:[\\d:]*\\d\\.\\d"_s);
    if (!text.left(9).contains("WEBVTT")) // behind a byte order mark
        return text;
    QString blocks = QString::fromLatin1(text); // which keeps the bytes of any encoding
    // The pairs go first; otherwise each would become two line ends, and so a blank line that
    // splits a block.
    blocks.replace("\r\n"_L1, "\n"_L1).replace(u'\r', u'\n');
    QString cues;
    // The first block is the header and stays without a time; a later one needs a time line such
    // as "00:01.000 --> 00:02.000".
    for (const QStringView block : blocks.tokenize("\n\n"_L1, Qt::SkipEmptyParts))
        if (cues.isEmpty() || times.match(block).hasMatch())
            cues.append(block.trimmed()).append("\n\n"_L1);
    return cues.toLatin1();
}

bool has_line(const QByteArray &text)
{
    // As SubRip and WebVTT begin one, SubStation Alpha, SAMI, LRC, and SCC.
    static const QRegularExpression start(
        uR"(-->|^Dialogue:|<SYNC\b|^\[\d+:\d\d|^\d\d:\d\d:\d\d[:;]\d\d\s)"_s,
        QRegularExpression::MultilineOption | QRegularExpression::CaseInsensitiveOption);
    return QString::fromLatin1(text).contains(start);
}

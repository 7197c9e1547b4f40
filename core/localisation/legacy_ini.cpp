/*
 * Turns an INI file of numbered text pairs into a TTranslation. read_sections splits the file into
 * sections, read_meta takes language, date and translator from "Locale", and take_pair matches
 * each numbered section with one of the program's originals. The result is given out only if the
 * language is known and at least one pair found its original.
 */
#include "core/localisation/legacy_ini.h"

#include "core/files/file_content.h"
#include "core/locale/international.h"
#include "core/log/log.h"
#include "core/text/split.h"

#include <QFileInfo>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

using Section = QHash<QString, QString>; // keys in lower case

// QSettings would take commas, semicolons and backslashes in the values for its own marks.
QMap<QString, Section> read_sections(const QString &path)
{
    // Text in an 8-bit encoding is read as Latin-1, which gives each byte the character of the
    // same number. For the rest no encoding is imposed.
    const auto detected = TFile::ProbeTextFile(path);
    const bool is_8_bit = detected && detected->encoding == TTextEncoding::tf_ansi_intl;
    QMap<QString, Section> sections;
    QString name;
    for (const QString &whole_line :
         TFile::ReadTextFile(path, is_8_bit ? TFile::Encoding(QStringConverter::Latin1) : std::nullopt)) {
        // Only the first "=" separates, so "original='a=b'" keeps 'a=b' whole. A line without a
        // key is skipped, a repeated key takes the last value, and sections of the same name are
        // merged.
        const QString line = whole_line.trimmed();
        if (line.startsWith(u'[') && line.endsWith(u']'))
            name = line.mid(1, line.size() - 2);
        else if (const qsizetype equals = line.indexOf(u'='); equals > 0)
            sections[name].insert(line.left(equals).trimmed().toLower(), line.mid(equals + 1).trimmed());
    }
    return sections;
}

TranslationMeta read_meta(const Section &section, const QString &path)
{
    TranslationMeta meta;
    if (const int lcid = section[u"lang_code"_s].toInt(); lcid > 0)
        meta.locale = get_international().find_lcid(lcid, false);

    // The first form that fits wins: "3/5/2020 14:30" fails the one with seconds and is read by
    // the second as 5 March. Without a readable date the file's own time is used.
    for (const QString &form : {u"M/d/yyyy H:mm:ss"_s, u"M/d/yyyy H:mm"_s, u"M/d/yyyy"_s})
        if (!meta.date.isValid())
            meta.date = QDateTime::fromString(section[u"translation_date"_s], form);
    if (!meta.date.isValid())
        meta.date = QFileInfo(path).lastModified();
    // The clock reading is taken as UTC, so a date written in the file gives the same number in
    // every time zone: "1/2/1970" is 86400.
    meta.revision = QDateTime(meta.date.date(), meta.date.time(), Qt::UTC).toSecsSinceEpoch();

    for (const QString &name : {u"translator_name"_s, u"comment"_s, u"email"_s})
        if (const QString value = unquoted(section[name], u'\''); !value.isEmpty())
            meta.informations.insert(name, value);
    if (const int code_page = section[u"code_page"_s].toInt(); code_page > 0)
        meta.informations.insert(u"code_page"_s, QString::number(code_page));
    return meta;
}

// False where there is nothing in it for a text of ours.
bool take_pair(const Section &pair, TTranslation &translation)
{
    const QString text = unquoted(pair[u"locale"_s], u'\'');
    const QString original_text = unquoted(pair[u"original"_s], u'\'');
    // A text equal to its original is no translation.
    if (text.isEmpty() || text == original_text)
        return false;

    const TNakedOriginalProvider &originals = *translation.software().originals;
    const QString control = pair[u"control"_s];
    const TOriginalItem *of_control = originals.ByComponentReference(control);
    const TOriginalItem *of_text = originals.ByString(original_text);
    bool names_line = false;
    const int line = control.section(u'.', -1).toInt(&names_line);
    const bool is_line = names_line && of_control && of_control->is_array();
    const TOriginalItem *original = is_line || !of_text ? of_control : of_text;
    if (!original || (is_line && line >= original->string_count()))
        return false;

    // Starts from what is stored, since the lines of a list arrive in separate pairs and the
    // earlier ones must be kept.
    TlocalisedItem item = translation.item(*original);
    // Must not be 0, which would mean untranslated.
    item.revision = QDateTime::currentSecsSinceEpoch();
    if (is_line)
        item.SetLine(line, text);
    else
        item.lines = {text};
    translation.set_item(*original, item);
    return true;
}

} // namespace

std::optional<TTranslation> load_ini(const TranslatedSoftware &software, const QString &path)
{
    const QMap<QString, Section> sections = read_sections(path);
    TTranslation translation(software, read_meta(sections[u"Locale"_s], path));

    static const QRegularExpression pair_name(u"^([0-9A-F]{4,})_IN(CODE|COMP)$"_s);
    const Section counts = sections[u"Global"_s];
    bool has_items = false;
    // Section "000A_INCODE" is number 10 and needs a "tin_code_string_count" of at least 11;
    // sections beyond the count are ignored. The |= calls take_pair for each of the others, even
    // after the first success.
    for (const auto &[name, pair] : sections.asKeyValueRange()) {
        const QRegularExpressionMatch match = pair_name.match(name);
        const int count = counts[u"tin_%1_string_count"_s.arg(match.captured(2).toLower())].toInt();
        if (match.hasMatch() && match.captured(1).toInt(nullptr, 16) < count)
            has_items |= take_pair(pair, translation);
    }
    if (translation.meta.locale && has_items)
        return translation;
    translation_log().AddLog(LK_WARNING, u"\"%s\" names no known language, or holds no text of ours"_s, path);
    return {};
}

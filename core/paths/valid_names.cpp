/*
 * Turns text into names that a file system or a disc takes. MakeValidFileNameOnly decodes HTML
 * entities, puts look-alikes in place of special characters and shortens; media_file_path builds a
 * whole path on it. MakeValidName drops or replaces characters instead and then cuts by the rules
 * of the charset, and MakeValidPath applies it to each part of a path. ShortenName does the
 * cutting for the file system, while disc and Joliet names are cut by their own limits.
 */
#include "core/paths/valid_names.h"

#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/path_rules.h"
#include "core/text/html.h"

#include <QRegularExpression>
#include <QTextBoundaryFinder>

#include <algorithm>
#include <climits>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_path_part = 250; // UTF-16 units
// The rest is for an extension, a counter, and what programs append to unfinished files.
constexpr qsizetype longest_stem = 200;
// In UTF-16 units, each at most three bytes in UTF-8. With a stem of 200 bytes and the dot, a
// media name takes at most 200 + 1 + 48 = 249 bytes, within the 255 of NAME_MAX.
constexpr qsizetype longest_extension = 16;

struct Homoglyph {
    char16_t character;
    char16_t small;
    char16_t full_width;
};

// Where both columns hold the same character, as for the slash, full_width makes no difference.
// The dot is replaced too, so the one that media_file_path puts before the extension is the only
// ASCII dot in its name.
constexpr Homoglyph homoglyphs[] = {
    {u'"', 0xFF02, 0xFF02},  {u'&', 0xFF06, 0xFF06}, {u'*', 0xFE61, 0xFF0A}, {u',', 0xFE50, 0xFF0C},
    {u'.', 0xFE52, 0xFF0E},  {u'/', 0xFF0F, 0xFF0F}, {u':', 0xFE55, 0xFF1A}, {u';', 0xFE54, 0xFF1B},
    {u'<', 0xFE64, 0xFF1C},  {u'>', 0xFE65, 0xFF1E}, {u'?', 0xFE56, 0xFF1F}, {u'[', 0xFE5D, 0xFF3B},
    {u'\\', 0xFF3C, 0xFF3C}, {u']', 0xFE5E, 0xFF3D}, {u'|', 0xFF5C, 0xFF5C},
};

// What ISO 9660 takes, by its level.
struct DiscRules {
    qsizetype folder;
    qsizetype stem;
    qsizetype extension;
};
constexpr DiscRules level_1 = {8, 8, 3};
// A full file name is as long as a folder's may be: 26 + 1 + 4 = 31.
constexpr DiscRules level_2 = {31, 26, 4};
constexpr qsizetype longest_joliet_name = 110;

QString disc_characters(QStringView text)
{
    // Upper case can lengthen a text ("ß" becomes "SS"), so callers measure the result and not the
    // source.
    static const QRegularExpression others(u"[^A-Z0-9]"_s);
    return text.toString().toUpper().replace(others, u"_"_s);
}

// A stem that is too long ends in a number made of the whole name, so that names stay different.
QString disc_name(QStringView name, bool is_directory, const DiscRules &rules)
{
    const qsizetype dot = is_directory ? -1 : name.lastIndexOf(u'.');
    // A dot at either end starts no extension: ".profile" is all stem and becomes "_PROFILE".
    const bool has_extension = dot > 0 && dot < name.size() - 1;
    QString stem = disc_characters(has_extension ? name.first(dot) : name);
    const qsizetype longest = is_directory ? rules.folder : rules.stem;
    if (stem.size() > longest) {
        // Four hexadecimal digits, made from the name before any character was replaced. At level
        // 1 a long stem keeps its first 8 - 4 = 4 characters before them.
        const QString number = u"%1"_s.arg(qChecksum(name.toUtf8()), 4, 16, QChar(u'0'));
        stem = stem.first(longest - number.size()) + number.toUpper();
    }
    return has_extension ? stem + u'.' + disc_characters(name.sliced(dot + 1)).left(rules.extension) : stem;
}

QString joliet_name(const QString &name, bool is_directory)
{
    const QString extension = is_directory ? QString() : TPath::ExtractExtension(name, TPath::Dot::Last);
    // The extension gets at most half, 55 units, so that something of the stem remains. One of 4
    // units leaves 106 for the rest.
    const QString kept = extension.left(longest_joliet_name / 2);
    return name.chopped(extension.size()).left(longest_joliet_name - kept.size()) + kept;
}

} // namespace

QString TPath::media_file_path(QStringView folder, QStringView title, QStringView extension)
{
    // Outer dots go before the look-alikes come in, or they would stay as visible characters:
    // ".mp3" has to become "mp3". The last trim takes the spaces that decoding or cutting left at
    // the ends.
    const auto cleaned = [](QStringView text, qsizetype max_length) {
        static const QRegularExpression outer_dots(u"^[\\s.]+|[\\s.]+$"_s);
        return MakeValidFileNameOnly(text.toString().remove(outer_dots), max_length).trimmed();
    };
    QString name = cleaned(title, 0);
    if (name.isEmpty())
        name = u"untitled"_s;
    if (const QString suffix = cleaned(extension, longest_extension); !suffix.isEmpty())
        name += u'.' + suffix;
    // A folder that can't be has to be told of when it is written to, and not to whoever reads the list.
    const QString place = path_text(native_path_or_none(folder));
    return Combine(place.isEmpty() ? folder.toString() : place, name);
}

QString TPath::ShortenName(const QString &name, qsizetype bytes, qsizetype max_length)
{
    QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, name);
    qsizetype end = 0;
    // Goes from one boundary to the next and remembers the last one where both limits held;
    // toNextBoundary() gives -1 after the end. For "né" and 2 bytes, "n" fits and "né" needs 3, so
    // "n" is the result.
    for (qsizetype next = 0; next >= 0 && (max_length <= 0 || next <= max_length);
         next = characters.toNextBoundary()) {
        if (name.first(next).toUtf8().size() > bytes)
            break;
        end = next;
    }
    return name.first(end);
}

// What follows a long title often tells it from the others: "... 12", "...第12話(1)".
QString TPath::ShortenStem(const QString &name, qsizetype max_length)
{
    // At most one space, two other characters, six digits, two more characters and a counter in
    // brackets. This bounds the end at 19 units, so the byte limit leaves plenty for the title.
    static const QRegularExpression number(uR"(\s?[^\d\s]{0,2}\d{1,6}[^\d\s]{0,2}(\(\d{1,6}\))?$)"_s);
    const QString start = ShortenName(name, longest_stem, max_length);
    const QString end = start.size() < name.size() ? number.match(name).captured() : QString();
    // The number may take no more than half of max_length: " 12" has 3 units and needs a limit of
    // at least 6. Below that, the plain cut has to do.
    if (end.isEmpty() || (max_length > 0 && max_length < 2 * end.size()))
        return start;
    const qsizetype length_left = max_length > 0 ? max_length - end.size() : 0;
    const QString rest = name.chopped(end.size());
    // The end is paid for first: with a limit of 10 and " 12", the title gets 7 units and 197
    // bytes. Trimming avoids a double space at the seam.
    return ShortenName(rest, longest_stem - end.toUtf8().size(), length_left).trimmed() + end;
}

// The order counts. Entities are decoded first, because their own "&" and ";" are replaced later,
// and so must be what they stand for. Shortening comes last, because a look-alike takes three
// bytes where the ASCII character took one.
QString TPath::MakeValidFileNameOnly(QStringView source, qsizetype max_length, bool full_width)
{
    // Through UTF-8, because half a character can't stand in a name.
    const QByteArray decoded = html_decode(source, EHTmlEntityErrorHandling::ENTERROR_ignore).toUtf8();
    QString name = QString::fromUtf8(decoded);
    for (QChar &character : name)
        character = HomoglyphForFileName(character, full_width);
    // These would mean something to whoever joins or resolves the name.
    name.replace(u'\0', u' ').replace(u'%', QChar(0xFF05)).replace(u'~', QChar(0xFF5E));
    return ShortenStem(name, max_length);
}

QChar TPath::HomoglyphForFileName(QChar character, bool full_width)
{
    // A null character comes back unchanged; MakeValidFileNameOnly replaces that one itself.
    if (character > u'\0' && character < u' ')
        return u' ';
    for (const Homoglyph &homoglyph : homoglyphs)
        if (character == homoglyph.character)
            return full_width ? homoglyph.full_width : homoglyph.small;
    return character;
}

// Control characters count as well, since they would become a space. "%" and "~" don't, as only
// MakeValidFileNameOnly replaces them.
qsizetype TPath::HomoglyphCandidateIndex(QStringView source)
{
    const auto found = std::ranges::find_if(
        source, [](QChar character) { return HomoglyphForFileName(character) != character; });
    return found == source.end() ? -1 : found - source.begin();
}

QString TPath::MakeValidName(QStringView name, bool is_directory, TPathCharset charset, QChar replacement,
                             qsizetype max_length)
{
    if (charset == TPathCharset::pcsDOS)
        throw std::logic_error("DOS 8.3 path generation on POSIX system not implemented");
    // The disc rules have their own replacement, "_", and their own lengths, so `replacement` and
    // `max_length` play no part here.
    if (charset == TPathCharset::pcsISO9960_1 || charset == TPathCharset::pcsISO9960_2)
        return disc_name(name, is_directory, charset == TPathCharset::pcsISO9960_1 ? level_1 : level_2);

    QString valid;
    for (QChar character : name) {
        if (IsValidFileNameChar(character))
            valid += character;
        else if (!replacement.isNull())
            valid += replacement;
    }
    if (charset == TPathCharset::pcsJOLIET)
        return joliet_name(valid, is_directory);
    // NAME_MAX counts bytes of UTF-8 and max_length UTF-16 units; whichever is reached first ends
    // the name.
    return ShortenName(valid, NAME_MAX, max_length);
}

QString TPath::MakeValidPath(QStringView path, TPathCharset charset)
{
    QStringList parts = SplitDirectories(path);
    // Every part but the last is treated as a folder, which matters to the disc charsets: a
    // folder's name has no extension there.
    for (QString &part : parts) {
        const QString valid = MakeValidName(part, &part != &parts.last(), charset, {}, longest_path_part);
        // A name must not turn into a step to another folder.
        part = valid != part && (valid == u"." || valid == u"..") ? QString() : valid;
    }
    // A part of which nothing remained goes along with its separator, so its neighbours move
    // together.
    parts.removeAll(QString());
    return CombineDirectories(parts, path.startsWith(u'/') ? TPathType::pptAbsolute : TPathType::pptRelative);
}

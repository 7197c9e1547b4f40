/*
 * Describes the program's own texts and the places where they are used, and converts both to and
 * from JSON. An item made from text is split into lines and gets a hash of them as its id, which
 * translations use to refer to it. References tell places apart by Same, so adding a known place
 * updates it instead of listing it twice.
 */
#include "core/localisation/original.h"

#include "core/types/enum_names.h"

#include <QCryptographicHash>
#include <QJsonArray>

using namespace Qt::StringLiterals;
using enum ESourceReference;

QStringList split_lines(QString text)
{
    // A single line break at the end adds no line: "a\nb\n" gives "a" and "b", while "a\n\n" gives
    // "a" and an empty line. An empty text gives an empty list. last() has something to look at,
    // because split returns at least one part.
    QStringList lines = text.replace("\r\n"_L1, "\n"_L1).split(u'\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

QStringList json_texts(const QJsonValue &array)
{
    QStringList texts;
    // An element that isn't a string becomes an empty text instead of being dropped, so the others
    // keep their positions. Lists of alternating names and values depend on that.
    for (const QJsonValue text : array.toArray())
        texts += text.toString();
    return texts;
}

QString AsString(ESourceReference source)
{
    // The names have to stay in the order of the enum's values. load_json casts whatever number it
    // finds, so values outside the table do occur; a negative one turns into a huge size_t and is
    // "unknown" as well.
    static constexpr QStringView names[] = {u"unspecified", u"component", u"stylebook", u"code"};
    return std::size_t(source) < std::size(names) ? names[int(source)].toString() : u"unknown"_s;
}

TOriginalReference TOriginalReference::CreateFromSourceCode(const QString &path, int line, int column,
                                                            qint64 revision)
{
    return {.source = lss_code,
            .unit_name = path.section(u'/', -1),
            .comp_path = u"%1,%2"_s.arg(line).arg(column),
            .revision = revision,
            .line = line,
            .column = column};
}

std::optional<TOriginalReference> TOriginalReference::load_json(const QJsonObject &json)
{
    // "qname" is the one required key: without it there is nothing to tell the place by. The
    // others fall back to empty or zero.
    if (json[u"qname"].toString().isEmpty())
        return {};
    return TOriginalReference{.source = ESourceReference(json[u"src"].toInt()),
                              .own_key = json[u"key"].toString(),
                              .unit_name = json[u"uname"].toString(),
                              .comp_path = json[u"qname"].toString(),
                              .prop_name = json[u"pname"].toString(),
                              .size = {json[u"cx"].toDouble(), json[u"cy"].toDouble()},
                              .infos = json_texts(json[u"nfo"]),
                              .revision = json[u"rev"].toInteger(),
                              .soft_id = json[u"softid"].toString(),
                              .line = json[u"line"].toInt(),
                              .column = json[u"column"].toInt()};
}

QJsonObject TOriginalReference::build_json(bool all_infos) const
{
    QJsonObject json{{u"src"_s, int(source)}, {u"line"_s, line}, {u"column"_s, column}};
    // Empty texts are left out, since load_json reads a missing key as empty.
    for (const auto &[name, text] : {std::pair(u"key"_s, own_key),
                                     {u"uname"_s, unit_name},
                                     {u"qname"_s, comp_path},
                                     {u"pname"_s, prop_name},
                                     {u"softid"_s, soft_id}})
        if (!text.isEmpty())
            json[name] = text;
    if (!size.isNull()) {
        json[u"cx"] = size.width();
        json[u"cy"] = size.height();
    }
    if (revision != 0)
        json[u"rev"] = revision;

    // Works on a copy, because the reference itself keeps its blank comments.
    QStringList comments = infos;
    comments.removeAll(QString());
    if (all_infos && !comments.isEmpty())
        json[u"nfo"] = QJsonArray::fromStringList(comments);
    return json;
}

QString TOriginalReference::key() const
{
    // A key of its own goes before any that is put together. For "Form1.Button1" and "Caption" the
    // result is "Form1.Button1.Caption", with the unit and a slash in front if the source is
    // unspecified.
    if (!own_key.isEmpty())
        return own_key;
    if (source == lss_code)
        return u"%1 (%2)"_s.arg(unit_name, comp_path);
    const QString property = comp_path + u'.' + prop_name;
    return source == lss_unspecified ? unit_name + u'/' + property : property;
}

QString TOriginalReference::component_name() const
{
    // Skipping empty parts makes "Form1.Button1." give "Button1" too.
    return comp_path.section(u'.', -1, -1, QString::SectionSkipEmpty);
}

bool TOriginalReference::Same(const TOriginalReference &other) const
{
    // For a component the unit doesn't matter, as its path and property are enough. Revision, size
    // and comments aren't compared, so a place stays the same when they change.
    return comp_path == other.comp_path && prop_name == other.prop_name &&
           (other.source == lss_component || unit_name == other.unit_name);
}

TOriginalItem TOriginalItem::CreateFromText(const QString &text, ETranslationFlags flags, qint64 revision)
{
    TOriginalItem item{{}, split_lines(text), AnalyseFlags(text, flags), revision};
    // Hashed after the split, so the same text with Windows or plain line ends gets the same id.
    item.id = item.string_hash();
    return item;
}

std::optional<TOriginalItem> TOriginalItem::CreateFromJSON(const QJsonObject &json)
{
    TOriginalItem item{json[u"id"].toString(), json_texts(json[u"text"]), {}, json[u"revn"].toInteger()};
    for (const QString &name : json[u"flags"].toString().split(u',', Qt::SkipEmptyParts)) {
        // One unknown flag refuses the whole item, whereas a reference without a place is merely
        // skipped further down.
        const auto flag = enum_name_to_value<ETranslationFlag>(name);
        if (!flag)
            return {};
        item.flags.insert(*flag);
    }
    for (const QJsonValue place : json[u"refs"].toArray())
        if (const auto reference = TOriginalReference::load_json(place.toObject()))
            item.references += *reference;
    // A given id is kept without being compared with the text; only a missing one is worked out.
    if (item.id.isEmpty())
        item.id = item.string_hash();
    return item;
}

QJsonObject TOriginalItem::build_json(bool all_infos) const
{
    QJsonArray places;
    for (const TOriginalReference &reference : references)
        places += reference.build_json(all_infos);
    return {{u"id"_s, id},
            {u"refs"_s, places},
            {u"flags"_s, set_to_text(flags, true)},
            {u"revn"_s, revision},
            {u"text"_s, QJsonArray::fromStringList(lines)}};
}

QString TOriginalItem::string_hash() const
{
    // Stored translations find their original by this value. Joining or hashing the lines in
    // another way would turn them into orphans.
    const QByteArray text = lines.join(QString()).toUtf8();
    return QString::fromLatin1(QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex());
}

bool TOriginalItem::add_reference(const TOriginalReference &reference)
{
    for (TOriginalReference &present : references)
        if (reference.Same(present)) {
            // Replaced where it stands, so the newer details win and the order of the places is
            // kept. The result is true only for a new place.
            present = reference;
            return false;
        }
    references += reference;
    return true;
}

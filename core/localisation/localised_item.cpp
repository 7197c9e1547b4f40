/*
 * Reads, writes and judges the translation of a single original. avail decides whether it may be
 * shown, using the signature check, a search for tags that the original lacks, and a trial
 * formatting. Loading decodes HTML entities in the lines and build_json encodes them where needed,
 * so the lines in memory are plain text and a line survives being written and read.
 */
#include "core/localisation/localised_item.h"

#include "core/text/format.h"
#include "core/text/html.h"

#include <QJsonArray>
#include <QMessageAuthenticationCode>
#include <QRegularExpression>

using namespace Qt::StringLiterals;
using enum ETranslationAvailability;

namespace {

// A keyed SHA-1 over the lines run together, in lower-case hex; check_signature lowers the stored
// one to match.
QString signature_of(const QStringList &lines, const QString &key)
{
    return QString::fromLatin1(QMessageAuthenticationCode::hash(lines.join(QString()).toUtf8(), key.toUtf8(),
                                                                QCryptographicHash::Sha1)
                                   .toHex());
}

// Links, buttons and pictures all need an attribute. So a translation may use tags without any, and the tags
// of its original letter for letter; whatever else could be read as a tag with attributes counts as a link.
bool brings_links(const QString &translation, const QString &original)
{
    static const QRegularExpression plain_tag(uR"(^</?\w+ ?/?>$)"_s);
    // A tag that starts after the last "=" can't have an attribute with a value, so the search
    // ends there. "a < b" without any "=" isn't looked at.
    const qsizetype last_attribute = translation.lastIndexOf(u'=');
    for (qsizetype at = translation.indexOf(u'<'); at >= 0 && at < last_attribute;
         at = translation.indexOf(u'<', at + 1)) {
        // An unclosed tag reaches to the end of the text. "<b>", "</b>" and "<br />" pass as
        // plain, and a link passes only if the original holds the very same tag; another address
        // in it makes the result true.
        const qsizetype end = translation.indexOf(u'>', at);
        const QString tag = translation.mid(at, end < 0 ? -1 : end - at + 1);
        if (!tag.contains(plain_tag) && !original.contains(tag))
            return true;
    }
    return false;
}

// Tries the translation with arguments of the kinds that the original takes.
bool fits_arguments(const QString &translation, const QString &original)
{
    // Builds one dummy argument for each specifier: "%s: %d of %.1f" gives an empty string, 0 and
    // 0.0, while "%%" takes none.
    static const QRegularExpression specifier(uR"(%[-\d.]*([a-z%]))"_s);
    TVarRecArray arguments;
    for (const QRegularExpressionMatch &match : specifier.globalMatch(original)) {
        const QChar letter = match.capturedView(1).front();
        if (letter != u'%')
            arguments += letter == u's' ? TVarRec(QString()) : u"dux"_s.contains(letter) ? TVarRec(0) : 0.0;
    }
    // If even the original can't be formatted with these arguments, the trial says nothing about
    // the translation, which then passes.
    return format_text(translation, arguments) || !format_text(original, arguments);
}

QString decoded(const QString &line)
{
    return html_decode(line, EHTmlEntityErrorHandling::ENTERROR_ignore);
}

// Lines are written as they are, unless reading them again would make other ones of them.
QString storable(QString line)
{
    // "&lt;" would be read back as "<", so it is stored as "&amp;lt;". The ampersands go first;
    // otherwise the one in "&#92;" would be replaced as well.
    return decoded(line) == line ? line : line.replace(u'&', "&amp;"_L1).replace(u'\\', "&#92;"_L1);
}

} // namespace

TlocalisedItem TlocalisedItem::load_json(const QJsonObject &json)
{
    TlocalisedItem item{json[u"revn"].toInteger(), json_texts(json[u"trad"]), json[u"sign"].toString(),
                        json[u"q"].toInt()};
    for (QString &line : item.lines)
        line = decoded(line);
    return item;
}

QJsonObject TlocalisedItem::build_json(const TOriginalItem &original, bool embed_original) const
{
    QJsonArray stored;
    for (const QString &line : lines)
        stored += storable(line);
    // Zero and empty values are left out below, as load_json gives the same for a missing key.
    QJsonObject json{{u"trad"_s, stored}};
    if (embed_original)
        json[u"orig"] = original.build_json(true);
    else
        json[u"otid"] = original.id;
    if (revision != 0)
        json[u"revn"] = revision;
    if (quality != 0)
        json[u"q"] = quality;
    if (!signature.isEmpty())
        json[u"sign"] = signature;
    return json;
}

QString TlocalisedItem::as_string(const TOriginalItem &original) const
{
    return revision == 0 ? original.as_string() : lines.join(u'\n');
}

void TlocalisedItem::SetLine(qsizetype index, const QString &text)
{
    if (index < 0)
        return;
    lines.resize(qMax(lines.size(), index + 1));
    lines[index] = text;
}

ETranslationAvailability TlocalisedItem::avail(const TOriginalItem &original,
                                               const QString &sensitive_key) const
{
    // The order decides which state is reported when several apply. The signature comes before the
    // format, so a text that fails both is translation_need_signature. Being outdated comes last,
    // because such a text is still shown and has to pass the other checks first.
    const QString text = as_string(original);
    if (revision == 0 || text.trimmed().isEmpty())
        return translation_unavailable;
    const bool is_sensitive =
        original.flags.contains(ETranslationFlag::tf_sensitive) || brings_links(text, original.as_string());
    if (is_sensitive && !check_signature(sensitive_key))
        return translation_need_signature;
    if (original.flags.contains(ETranslationFlag::tf_var_printf) &&
        !fits_arguments(text, original.as_string()))
        return translation_incomplete;
    return revision < original.revision ? translation_need_update : translation_available;
}

bool TlocalisedItem::check_signature(const QString &sensitive_key) const
{
    return !sensitive_key.isEmpty() && signature.toLower() == signature_of(lines, sensitive_key);
}

void TlocalisedItem::update_signature(const QString &sensitive_key)
{
    // Covers the lines as they are now; after SetLine it has to be called again, since that leaves
    // the old signature in place.
    signature = signature_of(lines, sensitive_key);
}

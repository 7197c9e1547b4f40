/*
 * Keeps the table of original texts, whether loaded from JSON or gathered from scanned source. A
 * captured text takes id and flags from its comments, then joins a known original or is appended.
 * The list all_ owns the originals and two hashes map ids and texts to places in it, so nothing
 * may be taken out or moved unless the hashes are rebuilt. Lookups give pointers into the list,
 * which a later change may leave dangling.
 */
#include "core/localisation/original_provider.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Follows what a comment says of its text. Gives the flag word that it doesn't know.
std::optional<QString> follow_comment(const QString &comment, TOriginalItem &item)
{
    // Quotes around key and value are optional: id = "open_verb" gives id and open_verb. A comment
    // of another form matches nothing, leaves the key empty and passes as a plain note.
    static const QRegularExpression key_value(uR"-(^"?(\w+)"?\s*[:=]\s*"?(.*?)"?$)-"_s,
                                              QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression separators(uR"([\s,;]+)"_s);
    const QRegularExpressionMatch match = key_value.match(comment);
    const QString key = match.captured(1).toLower();
    if (key == "id"_L1)
        item.id = match.captured(2);
    if (key == "log_kind"_L1)
        item.flags.insert(ETranslationFlag::tf_logging);
    // Words before an unknown one have already changed the item, which the caller then throws
    // away.
    if (key == "flags"_L1)
        for (const QString &word : match.captured(2).split(separators, Qt::SkipEmptyParts))
            if (!parse_flag_word(word, item.flags))
                return word;
    return {};
}

} // namespace

std::optional<int> TNakedOriginalProvider::load_originals_json(const QJsonObject &json)
{
    TNakedOriginalProvider loaded;
    for (const QJsonValue element : json[u"originals"].toArray()) {
        const auto item = TOriginalItem::CreateFromJSON(element.toObject());
        if (!element.isObject() || !item)
            return {};
        loaded.add(*item);
    }
    *this = std::move(loaded);
    return int(all_.size());
}

bool TNakedOriginalProvider::load_originals(const QString &path)
{
    QFile file(path);
    const QJsonObject json =
        QJsonDocument::fromJson(file.open(QFile::ReadOnly) ? file.readAll() : "").object();
    // A file that can't be opened gives an empty object and fails on the name, before the table is
    // touched. An empty optional compares as less than 0, so a corrupt table gives false too.
    return !json[u"software_name"].toString().isEmpty() && load_originals_json(json) > 0;
}

std::optional<QString> TNakedOriginalProvider::add_source_original(const TCapturedEntity &captured,
                                                                   const QString &path, qint64 revision)
{
    const QString position = u"(%1:%2)"_s.arg(captured.line).arg(captured.col);
    TOriginalItem item = TOriginalItem::CreateFromText(captured.content, captured.flags, revision);
    const QString digest = item.id;
    for (const QString &comment : captured.comments)
        if (const auto word = follow_comment(comment, item))
            return u"Translation Flag \"%1\" is unknown in file %2 at position %3"_s.arg(*word, path,
                                                                                         position);

    auto reference = TOriginalReference::CreateFromSourceCode(path, captured.line, captured.col, revision);
    reference.infos = captured.comments;
    // The text counts before the id: a known text gains a use and keeps the id it has, even if
    // this comment names another.
    const qsizetype place = by_text_.value(item.as_string(), by_id_.value(item.id, -1));
    if (place < 0) {
        item.add_reference(reference);
        add(item);
        return {};
    }

    TOriginalItem &known = all_[place];
    if (item.id != digest && known.lines != item.lines)
        return u"Conflicting ID \"%1\" in %2 %3"_s.arg(item.id, path, position);
    // A text is a mere log message only if nothing else shows it.
    const bool is_only_logged = (known.flags & item.flags).contains(ETranslationFlag::tf_logging);
    known.flags = known.flags | item.flags;
    // Say a known log text now comes from translate: the shared flags lack tf_logging, the union
    // has it, and it is removed. A later log call can't bring it back, since the known flags then
    // lack it.
    if (!is_only_logged)
        known.flags.remove(ETranslationFlag::tf_logging);
    known.add_reference(reference);
    return {};
}

void TNakedOriginalProvider::add(const TOriginalItem &item)
{
    // The size before the append is the place of the new item, so the hashes are filled first.
    by_id_.insert(item.id, all_.size());
    by_text_.insert(item.as_string(), all_.size());
    strings_count_ += item.string_count();
    all_ += item;
}

QJsonObject TNakedOriginalProvider::save_originals_json() const
{
    QJsonArray originals;
    for (const TOriginalItem &item : all_)
        originals += item.build_json(true);
    return {{u"zem_type"_s, u"translation_originals"_s}, {u"originals"_s, originals}};
}

bool TNakedOriginalProvider::TryRemoveReference(const TOriginalReference &reference)
{
    const auto is_it = [&](const TOriginalReference &present) { return reference.Same(present); };
    // The search ends at the first original that loses a reference. That original stays even with
    // none left, so the places in the hashes still hold.
    return std::ranges::any_of(all_,
                               [&](TOriginalItem &item) { return item.references.removeIf(is_it) > 0; });
}

int TNakedOriginalProvider::count_orphan(bool and_clear)
{
    // Rebuilt through add(), as erasing in place would shift the later places and falsify the
    // hashes and the string count.
    TNakedOriginalProvider used;
    for (const TOriginalItem &item : std::as_const(all_))
        if (!item.references.isEmpty())
            used.add(item);
    const int count = int(all_.size() - used.all_.size());
    if (and_clear)
        *this = std::move(used);
    return count;
}

int TNakedOriginalProvider::reference_count() const
{
    qsizetype count = 0;
    for (const TOriginalItem &item : all_)
        count += item.references.size();
    return int(count);
}

const TOriginalItem *TNakedOriginalProvider::ByID(const QString &id) const
{
    const qsizetype place = by_id_.value(id, -1);
    return place < 0 ? nullptr : &all_[place];
}

const TOriginalItem *TNakedOriginalProvider::ByString(const QString &text) const
{
    qsizetype place = by_text_.value(text, -1);
    // Stored texts are joined with LF, so one with CR LF gets a second try.
    if (place < 0)
        place = by_text_.value(QString(text).replace("\r\n"_L1, "\n"_L1), -1);
    return place < 0 ? nullptr : &all_[place];
}

const TOriginalItem *TNakedOriginalProvider::ByComponentReference(const QString &path) const
{
    static const QRegularExpression item_numbers(uR"((\.\d+)+$)"_s);
    // From "window.panel.button.text.0.2" the numbers go, which leaves window, button and text to
    // compare. The panel between isn't compared, so the first fitting original in list order is
    // given.
    const QStringList pieces = QString(path).remove(item_numbers).split(u'.');
    if (pieces.size() < 3)
        return nullptr;
    for (const TOriginalItem &item : all_)
        for (const TOriginalReference &use : item.references)
            if (use.source == ESourceReference::lss_component && use.comp_path.startsWith(pieces.first()) &&
                use.component_name() == pieces[pieces.size() - 2] && use.prop_name == pieces.last())
                return &item;
    return nullptr;
}

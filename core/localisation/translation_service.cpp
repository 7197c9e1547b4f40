/*
 * Builds the form posts for the translation service and turns its JSON answers into list entries
 * or translations. Each request has a matching reader, and TTranslationParser executes the one and
 * passes the answer to the other. Nothing is kept between calls, so what a reader must know about
 * the request comes in again with the entry. Both translation readers go through
 * load_meta_and_data and then adjust the meta data to that entry.
 */
#include "core/localisation/translation_service.h"

#include "core/locale/locale_item.h"
#include "core/localisation/translation_files.h"
#include "core/log/log.h"
#include "core/net/services.h"

#include <QJsonArray>

using namespace Qt::StringLiterals;

namespace {

TJSONRequest post(const QUrl &address, std::initializer_list<std::pair<QString, QString>> fields)
{
    TJSONRequest request{.Uri = address};
    for (const auto &[name, value] : fields)
        request.PostParams.AddNameValue(name, value, EValueFormat::vfmt_utf8);
    return request;
}

QUrl update_url(const QUrl &service)
{
    return service_url(service, u"/get_translation.php"_s);
}

// Older services count their revisions from 1, and tell the time apart.
QDateTime listed_date(const QJsonValue &item)
{
    constexpr qint64 earliest = 37'238'400; // 8 March 1971
    const qint64 revision = item[u"revn"].toInteger();
    // A revision of 12 is a count, so the file time is taken; 1700000000 is itself a time in
    // seconds. A missing revision reads as 0 and also leads to the file time.
    return QDateTime::fromSecsSinceEpoch(revision >= earliest ? revision : item[u"filetime"].toInteger());
}

void log_other_language(const QString &expected, const QString &got)
{
    translation_log().AddLog(
        LK_ERROR, u"Translation : Language code mismatch: expected: \"%s\" got: \"%s\""_s, expected, got);
}

} // namespace

// An empty channel is sent as "public", in line with how key() names such an entry.
TJSONRequest list_request(const QUrl &service, const QString &soft_name, const QString &channel)
{
    return post(update_url(service), {{u"soft"_s, soft_name},
                                      {u"chan"_s, channel.isEmpty() ? u"public"_s : channel},
                                      {u"op"_s, u"list"_s}});
}

// Reads the program's resource list as well as the service's answer. An answer without a "list"
// array gives no entries and isn't an error, and fields that are missing become empty or 0.
TranslationList::Entries parse_list_answer(const QJsonObject &answer, ETranslationSource source)
{
    TranslationList::Entries entries;
    for (const QJsonValue item : answer[u"list"].toArray()) {
        const TLocaleItem *locale = find_translation_locale(item[u"locale"].toString());
        // An unknown locale is skipped, because later code such as update_lang_flag and
        // download_request uses an entry's language without a check.
        if (!locale)
            continue;
        entries += {.source = source,
                    .lang = locale,
                    .path = item[u"url"].toString(),
                    .channel = item[u"channel"].toString(),
                    .fname = item[u"fname"].toString(),
                    .flag_svg = item[u"flag_svg"].toString(),
                    .timestamp = listed_date(item),
                    .tx_count = item[u"tx_count"].toInt(),
                    .or_count = item[u"or_count"].toInt()};
    }
    return entries;
}

// The listed path may be relative or a full address, and an entry from find_or_prepare_online has
// none, which leaves the service's own address. The check comes after resolving, since a full
// address replaces the service's host.
std::optional<TJSONRequest> download_request(const QUrl &service, const QString &soft_name,
                                             const TTranslationAvailable &entry)
{
    const QUrl address = update_url(service).resolved(QUrl(entry.path));
    if (!is_safe_address(address)) {
        translation_log().AddLog(LK_ERROR, u"No translation is fetched from \"%s\""_s, entry.path);
        return {};
    }
    return post(address, {{u"soft"_s, soft_name},
                          {u"lang"_s, entry.lang->language_code()},
                          {u"fname"_s, entry.fname},
                          {u"chan"_s, entry.channel},
                          {u"merge_public"_s, u"1"_s},
                          {u"op"_s, u"download"_s}});
}

// The "lang" field names the member that holds the translation: with "fr-FR" the object is read
// from answer["fr-FR"]. Only the language has to match, not the country, so fr-CA is accepted for
// an entry of fr-FR and then relabelled as that.
std::optional<TTranslation> load_download_answer(const TranslatedSoftware &software,
                                                 const TTranslationAvailable &entry,
                                                 const QJsonObject &answer)
{
    if (!answer[u"success"].toBool()) {
        translation_log().AddLog(LK_ERROR, u"The service doesn't hand out the translation %s"_s, entry.key());
        return {};
    }
    std::optional<TTranslation> translation =
        load_meta_and_data(software, answer[answer[u"lang"].toString()].toObject(), {});
    if (!translation)
        return {};

    TranslationMeta &meta = translation->meta;
    if (meta.locale->iso639_1_lang_code() != entry.lang->iso639_1_lang_code()) {
        log_other_language(entry.lang->language_code(), meta.locale->language_code());
        return {};
    }
    // It is saved as what it was listed as, or it would be offered again and again.
    meta.locale = entry.lang;
    meta.channel = entry.channel;
    // A date earlier than the listed one would make the same listing look newer than the saved
    // copy.
    meta.date = qMax(meta.date, entry.timestamp);
    return translation;
}

// Here the entry's channel goes out as the translator's id.
TJSONRequest channel_request(const QUrl &service, const QString &soft_name,
                             const TTranslationAvailable &entry)
{
    return post(service_url(service, u"/translation editor/retrieve_translation.php"_s),
                {{u"TranslatorID"_s, entry.channel},
                 {u"Lang"_s, entry.lang->language_code()},
                 {u"Softid"_s, soft_name}});
}

// Stricter than load_download_answer: if there is a "Locales" object, the full language code and
// the program's name must both match, and a field missing there counts as a mismatch. Without that
// object neither is checked.
std::optional<TTranslation> load_channel_answer(const TranslatedSoftware &software,
                                                const TTranslationAvailable &entry, const QJsonObject &answer)
{
    if (const QJsonValue about = answer[u"Locales"]; about.isObject()) {
        if (const QString code = about[u"lang_code"].toString(); code != entry.lang->language_code()) {
            log_other_language(entry.lang->language_code(), code);
            return {};
        }
        if (const QString name = about[u"softname"].toString(); name != software.soft_name) {
            translation_log().AddLog(LK_ERROR,
                                     u"Translation : Software name mismatch: expected: \"%s\" got: \"%s\""_s,
                                     software.soft_name, name);
            return {};
        }
    }
    // The answer is copied so that the entry's language code can be put in, over any "locale" that
    // it brought along.
    QJsonObject json = answer;
    json[u"locale"] = entry.lang->language_code();
    std::optional<TTranslation> translation = load_meta_and_data(software, json, {});
    if (!translation)
        return {};

    TranslationMeta &meta = translation->meta;
    // The time of loading becomes the date, whatever date the answer had.
    meta.date = QDateTime::currentDateTime();
    if (!entry.channel.isEmpty())
        meta.channel = entry.channel;
    if (meta.line_break.isEmpty())
        meta.line_break = u"\n"_s;
    // The revision becomes the highest one found among the texts, and never drops: 4 in the meta
    // data with texts at 3, 7 and 5 gives 7.
    for (const QJsonValue item : answer[u"tx"].toArray())
        meta.revision = qMax(meta.revision, item[u"revn"].toInteger());
    return translation;
}

/*
 * Runs the listing and loading of translations, with file and JSON work on a worker and changes to
 * the list and the current translation made when the result comes back. A listing goes from
 * start_list_op through list_on_worker into the list and ends with list_op_done. A load reaches
 * load_on_worker directly or by way of fetch, and take_loaded then makes its result the current
 * translation. Every load takes a new number from last_load_, and a result whose number is no
 * longer the last is dropped.
 */
#include "core/localisation/translation_parser.h"

#include "core/locale/international.h"
#include "core/localisation/translation_files.h"
#include "core/localisation/translation_service.h"
#include "core/log/log.h"
#include "core/tasks/worker.h"

using namespace Qt::StringLiterals;
using enum ETranslationSource;
using enum ETranslationParserState;

namespace {

bool is_answered(const JSONAnswer &answer)
{
    if (!answer.ok())
        translation_log().AddLog(LK_WARNING, u"The translation service gave no answer: %s"_s,
                                 answer.error_text);
    return answer.ok();
}

// A null translation means that the load failed. Saving is reported apart from that, since a
// translation that couldn't be written can still be used.
struct LoadResult {
    TranslationPtr translation;
    bool is_saved = false;
};

} // namespace

TTranslationParser::TTranslationParser(TranslatedSoftware software, TranslationPlaces places)
    : software_(std::move(software)), places_(std::move(places))
{
    worker_.setMaxThreadCount(1);
}

// The prepared entry has no path, date or counts; its language and channel are what the service is
// asked for. "fr-FR|beta" gives an entry for channel "beta", but a bare "fr-FR" gives nothing, and
// "local" and "resource" name places that the service can't answer for.
TranslationList::Found TTranslationParser::find_or_prepare_online(const QString &lang_id) const
{
    if (const auto entry = list_.is_available(lang_id))
        return entry;
    const TLocaleItem *locale = get_international().find_lang(lang_id.section(u'|', 0, 0).trimmed());
    const QString channel = lang_id.section(u'|', 1);
    if (places_.service.isEmpty() || !locale || channel.isEmpty() || channel == "local"_L1 ||
        channel == "resource"_L1)
        return {};
    return TTranslationAvailable{.source = txsrc_online, .lang = locale, .channel = channel};
}

bool TTranslationParser::start_list_op(ETranslationSource source, const QString &channel)
{
    if (state_ == tps_working)
        return false;
    operation_ = source;
    // Set before any work is queued, so that a second call is turned away until list_on_worker has
    // put in the outcome.
    state_ = tps_working;

    if (source == txsrc_resource && !places_.resource_name.isEmpty()) {
        list_on_worker([name = places_.resource_name] {
            const auto json = read_json_file(name + "_list"_L1);
            return json ? std::optional(parse_list_answer(*json, txsrc_resource)) : std::nullopt;
        });
    } else if (source == txsrc_local_file && !places_.local_path.isEmpty()) {
        list_on_worker([software = software_, places = places_] {
            // Conversion comes before the scan, so new pairs show up in the same listing. The
            // prefix is the first word of the program's name: "Fetchora 6" looks for
            // "Fetchora*.ini".
            convert_old_translation(software, places.local_path, software.soft_name.section(u' ', 0, 0), {},
                                    false);
            return scan_local_folder(software, places.local_path, places.flag_cache);
        });
    } else if (source == txsrc_online && !places_.service.isEmpty()) {
        list_request(places_.service, soft_name(), channel)
            .execute(network(), this, [this](const JSONAnswer &answer) {
                // A request that failed becomes nullopt and thus tps_error, unlike an answer with
                // an empty list, which ends as tps_success_nochange.
                list_on_worker([answer] {
                    return is_answered(answer)
                               ? std::optional(parse_list_answer(answer.JSONObject, txsrc_online))
                               : std::nullopt;
                });
            });
    } else {
        // A source that has no place configured still finishes as an empty listing, so the caller
        // gets list_op_done whenever this returned true.
        list_on_worker([] { return TranslationList::Entries(); });
    }
    return true;
}

void TTranslationParser::list_on_worker(const Listing &listing)
{
    // The state is set before the signal, so a slot can read it or start the next listing at once.
    const auto take = [this](const std::optional<TranslationList::Entries> &entries) {
        state_ = !entries                          ? tps_error
                 : list_.merge_available(*entries) ? tps_success_changed
                                                   : tps_success_nochange;
        emit list_op_done();
    };
    run_on_worker(this, listing, take, &worker_);
}

// Resources and local files are loaded without saving. For an online entry download_request may
// refuse the address, and then there is nothing to fetch.
void TTranslationParser::start_load_op(const TTranslationAvailable &entry)
{
    if (entry.source != txsrc_online)
        return load_on_worker(
            entry, [software = software_, entry] { return load_available(software, entry); }, false);
    if (const auto request = download_request(places_.service, soft_name(), entry))
        return fetch(*request, entry, load_download_answer);
    // A load that yields nothing reports the refusal through the usual path: it takes a number,
    // overtakes earlier loads and ends in load_failed.
    load_on_worker(
        entry, [] { return std::nullopt; }, false);
}

void TTranslationParser::start_channel_op(const TTranslationAvailable &entry)
{
    fetch(channel_request(places_.service, soft_name(), entry), entry, load_channel_answer);
}

// `done` gets false at once when no translation is in use, and later when the load fails or is
// overtaken. The worker holds its own pointer to the current translation, so unload() can't take
// it away during the comparison. Only a public translation is saved.
void TTranslationParser::start_update_op(const QString &path, qint64 revision,
                                         const std::function<void(bool)> &done)
{
    if (!current_)
        return done(false);
    load_on_worker(
        current_entry_,
        [present = current_, path, revision] { return LoadFromFile(*present, path, revision); },
        current_->is_public(), done);
}

void TTranslationParser::unload()
{
    // Loads under way are outdated first, or one of them could bring a translation back after
    // this.
    cancel_loads();
    list_.mark_applied({});
    if (std::exchange(current_, nullptr))
        emit translation_loaded();
}

void TTranslationParser::fetch(const TJSONRequest &request, const TTranslationAvailable &entry,
                               AnswerReader read)
{
    // The number is taken when the request goes out and checked when the answer arrives. If
    // request 4 is waiting and a local load takes number 5, answer 4 is dropped without a signal.
    // An answer that is still wanted gets a fresh number in load_on_worker.
    request.execute(network(), this, [this, entry, read, load = ++last_load_](const JSONAnswer &answer) {
        if (load != last_load_)
            return;
        const auto loading = [software = software_, entry, read, answer] {
            return is_answered(answer) ? read(software, entry, answer.JSONObject) : std::nullopt;
        };
        load_on_worker(entry, loading, entry.is_public());
    });
}

// An empty folder stands for not saving. The pair is written before the number is checked, so an
// overtaken load can still leave its files in the folder. `done` is called in that case too, with
// false, but neither signal is sent.
void TTranslationParser::load_on_worker(const TTranslationAvailable &entry, const Loading &loading,
                                        bool saves, const std::function<void(bool)> &done)
{
    const auto work = [loading, folder = saves ? places_.local_path : QString()] {
        std::optional<TTranslation> translation = loading();
        if (!translation)
            return LoadResult();
        const bool is_saved = !folder.isEmpty() && SaveToDirectory(*translation, folder);
        return LoadResult{std::make_shared<TTranslation>(std::move(*translation)), is_saved};
    };
    const auto take = [this, entry, done, load = ++last_load_](const LoadResult &result) {
        const bool is_wanted = load == last_load_;
        if (is_wanted && result.translation) {
            take_loaded(entry, result.translation, result.is_saved);
            emit translation_loaded();
        } else if (is_wanted) {
            emit load_failed();
        }
        if (done)
            done(is_wanted && result.translation);
    };
    run_on_worker(this, work, take, &worker_);
}

// Counts come from the translation itself, not from the listing, and so does the date if it has a
// valid one. A saved translation is listed twice, as the local copy and under its own key. Only
// the latter is marked as the one in use.
void TTranslationParser::take_loaded(TTranslationAvailable entry, const TranslationPtr &translation,
                                     bool is_saved)
{
    const TTranslationStats stats = translation->stats();
    entry.tx_count = stats.available_count;
    entry.or_count = stats.original_count;
    if (translation->meta.date.isValid())
        entry.timestamp = translation->meta.date;
    if (is_saved) {
        TTranslationAvailable copy = entry;
        copy.source = txsrc_local_file;
        copy.channel = u"local"_s;
        copy.path = data_file_path(*translation, places_.local_path);
        list_.store_available(copy);
    }
    list_.store_available(entry);
    list_.mark_applied(entry.key());
    current_ = translation;
    current_entry_ = entry;
    translation_log().AddLog(LK_INFO, u"Translation %s: %d of %d texts, %d unknown ones"_s, entry.key(),
                             stats.available_count, stats.original_count, stats.orphan_translation);
}

QNetworkAccessManager &TTranslationParser::network()
{
    return network_ ? *network_ : network_.emplace();
}

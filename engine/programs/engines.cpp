/*
 * Finds yt-dlp and ffmpeg and learns what they can do, without blocking. A search fills a set of
 * its own, search_, while callers go on using found_; once both programs have answered,
 * take_answer() puts the new set in place and calls whoever waits. Searches don't overlap: a
 * request made during one joins it. when_known() is the gate before a run, and starts a search
 * only if yt-dlp has changed or the first search is still under way.
 */
#include "engine/programs/engines.h"

#include "core/log/log.h"
#include "core/paths/path_search.h"
#include "engine/model/conversion.h"

#include <QStandardPaths>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const auto engine_folder = u".Fetchora6/engine"_s;
constexpr auto longest_answer = 30s;

void add_places(TBinary &program)
{
    program.add_search(Tknown_folder::KF_USER_ROOT, {engine_folder});
    program.add_search(Tknown_folder::KF_EXECUTABLE, {u"yt-dlp/bin"_s}); // installed with the program
    program.add_search(Tknown_folder::KF_SEARCH_PATH);
}

void log_search(const TBinary &program, const QString &title)
{
    static const ObjectLog log(u"engine"_s, u"Engines"_s);
    for (const TBinaryEntry &entry : program.found_binaries()) {
        if (entry.check_result == EBinaryCheckResult::bcr_cant_run)
            log.AddLog(LK_WARNING, u"%s can't be used: %s"_s, entry.fq_path,
                       entry.problem.isEmpty() ? u"it doesn't run"_s : entry.problem);
    }
    if (program.available())
        return log.AddLog(LK_INFO, u"%s engine %s: %s"_s, title, program.version(), program.fq_path());
    TLogEvent event(LK_ERROR, u"%s engine not found. Search pathes:"_s, title);
    event.AddLogText(u"~/%s"_s, engine_folder);
    event.AddLogTextArray({}, TPath::GetEnvironmentSearchPathes());
    log.AddLog(event);
}

} // namespace

// Programs that were not searched for yet stand in from the start, so the accessors never meet a
// null pointer. This needs memory_ to be declared before found_.
Engines::Engines(const QString &memory) : memory_(memory), found_(programs()) {}

Engines::Programs Engines::programs() const
{
    const Programs programs{std::make_shared<Handshake>(memory_), std::make_shared<TBinary>(u"ydl"_s),
                            std::make_shared<TBinary>(u"ffmpeg"_s)};
    programs.download->add_alt_binary(u"yt-dlp"_s);
    programs.download->add_alt_binary(u"youtube-dl"_s);
    // Bound to a bare pointer: the handshake has to live as long as the binary does, which is why
    // Programs holds both.
    programs.download->set_question(std::bind_front(&Handshake::ask, programs.handshake.get()));
    programs.conversion->set_version_capture(uR"(^ffmpeg version ([a-zA-Z0-9\-\._~+]+)\s+)"_s, 1);
    add_places(*programs.download);
    add_places(*programs.conversion);
    return programs;
}

bool Engines::engines_available(bool with_conversion) const
{
    return download_engine().available() && (!with_conversion || conversion_engine().available());
}

QString Engines::probe() const
{
    const QString name = u"ffprobe"_s;
    // The one beside ffmpeg comes first, so that the two are likely to match; the search path is
    // the fallback.
    const QString beside = QStandardPaths::findExecutable(name, {conversion_engine().fq_dir()});
    return beside.isEmpty() ? QStandardPaths::findExecutable(name) : beside;
}

bool Engines::are_known() const
{
    // After a search that found nothing this is true, so callers go on and fail there instead of
    // searching again each time.
    if (!download_engine().available())
        return !is_searching_;
    const bool has_changed = found_.handshake->has_changed();
    // A look that finds no change is good for one second. A change expires at once, so the next
    // caller looks again.
    known_until_.setRemainingTime(has_changed ? 0s : 1s);
    return !has_changed;
}

void Engines::when_known(const std::function<void()> &go_on)
{
    if (!known_until_.hasExpired() || are_known())
        go_on();
    else
        find_engines(true, [go_on](bool) { go_on(); });
}

void Engines::find_engines(bool log, const Found &done)
{
    log_ |= log;
    waiting_.append(done);
    // The search under way will call this `done` too.
    if (std::exchange(is_searching_, true))
        return;
    search_ = programs();
    // One for each program, set before either can answer. The one for ffmpeg stays open until its
    // encoders are known.
    open_questions_ = 2;
    search_.download->which([this](bool) { take_answer(); });
    search_.conversion->which([this](bool) { ask_for_encoders(); });
}

void Engines::ask_for_encoders()
{
    // Without ffmpeg there is nobody to ask, but the question must still be closed or the search
    // would never end.
    if (!search_.conversion->available())
        return take_answer();
    encoders_ = new_runapp_from_args({search_.conversion->fq_path(), u"-hide_banner"_s, u"-encoders"_s});
    encoders_->set_stderr_to_stdout(false);
    connect(encoders_.get(), &TRunApp::on_job_stopped, this, [this](const TRunApp *ended) {
        search_.abilities.encoders = parse_encoders(QString::fromUtf8(ended->stdout_rec()));
        take_answer();
    });
    encoders_->run();
    encoders_->schedule_kill(longest_answer, {}, 1);
}

void Engines::take_answer()
{
    if (--open_questions_ > 0)
        return;
    search_.handshake->tell(search_.abilities);
    search_.abilities.script_runner =
        TPath::TryCombineAll(search_.download->Search_pathes(), u"boxed-qjs"_s).value(0);
    // All parts change together, so new programs are never seen with old abilities. The old ones
    // may be destroyed here: don't keep a reference from download_engine() across a search.
    found_ = search_;
    if (std::exchange(log_, false)) {
        log_search(download_engine(), u"Download"_s);
        log_search(conversion_engine(), u"Conversion"_s);
    }
    is_searching_ = false;
    // The flag is cleared and the list emptied before the calls, so a `done` that asks for another
    // search starts one and doesn't alter the list being walked.
    for (const Found &done : std::exchange(waiting_, {}))
        if (done)
            done(engines_available(true));
}

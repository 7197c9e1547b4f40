#include "engine/programs/engines.h"

#include "core/log/log.h"
#include "core/paths/path_search.h"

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
            log.AddLog(LK_WARNING, u"%s can't be used: it doesn't run"_s, entry.fq_path);
        else if (entry.check_result == EBinaryCheckResult::bcr_found_too_old)
            log.AddLog(LK_WARNING, u"%s can't be used: version \"%s\""_s, entry.fq_path, entry.version);
    }
    if (program.available())
        return log.AddLog(LK_INFO, u"%s engine %s: %s"_s, title, program.version(), program.fq_path());
    TLogEvent event(LK_ERROR, u"%s engine not found. Search pathes:"_s, title);
    event.AddLogText(u"~/%s"_s, engine_folder);
    event.AddLogTextArray({}, TPath::GetEnvironmentSearchPathes());
    log.AddLog(event);
}

} // namespace

Engines::Engines() = default;

Engines::Programs Engines::programs()
{
    Programs programs{std::make_shared<TBinary>(u"ydl"_s), std::make_shared<TBinary>(u"ffmpeg"_s)};
    programs.download->add_alt_binary(u"yt-dlp"_s);
    programs.download->add_alt_binary(u"youtube-dl"_s);
    programs.download->set_version_cmdline(u"--version"_s);
    programs.download->set_version_bounds(u"2022.02.04"_s, {}); // older ones can't name the file they made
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
    const QString beside = QStandardPaths::findExecutable(name, {conversion_engine().fq_dir()});
    return beside.isEmpty() ? QStandardPaths::findExecutable(name) : beside;
}

void Engines::find_engines(bool log, const Found &done)
{
    log_ |= log;
    waiting_.append(done);
    if (std::exchange(is_searching_, true))
        return;
    search_ = programs();
    open_questions_ = 2;
    search_.download->which([this](bool) { take_program(); });
    search_.conversion->which([this](bool) { take_program(); });
}

void Engines::take_program()
{
    if (--open_questions_ > 0)
        return;
    QList<Found> waiting;
    if (!engines_available(true)) {
        found_ = search_;
        waiting = std::exchange(waiting_, {});
    }
    open_questions_ = 2;
    ask(*search_.download, {u"--help"_s}, ydl_help_);
    ask(*search_.conversion, {u"-hide_banner"_s, u"-encoders"_s}, ffmpeg_encoders_);
    tell(waiting);
}

void Engines::ask(const TBinary &program, const QStringList &arguments, QString &answer)
{
    answer.clear();
    if (!program.available())
        return take_answer();
    const auto run = new_runapp_from_args(QStringList{program.fq_path()} + arguments);
    run->set_stderr_to_stdout(false);
    connect(run.get(), &TRunApp::on_job_stopped, this, [this, &answer](TRunApp *ended) {
        answer = QString::fromUtf8(ended->stdout_rec());
        take_answer();
    });
    run->run();
    run->schedule_kill(longest_answer, {}, 1);
    runs_.push_back(run);
}

void Engines::take_answer()
{
    if (--open_questions_ > 0)
        return;
    found_ = search_;
    found_.abilities = parse_abilities(ydl_help_, ffmpeg_encoders_);
    runs_.clear();
    if (std::exchange(log_, false)) {
        log_search(download_engine(), u"Download"_s);
        log_search(conversion_engine(), u"Conversion"_s);
    }
    is_searching_ = false;
    tell(std::exchange(waiting_, {}));
}

void Engines::tell(const QList<Found> &waiting) const
{
    for (const Found &done : waiting)
        if (done)
            done(engines_available(true));
}

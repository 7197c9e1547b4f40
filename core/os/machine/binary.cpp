#include "core/os/machine/binary.h"

#include "core/crypto/sha1.h"
#include "core/os/process/process_table.h"
#include "core/text/versions.h"

#include <QFileInfo>
#include <QtConcurrentRun>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum EBinaryCheckResult;

namespace {

// Programs that start from a cold disk take seconds; one that hangs must not stop the search.
constexpr auto longest_probe = 30s;

bool is_program(const QString &path)
{
    const QFileInfo file(path);
    return file.isFile() && file.isExecutable();
}

QString file_hash(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? sha1_file_hex(file).value_or(QString()) : QString();
}

} // namespace

QString date_version(const QString &path)
{
    QDateTime changed = QFileInfo(path).lastModified();
    if (!changed.isValid()) // as Qt reads the time 0, which archives often give their files
        changed = QDateTime::fromSecsSinceEpoch(0);
    return changed.toString(u"yyyy.MM.dd."_s) +
           QString::number(changed.time().msecsSinceStartOfDay() / 60'000);
}

TBinary::TBinary(const QString &name) : name_(name)
{
    add_alt_binary(name);
    set_version_capture(u"(\\d+)\\.(\\d+)(?:\\.(\\d+)){0,2}(?:\\-(\\w+))?"_s, 0);
}

void TBinary::add_search(Tknown_folder folder, const QStringList &subpathes)
{
    search_pathes_.append({folder, subpathes});
}

void TBinary::add_alt_binary(const QString &name)
{
    file_names_.append(QFileInfo(name).completeBaseName());
}

void TBinary::set_version_capture(const QString &pattern, int group)
{
    version_capture_ = QRegularExpression(pattern, QRegularExpression::DotMatchesEverythingOption);
    capture_group_ = group;
}

void TBinary::set_version_bounds(const QString &minimum, const QString &maximum)
{
    minimum_ = minimum;
    maximum_ = maximum;
}

void TBinary::which(const std::function<void(bool available)> &done)
{
    waiting_.append(done);
    if (waiting_.size() > 1)
        return; // the search goes on
    if (is_program(fq_path()))
        return finish();
    found_ = {};
    hash_.reset();
    binaries_.clear();
    for (const QString &file_name : file_names_)
        for (const QString &path : TPath::TryCombineAll(search_pathes_, file_name))
            binaries_.append({path, {}});
    probe(0);
}

void TBinary::probe(qsizetype index)
{
    if (index == binaries_.size())
        return finish();
    const QString path = binaries_[index].fq_path;
    if (question_)
        return question_(path, [this, index](const QString &version, const QString &problem) {
            binaries_[index].problem = problem;
            judge(index, !version.isEmpty(), version);
        });
    if (version_cmdline_.isEmpty())
        return judge(index, is_program(path), date_version(path));

    probe_ = new_runapp_from_args({path, version_cmdline_});
    connect(probe_.get(), &TRunApp::on_job_stopped, this, [this, index](TRunApp *run) {
        const QString answer = QString::fromUtf8(run->stdout_rec());
        const bool is_whole = version_capture_.pattern().isEmpty();
        judge(index, run->exit_code() == 0,
              is_whole ? answer : version_capture_.match(answer).captured(capture_group_));
    });
    probe_->run();
    probe_->schedule_kill(longest_probe, {}, 1);
}

void TBinary::judge(qsizetype index, bool runs, const QString &version)
{
    TBinaryEntry &entry = binaries_[index];
    entry.version = version;
    if (!runs)
        entry.check_result = QFileInfo(entry.fq_path).isFile() ? bcr_cant_run : bcr_not_found;
    else if (!entry.version.isEmpty() && !minimum_.isEmpty() && compare_versions(entry.version, minimum_) < 0)
        entry.check_result = bcr_found_too_old;
    else if (!entry.version.isEmpty() && !maximum_.isEmpty() && compare_versions(entry.version, maximum_) > 0)
        entry.check_result = bcr_found_too_new;
    else
        entry.check_result = bcr_found;

    if (entry.check_result == bcr_found && !available()) {
        found_ = entry;
        hash_.reset();
    }
    if (available() && !check_all_)
        return finish();
    probe(index + 1);
}

void TBinary::finish()
{
    probe_.reset();
    for (const auto &done : std::exchange(waiting_, {}))
        done(available());
}

QString TBinary::fq_dir() const
{
    return available() ? QFileInfo(fq_path()).path() : QString();
}

QFuture<QString> TBinary::SHA1hash() const
{
    if (!hash_)
        hash_ = std::make_shared<QFuture<QString>>(QtConcurrent::run(file_hash, fq_path()));
    return *hash_;
}

std::optional<int> TBinary::is_running() const
{
    const auto processes = find_processes(available() ? fq_path() : bin_name());
    return processes.isEmpty() ? std::nullopt : std::optional(processes.first().pid);
}

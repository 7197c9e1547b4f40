#include "engine/programs/handshake.h"

#include "core/files/file_content.h"
#include "core/os/process/run_app.h"
#include "engine/programs/private_request.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QJsonDocument>
#include <QThreadPool>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longest_answer = 30s;
constexpr int usage_error = 2;

// A time changes with whatever is done to the file, or put in its place.
QJsonArray times_of(const QJsonArray &files)
{
    QJsonArray times;
    for (const QJsonValue file : files)
        times += QFileInfo(file.toString()).metadataChangeTime().toMSecsSinceEpoch();
    return times;
}

} // namespace

void Handshake::ask(const QString &program, const Done &done)
{
    answer_ = QJsonDocument::fromJson(TFile::ReadRawByteStringFile(memory_).value_or(QByteArray())).object();
    if (answer_["program"_L1] == program && !has_changed())
        done(answer_["version"_L1].toString(), {});
    else
        run(program, PluginWay::environment, done);
}

void Handshake::run(const QString &program, PluginWay way, const Done &done)
{
    answer_ = {};
    PrivateRequest request;
    const std::shared_ptr<PrivateFile> file = PrivateFile::make();
    if (!file || !add_plugins(request, way))
        return done({}, u"There is no place for a private file."_s);
    // Without an address it only complains, and has loaded all plugins by then.
    run_ = new_runapp_from_args(QStringList{program, u"--ignore-config"_s} + request.ydl.extra_params);
    for (const auto &[name, value] : request.environment.asKeyValueRange())
        run_->add_environment(name, value);
    run_->add_environment(u"FETCHORA_ANSWER"_s, file->path());
    connect(run_.get(), &TRunApp::on_job_stopped, this,
            [=, this, plugins = request.files](const TRunApp *ended) mutable {
                plugins.clear(); // whatever happens to us, none are left behind
                const QJsonObject answer = QJsonDocument::fromJson(file->content()).object();
                // It has come to miss an address, and seen no plugin on its way.
                if (answer.isEmpty() && ended->exit_code() == usage_error && way == PluginWay::environment)
                    return run(program, PluginWay::option, done);
                if (!answer.isEmpty())
                    keep(answer, program, way);
                done(answer["version"_L1].toString(), QString::fromUtf8(ended->stdout_rec()).trimmed());
            });
    run_->run();
    run_->schedule_kill(longest_answer, {}, 1);
}

void Handshake::keep(const QJsonObject &answer, const QString &program, PluginWay way)
{
    answer_ = answer;
    QJsonArray files = answer["files"_L1].toArray();
    files << program << QCoreApplication::applicationFilePath(); // which has the plugins
    answer_["program"_L1] = program;
    answer_["plugin_way"_L1] = int(way);
    answer_["files"_L1] = files;
    answer_["times"_L1] = times_of(files);
    if (!memory_.isEmpty())
        QThreadPool::globalInstance()->start([path = memory_, answer = answer_] {
            TFile::WriteBytes(path, QJsonDocument(answer).toJson(QJsonDocument::Compact));
        });
}

bool Handshake::has_changed() const
{
    return times_of(answer_["files"_L1].toArray()) != answer_["times"_L1].toArray();
}

void Handshake::tell(EngineAbilities &abilities) const
{
    abilities.ydl_options = answer_["options"_L1].toVariant().toStringList();
    abilities.plugin_way = PluginWay(answer_["plugin_way"_L1].toInt());
}

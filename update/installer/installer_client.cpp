#include "update/installer/installer_client.h"

#include "core/os/ipc/runtime_path.h"
#include "core/tasks/while_alive.h"

#include <QBuffer>
#include <QUuid>
#include <QtEndian>

#include <cerrno>
#include <utility>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum EOperation_code;
using enum EOperation_result;

namespace {

constexpr auto connect_timeout = 5s;
constexpr auto message_timeout = 3s;

TInstallerMessage question_for(const QString &operation_id)
{
    return {.command = opcode_getop, .infos = operation_id};
}

bool load_state(TRemoteOperation &mirror, const TInstallerMessage &reply)
{
    QByteArray bytes = reply.blob_bytes();
    QBuffer state(&bytes);
    return reply.succeeded() && state.open(QIODevice::ReadOnly) && mirror.LoadFromStream(state);
}

} // namespace

TInstallerClient::TInstallerClient()
    : socket_dir_(runtime_path(u"XXXXXX"_s)),
      binary_(u"zem_install_engine"_s),
      pipe_(QUuid::createUuid().toString().toUpper(),
            {.socket_dir = socket_dir_.path(), .message_length = installer_message_length})
{
    binary_.add_search(Tknown_folder::KF_EXECUTABLE);
    binary_.set_version_cmdline({});
    look_for_server_.callOnTimeout(this, [this] {
        if (pipe_.find_server())
            end_start({});
        else if (!process_)
            end_start(start_problem_);
    });
}

TInstallerClient::~TInstallerClient()
{
    requests_.clear();
    pipe_.disconnect(); // a reply may be outstanding
    if (!pipe_.send_message(to_bytes({.command = opcode_shutdown}), message_timeout, [](const auto &) {}))
        withdraw_start();
}

void TInstallerClient::start_installer(const Done &done)
{
    if (process_ && pipe_.find_server())
        return done(true);
    waiting_for_start_.append(done);
    if (waiting_for_start_.size() > 1)
        return;
    binary_.which([this](bool found) {
        if (!found)
            return end_start(u"There is no %1 beside the program"_s.arg(binary_.name()));
        if (!socket_dir_.isValid())
            return end_start(socket_dir_.errorString());
        launch();
    });
}

void TInstallerClient::launch()
{
    // The socket of an installer that was killed would pass for that of the new one.
    for (const QFileInfo &file : QDir(socket_dir_.path()).entryInfoList(QDir::System))
        QFile::remove(file.filePath());
    process_ = run_args_detached({binary_.fq_path(), pipe_.name(), u"-sock_path"_s, socket_dir_.path()},
                                 binary_.fq_dir(), true);
    if (!process_)
        return end_start(u"pkexec can't be started: %1"_s.arg(qt_error_string(errno)));
    connect(process_, &TRunWait::on_process_ended, this, [this](TRunWait *ended) {
        start_problem_ = ended->state() == eProcessTermState::ptsError
                             ? u"The administrator has not agreed"_s
                             : u"The installer has ended with code %1"_s.arg(ended->exit_code());
    });
    look_for_server_.start(100ms);
}

void TInstallerClient::end_start(const QString &problem)
{
    look_for_server_.stop();
    start_problem_ = problem;
    const bool started = problem.isEmpty();
    for (const Done &done : std::exchange(waiting_for_start_, {}))
        done(started);
}

void TInstallerClient::withdraw_start()
{
    if (process_ && look_for_server_.isActive())
        process_->terminate();
}

void TInstallerClient::connect_installer(const Done &done)
{
    pipe_.connect(connect_timeout, [this, done](bool connected) {
        if (!connected)
            start_problem_ = u"The installer can't be reached: %1"_s.arg(qt_error_string(pipe_.last_error()));
        done(connected);
    });
}

void TInstallerClient::shutdown_installer(const Done &done)
{
    if (!pipe_.find_server())
        return done(true);
    exchange({.command = opcode_shutdown}, [this, done](const TInstallerMessage &reply) {
        disconnect_installer();
        done(reply.response != opres_disconnected);
    });
}

void TInstallerClient::set_installer_connected(bool wanted, const Done &done)
{
    if (wanted == pipe_.connected())
        return done(true);
    if (!wanted)
        return shutdown_installer(done);
    start_installer([this, done](bool started) { started ? connect_installer(done) : done(false); });
}

void TInstallerClient::exchange(const TInstallerMessage &message, const Replied &done)
{
    requests_.append({message, done});
    if (requests_.size() == 1)
        send_next();
}

void TInstallerClient::send_next()
{
    if (!pipe_.send_message(to_bytes(requests_.first().message), message_timeout,
                            std::bind_front(&TInstallerClient::take_reply, this)))
        take_reply(std::nullopt);
}

void TInstallerClient::take_reply(const std::optional<QByteArray> &bytes)
{
    if (requests_.isEmpty())
        return;
    TInstallerMessage reply{.response = opres_disconnected};
    if (bytes)
        reply = read_installer_message(*bytes).value_or(TInstallerMessage{.response = opres_invalid_data});
    const Replied done = requests_.first().done;
    done(reply); // what this asks for goes to the end of the queue
    requests_.removeFirst();
    if (!requests_.isEmpty())
        QTimer::singleShot(0, this, &TInstallerClient::send_next); // not while the connection is being closed
}

void TInstallerClient::start_operation(const TInstallerMessage &message, const Started &done)
{
    exchange(message, [done](const TInstallerMessage &reply) { done(reply.response, reply.infos); });
}

void TInstallerClient::get_version(const std::function<void(const QVersionNumber &)> &done)
{
    exchange({.command = opcode_getversion}, [done](const TInstallerMessage &reply) {
        if (!reply.succeeded() || reply.blob.size() < 8)
            return done({});
        done(QVersionNumber(qFromLittleEndian<qint32>(reply.blob.data()),
                            qFromLittleEndian<qint32>(reply.blob.data() + 4)));
    });
}

void TInstallerClient::check_version(const Done &done)
{
    get_version([done](const QVersionNumber &version) { done(version >= QVersionNumber(0, 2)); });
}

void TInstallerClient::copy_file(const QString &source_path, const QString &dest_path, bool shell_copy,
                                 const Started &done)
{
    start_operation({.command = opcode_copy,
                     .params = {{u"source_path"_s, source_path},
                                {u"target_path"_s, dest_path},
                                {u"shell_copy"_s, flag_text(shell_copy)}}},
                    done);
}

void TInstallerClient::move_file(const QString &source_path, const QString &dest_path, const Started &done)
{
    start_operation({.command = opcode_move,
                     .params = {{u"source_path"_s, source_path},
                                {u"target_path"_s, dest_path},
                                {u"replace_existing"_s, u"1"_s},
                                {u"copy_allowed"_s, u"1"_s},
                                {u"delay_until_reboot"_s, u"0"_s},
                                {u"write_through"_s, u"1"_s}}},
                    done);
}

void TInstallerClient::delete_file(const QString &source_path, const Started &done)
{
    start_operation({.command = opcode_delete, .params = {{u"source_path"_s, source_path}}}, done);
}

void TInstallerClient::execute(const QString &command_line, const QString &application_name,
                               const QString &current_directory, const Started &done)
{
    start_operation({.command = opcode_execute,
                     .params = {{u"command_line"_s, command_line},
                                {u"application_name"_s, application_name},
                                {u"current_directory"_s, current_directory}}},
                    done);
}

void TInstallerClient::download(const QString &url, const QString &target_path, bool can_resume,
                                const QList<TRemoteParameter> &extra_header, const Started &done)
{
    start_operation({.command = opcode_download,
                     .params = {{u"source_url"_s, url},
                                {u"target_path"_s, target_path},
                                {u"can_resume"_s, flag_text(can_resume)}},
                     .blob = extra_header.isEmpty() ? QList<quint8>() : to_blob(extra_header)},
                    done);
}

void TInstallerClient::install(const QList<TInstallItem> &components, const Started &done)
{
    if (components.isEmpty())
        return done(opres_invalid_data, {});
    start_operation({.command = opcode_install,
                     .params = {{u"nb_res"_s, QString::number(components.size())}},
                     .blob = to_blob(components)},
                    done);
}

void TInstallerClient::install_certificate(const QString &cert_filepath, const QString &cert_cname,
                                           const QString &store, const Started &done)
{
    start_operation({.command = opcode_cert_install,
                     .params = {{u"cert_path"_s, cert_filepath},
                                {u"cert_store"_s, store},
                                {u"cert_cname"_s, cert_cname}}},
                    done);
}

void TInstallerClient::remove_certificate(const QString &cert_filepath, const QString &store,
                                          const Started &done)
{
    start_operation({.command = opcode_cert_remove,
                     .params = {{u"cert_path"_s, cert_filepath}, {u"cert_store"_s, store}}},
                    done);
}

void TInstallerClient::launch_update(const QString &installer_path, const QString &exe_path,
                                     const QString &installer_params, std::chrono::milliseconds kill_timeout,
                                     const Done &done)
{
    TInstallerMessage request{.command = opcode_update,
                              .params = {{u"installer_path"_s, installer_path},
                                         {u"exe_path"_s, exe_path},
                                         {u"kill_timeout"_s, QString::number(kill_timeout.count())}}};
    if (!installer_params.isEmpty())
        request.params.append({u"installer_params"_s, installer_params});
    exchange(request, [done](const TInstallerMessage &reply) { done(reply.was_taken()); });
}

void TInstallerClient::set_var(const QString &name, const QString &value, const Done &done)
{
    exchange({.command = opcode_setvar, .params = {{name, value}}},
             [done](const TInstallerMessage &reply) { done(reply.succeeded()); });
}

void TInstallerClient::get_var(const QString &name,
                               const std::function<void(const std::optional<QString> &)> &done)
{
    exchange({.command = opcode_getvar, .infos = name}, [done](const TInstallerMessage &reply) {
        done(reply.succeeded() ? std::optional(reply.infos) : std::nullopt);
    });
}

void TInstallerClient::get_remote_op(const QString &id,
                                     const std::function<void(std::unique_ptr<TRemoteOperation>)> &done)
{
    if (id.isEmpty())
        return done(nullptr);
    exchange(question_for(id), [this, id, done](const TInstallerMessage &reply) {
        auto mirror = std::make_unique<TRemoteOperation>();
        if (!load_state(*mirror, reply))
            return done(nullptr);
        mirror->RegisterRefresher(while_alive(this, [this, id](TRemoteOperation &stale) {
            exchange(question_for(id), while_alive(&stale, [&stale](const TInstallerMessage &state) {
                         load_state(stale, state);
                     }));
        }));
        mirror->SetActionClient(while_alive(this, [this, id](const QString &, const QString &action) {
            exchange({.command = opcode_action, .infos = id, .params = {{u"action"_s, action}}},
                     [](const TInstallerMessage &) {});
        }));
        done(std::move(mirror));
    });
}

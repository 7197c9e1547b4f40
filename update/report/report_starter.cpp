#include "update/report/report_starter.h"

#include "core/crypto/sha1.h"
#include "core/files/file_operations.h"
#include "core/net/json_request.h"
#include "core/net/services.h"
#include "core/os/machine/machine_facts.h"
#include "core/os/machine/target_platform.h"
#include "core/os/process/process_table.h"
#include "core/tasks/worker.h"
#include "update/report/report_tool.h"

#include <QCoreApplication>
#include <QDir>

using namespace Qt::StringLiterals;
using enum EStarterState;

TZemRepStarter::TZemRepStarter(QNetworkAccessManager &network, const QUrl &service, int product_id,
                               const QStringList &args, QObject *parent)
    : QObject(parent),
      network_(network),
      update_url_(is_safe_address(service) ? service_url(service, u"/secure/lm/zemrep.php"_s) : QUrl()),
      product_id_(product_id),
      args_(args),
      log_(u"ZEMReport"_s, u"ZEM Report Tool"_s),
      downloader_(network)
{
    connect(&downloader_, &TFileDownloader::OnDownloadStart, this, &TZemRepStarter::progress_begin);
    connect(&downloader_, &TFileDownloader::OnDownloadProgress, this,
            [this](qint64, qint64 received) { received_size_ = received; });
    connect(&downloader_, &TFileDownloader::OnDownloadEnd, this, &TZemRepStarter::take_download);
}

bool TZemRepStarter::start()
{
    if (state_ != starter_state_ready && state_ != starter_state_failure)
        return false;
    download_size_ = received_size_ = 0;
    find_tool(&TZemRepStarter::update_unless_running);
    return true;
}

bool TZemRepStarter::cancel()
{
    return downloader_.CancelDownload();
}

bool TZemRepStarter::reset()
{
    if (state_ != starter_state_ready && state_ < starter_state_running_binary)
        return false;
    disconnect(tool_end_);
    set_state(starter_state_ready);
    return true;
}

TaskProgress TZemRepStarter::progress() const
{
    using enum EProgressState;
    // In the order of EStarterState.
    constexpr EProgressState states[] = {
        ps_not_started,      ps_progressing_undefined, ps_progressing_undefined, ps_progressing,
        ps_finished_success, ps_finished_success,      ps_finished_failure};
    return {states[int(state_)], float(received_size_), float(download_size_),
            state_ == starter_state_failure};
}

QString TZemRepStarter::local_path() const
{
    return tool_ ? tool_->fq_path() : QString();
}

QString TZemRepStarter::local_version() const
{
    return tool_->available() ? tool_->version() : u"-"_s;
}

QStringList TZemRepStarter::build_command_line() const
{
    if (local_path().isEmpty())
        return {};
    QStringList args = QStringList{local_path()} + args_;
    args.removeAll(QString());
    if (product_id_ > 0)
        args << u"-pid"_s << QString::number(product_id_);
    return args << u"-ppath"_s << QCoreApplication::applicationFilePath();
}

QString TZemRepStarter::tool_subfolder() const
{
    return ".ZEM/zemreport/"_L1 + min_version_;
}

QString TZemRepStarter::tool_folder() const
{
    return QDir(TPath::GetSpecialFolderName(Tknown_folder::KF_USER_ROOT)).absoluteFilePath(tool_subfolder());
}

void TZemRepStarter::set_state(EStarterState state)
{
    state_ = state;
    emit OnZEMReportStarterStateChange(state);
}

void TZemRepStarter::fail(const TLogEvent &reason)
{
    log_.AddLog(reason);
    set_state(starter_state_failure);
}

void TZemRepStarter::find_tool(void (TZemRepStarter::*next)())
{
    set_state(starter_state_finding_local);
    tool_ = std::make_unique<TBinary>(report_tool_name);
    tool_->set_version_cmdline({});
    tool_->set_version_bounds(min_version_, {});
    tool_->add_search(Tknown_folder::KF_USER_ROOT,
                      {tool_subfolder() + u'/' + report_tool_bundle, tool_subfolder()});
    tool_->which([this, next](bool available) {
        if (available)
            log_.AddLog(LK_INFO, u"Binary found in \"%s\", version %s"_s, local_path(), local_version());
        else
            log_.AddLog(LK_ERROR, u"Binary not found in search path"_s);

        const auto hash = [path = local_path()] {
            TZemFileStream file(path);
            return file.isOpen() ? sha1_file_hex(file).value_or(QString()) : QString();
        };
        run_on_worker(this, hash, [this, next](const QString &hex) {
            local_hash_ = hex;
            (this->*next)();
        });
    });
}

void TZemRepStarter::update_unless_running()
{
    if (!tool_->available() || !attach_to_running_tool())
        query_service();
}

void TZemRepStarter::query_service()
{
    if (update_url_.isEmpty()) {
        log_.AddLog(LK_INFO, u"This copy has no report service."_s);
        return run_tool();
    }
    set_state(starter_state_querying_update);
    TJSONRequest request{.Uri = update_url_, .UserAgent = "TZemRepStarter"};
    TNameValueDict &fields = request.PostParams;
    fields.AddNameValue(u"key"_s, u"latest_zemrep"_s);
    for (const auto &[name, value] : machine_facts())
        fields.AddNameValue(name, value);
    fields.AddNameValue(u"os_target"_s, ETargetPlatformHelper::ToString(ETargetPlatformHelper::Current));
    fields.AddNameValue(u"caller_product_id"_s, QString::number(product_id_));
    if (tool_->available()) {
        fields.AddNameValue(u"zemrep_path"_s, local_path());
        fields.AddNameValue(u"zemrep_version"_s, local_version());
        fields.AddNameValue(u"zemrep_hash"_s, local_hash_);
    }
    request.execute(network_, this, [this](const JSONAnswer &answer) { take_answer(answer); });
}

void TZemRepStarter::take_answer(const JSONAnswer &answer)
{
    const QJsonObject &json = answer.JSONObject;
    const QJsonValue latest = json["latest"_L1];
    if (!answer.ok()) {
        log_.AddLog(TLogEvent(LK_ERROR, u"ZEMReport server cannot be reached."_s)
                        .AddLogText(u"Server URL: %s"_s, update_url_.toDisplayString())
                        .AddLogText(u"Error code: %d"_s, int(answer.error_code))
                        .AddLogText(u"Error text: %s"_s, answer.error_text));
    } else if (!json["success"_L1].toBool()) {
        TLogEvent event(LK_ERROR, u"ZEM Report online update returned an error."_s);
        if (const QString info = json["info"_L1].toString(); !info.isEmpty())
            event.AddLogText(u"Info: %s"_s, info);
        log_.AddLog(event);
    } else if (!json["need_update"_L1].toBool()) {
        log_.AddLog(LK_INFO, u"local version (%s) is up to date"_s, local_version());
    } else if (!latest.isObject()) {
        log_.AddLog(LK_ERROR, u"update server internal error"_s);
    } else if (!is_safe_address(QUrl(latest["link"_L1].toString())) ||
               latest["hash"_L1].toString().isEmpty()) {
        // What is fetched will run, and nothing but the connection vouches for it.
        log_.AddLog(LK_ERROR,
                    u"The offered ZEM Report tool is refused: it needs an https link and a hash."_s);
    } else {
        return download(latest.toObject());
    }
    run_tool();
}

void TZemRepStarter::download(const QJsonObject &latest)
{
    download_link_ = QUrl(latest["link"_L1].toString());
    download_size_ = latest["size"_L1].toVariant().toLongLong();
    log_.AddLog(LK_INFO, u"Update needed %s -> %s"_s, local_version(), latest["version"_L1].toString());

    DownloadOptions options{.target_size = download_size_,
                            .target_hash = latest["hash"_L1].toString().toLatin1()};
    if (download_size_ > 0)
        options.size_limit = download_size_;
    const QString archive = tool_folder() + "/ZEMReport.tar.bz2"_L1;
    if (!downloader_.DownloadToFile(download_link_, archive, options)) {
        return fail(TLogEvent(LK_ERROR,
                              u"Can't download ZEM Report tool. Folder \"%s\" must exist and be writable."_s,
                              archive)
                        .AddLogText(u"%s"_s, downloader_.StatusText()));
    }
    set_state(starter_state_downloading_update);
}

void TZemRepStarter::take_download(bool success)
{
    emit progress_end();
    if (!success) {
        return fail(
            TLogEvent(LK_ERROR, u"ZEMReport failed to download from %s"_s, download_link_.toDisplayString())
                .AddLogText(u"%s"_s, downloader_.StatusText()));
    }
    log_.AddLog(LK_INFO, u"ZEMReport downloaded and verified, size %d"_s, received_size_);
    const QString archive = downloader_.FileName();
    const auto install = [archive, folder = tool_folder()] {
        const QString error = install_report_tool(archive, folder);
        TFile::Delete(archive, 200);
        return error;
    };
    run_on_worker(this, install, [this, archive](const QString &error) {
        if (!error.isEmpty())
            return fail(TLogEvent(LK_ERROR, u"Unable to untar \"%s\""_s, archive).AddLogText(u"%s"_s, error));
        log_.AddLog(LK_INFO, u"ZEMReport untared"_s);
        find_tool(&TZemRepStarter::run_tool);
    });
}

void TZemRepStarter::run_tool()
{
    if (!tool_->available())
        return fail(TLogEvent(LK_ERROR, u"cannot start ZEMReport. binary not available."_s));
    if (attach_to_running_tool())
        return;
    const QStringList args = build_command_line();
    TRunWait *process = run_args_detached(args);
    if (!process) {
        const int error = errno;
        return fail(TLogEvent(LK_ERROR, u"Cannot run ZEMReport. shell_run returned and error."_s)
                        .add_oserror(error)
                        .AddLogTextArray(u"Full Command line"_s, args, u" |"_s));
    }
    log_.AddLog(LK_INFO, u"Started %s"_s, args.join(u' '));
    attach(*process);
}

bool TZemRepStarter::attach_to_running_tool()
{
    const QList<RunningProcess> running = find_processes(report_tool_name);
    TRunWait *process = running.isEmpty() ? nullptr : wait_for_process(running.first().pid);
    if (!process)
        return false;
    log_.AddLog(LK_WARNING, u"Already running from %s"_s, running.first().args.join(u' '));
    attach(*process);
    return true;
}

void TZemRepStarter::attach(TRunWait &process)
{
    tool_end_ =
        connect(&process, &TRunWait::on_process_ended, this, [this] { set_state(starter_state_run_done); });
    set_state(starter_state_running_binary);
}

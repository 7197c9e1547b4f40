#include "core/os/ipc/mirrored_run.h"

#include "core/os/ipc/remote_operation.h"
#include "core/os/process/command_line.h"
#include "core/os/process/run_app.h"

using namespace Qt::StringLiterals;

bool mirror_run(TRunApp &run, TRemoteOperation &operation)
{
    if (run.state() != ERunAppState::runapp_ready)
        return false;
    operation.change([](TRemoteOpRecord &record) {
        record.pausable = false;
        record.cancelable = true;
    });
    if (run.args().isEmpty()) {
        run.set_args(split_command_line(operation.record().source));
        run.setObjectName(operation.record().target);
        run.set_default_dir(operation.record().Getparams(u"current_directory"_s));
    }

    QObject::connect(&run, &TRunApp::on_job_started, &operation, [&operation] {
        operation.change([](TRemoteOpRecord &record) { record.start_op(0, 0); });
    });
    QObject::connect(&run, &TRunApp::on_progress, &operation, [&operation](double percent) {
        const qint64 hundredths = qRound64(std::min(percent, 1e9) * 100);
        operation.set_progress(hundredths, 0, std::max<qint64>(hundredths, 10000));
    });
    QObject::connect(&run, &TRunApp::on_job_stopped, &operation, [&operation](TRunApp *ended) {
        ended->disconnect(&operation); // a further run is no part of it
        operation.change([ended](TRemoteOpRecord &record) { record.stop_op(ended->exit_code()); });
    });
    QObject::connect(&operation, &TRemoteOperation::cancel_requested, &run, [&run] { run.kill(1); });
    return true;
}

#include "engine/item/media_look.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longest_look = 60s;

} // namespace

void look_into_file(const QString &path, const Engines &engines, QObject *owner,
                    const std::function<void(const std::optional<MediaReading> &reading)> &done)
{
    const auto run = new_runapp_from_args(QStringList{engines.probe()} + probe_arguments(path, false));
    run->set_stderr_to_stdout(false);
    QObject::connect(run.get(), &TRunApp::on_job_stopped, owner, [keep = run, done](TRunApp *ended) mutable {
        keep.reset(); // it stays until it has told everyone
        done(parse_probe(ended->stdout_rec()));
    });
    run->run();
    run->schedule_kill(longest_look, {}, 1);
}

/*
 * Runs ffprobe on a file as a job of the runner and parses what it prints into a MediaReading. The
 * output gathers in a buffer that the callbacks share, while ffprobe's report goes to a private
 * file, and both are parsed together at the end. Where the reading isn't good enough, the probe
 * starts again with another way of searching for the end.
 */
#include "engine/item/media_look.h"

#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

using Done = std::function<void(EngineRunEnd end, const std::optional<MediaReading> &reading)>;

// Each member has a line, and a site decides how long that is.
QByteArray bounded(const QByteArray &line)
{
    constexpr qsizetype longest = 1 << 20;
    if (line.size() <= longest)
        return line;
    // A line of more than 1048576 bytes gives way to a nameless member, with its comma if it had
    // one, so the JSON still parses.
    return line.endsWith(",\n") ? R"("": 0,)" : R"("": 0)";
}

void probe(const QString &path, const QString &program, ItemRunner &runner, const ItemRunner::Order &order,
           const Done &done, EndSearch search)
{
    const auto output = std::make_shared<QByteArray>();
    const auto notes = PrivateFile::make();
    if (!notes)
        return done(EngineRunEnd::broke_down, {});
    const auto take_end = [=, &runner](EngineRunEnd end) {
        if (end != EngineRunEnd::succeeded && end != EngineRunEnd::failed)
            return done(end, {});
        const std::optional<MediaReading> reading = parse_probe(*output, notes->content());
        if (!reading && search != EndSearch::none)
            return probe(path, program, runner, order, done, EndSearch::none);
        // Only a search by index leads here, and a search by reading can only fall back to none,
        // so there are at most three probes.
        if (search == EndSearch::by_index && reading && reading->breaks_off && reading->is_in(u"flv"))
            return probe(path, program, runner, order, done, EndSearch::by_reading);
        const bool has_looked = QJsonDocument::fromJson(*output).isObject(); // also where it found nothing
        done(has_looked ? end : EngineRunEnd::broke_down, reading);
    };
    ItemRunner::Order look = order;
    look.job.launch = [=] {
        return EngineRun::Launch{.command = QStringList{program} + probe_arguments(path, search),
                                 .private_files = {notes},
                                 .environment = {{u"FFREPORT"_s, u"level=24:file="_s + notes->path()}}};
    };
    look.job.source = source_ffmpeg;
    look.job.take_line = [output](const QByteArray &line) {
        *output += bounded(line);
        return QStringList();
    };
    look.job.earlier_log = runner.raw_log();
    look.ended = take_end;
    runner.start(look);
}

} // namespace

void look_into_file(const QString &path, const Engines &engines, ItemRunner &runner,
                    const ItemRunner::Order &order, const Done &done)
{
    probe(path, engines.probe(), runner, order, done, EndSearch::by_index);
}

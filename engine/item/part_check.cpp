/*
 * Picks one unfinished stream file, sets up a trial run of yt-dlp beside it, and judges by what
 * that run wrote whether the download may go on. launch() makes a copy that ends one sample before
 * the part does, so that yt-dlp goes on from there and fetches the part's last bytes again.
 * take_line() has to get the output of the run, as answer() compares the length gathered there,
 * and answer() may shorten the real part. The object must outlive the run, for its end removes the
 * copy.
 */
#include "engine/item/part_check.h"

#include "core/files/file_operations.h"
#include "core/paths/path_join.h"
#include "engine/commands/ydl_command.h"
#include "engine/item/ydl_fetch.h"
#include "engine/model/first_bytes.h"
#include "engine/model/item_files.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr auto unfinished = ".part"_L1;

// Gives nothing on any failure, and less than a sample where the file ends sooner.
QByteArray read_at(const QString &path, qint64 position)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.seek(position) ? file.read(sample_size) : QByteArray();
}

bool tells_of_missing_range(QStringView message)
{
    return message.contains("HTTP Error 416"_L1);
}

// What servers answer that don't know of ranges. Those that are busy say otherwise.
bool tells_of_refusal(QStringView message)
{
    static const QRegularExpression status(u"HTTP Error (400|403|500|501)"_s);
    return message.contains(status);
}

} // namespace

PartCheck::PartCheck(ItemContext &context, const ItemRunner &runner, Origin origin)
    : context_(context),
      runner_(runner),
      origin_(origin),
      copy_(TPath::Combine(context.storage.working_folder, context.record.id + ".check"_L1))
{
    const TProgressBloc &progress = context.record.progress;
    if (!progress.work_files.has_part_of(progress.stream_ids()))
        return;
    const QList<Tydl_stream_spec> streams = wanted_streams(context.record.information, progress);
    for (const TStreamState &state : progress.streams) {
        const auto stream = std::ranges::find(streams, state.stream_id, &Tydl_stream_spec::format_id);
        const QString file = download_file(state);
        if (stream == streams.end() || !is_plain_file(*stream) || !file.endsWith(unfinished))
            continue;
        // Above two samples, the first and the last one don't overlap, so is_same_file() has two
        // separate places to compare.
        if (QFileInfo(file).size() <= 2 * sample_size) { // too little to tell
            TFile::Delete(file, 0);
        } else {
            // Where several parts qualify, the last one in the list is checked.
            stream_ = *stream;
            part_ = file;
            known_size_ = state.served_size;
        }
    }
}

PartCheck::~PartCheck()
{
    // yt-dlp drops the ending once a file is complete, so the copy may bear either name.
    QFile::remove(copy_);
    QFile::remove(copy_ + unfinished);
}

EngineRun::Launch PartCheck::launch()
{
    const std::optional<PrivateRequest> request = runner_.make_request();
    QFile copy(copy_ + unfinished);
    // Only the length matters: for a part of 1000 bytes and a sample of 100, the copy gets 900
    // zeros, and yt-dlp asks for what follows them.
    if (!request || !copy.open(QIODevice::WriteOnly) || !copy.resize(QFileInfo(part_).size() - sample_size))
        return {};
    const auto document = page_document(context_, origin_);
    const YdlDownload options{.info_json = document ? document->path() : QString()};
    return {.command = QStringList{context_.surroundings.engines.download_engine().fq_path()} +
                       sample_arguments(request->ydl, options, context_.record.information, stream_, copy_),
            .private_files = request->files + PrivateFiles{document},
            .environment = request->environment};
}

// Gives back the lines that aren't progress reports; the reports are used up here for the length.
QStringList PartCheck::take_line(const QByteArray &line)
{
    const QString text = QString::fromUtf8(line).trimmed();
    TYdlProgressParser report;
    if (!report.parse(text))
        return {text};
    if (report.have_total_bytes && report.status == "downloading"_L1)
        told_size_ = qint64(report.total_bytes);
    return {};
}

PartCheck::Answer PartCheck::answer(bool was_tried_before)
{
    const QString copy = QFileInfo::exists(copy_) ? copy_ : copy_ + unfinished;
    if (is_web_page(read_at(copy, 0)))
        return Answer::is_web_page;
    const qint64 size = QFileInfo(part_).size();
    // An unchanged length means that no byte was added. A 416 settles it at once, a general
    // refusal only at the second try, and anything else lets the download go on.
    if (QFileInfo(copy).size() == size - sample_size) // nothing has come
        return runner_.has_said(tells_of_missing_range) ||
                       (was_tried_before && runner_.has_said(tells_of_refusal))
                   ? Answer::begins_anew
                   : Answer::goes_on;
    if (QFileInfo(copy).size() <= size - sample_size) // a new file, of which nobody tells the whole length
        told_size_ = 0;
    if (!is_same_file(copy))
        return Answer::has_changed;
    // With a sample of 100, a complete part of 1000 bytes is cut to 900, so that there is
    // something left to ask for.
    if (size == told_size_) // yt-dlp would ask for what is behind the end
        QFile::resize(part_, size - sample_size);
    return Answer::goes_on;
}

bool PartCheck::is_same_file(const QString &copy) const
{
    // Lengths count only if both are known, as 0 stands for an unknown one.
    if (known_size_ > 0 && told_size_ > 0 && known_size_ != told_size_)
        return false;
    // Where yt-dlp doesn't like the answer it begins a new file, with the beginning or with what it asked
    // for.
    const qint64 next = QFileInfo(part_).size() - sample_size;
    // A copy longer than the gap was continued, so its new bytes start at the gap; a shorter one
    // was begun anew and is read from its start.
    const QByteArray sample = read_at(copy, QFileInfo(copy).size() > next ? next : 0);
    return read_at(part_, next).startsWith(sample) || read_at(part_, 0).startsWith(sample);
}

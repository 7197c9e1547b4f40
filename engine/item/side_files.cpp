/*
 * Fetches what goes beside a download's media, a picture and the chosen subtitles, with the
 * headers and cookies that belong to its page. Pictures are tried one address after another, each
 * downloaded raw and converted by ffmpeg, until one works. Subtitles stand in a queue whose first
 * entry is the one at work. Results go into the context's record and are told by signals. Nothing
 * here blocks: is_fetching_picture_ and subtitles_ tell what is under way, and callbacks given to
 * when_idle run once busy() says that it is over.
 */
#include "engine/item/side_files.h"

#include "core/files/file_content.h"
#include "core/files/file_operations.h"
#include "core/net/file_downloader.h"
#include "core/net/origin.h"
#include "core/net/site.h"
#include "core/paths/path_join.h"
#include "core/tasks/worker.h"
#include "engine/commands/ffmpeg_command.h"
#include "engine/cookies/netscape_cookies.h"
#include "engine/cookies/request_cookies.h"
#include "engine/item/item_choices.h"
#include "engine/model/item_files.h"
#include "engine/model/sent_file.h"
#include "engine/streams/stream_relay.h"

#include <QFileInfo>
#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// 32 MiB, for each file that is downloaded with side_file_options.
constexpr qint64 largest_side_file = 32 << 20;
constexpr auto longest_conversion = 60s;
constexpr qsizetype most_pictures = 10; // that are asked for, in vain but for the last
// Stands in the record in place of a path and means that the search was in vain. An empty path
// means that it is still to be done, and fetch_missing tells the two apart.
const auto no_picture = u"nothumb"_s;

// Some sites give a page's files only to whom they have given cookies with it. Other sites get none, as they
// do from a browser.
QList<TcookieRec> cookies_of_page(const ItemContext &context, const QUrl &file)
{
    // The cookies of the list go before those of the page. Lines that hold no cookie, such as the
    // heading, are passed over.
    const RunOptions &options = context.options;
    QList<TcookieRec> cookies;
    if (site_of(file) == site_of(QUrl(context.record.information.webpage_url)))
        for (const QByteArray &line :
             (options.list_cookies.isEmpty() ? options.page_cookies : options.list_cookies).split('\n'))
            if (const auto cookie = decode_netscape_line(QString::fromUtf8(line)))
                cookies += *cookie;
    // The cookies of the request's headers come in where the files have given none. side_headers
    // still leaves out those that don't match the address.
    return cookies.isEmpty() ? cookies_of_headers(context.record.progress.request) : cookies;
}

// The headers of the request, for another address of its page.
QString side_headers(const ItemContext &context, const QString &address)
{
    const TFullRequest &request = context.record.progress.request;
    QStringList lines =
        header_lines(harmless_headers(request.headers_for(address))) + context.secrets().headers_for(address);
    QStringList cookies;
    for (const TcookieRec &cookie : cookies_of_page(context, QUrl(address)))
        if (is_matching(cookie, QUrl(address)))
            cookies += cookie.name + u'=' + cookie.value;
    // All cookies go into one line, as a request has a single Cookie header.
    if (!cookies.isEmpty())
        lines += u"Cookie:"_s + cookies.join("; "_L1);
    const QString &page = context.record.information.webpage_url;
    // A referer from the options goes first. The page's address serves only where no header has
    // named one yet.
    if (!context.options.referer.isEmpty())
        lines += u"Referer:"_s + context.options.referer;
    else if (!page.isEmpty() && lines.filter(u"Referer:"_s, Qt::CaseInsensitive).isEmpty())
        lines += without_page(u"Referer:"_s + page);
    if (!context.options.user_agent.isEmpty())
        lines += u"User-Agent:"_s + context.options.user_agent;
    return lines.join("\r\n"_L1);
}

// A small file can unpack to gigabytes, so a huge picture is refused and a large one made smaller.
QStringList picture_arguments(const QString &source, int stream, const QString &target)
{
    // The limit is 40 million pixels, such as 8000 by 5000, and it stands before the input because
    // it is for the decoder. The scale only shrinks: 3840 by 2160 becomes 1920 by 1080, and 800 by
    // 600 stays. The options are split at spaces, so the filter must not contain any.
    return QStringList{u"-max_pixels"_s, u"40000000"_s} + sent_file_input(source)
           << u"-map"_s << u"0:%1"_s.arg(stream)
           << u"-vf scale='min(1920,iw)':'min(1920,ih)':force_original_aspect_ratio=decrease -frames:v 1 "
              "-q:v 2 -f image2 -update 1"_s.split(u' ')
           << target;
}

} // namespace

DownloadOptions side_file_options(const ItemContext &context, const QString &address)
{
    // Some servers have their texts only packed, and send them so whatever they are asked for.
    DownloadOptions options{
        .may_ask = context.secrets().may_ask, .is_packed = true, .size_limit = largest_side_file};
    // Only the first colon divides, so a value may have more of them: "Cookie:a=b:c" gives the
    // name "Cookie" and the value "a=b:c". A line without a name is dropped.
    for (const QString &line : header_lines(side_headers(context, address)))
        if (const qsizetype colon = line.indexOf(u':'); colon > 0)
            options.headers.append(
                {line.left(colon).trimmed().toUtf8(), line.mid(colon + 1).trimmed().toUtf8()});
    return options;
}

// Exactly one of the two callbacks is called. `unanswered` is for a site that is busy or silent,
// which says nothing about the file. Without it, that counts as a failure like any other.
void SideFiles::fetch(const QString &address, const QString &path, const Done &done,
                      const std::function<void()> &unanswered)
{
    // The content is in the address itself, so it is decoded and written without asking any
    // server.
    if (address.startsWith(data_address)) {
        const auto text = QByteArray::fromPercentEncoding(address.sliced(data_address.size()).toLatin1());
        return run_on_worker(
            this, [path, text] { return TFile::WriteBytes(path, text); }, done);
    }
    auto *download = new TFileDownloader(context_.surroundings.network, this);
    connect(download, &TFileDownloader::OnDownloadEnd, this, [download, done, unanswered](bool success) {
        download->deleteLater();
        constexpr int has_to_wait[] = {429, 503, TFileDownloader::no_answer};
        if (unanswered && std::ranges::count(has_to_wait, download->StatusCode()) > 0)
            return unanswered();
        done(success);
    });
    // A download that can't begin reports its failure before fetch returns. Callers therefore need
    // their state in order before they call.
    if (!download->DownloadToFile(QUrl(address), path, side_file_options(context_, address))) {
        delete download;
        done(false);
    }
}

void SideFiles::run_ffmpeg(const QStringList &arguments, const Done &done,
                           const QMap<QString, QString> &environment)
{
    const QString program = context_.surroundings.engines.conversion_engine().fq_path();
    const auto run = new_runapp_from_args(
        QStringList{program, u"-nostdin"_s, u"-y"_s, u"-loglevel"_s, u"error"_s} + arguments);
    for (const auto &[name, value] : environment.asKeyValueRange())
        run->add_environment(name, value);
    // The connection holds the run, as nobody else does once this method has returned. Letting go
    // of it in the handler breaks the circle of a run that owns itself.
    connect(run.get(), &TRunApp::on_job_stopped, this, [keep = run, done](TRunApp *ended) mutable {
        keep.reset(); // it stays until it has told everyone
        done(ended->exit_code() == 0);
    });
    run->run();
    // A conversion that hangs would keep its picture or subtitle, and all that waits for it, from
    // ever ending.
    run->schedule_kill(longest_conversion, {}, 1);
}

// A negative index means the last picture. From the chosen one the search goes down the list: of
// 15 pictures, -1 asks for the places 14 to 5, and 3 asks for 3 to 0. True also where a search is
// already under way, whose choice then stands. An empty list or an index beyond its end is
// recorded as no picture.
bool SideFiles::fetch_picture(int index)
{
    if (is_fetching_picture_)
        return true;
    const auto &pictures = context_.record.information.thumbnails;
    const qsizetype chosen = index < 0 ? pictures.size() - 1 : index;
    if (chosen < 0 || chosen >= pictures.size()) {
        take_picture(no_picture);
        return false;
    }
    // Set before the first fetch, which may fail at once and clear it again through take_picture.
    is_fetching_picture_ = true;
    QStringList addresses;
    for (qsizetype place = chosen; place >= 0 && addresses.size() < most_pictures; --place)
        addresses += pictures[place].url;
    fetch_first_picture(addresses);
    return true;
}

// A page may only guess at the best ones.
void SideFiles::fetch_first_picture(QStringList addresses)
{
    // Each failure, of the download or of the conversion, calls this again with a shorter list, so
    // it ends at the latest when the list is empty. Each way out leads through take_picture, which
    // frees the search for the next one.
    if (addresses.isEmpty())
        return take_picture(no_picture);
    const QString address = addresses.takeFirst();
    // Without an extension ffmpeg looks at the content, whatever the address said.
    const QString raw = path_for_picture(false) + "_raw"_L1;
    const auto take = [this, raw, addresses](bool is_fetched) {
        if (!is_fetched)
            return fetch_first_picture(addresses);
        // The ending follows from the bytes received, not from the address.
        const QString path = path_for_picture(is_photo(start_of(raw)));
        run_ffmpeg(picture_arguments(raw, 0, path), [this, path, raw, addresses](bool is_converted) {
            TFile::Delete(raw, 0);
            if (is_converted)
                take_picture(path);
            else
                fetch_first_picture(addresses);
        });
    };
    fetch(address, raw, take, [this] { take_picture({}); }); // the next run asks again
}

// The media file may bring a picture of its own. It is taken only where no usable one is there,
// which includes a search that was in vain, and it doesn't cut into a search that still runs.
void SideFiles::take_own_cover()
{
    const TProgressBloc &progress = context_.record.progress;
    const auto &streams = progress.work_files.reading().streams;
    const auto cover = std::ranges::find_if(streams, &MediaStream::is_cover);
    if (is_fetching_picture_ || !picture_path().isEmpty() || cover == streams.end())
        return;
    is_fetching_picture_ = true;
    const QString path = path_for_picture(cover->codec == "mjpeg"_L1);
    run_ffmpeg(picture_arguments(progress.workfile_path, cover->index, path),
               [this, path](bool is_there) { take_picture(is_there ? path : no_picture); });
}

QString SideFiles::path_for_picture(bool is_photo) const
{
    const auto name = is_photo ? "_thumbnail.jpg"_L1 : "_thumbnail.png"_L1;
    return TPath::Combine(context_.storage.working_folder, context_.record.id + name);
}

// The flag is cleared first, so that whoever gets the signal can ask for another picture at once.
// The record is saved only if the path has changed, but the signal comes each time, with an empty
// path where there is no picture.
void SideFiles::take_picture(const QString &path)
{
    is_fetching_picture_ = false;
    if (std::exchange(context_.record.progress.thumbnail_fqpath, path) != path)
        context_.save();
    emit picture_received(picture_path());
    tell_if_idle();
}

// The recorded path may be the mark for no picture, or its file may be gone or empty by now. All
// of these give an empty text.
QString SideFiles::picture_path() const
{
    const QString &path = context_.record.progress.thumbnail_fqpath;
    const QFileInfo file(path);
    return path != no_picture && file.isFile() && file.size() > 0 ? path : QString();
}

// Queues the chosen subtitles that are readable, not yet waiting and not yet there, and returns
// how many were added. An address that is given twice is queued once.
int SideFiles::fetch_subtitles(const QList<TSubtitleFile> &subtitles)
{
    const qsizetype before = subtitles_.size();
    for (const TSubtitleFile &subtitle : subtitles) {
        const bool is_waiting = std::ranges::count(subtitles_, subtitle.sub_url, &TSubtitleFile::sub_url);
        if (subtitle.is_selected && subtitle.is_readable() && !is_waiting && !is_available(subtitle))
            subtitles_ += subtitle;
    }
    const int count = int(subtitles_.size() - before);
    if (count > 0)
        emit subtitles_started(count);
    // The entry at work stays in the queue until it is done, so only an empty queue means that
    // nothing runs. With two waiting and three added, the running chain gets to the new ones by
    // itself, and a second chain would fetch side by side with it.
    if (before == 0 && count > 0)
        fetch_next_subtitle(0);
    return count;
}

// One after the other, as sites refuse many requests at once.
void SideFiles::fetch_next_subtitle(int fetched_count)
{
    // The count is of all that were tried, failed ones included.
    if (subtitles_.isEmpty()) {
        emit subtitles_done(fetched_count);
        return tell_if_idle();
    }
    const TSubtitleFile subtitle = subtitles_.first();
    const auto take = [this, subtitle, fetched_count](bool success) {
        constexpr int failure = 2;
        TSubtitleFile fetched = subtitle;
        const bool is_there = success && is_available(subtitle);
        // With an old page the failure is neither recorded nor logged.
        fetched.download_res = is_there || context_.has_old_page() ? 0 : failure; // which is read anew then
        if (fetched.download_res == failure)
            context_.log().AddLog(LK_WARNING, u"The subtitle \"%s\" can't be fetched."_s,
                                  for_log(subtitle.lang_code));
        TProgressBloc &progress = context_.record.progress;
        if (progress.subtitle_find(fetched.sub_url)) // else the user has changed their mind
            progress.subtitle_add(fetched);
        emit subtitle_received(fetched);
        // Removed only after the signal: if a receiver adds subtitles, the queue isn't empty yet,
        // and no second chain begins.
        subtitles_.removeFirst();
        fetch_next_subtitle(fetched_count + 1);
    };
    if (subtitle.extension.startsWith("m3u"_L1))
        fetch_pieces(subtitle, take);
    else
        fetch(subtitle.sub_url, subtitle.fq_path, take);
}

// Some subtitles come in pieces, listed in a playlist.
void SideFiles::fetch_pieces(const TSubtitleFile &subtitle, const Done &done)
{
    // ffmpeg reads the playlist through a relay, which sends the headers of the page, and joins
    // the pieces into one file.
    const StreamSource source{subtitle.sub_url, side_headers(context_, subtitle.sub_url)};
    auto *relay =
        new StreamRelay(RelayedStream::Kind::whole, {source}, {}, context_.secrets(), context_.log());
    relay->setParent(this);
    connect(relay, &StreamRelay::lost, relay, &StreamRelay::stop_waiting);
    // The text grows under another name, "a.srt.vtt" for "a.srt", and is renamed only when it is
    // whole. So a run that broke off leaves nothing that could pass for the finished subtitle.
    const QString growing = subtitle.fq_path + ".vtt"_L1;
    const auto take = [relay, growing, path = subtitle.fq_path, done](bool success) {
        // The relay is deleted only when control is back in the event loop, so the next line can
        // still ask it for a failure.
        relay->deleteLater();
        done(success && !relay->stream().failure() && TFile::Rename(growing, path));
    };
    if (relay->listen())
        run_ffmpeg(subtitle_arguments(relay->inputs().first(), growing), take, relay->environment());
    else
        take(false);
}

void SideFiles::fetch_missing()
{
    include_automatic_captions(context_);
    const TProgressBloc &progress = context_.record.progress;
    // A copy, because a subtitle that fails at once changes the record's list while this one is
    // still walked.
    fetch_subtitles(QList(progress.subtitles));
    if (progress.thumbnail_fqpath.isEmpty())
        fetch_picture(-1);
}

// Where nothing is under way, the callback runs before this returns.
void SideFiles::when_idle(const std::function<void()> &go_on)
{
    waiting_ += go_on;
    tell_if_idle();
}

void SideFiles::tell_if_idle()
{
    // The list is emptied before the first call, so that a callback may wait anew without being
    // called again in this round.
    if (!busy())
        for (const auto &go_on : std::exchange(waiting_, {}))
            go_on();
}

/*
 * Asks a server for one address and answers ffmpeg's connection with what comes. Bytes gather in
 * held_ until the answer has ended; then pass_whole() or pass_playlist() sends it, the latter by
 * way of a worker and perhaps a clock server. An endless stream or a very long piece goes over to
 * begin_flow() and flow() instead. Trouble ends in fail(), which starts ask() anew while the
 * stream's patience lasts, but not once bytes have flowed. reply_ is set only from ask() to
 * drop_reply(), and status(), status_of_break() and field() need it.
 */
#include "engine/streams/relayed_request.h"

#include "core/tasks/worker.h"
#include "engine/model/first_bytes.h"
#include "engine/model/subtitle_text.h"
#include "engine/streams/dash_track.h"
#include "engine/streams/relayed_stream.h"

#include <QBuffer>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTcpSocket>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto pause_between_tries = 500ms;
constexpr std::chrono::milliseconds longest_silence = 10s;
constexpr std::chrono::milliseconds shortest_silence = 1s;
constexpr std::chrono::milliseconds longest_wait_for_clock = 3s;

constexpr qsizetype most_held = 64 << 20;
constexpr qint64 most_buffered = 1 << 20; // of what flows

bool is_hls(const QByteArray &body)
{
    return body.left(16).contains("#EXTM3U");
}

bool is_playlist(const QByteArray &body)
{
    const QByteArray start = body.left(telling_start);
    return is_hls(start) || (start.contains("<MPD") && !start.contains('\0'));
}

// ffmpeg takes only pieces whose address ends as their content should, and this end goes for all the usual
// kinds. The server sees none of it. A key that stands in the list needs one too, behind its padding.
QByteArray with_known_endings(const QByteArray &playlist)
{
    if (!playlist.contains("#EXTINF"))
        return playlist;
    QBuffer lines;
    lines.setData(playlist);
    lines.open(QIODevice::ReadOnly);
    QByteArray text;
    while (!lines.atEnd()) {
        QByteArray line = lines.readLine();
        // Trimming takes the line's end off, so it is put back: "a.m4s?x=1" with its line break
        // becomes "a.m4s?x=1#.ts" with a new one. Tags, and addresses that have a fragment
        // already, hold a # and stay.
        if (const QByteArray address = line.trimmed();
            !address.isEmpty() && !address.contains('#') && !address.startsWith("data:"))
            line = address + "#.ts\n";
        else if (address.startsWith("#EXT-X-KEY:") && address.contains("URI=\"data:"))
            line.replace("==\"", "==#.ts\"");
        text += line;
    }
    return text;
}

// By the server's clock. Invalid where the answer has none.
QDateTime time_of(const QNetworkReply &reply)
{
    const QString date = QString::fromLatin1(reply.rawHeader("Date"));
    // The format takes GMT as mere letters and yields a local time, hence the change to UTC below.
    // The C locale is needed for the English names of days and months.
    QDateTime time = QLocale::c().toDateTime(date, u"ddd, dd MMM yyyy hh:mm:ss 'GMT'"_s);
    if (!time.isValid())
        return {};
    time.setTimeSpec(Qt::UTC);
    // 12:00:00 with an Age of 30 gives 12:00:30; without an Age nothing is added.
    return time.addSecs(reply.rawHeader("Age").toLongLong()); // since then it lay in a cache
}

// What ffmpeg gets of a playlist, unless a clock has to be asked first.
struct Reading {
    std::optional<DashTrack> track = {};
    QUrl clock = {};
    LocalText local = {};
};

// Runs on a worker, so it works on its own copy of the track and hands that copy back in each
// case. Where a clock comes back, the text is left empty and the caller has to read the same
// manifest again.
Reading read_playlist(const QByteArray &text, const QUrl &url, const QDateTime &server_time,
                      std::optional<DashTrack> track)
{
    if (is_hls(text))
        return {track, {}, with_local_addresses(with_known_endings(text), url)};
    if (!track)
        return {track, {}, with_local_addresses(text, url)};
    if (const QUrl clock = track->clock_to_ask(text, url); clock.isValid())
        return {track, clock};
    const QByteArray playlist = track->playlist(text, url, server_time);
    return {track, {}, with_local_addresses(playlist, url)};
}

QByteArray head(int status, const QByteArray &fields)
{
    return "HTTP/1.1 " + QByteArray::number(status) + " \r\nConnection: close\r\n" + fields + "\r\n";
}

} // namespace

void send_answer(QTcpSocket &client, int status, const QByteArray &fields, const QByteArray &body)
{
    client.write(head(status, fields + "Content-Length: " + QByteArray::number(body.size()) + "\r\n"));
    client.write(body);
    client.disconnectFromHost();
}

RelayedRequest::RelayedRequest(RelayedStream &stream, QNetworkAccessManager &network,
                               const ServerRule &may_ask, const QNetworkRequest &request, QTcpSocket &client,
                               DashTrack *track)
    : QObject(&client),
      stream_(stream),
      network_(network),
      may_ask_(may_ask),
      request_(request),
      client_(client),
      track_(track)
{
    // ffmpeg follows, as what a playlist names lies beside the place that it came from.
    request_.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    // There a connection that has died in an outage would serve the next try too.
    request_.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    silence_.setSingleShot(true);
    // The timer runs only while reply_ is set, and the status is worked out before fail() drops
    // it.
    silence_.callOnTimeout(this, [this] { fail(status_of_break(), qt_error_string(ETIMEDOUT)); });
    connect(&client, &QTcpSocket::bytesWritten, this, &RelayedRequest::flow);
    // Not started anew by later tries: patience counts for all of them together.
    since_first_try_.start();
    ask_leave(may_ask_, request_.url(), this, [this](bool is_allowed) {
        if (is_allowed)
            return ask();
        constexpr int refusal = 400;
        send_answer(client_, refusal);
        stream_.take_failure(request_.url(), refusal, leads_home);
    });
}

void RelayedRequest::stop_waiting()
{
    if (silence_.isActive())
        watch_silence();
}

void RelayedRequest::ask()
{
    // Each try begins at the first byte, so the remains of a broken one must go.
    held_.clear();
    reply_ = network_.get(request_);
    reply_->setParent(this);
    // When this much lies unread, Qt stops taking more from the server, which is how a slow ffmpeg
    // slows it down too.
    reply_->setReadBufferSize(most_buffered);
    connect(reply_, &QNetworkReply::readyRead, this, &RelayedRequest::take_bytes);
    connect(reply_, &QNetworkReply::finished, this, &RelayedRequest::take_end);
    watch_silence();
}

// What flows can't be asked for again, so it has all the patience at once.
void RelayedRequest::watch_silence()
{
    // With a patience of 60 s, an answer that is held may be silent for 10 s and one that flows
    // for 60 s; with none, both get 1 s.
    const auto patience = std::max(stream_.patience(request_.url(), 0), shortest_silence);
    silence_.start(is_flowing_ ? patience : std::min(patience, longest_silence));
}

void RelayedRequest::take_bytes()
{
    if (is_flowing_)
        return flow();
    watch_silence();
    held_ += reply_->readAll();
    // Undecided until enough has come to tell a playlist by its start. A playlist or an error
    // never flows, so past 64 MiB it fails.
    const bool is_stream = status() < 300 && held_.size() >= telling_start && !is_playlist(held_);
    if (is_stream && (stream_.may_be_endless(request_.url()) || held_.size() > most_held))
        begin_flow();
    else if (held_.size() > most_held)
        fail(502, u"The answer is too long"_s);
}

void RelayedRequest::take_end()
{
    if (is_flowing_)
        return flow();
    held_ += reply_->readAll();
    // Comes before the check of error(), as Qt reports an error for such a status too, and the
    // number would be lost.
    if (status() >= 400)
        return fail(status(), u"HTTP error %1"_s.arg(status()));
    if (reply_->error() != QNetworkReply::NoError)
        return fail(status_of_break(), reply_->errorString());
    // Now and then Qt takes the end of a connection for that of the answer.
    if (!reply_->hasRawHeader("Content-Encoding") &&
        held_.size() < reply_->header(QNetworkRequest::ContentLengthHeader).toLongLong())
        return fail(0, u"Connection closed"_s);
    // A server that is just writing it, or a page of apology: ffmpeg would take that for the end.
    if (status() < 300 && stream_.was_playlist(request_.url()) && !is_playlist(held_))
        return fail(502, u"The answer is no playlist"_s);
    if (status() < 300 && is_web_page(held_.left(telling_start)))
        return fail(403, u"A web page has come in place of the media"_s);
    const QDateTime server_time = time_of(*reply_);
    if (status() >= 300 || !is_playlist(held_))
        pass_whole();
    else
        pass_playlist(server_time);
    // What the callbacks of a worker still need was copied before this; they run with reply_ null.
    drop_reply();
}

void RelayedRequest::pass_whole()
{
    const QUrl url = request_.url();
    if (status() < 300) {
        stream_.take_success(url, false);
        const QByteArray fields = field("Content-Type") + field("Content-Range");
        // Only a whole file is cut down to its cues: a part must keep the bytes that its
        // Content-Range names.
        if (status() != 200 || !held_.left(telling_start).contains("WEBVTT"))
            return send_answer(client_, status(), fields, held_);
        return run_on_worker(
            this, [text = held_] { return cues_alone(text); },
            [this, fields](const QByteArray &text) { send_answer(client_, 200, fields, text); });
    }
    const QUrl target = url.resolved(QUrl::fromEncoded(reply_->rawHeader("Location")));
    stream_.take_redirect(url, target);
    send_answer(client_, status(), "Location: " + stream_.local_address(target) + "\r\n");
}

// A worker reads it, as a site can make it long.
void RelayedRequest::pass_playlist(const QDateTime &server_time)
{
    const auto read = [text = held_, url = request_.url(), server_time,
                       track = track_ ? std::optional(*track_) : std::nullopt] {
        return read_playlist(text, url, server_time, track);
    };
    run_on_worker(this, read, [this, server_time](const Reading &reading) {
        // The numbering of the pieces lives in the track, so the next playlist must start from
        // this copy.
        if (track_)
            *track_ = *reading.track;
        // held_ is still there, so ask_clock() can come back to pass_playlist() with it.
        if (reading.clock.isValid())
            return ask_clock(reading.clock, server_time);
        stream_.take_success(request_.url(), true);
        QByteArray playlist = stream_.take_addresses(reading.local);
        if (stream_.is_ending()) // else ffmpeg would wait for more
            playlist += "\n#EXT-X-ENDLIST\n";
        // Whatever its name.
        send_answer(client_, 200, "Content-Type: application/vnd.apple.mpegurl\r\n", playlist);
    });
}

// Whatever else its answer has, it has the date.
void RelayedRequest::ask_clock(const QUrl &clock, const QDateTime &server_time)
{
    const auto take = [this, server_time](const QDateTime &time) {
        track_->take_clock(time);
        pass_playlist(server_time);
    };
    ask_leave(may_ask_, clock, this, [this, clock, take](bool may_ask) {
        if (!may_ask)
            return take({});
        QNetworkRequest request(clock);
        request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
        request.setTransferTimeout(int(longest_wait_for_clock.count()));
        QNetworkReply *reply = network_.head(request);
        reply->setParent(this);
        connect(reply, &QNetworkReply::finished, this, [reply, take] {
            reply->deleteLater();
            take(time_of(*reply));
        });
    });
}

void RelayedRequest::begin_flow()
{
    is_flowing_ = true;
    stream_.take_success(request_.url(), false);
    QByteArray fields = field("Content-Type") + field("Content-Range");
    // Content-Length counts the packed bytes, but Qt hands out unpacked ones.
    if (!reply_->hasRawHeader("Content-Encoding")) // with these ffmpeg can seek, and sees a cut
        fields += field("Content-Length") + field("Accept-Ranges");
    client_.write(head(status(), fields));
    client_.write(std::exchange(held_, {}));
    watch_silence();
}

void RelayedRequest::flow()
{
    if (!is_flowing_ || !reply_)
        return;
    // Nothing is read until bytesWritten calls again. The end of the reply may come meanwhile; it
    // is seen below on a later call.
    if (client_.bytesToWrite() > most_buffered)
        return silence_.stop(); // it is ffmpeg that we wait for
    client_.write(reply_->readAll());
    watch_silence();
    if (!reply_->isFinished())
        return;
    if (reply_->error() != QNetworkReply::NoError)
        return fail(0, reply_->errorString());
    drop_reply();
    client_.disconnectFromHost();
}

void RelayedRequest::fail(int status, const QString &error)
{
    drop_reply();
    const QUrl url = request_.url();
    // For a new piece of a live stream without DASH, 503 is tried again for up to 8 s and 404 not
    // at all.
    if (!is_flowing_ && since_first_try_.elapsed() < stream_.patience(url, status).count()) {
        if (status == RelayedStream::nobody)
            emit stream_.away();
        return QTimer::singleShot(pause_between_tries, this, &RelayedRequest::ask);
    }
    // A status can't be sent any more once bytes have flowed. Else 0 and nobody, which HTTP
    // doesn't know, become 502 for ffmpeg, while the stream gets them as they are.
    if (is_flowing_)
        client_.disconnectFromHost();
    else
        send_answer(client_, status <= 0 ? 502 : status);
    stream_.take_failure(url, status, error);
}

void RelayedRequest::drop_reply()
{
    silence_.stop();
    // abort() emits finished, which would call take_end() from in here.
    reply_->disconnect(this);
    reply_->abort();
    // Deleted later, as this can run inside one of its own signals; null tells flow() that nothing
    // is left to read.
    std::exchange(reply_, nullptr)->deleteLater();
}

int RelayedRequest::status() const
{
    return reply_->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

int RelayedRequest::status_of_break() const
{
    // A closed connection or a failed handshake shows that a server was reached. Mere silence
    // without a status gives nobody, and so, in a running stream, the longest patience.
    const bool was_there = status() != 0 || reply_->error() == QNetworkReply::RemoteHostClosedError ||
                           reply_->error() == QNetworkReply::SslHandshakeFailedError;
    return was_there ? 0 : RelayedStream::nobody;
}

QByteArray RelayedRequest::field(const char *name) const
{
    return reply_->hasRawHeader(name) ? name + (": " + reply_->rawHeader(name)) + "\r\n" : QByteArray();
}

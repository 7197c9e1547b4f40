/*
 * Listens on this computer as the HTTP proxy of ffmpeg and fetches in its place. ffmpeg gets the
 * addresses of inputs() and the proxy of environment(), which needs the port that listen() has
 * opened. Each connection brings one request: read_request() waits for its head, answer() checks
 * the key and either redirects a numbered entry to its source or hands the real address to a
 * RelayedRequest, which then answers through the socket. The requests share the cookie jar, the
 * state in stream_ and the DASH tracks.
 */
#include "engine/streams/stream_relay.h"

#include "core/net/http_head.h"
#include "core/net/keep_accepting.h"
#include "core/net/origin.h"
#include "core/net/sent_cookies.h"
#include "core/os/ipc/peer_user.h"
#include "engine/cookies/netscape_cookies.h"
#include "engine/streams/relayed_request.h"

#include <QNetworkCookie>
#include <QNetworkCookieJar>
#include <QNetworkProxy>
#include <QTcpSocket>
#include <QUuid>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longest_idleness = 10s;                       // ffmpeg asks at once
constexpr auto entry_origin = "http://relay.invalid:80/"_L1; // and the number of the source
constexpr auto proxy_user = "ffmpeg"_L1;
constexpr qint64 longest_head = 64 * 1024;

// ffmpeg gives up on any answer that doesn't begin where it asked, even on one that only wants its key.
QByteArray range_as_asked(const QByteArray &head)
{
    // "bytes=500-999" gives 500. Without the field, or for "bytes=0-", it is 0 and no field is
    // sent.
    const qint64 start =
        head_fields(head, "range").value(0).split('=').last().split('-').first().toLongLong();
    return start > 0 ? "Content-Range: bytes " + QByteArray::number(start) + "-\r\n" : QByteArray();
}

void add_cookies_of_file(QNetworkCookieJar &jar, const QByteArray &text)
{
    for (const QString &line : QString::fromUtf8(text).split(u'\n')) {
        const std::optional<TcookieRec> read = decode_netscape_line(line);
        if (read && !is_expired(*read))
            jar.insertCookie(cookie_of(*read));
    }
}

// An old yt-dlp has them there, those of its file too. In the jar, the server can renew them.
void add_cookies_of_header(QNetworkCookieJar &jar, const StreamSource &source)
{
    const QUrl url(source.url);
    // Taken before the loop, after the file's cookies went in: a name that the jar would already
    // send to this address is left alone.
    const QList<QNetworkCookie> known = jar.cookiesForUrl(url);
    for (const QNetworkCookie &cookie :
         sent_cookies(head_fields(source.headers.toUtf8(), "cookie").value(0), url))
        if (std::ranges::count(known, cookie.name(), &QNetworkCookie::name) == 0)
            jar.insertCookie(cookie);
}

} // namespace

StreamRelay::StreamRelay(RelayedStream::Kind kind, const QList<StreamSource> &sources,
                         const QByteArray &cookies, const SiteSecrets &secrets, const ObjectLog &log)
    : stream_(kind, sources, log),
      sources_(sources),
      secrets_(secrets),
      key_(QUuid::createUuid().toByteArray(QUuid::Id128))
{
    add_cookies_of_file(*network_.cookieJar(), cookies);
    for (const StreamSource &source : sources)
        add_cookies_of_header(*network_.cookieJar(), source);
    // Keyed by the input's number as text, as answer() looks it up by a field of the request.
    // RelayedRequest holds a pointer to the entry, so none may go while requests run.
    for (int input = 0; input < sources.size(); ++input)
        if (sources[input].dash_track >= 0)
            dash_tracks_.emplace(QByteArray::number(input), sources[input].dash_track);
    connect(&stream_, &RelayedStream::away, this, &StreamRelay::away);
    connect(&stream_, &RelayedStream::lost, this, &StreamRelay::lost);
    server_.setProxy(QNetworkProxy::NoProxy);
    keep_accepting(server_);
    connect(&server_, &QTcpServer::newConnection, this, [this] {
        while (QTcpSocket *socket = server_.nextPendingConnection())
            take_connection(*socket);
    });
}

bool StreamRelay::listen()
{
    return server_.listen(QHostAddress::LocalHost);
}

QList<StreamSource> StreamRelay::inputs() const
{
    QList<StreamSource> inputs = sources_;
    for (qsizetype number = 0; number < inputs.size(); ++number) {
        // The second source gets the number 1. Its headers are left out, as request_for() puts
        // them on the real request.
        inputs[number].url = entry_origin + QString::number(number);
        inputs[number].headers.clear();
    }
    return inputs;
}

QMap<QString, QString> StreamRelay::environment() const
{
    const QString proxy =
        u"http://%1:%2@127.0.0.1:%3"_s.arg(proxy_user, QLatin1StringView(key_)).arg(server_.serverPort());
    // The empty no_proxy overrides an inherited one that could lead ffmpeg past the relay.
    return {{u"http_proxy"_s, proxy}, {u"no_proxy"_s, {}}};
}

void StreamRelay::stop_waiting()
{
    // Comes first, as each request then takes its new time limit from the stream, which is now
    // down to 1 s.
    stream_.take_end();
    for (RelayedRequest *request : server_.findChildren<RelayedRequest *>())
        request->stop_waiting();
}

void StreamRelay::take_connection(QTcpSocket &socket)
{
    connect(&socket, &QTcpSocket::disconnected, &socket, &QObject::deleteLater);
    if (is_peer_another_user(int(socket.socketDescriptor())))
        return socket.abort();
    socket.setReadBufferSize(longest_head);
    connect(&socket, &QTcpSocket::readyRead, this, [this, &socket] { read_request(socket); });
    QTimer::singleShot(longest_idleness, &socket, [&socket] {
        if (!socket.findChild<RelayedRequest *>())
            socket.abort();
    });
}

void StreamRelay::read_request(QTcpSocket &socket)
{
    // Only looked at, so an unfinished head stays in the buffer for the next call. A full buffer
    // without the end of a head can take no more, hence the abort.
    const QByteArray received = socket.peek(longest_head);
    if (!received.contains("\r\n\r\n")) {
        if (received.size() == longest_head)
            socket.abort();
        return;
    }
    disconnect(&socket, &QTcpSocket::readyRead, this, nullptr); // one request for each connection
    answer(socket, socket.readAll());
}

void StreamRelay::answer(QTcpSocket &socket, const QByteArray &head)
{
    // ffmpeg sends its key only after a 407, and then over a new connection, as this one closes.
    if (head_fields(head, "proxy-authorization").value(0) !=
        "Basic " + QByteArray(proxy_user.data() + (':' + key_)).toBase64())
        return send_answer(socket, 407,
                           "Proxy-Authenticate: Basic realm=\"relay\"\r\n" + range_as_asked(head));

    const QByteArray address = head.split(' ').value(1);
    if (!head.startsWith("GET http://"))
        return send_answer(socket, 400);
    if (address.startsWith(entry_origin)) { // ffmpeg needs the true path, to find what lies beside it
        bool is_number = false;
        // Unsigned, so "-1" is no number; with two sources only 0 and 1 pass.
        const uint number = address.sliced(entry_origin.size()).toUInt(&is_number);
        if (!is_number || number >= sources_.size())
            return send_answer(socket, 404);
        const QByteArray source = stream_.local_address(QUrl(sources_[number].url));
        return send_answer(socket, 302, "Location: " + source + "\r\n");
    }

    QNetworkRequest request = request_for(stream_.real_address(address));
    // Of a file, ffmpeg asks for "0-" to learn whether it can seek.
    if (const QByteArray range = head_fields(head, "range").value(0);
        !range.isEmpty() && (range != "bytes=0-" || stream_.may_be_file(request.url()))) {
        request.setRawHeader("Range", range);
        request.setRawHeader("Accept-Encoding", "identity");
    }
    const auto track = dash_tracks_.find(head_fields(head, dash_input_field).value(0));
    new RelayedRequest(stream_, network_, secrets_.may_ask, request, socket,
                       track == dash_tracks_.end() ? nullptr : &track->second);
}

QNetworkRequest StreamRelay::request_for(const QUrl &url) const
{
    // A playlist can name any address.
    const auto own = std::ranges::find_if(sources_, [&](const StreamSource &source) {
        return is_same_server(origin_of(url), origin_of(source.url));
    });
    // Another server gets only what headers_for_others() makes of the first source's headers, so
    // there must be at least one source.
    const QString headers =
        own != sources_.end() ? own->headers : headers_for_others(sources_.first().headers, secrets_.request);
    // Cookies come from the jar, and answer() sets the range itself once this has returned.
    const QByteArrayList left_to_qt{"cookie", "accept-encoding", "connection", "host", "range"};

    QNetworkRequest request(url);
    // A later line replaces an earlier one of the same name, so the headers chosen above win over
    // those of secrets_. The value is all that follows the first colon, so one that holds a colon
    // itself stays whole.
    for (const QString &line : secrets_.headers_for(url.toString(QUrl::FullyEncoded | QUrl::RemoveUserInfo)) +
                                   header_lines(headers))
        if (const QByteArray name = line.section(u':', 0, 0).toUtf8(); !left_to_qt.contains(name.toLower()))
            request.setRawHeader(name, line.section(u':', 1).trimmed().toUtf8());
    return request;
}

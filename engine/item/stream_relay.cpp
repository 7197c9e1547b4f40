/*
 * Stands between ffmpeg and the servers: answers its plain HTTP requests on a local port and
 * fetches the real addresses with the headers, cookies and patience that belong to them. A request
 * goes through read_request() and answer(), which checks the key and then either redirects from a
 * numbered entry to its source or starts a RelayedRequest. local_addresses() rewrites origins and
 * notes the real ones, and real_address() turns them back, so a text has to pass the first before
 * its addresses can be asked for. The RelayHost methods remember redirects, playlists and
 * failures, and from these follow how long a request is tried and when lost() is emitted.
 */
#include "engine/item/stream_relay.h"

#include "engine/cookies/netscape_cookies.h"

#include <QNetworkCookie>
#include <QNetworkCookieJar>
#include <QNetworkProxy>
#include <QRegularExpression>
#include <QTcpSocket>
#include <QUuid>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// The reserved ending .invalid never resolves, so no real host can be meant. The port is spelled
// out because answer() compares the text as ffmpeg sends it.
constexpr auto entry_origin = "http://relay.invalid:80/"_L1; // and the number of the source
constexpr auto proxy_user = "ffmpeg"_L1;
constexpr qint64 longest_head = 64 * 1024;
constexpr qsizetype most_remembered = 200;

// Holds for one request that is tried again, and also for a row of pieces that all failed.
constexpr auto longest_outage = 60s;
// While one piece is waited for, the next ones may leave the server.
constexpr auto longest_refusal = 8s;

// `name` has to be in lower case, as only the name in the line is lowered. The first match counts.
// A missing field and one without a value both give an empty result.
QByteArray field(const QByteArray &head, QByteArrayView name)
{
    for (const QByteArray &line : head.split('\n'))
        if (const qsizetype colon = line.indexOf(':'); line.left(colon).toLower() == name)
            return line.mid(colon + 1).trimmed();
    return {};
}

bool is_secure(const QUrl &url)
{
    return url.scheme() == "https"_L1;
}

// One spelling for an address: ffmpeg always names the port, and never a fragment.
QUrl as_asked(QUrl url)
{
    if (!is_secure(url) && url.port() == 80)
        url.setPort(-1);
    return url.adjusted(QUrl::RemoveFragment);
}

// A playlist can name any address. A source's secrets are for its own host, and never go less safely.
bool may_get_secrets(const QUrl &url, const QUrl &source)
{
    return url.host() == source.host() && (is_secure(url) || !is_secure(source));
}

// ffmpeg gives up on any answer that doesn't begin where it asked, even on one that only wants its key.
QByteArray range_as_asked(const QByteArray &head)
{
    // "bytes=500-" gives "500-", then "500", and so a Content-Range from 500. No range and
    // "bytes=0-" both give 0, where nothing needs to be added.
    const qint64 start = field(head, "range").split('=').last().split('-').first().toLongLong();
    return start > 0 ? "Content-Range: bytes " + QByteArray::number(start) + "-\r\n" : QByteArray();
}

void add_cookies_of_file(QNetworkCookieJar &jar, const QByteArray &text)
{
    for (const QString &line : QString::fromUtf8(text).split(u'\n')) {
        const std::optional<TcookieRec> read = decode_netscape_line(line);
        if (!read || is_expired(*read))
            continue;
        // The cookie gets no expiry date here, so the jar could not tell later that it has run
        // out. That is why expired ones are left out before.
        QNetworkCookie cookie(read->name.toUtf8(), read->value.toUtf8());
        cookie.setDomain(read->domain);
        cookie.setPath(read->path);
        cookie.setSecure(read->secure);
        jar.insertCookie(cookie);
    }
}

// An old yt-dlp has them there, those of its file too. In the jar, the server can renew them.
void add_cookies_of_header(QNetworkCookieJar &jar, const StreamSource &source)
{
    const QUrl url(source.url);
    // Taken before the loop: what the file has given for this address wins, as it may have another
    // domain or path, and then both would be sent under one name.
    const QList<QNetworkCookie> known = jar.cookiesForUrl(url);
    for (const QByteArray &pair : field(source.headers.toUtf8(), "cookie").split(';')) {
        // Splits at the first sign only: "a=b=c" is the name "a" with the value "b=c". A pair
        // without the sign or without a name is dropped below.
        const qsizetype equals = pair.indexOf('=');
        QNetworkCookie cookie(pair.left(equals).trimmed(), pair.mid(equals + 1).trimmed());
        cookie.setDomain(url.host());
        cookie.setPath(u"/"_s);
        cookie.setSecure(is_secure(url));
        if (equals > 0 && std::ranges::count(known, cookie.name(), &QNetworkCookie::name) == 0)
            jar.insertCookie(cookie);
    }
}

} // namespace

StreamRelay::StreamRelay(Kind kind, const QList<StreamSource> &sources, const QByteArray &cookies,
                         const ObjectLog &log)
    : kind_(kind), sources_(sources), log_(log), key_(QUuid::createUuid().toByteArray(QUuid::Id128))
{
    // The file's cookies go in first, because those of the headers only fill what is lacking.
    add_cookies_of_file(*network_.cookieJar(), cookies);
    for (const StreamSource &source : sources) {
        add_cookies_of_header(*network_.cookieJar(), source);
        entries_ += as_asked(QUrl(source.url));
    }
    // The key is the place in the list as text, as it is looked up in answer() by the field that
    // names the input. Inputs without a track are not entered.
    for (int input = 0; input < sources.size(); ++input)
        if (sources[input].dash_track >= 0)
            dash_tracks_.emplace(QByteArray::number(input), sources[input].dash_track);
    // Otherwise the server would follow the application's proxy, through which it may be unable to
    // listen.
    server_.setProxy(QNetworkProxy::NoProxy);
    connect(&server_, &QTcpServer::newConnection, this, [this] {
        while (QTcpSocket *socket = server_.nextPendingConnection()) {
            // Bounds what one connection can hold in memory. read_request() relies on the same
            // number to see that the buffer is full.
            socket->setReadBufferSize(longest_head);
            connect(socket, &QTcpSocket::readyRead, this, [this, socket] { read_request(*socket); });
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        }
    });
}

bool StreamRelay::listen()
{
    // No port is given, so the system picks a free one. environment() reads it and is of use only
    // after this has succeeded.
    return server_.listen(QHostAddress::LocalHost);
}

QList<StreamSource> StreamRelay::inputs() const
{
    QList<StreamSource> inputs = sources_;
    for (qsizetype number = 0; number < inputs.size(); ++number) {
        inputs[number].url = entry_origin + QString::number(number);
        inputs[number].headers.clear();
    }
    return inputs;
}

QMap<QString, QString> StreamRelay::environment() const
{
    // The key consists of hexadecimal digits, so it needs no escaping in the address. The empty
    // no_proxy keeps an inherited one from leading ffmpeg past the relay.
    const QString proxy =
        u"http://%1:%2@127.0.0.1:%3"_s.arg(proxy_user, QLatin1StringView(key_)).arg(server_.serverPort());
    return {{u"http_proxy"_s, proxy}, {u"no_proxy"_s, {}}};
}

void StreamRelay::stop_waiting()
{
    // Set before the requests are told, so that what fails through this gets no more patience and
    // does not count as a lost stream.
    is_ending_ = true;
    for (RelayedRequest *request : server_.findChildren<RelayedRequest *>())
        request->stop_waiting();
}

void StreamRelay::read_request(QTcpSocket &socket)
{
    // Peeking leaves the bytes where they are, so each call sees the head from its beginning until
    // it is complete.
    const QByteArray received = socket.peek(longest_head);
    if (!received.contains("\r\n\r\n")) {
        // A full buffer takes in nothing more, so the end of this head would never arrive.
        if (received.size() == longest_head)
            socket.abort();
        return;
    }
    disconnect(&socket, &QTcpSocket::readyRead, this, nullptr); // one request for each connection
    answer(socket, socket.readAll());
}

void StreamRelay::answer(QTcpSocket &socket, const QByteArray &head)
{
    // ffmpeg may ask without the key at first; the 407 makes it ask again with the one from its
    // environment.
    if (field(head, "proxy-authorization") !=
        "Basic " + QByteArray(proxy_user.data() + (':' + key_)).toBase64())
        return send_answer(socket, 407,
                           "Proxy-Authenticate: Basic realm=\"relay\"\r\n" + range_as_asked(head));

    const QByteArray address = head.split(' ').value(1);
    if (!head.startsWith("GET http://"))
        return send_answer(socket, 400);
    if (address.startsWith(entry_origin)) { // ffmpeg needs the true path, to find what lies beside it
        bool is_number = false;
        // Fails for an empty rest, for other signs among the digits and for a number that is too
        // large; such requests get 404.
        const uint number = address.sliced(entry_origin.size()).toUInt(&is_number);
        if (!is_number || number >= sources_.size())
            return send_answer(socket, 404);
        // Rewriting the location also notes the source's origin, without which the request that
        // follows could not be led to an https address.
        const QUrl source(sources_[number].url);
        return send_answer(socket, 302, "Location: " + local_addresses(source.toEncoded(), source) + "\r\n");
    }

    QNetworkRequest request = request_for(real_address(address));
    // Of a file, ffmpeg asks for "0-" to learn whether it can seek.
    const bool may_be_file = kind_ == Kind::whole && may_be_endless(request.url());
    if (const QByteArray range = field(head, "range");
        !range.isEmpty() && (range != "bytes=0-" || may_be_file)) {
        // A range counts bytes of the body as it is sent, so the body must not be compressed. Any
        // other "bytes=0-" is dropped, and the server sends the whole.
        request.setRawHeader("Range", range);
        request.setRawHeader("Accept-Encoding", "identity");
    }
    const auto track = dash_tracks_.find(field(head, dash_input_field));
    new RelayedRequest(*this, network_, request, socket,
                       track == dash_tracks_.end() ? nullptr : &track->second);
}

QUrl StreamRelay::real_address(const QByteArray &local) const
{
    const QByteArray origin = local.left(local.indexOf('/', qstrlen("http://")));
    return as_asked(QUrl::fromEncoded(real_origins_.value(origin, origin) + local.sliced(origin.size())));
}

QNetworkRequest StreamRelay::request_for(const QUrl &url) const
{
    const auto own = std::ranges::find_if(
        sources_, [&](const StreamSource &source) { return may_get_secrets(url, QUrl(source.url)); });
    // The first source that may share its headers gives them. For a foreign address the first
    // source's are filtered, so there has to be at least one source.
    const QString headers = own != sources_.end() ? own->headers : harmless_headers(sources_.first().headers);
    // Cookies come from the jar, where they can be renewed, the range from ffmpeg's request, and
    // the others from Qt, which unpacks a body only if it has asked for the compression itself.
    const QByteArrayList left_to_qt{"cookie", "accept-encoding", "connection", "host", "range"};

    QNetworkRequest request(url);
    for (const QString &line : header_lines(headers))
        if (const QByteArray name = line.section(u':', 0, 0).toUtf8(); !left_to_qt.contains(name.toLower()))
            request.setRawHeader(name, line.section(u':', 1).trimmed().toUtf8());
    return request;
}

QByteArray StreamRelay::local_addresses(const QByteArray &text, const QUrl &base)
{
    // Where a line, an attribute or an element begins with one; not in another one's query.
    static const QRegularExpression origin(uR"((?<![^\s"'>])(https?:)?//[^\s"'<>/?#]+)"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    QByteArray local;
    qsizetype taken = 0;
    // Latin-1 makes one character of each byte, so the positions of a match are also positions in
    // `text`, whatever its encoding is.
    for (const QRegularExpressionMatch &match : origin.globalMatch(QString::fromLatin1(text))) {
        QUrl url = QUrl::fromEncoded(match.captured().toLatin1());
        if (url.scheme().isEmpty())
            url.setScheme(base.scheme());
        // A plain address without a login can stay, as ffmpeg asks its proxy for it anyway.
        // `taken` is not moved, so the text is copied later.
        if (!url.isValid() || (!is_secure(url) && url.userInfo().isEmpty()))
            continue;
        const QByteArray real = url.toEncoded();
        url.setPort(url.port(is_secure(url) ? 443 : 80));
        url.setScheme(u"http"_s);
        const QByteArray stand_in = url.toEncoded(QUrl::RemoveUserInfo);
        real_origins_.insert(stand_in, real);
        local += text.sliced(taken, match.capturedStart() - taken) + stand_in;
        taken = match.capturedEnd();
    }
    return local + text.sliced(taken);
}

bool StreamRelay::may_be_endless(const QUrl &url) const
{
    return entries_.contains(before_redirects(url)) && !was_playlist(url);
}

// Of a live stream, what ffmpeg asks for again and again: a playlist, a key, the head of the pieces.
bool StreamRelay::is_indispensable(const QUrl &url) const
{
    return kind_ == Kind::whole || was_playlist(url) || fetched_lately_.contains(before_redirects(url));
}

std::chrono::milliseconds StreamRelay::patience(const QUrl &url, int status) const
{
    // After the beginning, a 503 for a playlist is borne for 60 s and for a piece of a live stream
    // for 8 s, while no answer at all is borne for 60 s in both cases. A 404 gives a playlist 8 s
    // and a live piece none, unless there are DASH tracks.
    const bool is_needed = is_indispensable(url);
    const bool may_pass = status == 0 || status == 408 || status == 429 || status >= 500;
    if (is_ending_)
        return 0s;
    if (!may_pass && !is_needed) // the clock may promise a piece of DASH that is still being made
        return has_begun_ && !dash_tracks_.empty() ? longest_refusal : 0s;
    return may_pass && has_begun_ && (is_needed || status == 0) ? longest_outage : longest_refusal;
}

void StreamRelay::take_redirect(const QUrl &from, const QUrl &to)
{
    // Where a leads to b and b to c, c is entered under a, so one look always finds the first
    // address. Removing comes before inserting, or a redirect to the same address would be lost.
    const QUrl first = before_redirects(from);
    redirected_from_.remove(from);
    redirected_from_.insert(as_asked(to), first);
}

void StreamRelay::take_success(const QUrl &url, bool is_playlist)
{
    if (is_playlist && !was_playlist(url)) // ffmpeg may ask again for either
        playlists_ << before_redirects(url) << url;
    has_begun_ |= !is_playlist;
    if (!is_playlist) {
        // Only a piece ends the row of failures. A playlist that still arrives says nothing about
        // its pieces.
        without_pieces_.invalidate();
        fetched_lately_ += before_redirects(url);
        if (fetched_lately_.size() > most_remembered)
            fetched_lately_.removeFirst();
    }
    // Comes last, as the lines above still need the first address.
    redirected_from_.remove(url);
}

void StreamRelay::take_failure(const QUrl &url, int status, const QString &error)
{
    // Has to be asked before the redirect is forgotten, since an address is known as indispensable
    // by the one it came from.
    const bool is_fatal = status == 0 || is_indispensable(url);
    redirected_from_.remove(url);
    if (is_ending_)
        return;
    failure_ = {status, error};
    log_.AddLog(LK_WARNING, u"ffmpeg gets nothing from %s: %s"_s, url.host(), error);
    was_refused_ |= status == 401 || status == 403;
    // Started by the first failure of a row and left running by the others, so it measures the
    // whole gap. While the gap lasts, lost() can be emitted more than once.
    if (!without_pieces_.isValid())
        without_pieces_.start();
    if (is_fatal || std::chrono::milliseconds(without_pieces_.elapsed()) >= longest_outage)
        emit lost();
}

#include "engine/streams/relayed_stream.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr qsizetype most_remembered = 200;
constexpr qsizetype most_origins = 100'000; // each piece of a long film may have its own

constexpr auto longest_outage = 60s;
constexpr auto longest_absence = 25min; // soon after, ffmpeg would count as dead
// While one piece is waited for, the next ones may leave the server.
constexpr auto longest_refusal = 8s;

// One spelling for an address: ffmpeg always names the port, and never a fragment.
QUrl as_asked(QUrl url)
{
    if (!is_secure(url) && url.port() == 80)
        url.setPort(-1);
    return url.adjusted(QUrl::RemoveFragment);
}

} // namespace

bool is_secure(const QUrl &url)
{
    return url.scheme() == "https"_L1;
}

RelayedStream::RelayedStream(Kind kind, const QList<StreamSource> &sources, const ObjectLog &log)
    : kind_(kind), log_(log), real_origins_(most_origins)
{
    for (const StreamSource &source : sources) {
        entries_ += as_asked(QUrl(source.url));
        has_dash_ |= source.dash_track >= 0;
    }
}

LocalText with_local_addresses(const QByteArray &text, const QUrl &base)
{
    // Where a line, an attribute or an element begins with one; not in another one's query.
    static const QRegularExpression origin(uR"((?<![^\s"'>])(https?:)?//[^\s"'<>/?#]+)"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    LocalText local;
    qsizetype taken = 0;
    for (const QRegularExpressionMatch &match : origin.globalMatch(QString::fromLatin1(text))) {
        QUrl url = QUrl::fromEncoded(match.captured().toLatin1());
        if (url.scheme().isEmpty())
            url.setScheme(base.scheme());
        if (!url.isValid() || (!is_secure(url) && url.userInfo().isEmpty()))
            continue;
        const QByteArray real = url.toEncoded();
        url.setPort(url.port(is_secure(url) ? 443 : 80));
        url.setScheme(u"http"_s);
        const QByteArray stand_in = url.toEncoded(QUrl::RemoveUserInfo);
        local.real_origins.insert(stand_in, real);
        local.text += text.sliced(taken, match.capturedStart() - taken) + stand_in;
        taken = match.capturedEnd();
        if (local.real_origins.size() == most_origins)
            break;
    }
    local.text += text.sliced(taken);
    return local;
}

QByteArray RelayedStream::take_addresses(const LocalText &local)
{
    for (const auto &[stand_in, real] : local.real_origins.asKeyValueRange())
        real_origins_.insert(stand_in, new QByteArray(real));
    return local.text;
}

QUrl RelayedStream::real_address(const QByteArray &local)
{
    const QByteArray origin = local.left(local.indexOf('/', qstrlen("http://")));
    const QByteArray *real = real_origins_.object(origin);
    return as_asked(QUrl::fromEncoded((real ? *real : origin) + local.sliced(origin.size())));
}

bool RelayedStream::may_be_endless(const QUrl &url) const
{
    return entries_.contains(before_redirects(url)) && !was_playlist(url);
}

// Of a live stream, what ffmpeg asks for again and again: a playlist, a key, the head of the pieces.
bool RelayedStream::is_indispensable(const QUrl &url) const
{
    return kind_ == Kind::whole || was_playlist(url) || fetched_lately_.contains(before_redirects(url));
}

std::chrono::milliseconds RelayedStream::patience(const QUrl &url, int status) const
{
    const bool is_needed = is_indispensable(url);
    const bool may_pass = status <= 0 || status == 408 || status == 429 || status >= 500;
    if (is_ending_)
        return 0s;
    if (status == nobody && has_begun_)
        return longest_absence;
    if (!may_pass && !is_needed) // the clock may promise a piece of DASH that is still being made
        return has_begun_ && has_dash_ ? longest_refusal : 0s;
    return may_pass && has_begun_ && (is_needed || status <= 0) ? longest_outage : longest_refusal;
}

void RelayedStream::take_redirect(const QUrl &from, const QUrl &to)
{
    const QUrl first = before_redirects(from);
    redirected_from_.remove(from);
    redirected_from_.insert(as_asked(to), first);
}

void RelayedStream::take_success(const QUrl &url, bool is_playlist)
{
    if (is_playlist && !was_playlist(url)) // ffmpeg may ask again for either
        playlists_ << before_redirects(url) << url;
    has_begun_ |= !is_playlist;
    if (!is_playlist) {
        without_pieces_.invalidate();
        fetched_lately_ += before_redirects(url);
        if (fetched_lately_.size() > most_remembered)
            fetched_lately_.removeFirst();
    }
    redirected_from_.remove(url);
}

void RelayedStream::take_failure(const QUrl &url, int status, const QString &error)
{
    const bool is_fatal = status <= 0 || is_indispensable(url);
    redirected_from_.remove(url);
    if (is_ending_)
        return;
    failure_ = {status, error};
    log_.AddLog(LK_WARNING, u"ffmpeg gets nothing from %s: %s"_s, url.host(), error);
    was_refused_ |= status == 401 || status == 403;
    if (!without_pieces_.isValid())
        without_pieces_.start();
    if (is_fatal || std::chrono::milliseconds(without_pieces_.elapsed()) >= longest_outage)
        emit lost();
}

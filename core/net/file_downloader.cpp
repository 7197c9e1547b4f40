/*
 * Runs a download as a chain of callbacks on one object. start opens the target, begin picks the
 * first byte to ask for, request asks the rule for leave, and send_request connects the reply to
 * the take_ methods. After the last byte, check_content and check_hash compare size and hash
 * before the part gets its final name. While overlap_ holds bytes, the old part is not yet known
 * to fit, and a mismatch leads back to begin(false), which fetches from zero. A run that got going
 * finishes in end, which frees its resources before it emits the signal.
 */
#include "core/net/file_downloader.h"

#include "core/files/file_operations.h"
#include "core/log/secrets.h"
#include "core/net/origin.h"
#include "core/tasks/worker.h"
#include "core/text/addresses.h"

#include <QCryptographicHash>
#include <QNetworkAccessManager>
#include <QRegularExpression>

#include <sys/stat.h>
#include <unistd.h>

#include <utility>

using namespace Qt::StringLiterals;

namespace {

// How much of an earlier run is fetched again, to see whether the resource is still the same.
constexpr qint64 overlap_size = 1024;

// An unknown length is -1, so that it differs from an empty body and passes both the size limit in
// take_head and the completeness test in take_reply_end.
qint64 body_length(const QNetworkReply &reply)
{
    const QVariant length = reply.header(QNetworkRequest::ContentLengthHeader);
    return length.isValid() ? length.toLongLong() : -1;
}

// Where the body of a partial answer belongs.
struct ContentRange {
    // Can't equal received_, which is 0 or more, so an answer without a readable range isn't taken
    // for the right one.
    qint64 start = -1;
    qint64 total = -1;
};

ContentRange content_range(const QNetworkReply &reply)
{
    static const QRegularExpression pattern(uR"(^bytes (\d+)-(\d+)/(\d+|\*)$)"_s);
    const auto match = pattern.match(QString::fromLatin1(reply.rawHeader("Content-Range")));
    if (!match.hasMatch())
        return {};
    const QStringView total = match.capturedView(3);
    return {match.capturedView(1).toLongLong(),
            total == u'*' ? match.capturedView(2).toLongLong() + 1 : total.toLongLong()};
}

// A full disk may take a part first, without a word; the next try learns the reason.
bool write_all(QIODevice &file, QByteArrayView bytes)
{
    while (!bytes.isEmpty()) {
        const qint64 count = file.write(bytes.data(), bytes.size());
        if (count < 0)
            return false;
        bytes = bytes.sliced(count);
    }
    return true;
}

struct PartCheck {
    int error = 0; // the system's number
    // Empty when no hash was asked for, which is what check_hash then compares with.
    QByteArray hash = {};
};

// Waits until the file is on the disk, so it runs on a worker.
PartCheck check_part(const QString &path, bool with_hash)
{
    TZemFileStream file(path);
    if (!file.isOpen())
        return {file.GetLastError()};
    // This must come before the rename in check_hash; else a power cut could leave the final name
    // on content that never reached the disk.
    if (::fsync(file.handle()) != 0)
        return {errno};
    QCryptographicHash sha1(QCryptographicHash::Sha1);
    if (with_hash && !sha1.addData(&file))
        return {EIO};
    return {.hash = with_hash ? sha1.result() : QByteArray()};
}

} // namespace

TFileDownloader::TFileDownloader(QNetworkAccessManager &network, QObject *parent)
    : QObject(parent), network_(network)
{
}

TFileDownloader::~TFileDownloader()
{
    // The reply belongs to the network manager and would otherwise go on without this object.
    drop_reply();
}

bool TFileDownloader::DownloadToStream(const QUrl &link, const DownloadOptions &options)
{
    // The empty file name makes start leave part_ unset, and that is how the later steps know to
    // collect in data_.
    return start(link, {}, options);
}

bool TFileDownloader::DownloadToFile(const QUrl &link, const QString &file, const DownloadOptions &options)
{
    return start(link, file, options);
}

bool TFileDownloader::start(const QUrl &link, const QString &file, const DownloadOptions &options)
{
    // Tested before a field changes, so that the run in progress keeps its link, options and data.
    if (downloading_)
        return false;
    link_ = link;
    file_name_ = file;
    options_ = options;
    success_ = false;
    data_.clear();
    part_.reset();
    status_code_ = no_answer;
    if (!is_web_address(link)) {
        status_text_ = u"Not a web address"_s;
        return false;
    }
    if (!file.isEmpty()) {
        // Opened for reading as well, because begin reads the old end back, and in a mode that
        // keeps what an earlier run left.
        part_ = std::make_unique<TZemFileStream>(
            file + ".part"_L1, TFile::OpenOptions{.access = EFileAccess::rw_access,
                                                  .share = EFileShareMode::share_deny,
                                                  .mode = EFileOpenMode::fom_open_always,
                                                  .flags = {EFileFlags::flag_force_directories},
                                                  .timeout_ms = 0});
        if (!part_->isOpen()) {
            status_text_ = qt_error_string(part_->GetLastError());
            return false;
        }
    }
    downloading_ = true;
    // A part of 1024 bytes or less would have to be fetched again from its first byte anyway, so
    // it isn't resumed.
    begin(part_ && options.TryResume && part_->size() > overlap_size);
    return true;
}

void TFileDownloader::begin(bool resume)
{
    resumed_ = resume;
    received_ = 0;
    overlap_.clear();
    hash_.clear();
    if (resume) {
        // With a part of 5000 bytes, received_ becomes 3976 and overlap_ gets the bytes from there
        // on. Reading them leaves the file position at 5000, just where take_data writes the first
        // new byte.
        received_ = part_->size() - overlap_size;
        part_->seek(received_);
        overlap_ = part_->read(overlap_size);
    }
    redirects_left_ = 10;
    request(link_);
}

void TFileDownloader::request(const QUrl &link)
{
    drop_reply();
    // This runs again for each redirection, so a permitted first address doesn't open the way to
    // the next one.
    ask_leave(options_.may_ask, link, this, [this, link](bool may_ask) {
        if (may_ask)
            send_request(link);
        else
            end(false, leads_home);
    });
}

void TFileDownloader::send_request(const QUrl &link)
{
    // Qt would keep a login in the address for all later requests to that server, whoever wants them.
    QNetworkRequest request(link.adjusted(QUrl::RemoveUserInfo));
    // Compared with the address the caller gave, not with the previous hop: a redirection that
    // comes back to that server gets the headers and the login again.
    const bool is_meant = is_same_server(origin_of(link), origin_of(link_));
    const QUrl &known = is_meant && link.userInfo().isEmpty() ? link_ : link; // a redirection has none
    // With neither name nor password the joined text is a lone colon. The header is set before the
    // caller's own, so an Authorization among those replaces it.
    if (const QString login = known.userName() + u':' + known.password(); login != ":"_L1)
        request.setRawHeader("Authorization", "Basic " + login.toUtf8().toBase64());
    // A redirection may lead to another host, which must not get the secrets of the first.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    // Else cookies of earlier answers would take the place of those in the headers.
    request.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    request.setTransferTimeout(int(options_.silence.count()));
    for (const auto &[name, value] : std::as_const(options_.headers)) {
        const bool is_qts = name.compare("Accept-Encoding", Qt::CaseInsensitive) == 0;
        // Joined into one line for the two helpers. Cutting at the first colon afterwards keeps
        // further colons in the value, such as those of an address.
        const QString line = QString::fromUtf8(name + ':' + value);
        if (!is_qts && (is_meant || is_harmless_header(line)))
            request.setRawHeader(name, is_meant ? value : without_page(line).section(u':', 1).toUtf8());
    }
    // Qt unpacks only what it has asked for itself. Otherwise sizes and ranges are those of the file.
    if (!options_.is_packed)
        request.setRawHeader("Accept-Encoding", "identity");
    // An open end asks for the rest, as in "bytes=3976-". It holds after a redirection too, since
    // request leaves resumed_ and received_ alone.
    if (resumed_)
        request.setRawHeader("Range", "bytes=" + QByteArray::number(received_) + '-');

    reply_ = network_.get(request);
    // readyRead isn't connected here but in take_head, once the status is accepted. So the body of
    // an error page doesn't get into the file.
    connect(reply_, &QNetworkReply::metaDataChanged, this, &TFileDownloader::take_head);
    connect(reply_, &QNetworkReply::finished, this, &TFileDownloader::take_reply_end);
}

void TFileDownloader::drop_reply()
{
    if (!reply_)
        return;
    // Callers are often inside a signal of this very reply, so it may not be deleted at once.
    // Disconnecting keeps its later signals from being taken for those of the next request.
    reply_->disconnect(this);
    reply_->deleteLater();
    reply_.clear();
}

void TFileDownloader::take_head()
{
    status_code_ = reply_->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    status_text_ = reply_->attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();

    if (reply_->attribute(QNetworkRequest::RedirectionTargetAttribute).isValid())
        return; // followed at its end: Qt may lose a request that comes right after a dropped one

    const ContentRange range = content_range(*reply_);
    // A partial answer that starts elsewhere would be written to the wrong place.
    if (status_code_ == 206 && range.start == received_) {
        content_length_ = range.total;
    } else if (status_code_ == 200) { // also an answer to a question for a range
        content_length_ = body_length(*reply_);
        resumed_ = false;
        received_ = 0;
        overlap_.clear();
        // The seek is needed as well, because begin may have left the position at the old end.
        if (part_ && !(part_->resize(0) && part_->seek(0)))
            return end(false, qt_error_string(part_->GetLastError()));
    } else if (resumed_ && (status_code_ == 206 || status_code_ == 416)) {
        // The range didn't fit the resource, for example because that is shorter now. begin clears
        // resumed_, so this can't go round in a circle.
        return begin(false);
    } else {
        // Without a text of its own, end keeps the server's reason phrase.
        return end(false);
    }
    if (content_length_ > options_.size_limit)
        return end(false, u"File too large"_s);
    connect(reply_, &QNetworkReply::readyRead, this, &TFileDownloader::take_data);
    emit OnDownloadStart(content_length_);
}

void TFileDownloader::take_data()
{
    if (!overlap_.isEmpty()) {
        // Less than the whole overlap stays in the reply until more arrives, so that the
        // comparison is made in one go.
        if (reply_->bytesAvailable() < overlap_size)
            return;
        // The exchange empties overlap_ while comparing, which marks the old part as accepted for
        // the calls that follow.
        if (reply_->read(overlap_size) != std::exchange(overlap_, {}))
            return begin(false);
        received_ += overlap_size;
    }
    const QByteArray bytes = reply_->readAll();
    // Tested before writing, and with the resumed bytes counted in. It also covers servers that
    // told no length.
    if (received_ + bytes.size() > options_.size_limit)
        return end(false, u"File too large"_s);
    if (!part_)
        data_.append(bytes);
    else if (!write_all(*part_, bytes))
        return end(false, qt_error_string(part_->GetLastError()));
    received_ += bytes.size();
    emit OnDownloadProgress(content_length_, received_);
}

void TFileDownloader::take_reply_end()
{
    const QNetworkReply::NetworkError error = reply_->error();
    // The transfer timeout aborts the reply, and Qt reports that as canceled. Cancelling by the
    // user doesn't come here, since drop_reply disconnects first.
    if (error == QNetworkReply::OperationCanceledError)
        return end(false, u"Connection timed out"_s);
    if (error != QNetworkReply::NoError)
        return end(false, reply_->errorString());
    const QUrl target = reply_->attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl();
    if (!target.isEmpty()) {
        const QUrl link = reply_->url().resolved(target);
        const bool less_safe = reply_->url().scheme() == "https"_L1 && link.scheme() != "https"_L1;
        // The counter stands last, so only otherwise acceptable redirections use it up: ten are
        // followed, the eleventh is refused.
        if (!is_web_address(link) || less_safe || redirects_left_-- == 0)
            return end(false, u"Refused redirection"_s);
        // Not begin, which would reset the count of redirections.
        return request(link);
    }

    if (!overlap_.isEmpty())
        return begin(false); // the old part is longer than the resource
    if (received_ < content_length_)
        return end(false, u"Connection closed"_s);
    drop_reply();
    check_content();
}

void TFileDownloader::check_content()
{
    // The size costs nothing to compare, so it goes before the hash, which may have to read the
    // whole file.
    if (options_.target_size != 0 && received_ != options_.target_size) {
        return reject(
            u"Download finished but size (%1) differs from expected size (%2)."_s.arg(received_).arg(
                options_.target_size));
    }
    const bool with_hash = !options_.target_hash.isEmpty();
    if (!part_)
        return check_hash(with_hash ? QCryptographicHash::hash(data_, QCryptographicHash::Sha1)
                                    : QByteArray());
    const auto take = [this](const PartCheck &check) {
        if (check.error != 0)
            return end(false, qt_error_string(check.error));
        check_hash(check.hash);
    };
    // The worker is needed even without a target hash, because the file has to be flushed in
    // either case. It gets copies of the path and the flag rather than reading this object's
    // fields from another thread.
    run_on_worker(
        this, [path = part_->fileName(), with_hash] { return check_part(path, with_hash); }, take);
}

void TFileDownloader::check_hash(const QByteArray &hash)
{
    hash_ = hash.toHex();
    // Bytes are compared, not digits, so target_hash may be in upper or lower case. Without a
    // target both sides are empty and match.
    if (hash != QByteArray::fromHex(options_.target_hash))
        return reject(u"Download finished but hash (%1) mismatch."_s.arg(QString::fromLatin1(hash_)));
    if (part_) {
        if (options_.permissions != 0 && ::fchmod(part_->handle(), options_.permissions) != 0)
            return end(false, qt_error_string(errno));
        // Last of all steps that can fail, so a file under the final name has passed every check.
        if (const int error = TFile::Rename_err(part_->fileName(), file_name_))
            return end(false, qt_error_string(error));
    }
    end(true);
}

// An earlier run's part may be to blame, so there is a second try without it.
void TFileDownloader::reject(const QString &reason)
{
    // begin clears resumed_, so a second rejection ends the run.
    if (resumed_)
        begin(false);
    else
        end(false, reason);
}

void TFileDownloader::end(bool success, const QString &text)
{
    drop_reply();
    part_.reset();
    downloading_ = false;
    success_ = success;
    if (!text.isEmpty())
        status_text_ = text;
    // Emitted when all state is settled: a receiver may read the results or start the next
    // download from inside its slot.
    emit OnDownloadEnd(success);
}

bool TFileDownloader::CancelDownload()
{
    // While a fetched file is being checked there is no reply any more, and the run goes on to its
    // own end.
    if (!reply_)
        return false;
    end(false, u"User cancelled"_s);
    return true;
}

void GetDownloadSize(QNetworkAccessManager &network, const QUrl &link,
                     const std::function<void(qint64 size)> &done)
{
    QNetworkRequest request(link);
    // Otherwise the length could be that of a packed form.
    request.setRawHeader("Accept-Encoding", "identity");
    QNetworkReply *reply = network.head(request);
    QObject::connect(reply, &QNetworkReply::finished, reply, [reply, done] {
        reply->deleteLater();
        done(reply->error() == QNetworkReply::NoError ? body_length(*reply) : -1);
    });
}

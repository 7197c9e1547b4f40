/*
 * Downloads one component to its target path and reports the end through `ended`, which carries
 * nothing on success and a log entry on failure. start() hands the expected size and hash to the
 * downloader, whose signals come back here. The size is also checked on the way, and a wrong one
 * cancels the download. What a run leaves behind is then used to name the cause, so an object
 * handles one download at a time.
 */
#include "update/bundle/component_download.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

// The shift is done in 64 bits; 4 << 30 would overflow an int.
constexpr qint64 largest_file = qint64(4) << 30; // unless the service has told more

} // namespace

ComponentDownload::ComponentDownload(QNetworkAccessManager &network) : downloader_(network)
{
    connect(&downloader_, &TFileDownloader::OnDownloadStart, this, &ComponentDownload::take_length);
    connect(&downloader_, &TFileDownloader::OnDownloadEnd, this, &ComponentDownload::take_end);
    connect(&downloader_, &TFileDownloader::OnDownloadProgress, this, [this](qint64, qint64 received) {
        received_ = received;
        // The first byte beyond the exact size ends the download, without waiting for the rest.
        if (has_exact_size() && received > component_.file_size)
            return take_length(received);
        emit progress(received, component_.file_size);
    });
}

QString ComponentDownload::part() const
{
    return component_.target_path + ".part"_L1;
}

void ComponentDownload::start(const TInstallItem &component, const QString &session,
                              std::chrono::milliseconds silence)
{
    component_ = component;
    received_ = 0;
    // failure() looks at this first, so a value left from the download before would be blamed for
    // this one.
    wrong_length_.reset();
    const QUrl link(component.download_link);
    const DownloadOptions options{
        .headers = session.isEmpty() ? HttpHeaders() : HttpHeaders{{"Cookie", session.toUtf8()}},
        .size_limit = qMax(largest_file, component.file_size),
        .target_size = has_exact_size() ? component.file_size : 0,
        .target_hash = component.file_hash.toLatin1(),
        .permissions = 0755,
        .silence = silence,
    };
    if (downloader_.DownloadToFile(link, component.target_path, options))
        return;
    // This is emitted before start() returns, so the receiver has to be connected and ready by
    // then.
    emit ended(TLogEvent(LK_ERROR, u"update error: Cannot open target file for download in RW mode"_s)
                   .AddLogText(u"target file : %s "_s, part())
                   .AddLogText(u"os error: %s"_s, downloader_.StatusText()));
}

// An approximate size gives way to the first length told, which is exact from then on: with about
// 1000 expected and 1200 told, 1200 becomes the size, and 1201 received bytes cancel the download.
// Zero or less tells nothing.
void ComponentDownload::take_length(qint64 length)
{
    if (length <= 0)
        return;
    if (!has_exact_size()) {
        component_.file_size = length;
        component_.approx_size = false;
    } else if (length != component_.file_size) {
        wrong_length_ = length;
        cancel();
    }
}

void ComponentDownload::take_end(bool success)
{
    if (success)
        return emit ended(std::nullopt);
    QFile::remove(part());
    emit ended(failure());
}

TLogEvent ComponentDownload::failure() const
{
    // The order matters. A length refused by this class comes first, as it is the reason for the
    // cancel. A hash that fits means that the content is right and putting it in place failed; a
    // different one means wrong content.
    if (wrong_length_)
        return TLogEvent(LK_ERROR, u"download error: unexpected file size"_s)
            .AddLogText(u"expected: %d bytes"_s, component_.file_size)
            .AddLogText(u"returned: %d bytes"_s, *wrong_length_)
            .AddLogText(
                u"Please retry in a few hours, or contact ZEM support team if the problem persist."_s);

    const QString hash = QString::fromLatin1(downloader_.ContentHash());
    if (hash.compare(component_.file_hash, Qt::CaseInsensitive) == 0)
        return TLogEvent(LK_ERROR, u"update error: Cannot copy/rename new file"_s)
            .AddLogText(u"downloaded file : %s "_s, part())
            .AddLogText(u"target file : %s "_s, component_.target_path)
            .AddLogText(u"os error: %s"_s, downloader_.StatusText());
    if (!hash.isEmpty())
        return TLogEvent(LK_ERROR, u"download error: file signature doesn't match"_s)
            .AddLogText(u"downloaded: %d bytes"_s, received_)
            .AddLogText(u"Expected signature: %s"_s, component_.file_hash)
            .AddLogText(u"local signature: %s"_s, hash);

    // no_answer is no code from the server, so it goes on to the last message, as a 200 that broke
    // off does.
    if (const int code = downloader_.StatusCode(); code != 200 && code != TFileDownloader::no_answer)
        return TLogEvent(LK_ERROR, u"Update server returned download error"_s)
            .AddLogText(u"URL: %s"_s, component_.download_link)
            .AddLogText(u"target: %s"_s, component_.target_path)
            .AddLogText(u"Response: %d"_s, code)
            .AddLogText(u"Info: %s"_s, downloader_.StatusText());
    return TLogEvent(LK_ERROR, u"download error: unexpected end of download"_s)
        .AddLogText(u"expected: %d bytes"_s, component_.file_size)
        .AddLogText(u"downloaded: %d bytes"_s, received_)
        .AddLogText(u"Info: %s"_s, downloader_.StatusText())
        .AddLogText(u"Please make sure your internet connection is available and retry. Contact ZEM support "
                    "team if the problem persist."_s);
}

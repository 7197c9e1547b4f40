#pragma once

#include "engine/item/item_context.h"

struct DownloadOptions;

// For a small file that the page names: with the headers of the request, as far as that address may get them.
DownloadOptions side_file_options(const ItemContext &context, const QString &address);

// The picture and the subtitles of a download. They come from addresses that its page names, into files of
// its own; what is under way ends with it.
class SideFiles : public QObject {
    Q_OBJECT

public:
    explicit SideFiles(ItemContext &context) : context_(context) {}

    // Below 0 is the last, mostly the best. Where it is missing, the one before is taken. False for no index.
    bool fetch_picture(int index);
    int fetch_subtitles(const QList<TSubtitleFile> &subtitles); // how many have to be
    void take_own_cover(); // of the working file, where the page has no picture
    void fetch_missing();  // the chosen subtitles, and the picture unless that was tried

    bool busy() const { return is_fetching_picture_ || !subtitles_.isEmpty(); }
    void when_idle(const std::function<void()> &go_on); // perhaps at once
    QString picture_path() const;                       // of a PNG or JPEG file; empty where there is none

signals:
    void picture_received(const QString &path);
    void subtitle_received(const TSubtitleFile &subtitle);
    void subtitles_started(int count);
    void subtitles_done(int count);

private:
    using Done = std::function<void(bool success)>;

    // `done` is told of a failure, too, unless somebody else is told that there was no answer.
    void fetch(const QString &address, const QString &path, const Done &done,
               const std::function<void()> &unanswered = {});
    void fetch_first_picture(QStringList addresses); // of which there is one
    void run_ffmpeg(const QStringList &arguments, const Done &done,
                    const QMap<QString, QString> &environment = {});
    void fetch_pieces(const TSubtitleFile &subtitle, const Done &done);
    // As PNG, a photo would weigh more than the song that it goes with.
    QString path_for_picture(bool is_photo) const;
    void take_picture(const QString &path);
    void fetch_next_subtitle(int fetched_count);
    void tell_if_idle();

    ItemContext &context_;
    QList<TSubtitleFile> subtitles_; // the first is under way
    bool is_fetching_picture_ = false;
    QList<std::function<void()>> waiting_;
};

#pragma once

#include <QJsonObject>
#include <QStringList>

// The last report that yt-dlp made in the lines of our template. A report leaves alone what it does not
// carry, and the flags tell which numbers the last one had.
struct TYdlProgressParser {
    static constexpr int all_streams = -2; // as an index: ffmpeg fetches them together

    bool is_valid = false;
    bool is_download = false; // else the report of a post-processor
    bool have_downloaded_bytes = false;
    bool have_total_bytes = false;
    bool have_total_bytes_estimate = false;
    bool have_elapsed = false;
    bool have_eta = false;
    bool have_speed = false;
    bool have_fragment_info = false;
    int stream_index = -1; // in the streams of the download, or -1
    QString status = {};
    QString filename = {};
    QString tmpfilename = {};
    QString processor = {}; // the extractor or the post-processor
    qint64 downloaded_bytes = 0;
    double total_bytes = 0;
    double total_bytes_estimate = 0;
    float elapsed = 0; // seconds
    float eta = 0;
    float speed = 0; // bytes a second
    int fragment_index = -1;
    int fragment_count = 0;

    // False for any other line.
    bool parse(QStringView line);

    // As members among others, all beginning with "pg_".
    void json_write(QJsonObject &json) const;
    void json_read(const QJsonObject &json);
};

// The arguments that make yt-dlp report like this. Older ones don't know --progress-delta.
QStringList ydl_progress_template(bool knows_progress_delta);

// yt-dlp may end the report of a post-processor without a line end. This gives the reports and what follows
// them on the same line one by one.
QStringList split_reports(QStringView line);

#pragma once

#include "engine/item/media_fetch.h"

class SourceQuery;
struct Tffmpeg_conversion_progress;

// Makes the file of a download in the working folder. It chooses the ways of fetching, one after the other,
// and their reports become the progress.
class MediaWork : public QObject {
    Q_OBJECT

public:
    MediaWork(ItemContext &context, ItemRunner &runner);
    ~MediaWork() override;

    void download();

signals:
    void ended(const StepResult &result);

private:
    void begin(std::chrono::seconds delay);
    void give_up_part();
    void choose_way();
    QString host() const; // that serves the media
    void fetch(std::unique_ptr<MediaFetch> way);
    void take_end(EngineRunEnd end);
    Retry take_failure(const FailedRun &run);
    void try_again(const Retry &retry);
    void take_recording(const QString &file);
    void take_download(const QString &file);
    void judge(const QString &file, const std::optional<MediaReading> &reading, const QByteArray &start);
    bool keep_as_part(const QString &file) const;
    void take_file(const QString &file, const MediaReading &reading);
    void refuse_name(const QString &file);
    void query_sources();
    void take_sources(EngineRunEnd end, const SourceQuery &query);
    ItemRunner::Order order(EngineRun::Job job);

    QStringList take_line(const QByteArray &line);
    void take_ffmpeg_progress(const Tffmpeg_conversion_progress &status);
    void remove_with(void (*remove)(const QString &folder, const QString &id));
    void finish(const StepResult &result);

    ItemContext &context_;
    ItemRunner &runner_;
    TProgressBloc &progress_;
    qint64 largest_size_ = 0;         // that the runs have brought
    std::chrono::seconds delay_ = {}; // before the next job
    bool keeps_turn_ = false;         // the next job, unless it is the first or others had the turn
    std::unique_ptr<MediaFetch> way_; // the present one
};

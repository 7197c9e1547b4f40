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
    struct Turn {
        bool is_kept; // from the run before
        std::chrono::seconds delay;
    };
    static constexpr Turn awaited{false, ItemRunner::start_delay};
    static constexpr Turn kept{true, {}};

    void begin(Turn turn);
    void give_up_part();
    void choose_way(Turn turn);
    QString host() const; // that serves the media
    void fetch(std::unique_ptr<MediaFetch> way, Turn turn);
    void take_end(EngineRunEnd end);
    Retry next_try(const FailedRun &run);
    void try_again(const Retry &retry);
    void take_recording(const QString &file);
    void take_download(const QString &file);
    void judge(const QString &file, const std::optional<MediaReading> &reading, const QByteArray &start);
    bool keep_as_part(const QString &file) const;
    void take_file(const QString &file, const MediaReading &reading);
    void refuse_name(const QString &file);
    void query_sources(Turn turn);
    void take_sources(EngineRunEnd end, const SourceQuery &query);
    ItemRunner::Order order(EngineRun::Job job, Turn turn) const;

    QStringList take_line(const QByteArray &line);
    void take_ffmpeg_progress(const Tffmpeg_conversion_progress &status);
    void remove_with(void (*remove)(const QString &folder, const QString &id));
    void finish(const StepResult &result);

    ItemContext &context_;
    ItemRunner &runner_;
    TProgressBloc &progress_;
    qint64 largest_size_ = 0;         // that the runs have brought
    std::unique_ptr<MediaFetch> way_; // the present one
};

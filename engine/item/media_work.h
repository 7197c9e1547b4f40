#pragma once

#include "engine/commands/stream_source.h"
#include "engine/item/item_runner.h"

class StreamRelay;
struct Tffmpeg_conversion_progress;

// Makes the file of a download in the working folder: yt-dlp fetches it or ffmpeg records or copies it.
// Their reports become the progress, and what they have finished is written down.
class MediaWork : public QObject {
    Q_OBJECT

public:
    MediaWork(ItemContext &context, ItemRunner &runner);
    ~MediaWork() override;

    void download();

signals:
    void ended(const StepResult &result);

private:
    void queue_download();
    void end_without_handover(EngineRunEnd end);
    void end_direct_recording(EngineRunEnd end);
    void query_sources(bool keeps_turn);
    void run_download(EngineRun::Job job, const std::function<void(EngineRunEnd)> &ended);
    void begin_download();
    EngineRun::Launch launch_source_query();
    void end_source_query(EngineRunEnd end);
    EngineRun::Launch launch_ffmpeg(const QList<StreamSource> &sources, const QByteArray &cookies);
    void take_lost_stream();
    EngineRun::Launch launch_downloader(Handover handover);
    bool has_said(bool (*is_meant)(QStringView message)) const; // the last run
    QString information_file() const;
    QStringList take_download_line(const QByteArray &line);
    void take_ffmpeg_progress(const Tffmpeg_conversion_progress &status);
    void remove_pieces_of(const QString &name);
    void end_download(EngineRunEnd end);
    void forget_run();
    StepResult judge_download(EngineRunEnd end, const QString &file);
    StepResult judge_copy(EngineRunEnd end);
    StepResult take_file(const QString &file);
    StepResult judge_recording(EngineRunEnd end, const QString &file);

    void finish(const StepResult &result);

    ItemContext &context_;
    ItemRunner &runner_;
    TProgressBloc &progress_;
    std::shared_ptr<PrivateFile> name_file_;     // where yt-dlp names the file that it made
    std::shared_ptr<PrivateFile> ffmpeg_errors_; // of the ffmpeg that yt-dlp runs
    QByteArray sources_;                         // for ffmpeg, as yt-dlp prints them
    std::shared_ptr<PrivateFile> cookies_;       // that go with those
    std::unique_ptr<StreamRelay> relay_;         // while ffmpeg fetches
    bool has_gap_ = false;                       // in the copy; a long raw log forgets its beginning
};

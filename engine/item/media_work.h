#pragma once

#include "engine/commands/live_source.h"
#include "engine/item/item_runner.h"

class StreamRelay;

// Makes the file of a download in the working folder: yt-dlp fetches it or ffmpeg records it, and ffmpeg
// converts it. Their reports become the progress, and what they have finished is written down.
class MediaWork : public QObject {
    Q_OBJECT

public:
    MediaWork(ItemContext &context, ItemRunner &runner);
    ~MediaWork() override;

    void download();
    void convert(const QString &cover); // the subtitles must have been fetched

signals:
    void progressed();
    void ended(const StepResult &result);

private:
    void queue_download();
    void end_direct_recording(EngineRunEnd end);
    void run_download(EngineRun::Job job, const std::function<void(EngineRunEnd)> &ended);
    void begin_download();
    EngineRun::Launch launch_source_query();
    void end_source_query(EngineRunEnd end);
    EngineRun::Launch launch_recorder(const QList<LiveSource> &sources, const QByteArray &cookies);
    void take_lost_stream();
    EngineRun::Launch launch_downloader();
    QString information_file() const;
    QStringList take_download_line(const QByteArray &line);
    void note_gap();
    void remove_pieces_of(const QString &name);
    void end_download(EngineRunEnd end);
    StepResult judge_download(EngineRunEnd end, const QString &file);
    StepResult refuse_gaps();
    StepResult judge_recording(EngineRunEnd end, const QString &file);

    QStringList take_conversion_line(const QByteArray &line);
    void end_conversion(EngineRunEnd end);

    void notify_progress();
    void finish(const StepResult &result);

    ItemContext &context_;
    ItemRunner &runner_;
    TProgressBloc &progress_;
    std::shared_ptr<PrivateFile> name_file_;     // where yt-dlp names the file that it made
    std::shared_ptr<PrivateFile> ffmpeg_errors_; // of the ffmpeg that yt-dlp runs
    QByteArray sources_;                         // of a recording, as yt-dlp prints them
    std::shared_ptr<PrivateFile> cookies_;       // that go with those
    std::unique_ptr<StreamRelay> relay_;         // while ffmpeg records
    bool has_gap_ = false;                       // in what ffmpeg fetches for yt-dlp
    int runs_with_gaps_ = 0;                     // in a row
    float told_percent_ = 0;
};

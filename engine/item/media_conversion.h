#pragma once

#include "engine/commands/convert_command.h"
#include "engine/item/item_runner.h"

// Has ffmpeg make the file that the user wants out of the working file or a delivered one, its subtitles and
// its cover.
class MediaConversion : public QObject {
    Q_OBJECT

public:
    MediaConversion(ItemContext &context, ItemRunner &runner);

    void start(const QString &cover); // the subtitles must have been fetched

signals:
    void ended(const StepResult &result);

private:
    void fail(const ItemError &error, eydl_download_stop_reason reason = ydsr_generic_error);
    void take_workfile();
    void take_film(QList<DeliveredFile> films); // the first that is still as it came
    // Reads what a file holds where that isn't known yet.
    void look(const QString &path, const MediaReading &known,
              const std::function<void(const MediaReading &reading)> &go_on);
    void prepare_subtitles();
    void convert();
    ItemRunner::Order order(EngineRun::Job job) const;
    QStringList take_line(const QByteArray &line);
    void take_end(EngineRunEnd end);
    void finish(const StepResult &result);

    ItemContext &context_;
    ItemRunner &runner_;
    TProgressBloc &progress_;
    ConversionExtras extras_;
    QString choices_; // that ffmpeg was given
};

#pragma once

#include "engine/item/item_runner.h"

// Has ffmpeg make the file that the user wants out of the working file, its subtitles and its cover.
class MediaConversion : public QObject {
    Q_OBJECT

public:
    MediaConversion(ItemContext &context, ItemRunner &runner);

    void start(const QString &cover); // the subtitles must have been fetched

signals:
    void ended(const StepResult &result);

private:
    QStringList take_line(const QByteArray &line);
    void take_end(EngineRunEnd end);

    ItemContext &context_;
    ItemRunner &runner_;
    TProgressBloc &progress_;
};

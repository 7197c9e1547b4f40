#pragma once

#include "engine/diagnosis/raw_log.h"

#include <QPlainTextEdit>

// A line for each entry.
QString raw_log_text(const QList<TrawLogEntry> &entries);

// What yt-dlp and ffmpeg said, in colours. A double click copies all of it.
class RawLogView : public QPlainTextEdit {
public:
    RawLogView(const QList<TrawLogEntry> &entries, const std::function<void()> &copied);

protected:
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    const QList<TrawLogEntry> entries_;
    const std::function<void()> copied_;
};

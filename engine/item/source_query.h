#pragma once

#include "engine/commands/stream_source.h"
#include "engine/item/item_runner.h"

// Asks yt-dlp where the chosen formats are now, and for the cookies that go with them.
class SourceQuery {
public:
    SourceQuery(ItemContext &context, ItemRunner &runner) : context_(context), runner_(runner) {}

    EngineRun::Launch launch();
    QStringList take_line(const QByteArray &line); // gives back what belongs into the raw log

    QList<StreamSource> sources() const { return read_sources(document_); }
    QByteArray cookies() const { return cookies_ ? cookies_->content() : QByteArray(); }

private:
    ItemContext &context_;
    ItemRunner &runner_;
    QByteArray document_; // as yt-dlp prints it
    std::shared_ptr<PrivateFile> cookies_;
};

#pragma once

#include "engine/item/media_fetch.h"
#include "engine/streams/stream_relay.h"

// ffmpeg fetches streams through a relay.
class RelayedFetch : public MediaFetch {
public:
    elog_source program() const override { return source_ffmpeg; }
    EngineRun::Launch launch() override;
    FailedRun failed_run() const override;

protected:
    // `cookies` is the text of a Netscape cookies file.
    RelayedFetch(ItemContext &context, ItemRunner &runner, RelayedStream::Kind kind,
                 const QList<StreamSource> &sources, const QByteArray &cookies);

    virtual QStringList arguments(const QList<StreamSource> &inputs) const = 0;
    virtual void take_loss() {}

    const RelayedStream &stream() const { return relay_.stream(); }

private:
    StreamRelay relay_;
};

// Of a stream that has an end, where yt-dlp can't fetch it by itself.
class StreamCopy : public RelayedFetch {
public:
    StreamCopy(ItemContext &context, ItemRunner &runner, const QList<StreamSource> &sources,
               const QByteArray &cookies);

    void take_message(const QString &line) override;
    FetchEnd judge(EngineRunEnd end) override;

private:
    QStringList arguments(const QList<StreamSource> &inputs) const override;

    bool has_gap_ = false; // a long raw log forgets its beginning
};

class StreamRecording : public RelayedFetch {
public:
    StreamRecording(ItemContext &context, ItemRunner &runner, AddressSource source,
                    const QList<StreamSource> &sources, const QByteArray &cookies = {});

    FailedRun failed_run() const override;
    FetchEnd judge(EngineRunEnd end) override;

private:
    QStringList arguments(const QList<StreamSource> &inputs) const override;
    void take_loss() override;

    const AddressSource source_;
};

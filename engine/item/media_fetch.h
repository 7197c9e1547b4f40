#pragma once

#include "engine/item/item_runner.h"

// What a run has brought.
struct FetchEnd {
    StepResult result = {};
    QString file = {}; // that it has finished, still to be looked into
};

// Where the addresses of the media are from: the page's document, or the site, which yt-dlp asks anew.
enum class AddressSource : quint8 { document, site };

// One way of fetching the media of a download: what it runs for that, and what the end of the run means.
class MediaFetch {
public:
    MediaFetch(ItemContext &context, ItemRunner &runner);
    virtual ~MediaFetch() = default;

    virtual elog_source program() const = 0;
    virtual EngineRun::Launch launch() = 0; // when its turn has come
    virtual void take_message(const QString &) {}
    // What it tells of a run that has failed; a recording and a copy begin anew.
    virtual FailedRun failed_run() const;
    virtual FetchEnd judge(EngineRunEnd end) = 0;

protected:
    void begin();
    bool goes_on() const { return goes_on_; } // with what an earlier run has left
    // A recording goes on until someone or something ends it, and whatever it has by then is the download.
    FetchEnd judge_recording(EngineRunEnd end, const QString &path, bool has_run_out_of_room);

    ItemContext &context_;
    ItemRunner &runner_;
    TProgressBloc &progress_;

private:
    bool goes_on_ = false;
};

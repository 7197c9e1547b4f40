#pragma once

#include "engine/item/media_fetch.h"

// yt-dlp fetches the chosen formats, and has ffmpeg merge them.
class YdlFetch : public MediaFetch {
public:
    YdlFetch(ItemContext &context, ItemRunner &runner, Handover handover);

    elog_source program() const override { return source_ydl; }
    EngineRun::Launch launch() override;
    bool lacks_sources(EngineRunEnd end) const override;

protected:
    QString named_file() const;
    bool has_run_out_of_room() const;

private:
    QString information_file() const;

    const Handover handover_;
    std::shared_ptr<PrivateFile> name_file_;     // where yt-dlp names the file that it made
    std::shared_ptr<PrivateFile> ffmpeg_errors_; // which yt-dlp keeps to itself
};

class PageDownload : public YdlFetch {
public:
    using YdlFetch::YdlFetch;

    EngineRun::Launch launch() override;
    bool may_try_again() const override;
    StepResult judge(EngineRunEnd end) override;
};

// Of a live stream that is none of the web.
class PageRecording : public YdlFetch {
public:
    using YdlFetch::YdlFetch;

    StepResult judge(EngineRunEnd end) override;
};

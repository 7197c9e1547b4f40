#pragma once

#include "engine/item/media_fetch.h"

// The page's document, where it serves as well as asking the site again; else null.
std::shared_ptr<PrivateFile> page_document(const ItemContext &context, AddressSource source);

// yt-dlp fetches the chosen formats, and has ffmpeg merge them.
class YdlFetch : public MediaFetch {
public:
    YdlFetch(ItemContext &context, ItemRunner &runner, Handover handover,
             AddressSource source = AddressSource::site);

    elog_source program() const override { return source_ydl; }
    EngineRun::Launch launch() override;

protected:
    QString named_file() const;
    bool has_ffmpeg_said(bool (*is_meant)(QStringView message)) const;
    bool has_document() const { return has_document_; }

private:
    bool guard_files(PrivateRequest &request) const;

    const Handover handover_;
    const AddressSource source_;
    bool has_document_ = false; // or what the browser has received, so the site isn't asked for the page
    std::shared_ptr<PrivateFile> name_file_;     // where yt-dlp names the file that it made
    std::shared_ptr<PrivateFile> ffmpeg_errors_; // which yt-dlp keeps to itself
};

class PageDownload : public YdlFetch {
public:
    using YdlFetch::YdlFetch;

    EngineRun::Launch launch() override;
    void take_message(const QString &line) override;
    FailedRun failed_run() const override;
    FetchEnd judge(EngineRunEnd end) override;

private:
    bool forget_joined() const;
};

// Of a live stream that is none of the web.
class PageRecording : public YdlFetch {
public:
    using YdlFetch::YdlFetch;

    FetchEnd judge(EngineRunEnd end) override;
};

#pragma once

#include "engine/item/media_fetch.h"

// Before a download goes on: whether the site still has the file that the unfinished one is a part of. yt-dlp
// would join any two, or write a page that wants a login over it. So it is made to fetch a few bytes that are
// there already, beside the real ones. A part that is too small for that is deleted.
class PartCheck {
public:
    enum class Answer : quint8 { goes_on, has_changed, is_web_page };

    PartCheck(ItemContext &context, const ItemRunner &runner, Origin origin);
    ~PartCheck();

    bool is_needed() const { return !part_.isEmpty(); }
    EngineRun::Launch launch();
    Answer answer() const; // after the run, however that ended

private:
    ItemContext &context_;
    const ItemRunner &runner_;
    const Origin origin_;
    Tydl_stream_spec stream_;
    QString part_;
    const QString copy_; // without the part's bytes
};

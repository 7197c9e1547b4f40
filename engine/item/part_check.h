#pragma once

#include "engine/item/media_fetch.h"

// Before a download goes on: whether the site still has the file that the unfinished one is a part of. yt-dlp
// would join any two, or write a page that wants a login over it. So it is made to fetch a few bytes that are
// there already, beside the real ones, and tells how long the whole file is. A part that is too small for
// that is deleted.
class PartCheck {
public:
    enum class Answer : quint8 {
        goes_on,
        has_changed,
        is_web_page,
        begins_anew, // the same file, but the site gives nothing from its middle
    };

    PartCheck(ItemContext &context, const ItemRunner &runner, Origin origin);
    ~PartCheck();

    bool is_needed() const { return !part_.isEmpty(); }
    EngineRun::Launch launch();
    QStringList take_line(const QByteArray &line);
    // After the run, however that ended. A site that refuses once may be busy, or want the page read anew.
    Answer answer(bool was_tried_before);

private:
    bool is_same_file(const QString &copy) const;

    ItemContext &context_;
    const ItemRunner &runner_;
    const Origin origin_;
    Tydl_stream_spec stream_;
    QString part_;
    qint64 known_size_ = 0; // of the whole file, when the part came
    qint64 told_size_ = 0;  // and now; 0 where the site doesn't tell
    const QString copy_;    // without the part's bytes
};

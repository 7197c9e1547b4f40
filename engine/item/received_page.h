#pragma once

#include "engine/model/live_manifest.h"
#include "engine/model/received_text.h"

#include <QTimer>

#include <utility>

// What the browser has received at a download's address and around it. A request may act, count or run out,
// so this is read in place of the site, until someone wants news of it. It is in memory only.
class ReceivedPage {
public:
    explicit ReceivedPage(std::chrono::milliseconds rest = std::chrono::minutes(10)) : rest_(rest) {}

    void take(const ReceivedTexts &texts)
    {
        texts_ = std::make_shared<ReceivedTexts>(texts); // no earlier analysis ends these
        was_read_ = false;
    }
    const ReceivedTexts &texts() const { return *texts_; }
    void ask_site() { texts_->clear(); } // from now on

    void begin_analysis()
    {
        if (std::exchange(was_read_, true))
            ask_site();
    }
    // A download that follows needs to ask no more than the analysis did, but live playlists move on.
    void end_analysis()
    {
        texts_->removeIf([](const ReceivedText &text) { return is_live_manifest(text.text); });
        QTimer::singleShot(rest_, [old = std::weak_ptr(texts_)] {
            if (const auto texts = old.lock())
                texts->clear();
        });
    }

private:
    const std::chrono::milliseconds rest_; // after an analysis, before they are out of date
    std::shared_ptr<ReceivedTexts> texts_ = std::make_shared<ReceivedTexts>();
    bool was_read_ = false;
};

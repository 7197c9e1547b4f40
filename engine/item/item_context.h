#pragma once

#include "core/log/log.h"
#include "engine/item/item_surroundings.h"
#include "engine/item/next_step.h"
#include "engine/item/received_page.h"
#include "engine/model/site_secrets.h"

// What went wrong. The log gets it in English, the user in their language.
struct ItemError {
    QString format = {};
    TVarRecArray arguments = {};

    QString english() const;
    QString translated() const;
};

// How a step of a download has ended.
struct StepResult {
    ItemEvent event = ItemEvent::run_succeeded;
    eydl_download_stop_reason reason = ydsr_ended_without_error;
    ItemError error = {};
};

// What a download waits for, beside its turn.
enum class Awaited : quint8 { nothing, rival, limit, network };

// What a list that was read again says of one of its titles.
struct ListAnswer {
    StepResult result = {}; // a failure where it has no such title any more
    Tydl_playlist_entry entry = {};
    QByteArray cookies = {};    // that came with the list, as the text of a cookies file
    QString refusing_page = {}; // that wants a login for it
};

// What is told to yt-dlp beside the request, and not stored.
struct RunOptions {
    QString referer = {};
    QString user_agent = {};
    QString limit_rate = {};         // "500K"
    QByteArray browser_cookies = {}; // once the browser was asked
    QByteArray list_cookies = {};    // of a title, once its list was read again
    QByteArray page_cookies = {};    // that its site has asked for or set when the page was read
};

// What the parts of one download work on: its record, the place where that is stored, and its log.
class ItemContext {
public:
    // `item` is the download; it is in no list and has no files as long as it has no parent.
    ItemContext(ItemSurroundings &around, ItemRecord &&stored, QObject &item);
    ~ItemContext();

    ItemSurroundings &surroundings;
    ItemStorage storage; // its files stay where they are when the settings change
    ItemRecord record;
    RunOptions options;
    ReceivedPage received_page;
    std::function<const ItemRecord *()> playlist; // that it is a title of; null for any other
    bool is_from_cache = false;                   // nothing was fetched since it was loaded
    bool is_removed = false;

    bool is_listed() const { return item_.parent(); }
    QString playlist_title() const; // empty where there is none
    // Its addresses may have run out, and the cookies that came with it are gone after a start.
    bool has_old_page() const { return is_from_cache || record.has_old_page(); }
    // The page that wants a login, or that one was typed for: its own may have led to another server.
    QString login_page() const;
    TCredential credential() const; // what that gets
    SiteSecrets secrets() const;    // for whoever fetches something for it
    ReceivedTexts received() const; // what needs no fetching
    void prepare();
    void save();
    void save_soon();                               // at most twice a second
    bool is_unsaved() const { return is_unsaved_; } // for want of room or of a right, until there is some

    // Its own group, which begins with the address. It is made when there is something to tell.
    const ObjectLog &log() const;
    void set_log(const ObjectLog &log) const;
    StepResult logged(const StepResult &failure, Tlog_kind kind = LK_ERROR) const; // gives it back

private:
    QSet<QString> page_hosts() const;
    void save_in(std::chrono::milliseconds interval);

    QObject &item_;
    mutable ObjectLog log_;
    bool is_save_due_ = false;
    bool is_unsaved_ = false;
};

// A page decides how long its texts are.
QString for_log(const QString &text);

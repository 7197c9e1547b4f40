#pragma once

#include "engine/item/page_fetch.h"

// Reads the page of a list again, for titles that have no page of their own or whose addresses no longer
// work. One reading answers all that ask at about the same time, each of them once.
class ListReading : public QObject {
    Q_OBJECT

public:
    using Take = ItemRunner::TakeList;

    // The address may be that of a list in the playlist. `titles` are those that it had.
    ListReading(ItemContext &playlist, const QString &address, const QList<Tydl_playlist_entry> &titles);

    bool is_running() const { return is_running_; }
    bool can_tell(const QString &title_id) const;        // else another reading is due
    void ask(const QString &title_id, const Take &take); // the answer may come at once
    void stop();                                         // and tell nobody

private:
    void start();
    void take_list(const QByteArray &document, const QByteArray &cookies, const StepResult &rest);
    void take_end(const StepResult &failure);
    void end(std::chrono::seconds lasting);
    void answer();

    ItemContext &playlist_;
    ItemContext context_;
    ItemRunner runner_;
    PageFetch page_;
    const QList<Tydl_playlist_entry> titles_;
    const bool is_of_film_;
    QHash<QString, ListAnswer> answers_; // by the ids of the titles
    ListAnswer rest_;                    // for all others
    QList<std::pair<QString, Take>> waiting_;
    QSet<QString> told_;
    QDeadlineTimer new_until_;
    bool is_running_ = false;
};

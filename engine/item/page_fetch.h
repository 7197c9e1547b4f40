#pragma once

#include "engine/item/item_runner.h"

// Asks yt-dlp what a page offers, and keeps the answer.
class PageFetch : public QObject {
    Q_OBJECT

public:
    using Titles = std::function<QList<Tydl_playlist_entry>()>; // that a playlist has
    PageFetch(ItemContext &context, ItemRunner &runner, const Titles &titles = {});

    void start();
    // Reads a list once more, for the titles that it had: `list_read` follows, and nothing is kept.
    void start_list();
    void refuse(); // there is nothing to download

signals:
    void page_arrived(const PageDocument &page);          // its captions may follow
    void list_arrived(const Tydl_meta_information &list); // in place of a title's page
    // `rest` is what became of titles that the document lacks, if yt-dlp told of an error.
    void list_read(const QByteArray &document, const QByteArray &cookies, const StepResult &rest);
    void ended(const StepResult &result);

private:
    void run(eMetainfoType type);
    EngineRun::Launch launch();
    QStringList take_line(const QByteArray &line);
    void take_end(EngineRunEnd end);
    void read_document(const QByteArray &text);
    void change_document(const std::function<QByteArray()> &change, const std::function<void()> &otherwise);
    void look_whether_live(const QByteArray &text, const std::shared_ptr<PageDocument> &page);
    void listen_in(const QString &address, const QByteArray &text, const std::shared_ptr<PageDocument> &page);
    void read_manifest(const QString &address, const std::function<void(const QByteArray &manifest)> &done);
    void take_page(const std::shared_ptr<PageDocument> &page);
    void take_captions(const std::optional<QList<Tydl_subtitle>> &captions);
    void succeed();
    void log_page(const PageDocument &page) const;

    ItemContext &context_;
    ItemRunner &runner_;
    const Titles titles_;
    eMetainfoType type_ = metainfo_download;
    QByteArray document_;        // as yt-dlp printed it
    bool is_incomplete_ = false; // it told of an error, too
    bool is_list_ = false;       // that is read for its titles
    std::shared_ptr<PrivateFile> cookies_;
    bool shows_another_ = false; // another film than before
};

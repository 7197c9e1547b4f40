#pragma once

#include "gui/rows/row_host.h"
#include "gui/rows/row_views.h"

#include <QCollator>
#include <QHash>
#include <QScrollArea>
#include <QTimer>

class DownloadRow;
class QLabel;

enum class ListKey : quint8 { url, name, date };

// The downloads, one below the other. However many there are, only those in sight have a widget.
class DownloadList : public QScrollArea {
public:
    explicit DownloadList(const RowHost &host);

    void add(Tvideo_downloader &item);             // until the download is removed
    void show_item(const Tvideo_downloader &item); // once the new rows have their places
    // New ones take their place from then on.
    void sort(ListKey key, bool descending);

    void refresh();                           // what runs; to be called every now and then
    void set_empty_text(const QString &text); // says what to do first

protected:
    void resizeEvent(QResizeEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    struct Row {
        Tvideo_downloader *item;
        int height;
        DownloadRow *widget = nullptr;
    };
    struct Order {
        ListKey key;
        bool descending;
    };

    void hand_on_focus(const QWidget &focus, const DownloadRow *row);
    bool is_before(const Row &a, const Row &b) const;
    QList<Row>::iterator find(const Tvideo_downloader &item);
    void refresh_row(const Tvideo_downloader &item);
    void remove(const Tvideo_downloader &item);
    void glow(const Tvideo_downloader &item, quint32 argb);
    void sort_rows();
    void place_rows();
    void show_news();

    const RowHost &host_;
    RowViews views_;
    QList<Row> rows_;
    std::optional<Order> order_;
    const QCollator collator_;
    bool is_sorted_ = true;
    QTimer place_soon_;
    const Tvideo_downloader *to_show_ = nullptr;
    QHash<const Tvideo_downloader *, QString> glows_; // to come, as states of the style sheet
    QLabel *const empty_;
};

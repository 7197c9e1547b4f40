#pragma once

#include "core/log/log_group.h"

#include <QAbstractListModel>
#include <QTimer>

// The rows that a log has on the screen: its events, and below each open group those of the group. It follows
// the log while any thread writes to it.
//
// It is a list, not a tree, because Qt's tree view measures rows far from the screen whenever one is added.
class LogModel : public QAbstractListModel, private LogObserver {
public:
    struct Row {
        LogEventPtr event;
        qsizetype child_count = 0;
        bool is_open = false;

        bool operator==(const Row &) const = default;
    };

    explicit LogModel(QObject *parent = nullptr);
    ~LogModel() override;

    const LogGroupPtr &display_root() const { return root_; }
    void set_display_root(const LogGroupPtr &root); // null shows nothing
    void set_translated(bool value);
    void set_events_display_limit(qsizetype value); // of one group; below 1 there is none

    const Row &row(int index) const { return rows_[index]; }
    void set_open(int index, bool is_open);
    // Opens its groups, as far beyond their limit as it takes. Invalid where it is not in the log.
    QModelIndex reveal(const LogEventPtr &event);

    int rowCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;

private:
    void added(const LogEventPtr &) override { refresh_soon(); }
    void changed(const LogEventPtr &) override { refresh_soon(); }
    void removed(const LogEventPtr &) override { refresh_soon(); }
    void refresh_soon();

    void refresh();
    void list_rows(const QList<LogEventPtr> &events, qsizetype most, std::vector<Row> &rows) const;
    void remove_all_but(const std::vector<Row> &wanted);
    void take_rows(const std::vector<Row> &wanted);
    void remove_rows(int first, int end);

    LogGroupPtr root_;
    std::vector<Row> rows_;
    QHash<quint32, qsizetype> open_groups_; // by uid: how many rows it shows even beyond the limit
    qsizetype events_display_limit_ = 1000;
    bool translated_ = false;

    std::atomic<bool> is_stale_ = false;
    QTimer refresh_timer_;
};

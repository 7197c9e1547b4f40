#pragma once

#include "gui/log/log_model.h"

#include <QAbstractItemDelegate>
#include <QIcon>

// Draws a row of a log: the sign of its kind, its time, its text as it stands, its count and its buttons.
class LogDelegate : public QAbstractItemDelegate {
public:
    static constexpr int minimum_height = 24;

    LogDelegate(const LogModel &model, QObject *parent);

    // Where the parts of a row are. Those that it lacks are empty.
    struct Places {
        QRect expander, sign, time, text, count, open, copy;
    };
    Places places(const QStyleOptionViewItem &option, const QModelIndex &index) const;

    void set_pulse(qreal strength) { pulse_ = strength; } // of the outline of errors, up to 1

    void paint(QPainter *painter, const QStyleOptionViewItem &option,
               const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    bool helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                   const QModelIndex &index) override;

private:
    void paint_background(QPainter &painter, const QStyleOptionViewItem &option, Tlog_kind kind) const;

    const LogModel &model_;
    QList<QIcon> signs_; // by kind
    const QIcon closed_, opened_, copy_, open_;
    qreal pulse_ = 0.5;
};

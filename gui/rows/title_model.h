#pragma once

#include "gui/rows/row_host.h"
#include "gui/rows/row_views.h"

#include <QAbstractListModel>
#include <QPointer>

// The titles of a playlist, of which there may be thousands. They are looked at only where they are shown.
class TitleModel : public QAbstractListModel {
public:
    TitleModel(const Tvideo_downloader &playlist, const RowHost &host, const RowViews &views);

    Tvideo_downloader *title(const QModelIndex &index) const; // null for one that is being removed
    RowView view(const QModelIndex &index) const;
    void refresh(); // takes up what was removed or added
    QModelIndex first_new() const;

    int rowCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

private:
    const Tvideo_downloader &playlist_;
    const RowHost &host_;
    const RowViews &views_;
    QList<QPointer<Tvideo_downloader>> titles_;
};

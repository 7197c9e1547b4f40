#include "gui/rows/title_model.h"

#include "engine/item/video_downloader.h"

#include <algorithm>

TitleModel::TitleModel(const Tvideo_downloader &playlist, const RowHost &host, const RowViews &views)
    : playlist_(playlist), host_(host), views_(views)
{
    refresh();
}

Tvideo_downloader *TitleModel::title(const QModelIndex &index) const
{
    return titles_.value(index.row());
}

RowView TitleModel::view(const QModelIndex &index) const
{
    const Tvideo_downloader *item = title(index);
    return item ? views_.view(*item) : RowView();
}

void TitleModel::refresh()
{
    const QList<Tvideo_downloader *> titles = playlist_.list_children();
    if (std::equal(titles.begin(), titles.end(), titles_.begin(), titles_.end()))
        return;
    beginResetModel();
    titles_ = {titles.begin(), titles.end()};
    endResetModel();
}

int TitleModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(titles_.size());
}

QVariant TitleModel::data(const QModelIndex &index, int role) const
{
    const Tvideo_downloader *item = title(index);
    if (!item)
        return {};
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return row_view(row_facts(*item)).title;
    case Qt::CheckStateRole:
        return item->user_wanted() ? Qt::Checked : Qt::Unchecked;
    case Qt::AccessibleDescriptionRole:
        return view(index).status;
    default:
        return {};
    }
}

bool TitleModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    Tvideo_downloader *item = title(index);
    if (!item || (role != Qt::EditRole && role != Qt::CheckStateRole))
        return false;
    if (role == Qt::CheckStateRole)
        item->set_user_wanted(value == Qt::Checked);
    else if (value != index.data(role))
        host_.rename(*item, value.toString());
    emit dataChanged(index, index);
    return true;
}

Qt::ItemFlags TitleModel::flags(const QModelIndex &index) const
{
    return QAbstractListModel::flags(index) | Qt::ItemIsEditable | Qt::ItemIsUserCheckable |
           Qt::ItemNeverHasChildren;
}

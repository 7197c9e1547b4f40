/*
 * Offers the children of a playlist to a Qt view as rows that can be ticked and renamed, and works
 * out their texts when a row is asked for. It holds its own list of guarded pointers, which
 * refresh() brings into line with the playlist between the begin and end calls that views rely on.
 * Rows are read through title(), which gives null for an invalid index as well as for a deleted
 * title, so its result is tested before use.
 */
#include "gui/rows/title_model.h"

#include "core/locale/translation.h"
#include "engine/item/video_downloader.h"

#include <algorithm>

using namespace Qt::StringLiterals;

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
    if (!item)
        return {};
    RowView view = views_.view(*item);
    // An error matters more than being new, so it keeps its own status. Otherwise the warning flag
    // gives the word its colour.
    if (item->is_new() && !view.is_error) {
        view.status = translate(u"New"_s);
        view.is_warning = true;
    }
    return view;
}

QModelIndex TitleModel::first_new() const
{
    const auto is_new = [](const Tvideo_downloader *title) { return title && title->is_new(); };
    // If none is new, the position equals the row count, for which index() gives an invalid index.
    // Callers test for that.
    return index(int(std::ranges::find_if(titles_, is_new) - titles_.begin()));
}

void TitleModel::refresh()
{
    // Only what differs is told, as the user may be choosing while more titles come.
    const QList<Tvideo_downloader *> titles = playlist_.list_children();
    const qsizetype shared = std::min(titles.size(), titles_.size());
    qsizetype row = 0;
    while (row < shared && titles_[row] == titles[row])
        ++row;
    qsizetype after = 0;
    // Counts equal titles from the end, but not those already counted from the start. From A A to
    // A, row is 1 and the limit 0, so one row is removed; without the limit the last A would count
    // twice and none would go.
    while (after < shared - row && titles_[titles_.size() - 1 - after] == titles[titles.size() - 1 - after])
        ++after;
    if (const qsizetype removed = titles_.size() - row - after; removed > 0) {
        beginRemoveRows({}, int(row), int(row + removed - 1));
        titles_.remove(row, removed);
        endRemoveRows();
    }
    if (const qsizetype added = titles.size() - row - after; added > 0) {
        beginInsertRows({}, int(row), int(row + added - 1));
        // The rows outside the announced range are equal in both lists, so taking over the whole
        // list changes only the new ones.
        titles_ = {titles.begin(), titles.end()};
        endInsertRows();
    }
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

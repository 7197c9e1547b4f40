#include "engine/item/item_trash.h"

#include "core/files/file_operations.h"
#include "core/log/log.h"
#include "core/tasks/worker.h"

#include <QDir>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The files of an item begin with its id, then have a "." or a "_".
bool is_of(const QSet<QString> &ids, const QString &file_name)
{
    const QString stem = file_name.left(file_name.indexOf(u'.'));
    return ids.contains(stem) || ids.contains(stem.left(stem.lastIndexOf(u'_')));
}

QSet<QString> delete_files(const QString &folder, const QSet<QString> &ids)
{
    const QDir files(folder);
    for (const QString &name : files.entryList(QDir::Files | QDir::Hidden))
        if (is_of(ids, name) && !TFile::Delete(files.filePath(name), 200))
            log_event(LK_WARNING, u"Can't delete \"%s\"."_s, files.filePath(name));
    return ids;
}

} // namespace

void ItemTrash::add(const QString &folder, const QSet<QString> &item_ids)
{
    if (ids_.isEmpty())
        QMetaObject::invokeMethod(this, &ItemTrash::empty, Qt::QueuedConnection);
    ids_[folder] += item_ids;
    ids_[folder].remove(QString());
}

bool ItemTrash::holds(const QString &item_id) const
{
    const auto has_it = [&](const QSet<QString> &ids) { return ids.contains(item_id); };
    return std::ranges::any_of(ids_, has_it) || std::ranges::any_of(going_, has_it);
}

void ItemTrash::empty()
{
    const auto by_folder = std::exchange(ids_, {});
    for (auto ids = by_folder.begin(); ids != by_folder.end(); ++ids) {
        going_ += *ids;
        run_on_worker(
            this, [folder = ids.key(), ids = *ids] { return delete_files(folder, ids); },
            [this](const QSet<QString> &gone) {
                going_.removeOne(gone);
                if (deleted)
                    std::ranges::for_each(gone, deleted);
            },
            &worker_);
    }
}

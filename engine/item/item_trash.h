#pragma once

#include <QHash>
#include <QObject>
#include <QSet>

#include <functional>

class QThreadPool;

// Deletes the files of removed downloads. The whole folder has to be looked through each time, so all that
// were removed at once go together, on a worker.
class ItemTrash : public QObject {
public:
    explicit ItemTrash(QThreadPool &worker) : worker_(worker) {}
    ~ItemTrash() override { empty(); }

    void add(const QString &folder, const QSet<QString> &item_ids);
    bool holds(const QString &item_id) const; // whose files may still be there

    // Told of each id: a download that was added again meanwhile has lost its files too.
    std::function<void(const QString &item_id)> deleted;

private:
    void empty();

    QThreadPool &worker_;
    QHash<QString, QSet<QString>> ids_; // by folder
    QList<QSet<QString>> going_;        // that the worker deletes
};

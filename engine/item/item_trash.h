#pragma once

#include <QHash>
#include <QObject>
#include <QSet>

class QThreadPool;

// Deletes the files of removed downloads. The whole folder has to be looked through each time, so all that
// were removed at once go together, on a worker.
class ItemTrash : public QObject {
public:
    explicit ItemTrash(QThreadPool &worker) : worker_(worker) {}
    ~ItemTrash() override { empty(); }

    void add(const QString &folder, const QSet<QString> &item_ids);

private:
    void empty();

    QThreadPool &worker_;
    QHash<QString, QSet<QString>> ids_; // by folder
};

#pragma once

#include <QHash>
#include <QObject>
#include <QSet>

// Deletes the files of removed downloads. The whole folder has to be looked through each time, so all that
// were removed at once go together, on a worker.
class ItemTrash : public QObject {
public:
    ~ItemTrash() override { empty(); }

    void add(const QString &folder, const QSet<QString> &item_ids);

private:
    void empty();

    QHash<QString, QSet<QString>> ids_; // by folder
};

#pragma once

#include <QHash>
#include <QString>

struct TFileAssociation {
    QString extension;       // with its dot
    QString assoc_extension; // files that have it are opened like those with this one
};

// Opens files whose extension the desktop doesn't know. It would guess from their content, and may run them.
class TFileOpener {
public:
    bool associate(const TFileAssociation &association); // false where `assoc_extension` is unknown too

    // False where there is no such file. Without a program for it, it is shown in the file manager.
    bool open(const QString &file_path) const;

private:
    QHash<QString, QString> mime_types_; // by extension, in lower case
};

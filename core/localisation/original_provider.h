#pragma once

#include "core/localisation/original.h"
#include "core/localisation/source_scan.h"

#include <QHash>

// All texts of the program. Filled once and then shared as a constant, so every thread may read it.
class TNakedOriginalProvider {
public:
    // The number of originals, or nothing for a corrupt table, which leaves everything as it was.
    std::optional<int> load_originals_json(const QJsonObject &json);
    bool load_originals(const QString &path); // likewise, from a file that names its software

    // Adds a text, or one more use of it. Gives what is wrong with its comments, and adds nothing then.
    std::optional<QString> add_source_original(const TCapturedEntity &captured, const QString &path,
                                               qint64 revision);
    // Of two with one id or one text, the later is the one that is found.
    void add(const TOriginalItem &item);
    QJsonObject save_originals_json() const;

    bool TryRemoveReference(const TOriginalReference &reference); // from the first original that has it
    int count_orphan(bool and_clear);                             // the originals that are used nowhere

    const QList<TOriginalItem> &original_items() const { return all_; }
    int original_count() const { return strings_count_; } // each line of a list counts
    int reference_count() const;

    const TOriginalItem *ByID(const QString &id) const;
    const TOriginalItem *ByString(const QString &text) const;
    // "window.panel.button.text"; numbers of list items may follow.
    const TOriginalItem *ByComponentReference(const QString &path) const;

private:
    QList<TOriginalItem> all_;
    int strings_count_ = 0;
    QHash<QString, qsizetype> by_id_;
    QHash<QString, qsizetype> by_text_;
};

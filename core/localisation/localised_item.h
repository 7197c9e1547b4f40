#pragma once

#include "core/localisation/original.h"

enum class ETranslationAvailability {
    translation_unavailable,
    translation_incomplete,     // a format text that doesn't fit the original's arguments
    translation_need_update,    // made for an older revision of the original, and used all the same
    translation_need_signature, // has links that nobody has vouched for
    translation_available
};

// The translation of one original. It comes from outside, so ask `avail` before showing it.
struct TlocalisedItem {
    qint64 revision = 0; // of the original that it was made for; 0 is not translated
    QStringList lines = {};
    QString signature = {};
    int quality = 0;

    static TlocalisedItem load_json(const QJsonObject &json);
    QJsonObject build_json(const TOriginalItem &original, bool embed_original) const;

    QString as_string(const TOriginalItem &original) const;
    void SetLine(qsizetype index, const QString &text); // grows as needed

    // Without a key no signature is valid.
    ETranslationAvailability avail(const TOriginalItem &original, const QString &sensitive_key) const;
    bool check_signature(const QString &sensitive_key) const;
    void update_signature(const QString &sensitive_key);
};

inline bool has_translation(ETranslationAvailability state)
{
    return state == ETranslationAvailability::translation_need_update ||
           state == ETranslationAvailability::translation_available;
}

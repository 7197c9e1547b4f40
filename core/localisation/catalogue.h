#pragma once

#include "core/locale/translator.h"
#include "core/localisation/localised_item.h"
#include "core/localisation/original_provider.h"

#include <QDateTime>
#include <QMap>

#include <functional>

// What a translation belongs to.
struct TranslatedSoftware {
    QString soft_name; // begins the names of its files; never taken from a file or a service
    std::shared_ptr<const TNakedOriginalProvider> originals;
    QString sensitive_key = {};
};

// What a translation says of itself.
struct TranslationMeta {
    const TLocaleItem *locale = nullptr;
    QDateTime date = {};
    qint64 revision = 0;
    QString channel = {};
    QString line_break = QStringLiteral("\n");
    QString flag_svg = {};
    QMap<QString, QString> informations = {}; // "translator_name", "comment", "email", ...

    // The locale is null where it isn't known.
    static TranslationMeta load_json(const QJsonObject &json);
};

// Counted in strings.
struct TTranslationStats {
    int original_count = 0;
    int orphan_translation = 0; // of texts that the program doesn't have
    int unavailable_count = 0;
    int need_signature_count = 0;
    int available_count = 0;
};

// "fr-FR", "fr_FR"; unknown last parts are left out. Null when nothing is left.
const TLocaleItem *find_translation_locale(const QString &code);

inline bool is_public_channel(const QString &channel)
{
    return channel.isEmpty() || channel == u"public";
}

// The program's texts in one language: filled apart from the one in use, then shared as a constant. Without
// a locale and items it stands for the program's own texts.
class TTranslation : public ITranslator {
public:
    explicit TTranslation(TranslatedSoftware software, TranslationMeta meta_data = {});

    TranslationMeta meta;

    const TranslatedSoftware &software() const { return software_; }
    bool is_public() const { return is_public_channel(meta.channel); }
    TTranslationStats stats() const;

    // Takes "tx" or "public_tx". False when none of them is for a text of ours.
    bool load_items(const QJsonObject &json);
    // An item that can't be used is logged, and leaves the original in its place.
    void set_item(const TOriginalItem &original, const TlocalisedItem &item);
    TlocalisedItem item(const TOriginalItem &original) const { return items_.value(original.id); }

    // Asks for each text that has no current translation; gives the number of answers.
    using Database = std::function<std::optional<QString>(const TOriginalItem &, const TLocaleItem *)>;
    int UpdateFromDB(const Database &database);

    QJsonObject build_meta() const;
    QJsonObject build_data(bool embed_meta, bool embed_originals) const; // the usable items only

    // Every original, and what is shown for it.
    const QHash<QString, QString> &texts() const { return texts_; }

    const TLocaleItem *software_locale() const override { return meta.locale; }
    std::optional<QString> have_translation(const QString &text) const override;

private:
    ETranslationAvailability avail(const TOriginalItem &original) const;

    TranslatedSoftware software_;
    QHash<QString, TlocalisedItem> items_; // by the original's id
    QHash<QString, ETranslationAvailability> states_;
    QHash<QString, QString> texts_;
    int orphans_ = 0;
};

using TranslationPtr = std::shared_ptr<const TTranslation>;

class ObjectLog;
const ObjectLog &translation_log();

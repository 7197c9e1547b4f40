#pragma once

#include <QDateTime>
#include <QList>

#include <functional>
#include <optional>

class TLocaleItem;

enum class ETranslationSource { txsrc_resource, txsrc_local_file, txsrc_online };
QString AsString(ETranslationSource source);

enum class ETranslationComparisonResult { txc_different, txc_older, txc_newer, txc_same };

// A translation that can be loaded.
struct TTranslationAvailable {
    ETranslationSource source = ETranslationSource::txsrc_resource;
    const TLocaleItem *lang = nullptr;
    QString path = {};    // of its data file, or its address at the service
    QString channel = {}; // "local", "public", or a translator's own
    QString fname = {};   // what the service calls it
    QString flag_svg = {};
    QDateTime timestamp = {};
    int tx_count = 0;
    int or_count = 0;
    bool loaded = false; // it is the one in use

    // Names it in the settings: "fr-FR|local", "fr-FR|public".
    QString key() const;
    bool is_public() const;
    quint32 sort_rank() const;
    float completion() const; // 0 to 1
    QString describe() const;
    // How the other one stands to this one.
    ETranslationComparisonResult compare(const TTranslationAvailable &other, bool include_source) const;
};

// The translations that are known, each key once.
class TranslationList {
public:
    using Entries = QList<TTranslationAvailable>;
    using Found = std::optional<TTranslationAvailable>;

    const Entries &entries() const { return entries_; }
    Entries of_source(ETranslationSource source) const;

    // Takes what a listing has found, but for public ones that are no newer than a local copy. True when
    // that changed the list.
    bool merge_available(const Entries &listed);
    void store_available(const TTranslationAvailable &entry);
    void mark_applied(const QString &key); // of none for an unknown key
    bool update_lang_flag(const QString &flag_id, const QString &svg);

    Found best_available(const TLocaleItem *locale) const; // the most complete one
    Found is_available(const TLocaleItem *locale) const;   // the newest one
    Found is_available(ETranslationSource source, const TLocaleItem *locale, const QString &channel) const;
    // By key; a public one that was saved answers as its local copy. Or by a code, "user" too, which
    // another country's translation into that language answers if need be.
    Found is_available(const QString &lang_id) const;

private:
    bool take_counts(const TTranslationAvailable &listed);
    qsizetype index_of(const QString &key) const;
    Found newest(const std::function<bool(const TTranslationAvailable &)> &fits) const;

    Entries entries_;
};

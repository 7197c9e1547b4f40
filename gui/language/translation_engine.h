#pragma once

#include "core/localisation/flag_dictionary.h"
#include "core/localisation/translation_parser.h"
#include "gui/language/text_crawl.h"

#include <QTranslator>

class TAppSettings;
struct Services;

// Keeps the program in the language that the settings name. Make it before any window: texts from before it
// don't follow.
class TTranslationEngine : public QObject {
    Q_OBJECT

public:
    TTranslationEngine(TAppSettings &settings, const Services &services,
                       std::shared_ptr<const TNakedOriginalProvider> originals,
                       const QString &folder_path = default_folder());
    ~TTranslationEngine() override;

    static QString default_folder();
    // The setting's value for the program's own texts, whatever the system's language is.
    static QString own_language_id() { return QStringLiteral("en-US|resource"); }

    TTranslationParser &parser() { return parser_; }
    const QUrl &translator_page() const { return translator_page_; } // where one gets a translator ID

    // Lists the folder again, and the service's translations of that channel if there is a service.
    void refresh_list(const QString &channel);
    void refresh_local_list();
    // False where there is nothing to load, or it is in use already and not forced.
    bool start_load_translation(bool force_load);

signals:
    void OnTranslationListChanged();
    void lists_done(bool has_failed); // nothing more is being listed
    void OnTranslationBeforeApply();  // translation_locale() is still the old one
    void OnTranslationAfterApply();

private:
    struct Listing {
        ETranslationSource source;
        QString channel = {};

        bool operator==(const Listing &) const = default;
    };

    void list(const Listing &listing);
    void list_next();
    void take_list();
    void apply();
    void load_qt_translation(const TLocaleItem *locale);

    TAppSettings &settings_;
    const QUrl translator_page_;
    const TranslationPtr own_texts_;
    TTranslationParser parser_;
    TFlagImageDictionary flags_;
    const TextCrawl crawl_;
    QTranslator qt_translation_;
    QList<Listing> listings_; // that wait
    bool is_folder_listed_ = false;
};

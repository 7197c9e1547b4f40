#pragma once

#include "gui/language/capture_rules.h"

#include <QSet>

// "window.panel.button"; an object without a name is "@" and its class.
QString component_path(const QObject &object);

// Walks through objects and puts each text of ours into the language of now: in the properties that the rules
// name, and in the items of lists, combo boxes and tab bars. core/locale/retranslation.h tells which are
// ours.
class TextCrawl {
public:
    explicit TextCrawl(Tcaptured_properties capture = Tcaptured_properties::defaults());

    struct Counts {
        int applied_reference_count = 0;
        int failed_reference_count = 0; // properties that can't be written
    };
    Counts crawl_application() const;
    Counts localise_control(QObject &object) const;             // with all that it owns
    int apply_connected_string(const QString &original) const;  // in properties only; gives how many changed
    QList<CapturedValue> find_component(QObject &object) const; // its properties that show an original

    // The path of an object, which stands for all it owns, or that and ".property". False where that changes
    // nothing.
    bool set_localisable(const QString &path, bool is_localisable);
    bool is_localisable(const QObject &object, const QByteArray &property = {}) const;

private:
    struct Pass : Counts {
        std::optional<QString> only = {}; // the one original that it is about
    };

    Counts crawl_windows(Pass pass) const;
    void crawl(QObject &object, Pass &pass) const;
    void follow(const CapturedValue &captured, Pass &pass) const;

    const Tcaptured_properties capture_;
    QSet<QString> not_localised_; // in lower case
};

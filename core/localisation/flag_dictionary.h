#pragma once

#include <QHash>
#include <QNetworkAccessManager>
#include <QUrl>

#include <optional>

// Flags are SVG pictures, named by a code in lower case: mostly a country's.

// Where the system's package has that flag; empty where it hasn't. Regions get the flag of one of their
// countries, and the whole world that of the United Nations.
QString installed_flag_path(const QString &code);

QString flag_cache_folder();
std::optional<QString> cached_flag(const QString &cache, const QString &code);

enum class eFlagImageState { undefined, fetching, unavailable, available };

// The flags that the system lacks: fetched once from the flag store, and kept in a cache folder.
class TFlagImageDictionary : public QObject {
    Q_OBJECT

public:
    // Without a store's address nothing is requested.
    TFlagImageDictionary(QUrl store, QString cache);

    eFlagImageState state(const QString &code) const { return flags_.value(code.toLower()).state; }
    // The flag, or a picture that says why it isn't there. Empty for one that nobody has asked for.
    QString svg_source(const QString &code) const;

    bool load_from_cache(const QString &code);
    void start_load(const QString &code);

signals:
    void OnCountryFlagNotify(const QString &code); // its state has changed

private:
    struct TFlagImage {
        eFlagImageState state = eFlagImageState::undefined;
        QString svg = {};
    };

    void set(const QString &code, const TFlagImage &flag);

    const QUrl store_;
    const QString cache_;
    QHash<QString, TFlagImage> flags_;
    std::optional<QNetworkAccessManager> network_;
};

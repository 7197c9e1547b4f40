#pragma once

#include <QHash>
#include <QObject>

#include <optional>

// Style sheets by name, whatever its case, of which one is in force. For labels that don't take the theme's.
class TCSSDictionary : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    void set_css(const QString &css_id, const QString &css);
    std::optional<QString> find_css(const QString &lookup) const; // "default" is the one in force

    const QString &default_css() const { return default_css_; }
    void set_default_css(const QString &css_id);

signals:
    void css_changed();

private:
    QHash<QString, QString> entries_; // by their names in small letters
    QString default_css_;
};

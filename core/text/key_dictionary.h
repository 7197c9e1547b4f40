#pragma once

#include <QList>
#include <QString>

#include <bitset>
#include <functional>
#include <optional>

using TValueGetter = std::function<QString(qsizetype index, const QString &key)>;

struct Tkeyval {
    qsizetype index; // 0 for the key that was added first
    QString key;
    std::optional<QString> value; // without one, the getter is asked each time

    QString establish_value(const TValueGetter &getter) const { return value ? *value : getter(index, key); }
};

// The keys that are to be replaced in a text. Ignoring case means that of the ASCII letters.
class TKvDictionnary {
public:
    explicit TKvDictionnary(Qt::CaseSensitivity case_sensitivity = Qt::CaseSensitive)
        : case_sensitivity_(case_sensitivity)
    {
    }

    // They give the key's index; one that is known already stays as it is.
    qsizetype add_key(const QString &key) { return add_keyval(key, std::nullopt); }
    qsizetype add_keyval(const QString &key, const std::optional<QString> &value);
    void clear() { *this = TKvDictionnary(case_sensitivity_); }

    // Null where there is none.
    const Tkeyval *find_key(QStringView key) const;
    const Tkeyval *find_repl(QStringView text) const; // the longest key that the text begins with

    // Walks the text once, so no value is searched again. The getter's exceptions pass.
    QString replace_in(QStringView text, const TValueGetter &getter = {}) const;

private:
    int compare(QStringView a, QStringView b) const;
    QList<Tkeyval>::const_iterator first_behind(QStringView text) const;

    Qt::CaseSensitivity case_sensitivity_;
    QList<Tkeyval> keys_;          // sorted
    std::bitset<256> first_units_; // spares most places of a text the search
};

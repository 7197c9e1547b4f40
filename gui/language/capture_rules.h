#pragma once

#include <QStringList>
#include <QVariant>

#include <optional>

enum class TPropertyType {
    ordinal_property,
    set_property,
    float_property,
    string_property,
    array_property,
    record_property,
    font_property,
    stringlist_property,
    class_property,     // an object, which is crawled in its turn
    collection_property // a list of such objects
};
QString ToString(TPropertyType type);

// A property of a living object.
struct CapturedValue {
    QObject *owner;
    QByteArray name;
    QVariant value;
};

// Names a property that may hold texts.
struct Tcaptured_property {
    QByteArray property_name; // may lead through other objects: "menu.title"
    TPropertyType property_type = TPropertyType::string_property;
    QStringList filter = {}; // see capture_filter.h; all must pass, and those that can't be read do

    std::optional<CapturedValue> is_captured(QObject &object) const;
};

// Where the crawl looks for texts, and which of them it leaves alone.
struct Tcaptured_properties {
    QList<Tcaptured_property> rules = {};
    bool ignore_numbers = false;
    bool ignore_if_default = false; // the name of its object, or of its property
    QStringList ignore_tags = {};   // words that no text to translate holds
    int ignore_smaller_than = 0;
    QStringList ignore_strings = {};

    static Tcaptured_properties defaults();

    QList<CapturedValue> list_capturable_properties(QObject &object) const;
    const Tcaptured_property *FindByPropname(QByteArrayView name) const;
    bool IsLocalisableString(const QString &text, const QString &comp_name, const QString &prop_name) const;
};

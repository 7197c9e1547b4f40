/*
 * Finds the properties of an object that may hold texts, and judges whether a text is worth
 * translating. list_capturable_properties() tries the rules in their order, and is_captured()
 * follows a rule's path, checks type and filters, and reads the value. IsLocalisableString() is a
 * separate step, which the caller applies to the texts it gets out of those values.
 */
#include "gui/language/capture_rules.h"

#include "gui/language/capture_filter.h"

#include <QLocale>
#include <QMetaProperty>

using namespace Qt::StringLiterals;
using enum TPropertyType;

namespace {

// Goes from the special to the general: what no earlier test claims is ordinal if it converts to
// int, and otherwise a record.
TPropertyType type_of(const QMetaProperty &property)
{
    const QMetaType type = property.metaType();
    if (property.isFlagType())
        return set_property;
    if (type.flags().testFlag(QMetaType::PointerToQObject))
        return class_property;
    if (type == QMetaType::fromType<QObjectList>())
        return collection_property;
    switch (type.id()) {
    case QMetaType::QString:
        return string_property;
    case QMetaType::QStringList:
        return stringlist_property;
    case QMetaType::QFont:
        return font_property;
    case QMetaType::Float:
    case QMetaType::Double:
        return float_property;
    case QMetaType::QVariantList:
        return array_property;
    default:
        return QMetaType::canConvert(type, QMetaType::fromType<int>()) ? ordinal_property : record_property;
    }
}

} // namespace

QString ToString(TPropertyType type)
{
    // The words must stand in the order of the enum, whose values are the indexes.
    const QStringList names =
        u"ordinal set float string array record font stringlist class collection"_s.split(u' ');
    return names.value(int(type), u"???"_s);
}

std::optional<CapturedValue> Tcaptured_property::is_captured(QObject &object) const
{
    // Goes one object deeper per dot: "menu.title" reads "menu", then asks that object for
    // "title". The filters travel along, so they test the last object, which also becomes the
    // owner in the result. A null or missing object on the way captures nothing.
    if (const qsizetype dot = property_name.indexOf('.'); dot >= 0) {
        auto *inner = object.property(property_name.first(dot).constData()).value<QObject *>();
        const Tcaptured_property rest{property_name.sliced(dot + 1), property_type, filter};
        return inner ? rest.is_captured(*inner) : std::nullopt;
    }
    const QMetaObject &meta = *object.metaObject();
    // Finds declared properties only, not those added to an object at run time.
    const int index = meta.indexOfProperty(property_name.constData());
    if (index < 0 || type_of(meta.property(index)) != property_type)
        return {};
    for (const QString &line : filter)
        if (const auto condition = TfilterRec::decode_filter(line); condition && !condition->passes(object))
            return {};
    return CapturedValue{&object, property_name, meta.property(index).read(&object)};
}

Tcaptured_properties Tcaptured_properties::defaults()
{
    Tcaptured_properties capture{.ignore_numbers = true,
                                 .ignore_if_default = true,
                                 .ignore_tags = {u"###"_s, u"xxx"_s, u"XXX"_s},
                                 .ignore_smaller_than = 2,
                                 .ignore_strings = {u"##"_s}};
    // "html" and "text" come first: other properties repeat them unless they were set.
    for (const char *name :
         {"html", "text", "title", "windowTitle", "placeholderText", "toolTip", "statusTip", "accessibleName",
          "accessibleDescription", "prefix", "suffix", "specialValueText"})
        capture.rules += {name};
    capture.rules += {"format", string_property, {u".textVisible=True"_s}}; // of a progress bar
    return capture;
}

QList<CapturedValue> Tcaptured_properties::list_capturable_properties(QObject &object) const
{
    QList<CapturedValue> values;
    for (const Tcaptured_property &rule : rules)
        if (const auto captured = rule.is_captured(object))
            values += *captured;
    return values;
}

// Compares the whole path, so "title" doesn't find "menu.title". The pointer leads into `rules`
// and holds until that list changes.
const Tcaptured_property *Tcaptured_properties::FindByPropname(QByteArrayView name) const
{
    const auto found = std::ranges::find(rules, name.toByteArray(), &Tcaptured_property::property_name);
    return found == rules.end() ? nullptr : &*found;
}

bool Tcaptured_properties::IsLocalisableString(const QString &text, const QString &comp_name,
                                               const QString &prop_name) const
{
    const auto is_number = [&](const QLocale &locale) {
        bool is_read = false;
        locale.toDouble(text, &is_read);
        return is_read;
    };
    // Tags count anywhere in the text and with their case, while ignore_strings must equal the
    // whole text in any case. By the defaults "a ### b" and "##" are left out, but "a ##" stays.
    return text.size() >= ignore_smaller_than &&
           std::ranges::none_of(ignore_tags, [&](const QString &tag) { return text.contains(tag); }) &&
           !(ignore_numbers && (is_number(QLocale()) || is_number(QLocale::c()))) &&
           !(ignore_if_default && (text == comp_name || text == prop_name)) &&
           !ignore_strings.contains(text, Qt::CaseInsensitive);
}

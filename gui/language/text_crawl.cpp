/*
 * Changes the texts of a running program in place when its language changes. A crawl starts at the
 * parentless top-level windows or at one object, applies the capture rules to its properties, then
 * its items, then goes down to its children. The text on show is itself the key: its original is
 * looked up and the present translation put in its place, so nothing has to be registered
 * beforehand. A Pass goes along by reference, gathers the counts and may narrow the crawl to a
 * single original.
 */
#include "gui/language/text_crawl.h"

#include "core/locale/retranslation.h"

#include <QApplication>
#include <QListWidget>
#include <QPointer>
#include <QStandardItemModel>
#include <QTabBar>
#include <QTreeWidget>

namespace {

constexpr qsizetype shortest_lone_line = 4; // of a list

int follow_items(QAbstractItemModel &model, const QModelIndex &parent = {})
{
    int count = 0;
    for (int row = 0; row < model.rowCount(parent); ++row) {
        // A list model keeps its number of columns to itself, and has no index beyond the last.
        for (QModelIndex item = model.index(row, 0, parent); item.isValid();
             item = item.siblingAtColumn(item.column() + 1)) {
            // itemData() gives a copy, so setData() can't disturb this loop. Any role that holds a
            // string is looked at, tooltips as well as the text itself.
            for (const auto &[role, value] : model.itemData(item).asKeyValueRange()) {
                if (value.typeId() != QMetaType::QString)
                    continue;
                // Only a text that differs is written, so untouched items cause no change signals.
                if (const QString text = retranslate(value.toString()); text != value.toString())
                    count += model.setData(item, text, role);
            }
            count += follow_items(model, item);
        }
    }
    return count;
}

// Items are no properties. Models of our own make their texts when they are asked, and may be long.
int follow_items(QObject &object)
{
    if (auto *model = qobject_cast<QStandardItemModel *>(&object))
        return follow_items(*model);
    if (qobject_cast<QListWidget *>(&object) || qobject_cast<QTreeWidget *>(&object)) {
        // Keeps the widget from telling its listeners that items were edited. The model's own
        // signals still get through, so the view repaints.
        const QSignalBlocker no_edit(object);
        return follow_items(*static_cast<QAbstractItemView &>(object).model());
    }
    auto *tabs = qobject_cast<QTabBar *>(&object);
    for (int tab = 0; tabs && tab < tabs->count(); ++tab) {
        tabs->setTabText(tab, retranslate(tabs->tabText(tab)));
        tabs->setTabToolTip(tab, retranslate(tabs->tabToolTip(tab)));
    }
    // For a tab bar the count is that of its tabs, changed or not.
    return tabs ? tabs->count() : 0;
}

} // namespace

QString component_path(const QObject &object)
{
    const QString name = object.objectName().isEmpty()
                             ? u'@' + QString::fromLatin1(object.metaObject()->className())
                             : object.objectName();
    // Goes up to the last parent below the application: an unnamed QLabel in "panel" in "window"
    // gives "window.panel.@QLabel".
    return object.parent() && object.parent() != qApp ? component_path(*object.parent()) + u'.' + name : name;
}

TextCrawl::TextCrawl(Tcaptured_properties capture) : capture_(std::move(capture)) {}

TextCrawl::Counts TextCrawl::crawl_application() const
{
    return crawl_windows({});
}

int TextCrawl::apply_connected_string(const QString &original) const
{
    return crawl_windows({{}, original}).applied_reference_count;
}

QList<CapturedValue> TextCrawl::find_component(QObject &object) const
{
    QList<CapturedValue> found = capture_.list_capturable_properties(object);
    found.removeIf([](const CapturedValue &captured) { return !original_of(captured.value.toString()); });
    return found;
}

TextCrawl::Counts TextCrawl::crawl_windows(Pass pass) const
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    // Windows with a parent are reached as its children and would be crawled twice. The guarded
    // pointers are there because a new text may lead to the deletion of a window that is still to
    // come.
    for (const QPointer<QWidget> &window : QList<QPointer<QWidget>>(windows.begin(), windows.end()))
        if (window && !window->parent())
            crawl(*window, pass);
    return pass;
}

TextCrawl::Counts TextCrawl::localise_control(QObject &object) const
{
    Pass pass;
    crawl(object, pass);
    return pass;
}

bool TextCrawl::set_localisable(const QString &path, bool is_localisable)
{
    // remove() tells whether the path was shut out until now, which gives the old state. Shutting
    // out the same path twice therefore returns false the second time.
    const bool was_localisable = !not_localised_.remove(path.toLower());
    if (!is_localisable)
        not_localised_ += path.toLower();
    return is_localisable != was_localisable;
}

bool TextCrawl::is_localisable(const QObject &object, const QByteArray &property) const
{
    // Spares building a path for each object and property as long as nothing is shut out.
    if (not_localised_.isEmpty())
        return true;
    const QString ending = property.isEmpty() ? QString() : u'.' + QString::fromLatin1(property);
    return !not_localised_.contains((component_path(object) + ending).toLower());
}

void TextCrawl::crawl(QObject &object, Pass &pass) const
{
    // Returning here leaves out the children as well, which is how one path stands for all that an
    // object owns.
    if (!is_localisable(object))
        return;
    for (const Tcaptured_property &rule : capture_.rules)
        if (const auto captured = rule.is_captured(object);
            captured && is_localisable(object, rule.property_name))
            follow(*captured, pass);
    // Items don't take part when a single original is sought, as they are not filtered by it.
    if (!pass.only)
        pass.applied_reference_count += follow_items(object);

    // A new text may make an object drop some of its children.
    const QObjectList &children = object.children();
    for (const QPointer<QObject> &child : QList<QPointer<QObject>>(children.begin(), children.end()))
        if (child)
            crawl(*child, pass);
}

void TextCrawl::follow(const CapturedValue &captured, Pass &pass) const
{
    const auto current = [&](const QString &text) {
        // The rules judge the original, not the text on show, so the answer is the same in
        // whichever language the program is now. In a narrowed pass, a text without an original
        // stays as it is too.
        const std::optional<QString> original = original_of(text);
        const bool is_left =
            original && !capture_.IsLocalisableString(original->trimmed(), captured.owner->objectName(),
                                                      QString::fromLatin1(captured.name));
        return is_left || (pass.only && original != pass.only) ? text : retranslate(text);
    };

    QVariant value = captured.value;
    if (value.typeId() == QMetaType::QString) {
        value = current(value.toString());
    } else if (value.typeId() == QMetaType::QStringList) {
        QStringList texts = value.toStringList();
        // A list of one short line is left alone, counted by its original: "abc" stays, "abcd" is
        // followed. Lists of two or more lines are followed whatever their length.
        if (texts.size() == 1 &&
            original_of(texts[0]).value_or(texts[0]).trimmed().size() < shortest_lone_line)
            return;
        std::ranges::transform(texts, texts.begin(), current);
        value = texts;
    } else {
        // Neither a text nor a list of texts: the value may be an object or a list of objects,
        // which are crawled with their own paths and rules.
        for (QObject *inner : value.value<QObjectList>() << value.value<QObject *>())
            if (inner)
                crawl(*inner, pass);
        return;
    }
    // Equal values aren't written, so the counts hold real changes and refusals only.
    if (value != captured.value)
        ++(captured.owner->setProperty(captured.name.constData(), value) ? pass.applied_reference_count
                                                                         : pass.failed_reference_count);
}

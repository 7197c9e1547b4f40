/*
 * Builds the widget that edits a setting, together with a `show` function that puts a value into
 * it. make_setting_control chooses a maker by the setting's editor; the maker connects the widget
 * to the events, so edits by the user leave as a TValue. Values travel the other way through
 * `show`, which must not be reported back as edits: the makers here connect signals that only user
 * input sends, or block signals meanwhile. `show` dereferences what it reads, so a value must have
 * the type its editor expects.
 */
#include "gui/settings/setting_control.h"

#include "core/locale/translation.h"
#include "gui/controls/choice_box.h"
#include "gui/controls/path_edit.h"
#include "gui/controls/switch.h"
#include "gui/controls/wheel_guard.h"
#include "gui/settings/credential_list.h"
#include "gui/settings/language_choice.h"
#include "gui/settings/selection_list.h"
#include "gui/settings/text_list.h"

#include <QSignalBlocker>
#include <QSpinBox>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

using Changed = std::function<void(const TValue &)>;

constexpr int field_width = 230;
constexpr int number_width = 90;

SettingControl list_control(QWidget *editor, const std::function<void(const TValue &)> &show)
{
    // The editor must be complete by now, since findChildren sees only lists that already have it
    // as an ancestor. It looks at all depths, so both lists of a SelectionList get a guard.
    for (QListWidget *list : editor->findChildren<QListWidget *>())
        new WheelGuard(list);
    return {editor, show, true};
}

SettingControl make_choice(const SettingDescription &setting, const ControlEvents &events)
{
    auto *box = new ChoiceBox;
    box->setMinimumWidth(field_width);
    box->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    new WheelGuard(box);
    // Items are added in the order of the choices, so an index in the box is also an index into
    // `choices`. Both lambdas below depend on that.
    for (const TOptionChoice &choice : setting.choices) {
        box->addItem(translate(choice.title));
        box->setItemData(box->count() - 1, translate(choice.hint), Qt::ToolTipRole);
    }
    // Not before: a longer text would move the row below its open list.
    QObject::connect(box, &QComboBox::activated, box, [=, choices = setting.choices](int index) {
        // `activated` comes only from the user, so setCurrentIndex in `show` doesn't lead here.
        events.changed(choices[index].value);
        events.describe(box->itemData(index, Qt::ToolTipRole).toString());
    });
    // The third choice gives index 2. A value that matches no choice gives -1, which leaves the
    // box without a current item. The lambda holds its own copy of the choices and doesn't need
    // `setting` to live on.
    return {box, [=, choices = setting.choices](const TValue &value) {
                const auto chosen = std::ranges::find_if(choices, [&](const TOptionChoice &choice) {
                    return tvalue_equals(choice.value, value, false);
                });
                box->setCurrentIndex(chosen == choices.end() ? -1 : int(chosen - choices.begin()));
            }};
}

SettingControl make_language_choice(const ControlEvents &events)
{
    const auto changed = [=](const QString &lang_id) { events.changed(TValue(lang_id)); };
    auto *choice = new LanguageChoice(changed, events.describe);
    // The guard goes on the focus proxy, the inner widget that takes the input, so LanguageChoice
    // has to have set one in its constructor.
    new WheelGuard(choice->focusProxy());
    return {choice, [=](const TValue &value) { choice->set_value(*value.get<QString>()); }, true};
}

// About a hundredth of the range: 0.01, 0.02, 0.05, 0.1 and so on.
double round_step(double range)
{
    // The power of ten at or below a hundredth of the range. For a range of 3 that is 0.01, from
    // 0.03; then 1 and 2 are too small as factors and 5 fits, giving 0.05. For 7 even 5 is too
    // small, and the result is 0.1.
    const double decade = std::pow(10, std::floor(std::log10(range / 100)));
    for (const int factor : {1, 2, 5})
        if (factor * decade * 100 >= range)
            return factor * decade;
    return 10 * decade;
}

// A spin box for whole numbers or for others.
template <class SpinBox, class Number>
SettingControl make_number(const SettingDescription &setting, const Changed &changed)
{
    auto *box = new SpinBox;
    box->setFixedWidth(number_width);
    new WheelGuard(box);
    if (setting.limits) {
        const auto minimum = Number(setting.limits->minimum.value);
        const auto maximum = Number(setting.limits->maximum.value);
        // Setting the range can move the box's value and send valueChanged, so the connection is
        // made only after it.
        box->setRange(minimum, maximum);
        if constexpr (std::is_floating_point_v<Number>)
            box->setSingleStep(round_step(maximum - minimum));
    }
    QObject::connect(box, &SpinBox::valueChanged, box, [=](Number number) { changed(TValue(number)); });
    return {box, [=](const TValue &value) {
                // valueChanged is also sent for setValue, unlike the signals used for text and
                // check boxes, so it is blocked here. Otherwise showing a value would store it as
                // an edit, possibly rounded or clamped by the box.
                const QSignalBlocker blocker(box);
                // Floating point values are read with `real`, whole numbers with `ordinal`,
                // through the value's own type.
                if constexpr (std::is_floating_point_v<Number>)
                    box->setValue(Number(value.type()->real(value.data())));
                else
                    box->setValue(Number(value.type()->ordinal(value.data())));
            }};
}

SettingControl make_text(const SettingDescription &setting, const Changed &changed, QLineEdit *edit)
{
    edit->setFixedWidth(field_width);
    edit->setPlaceholderText(translate(setting.editor_text));
    // textEdited is sent for typing but not for setText, so `show` causes no change.
    QObject::connect(edit, &QLineEdit::textEdited, edit, [=](const QString &text) { changed(TValue(text)); });
    return {edit, [=](const TValue &value) { edit->setText(*value.get<QString>()); }};
}

SettingControl make_check_box(const SettingDescription &setting, const Changed &changed)
{
    auto *box = new Switch;
    box->setToolTip(translate(setting.editor_text));
    // `clicked` is sent for the user's action and not for setChecked, so `show` causes no change.
    QObject::connect(box, &QCheckBox::clicked, box, [=](bool checked) { changed(TValue(checked)); });
    return {box, [=](const TValue &value) { box->setChecked(*value.get<bool>()); }};
}

SettingControl make_text_list(const SettingDescription &setting, const ControlEvents &events)
{
    // The refusal is passed on with each change, so one with an empty description takes an earlier
    // message off the row.
    const auto changed = [=](const QStringList &texts, const SettingVerdict &refusal) {
        events.changed(TValue(texts));
        events.criticise(refusal);
    };
    auto *list = new TextList(changed, setting.check);
    return list_control(list, [=](const TValue &value) { list->set_texts(*value.get<QStringList>()); });
}

SettingControl make_selection(const SettingDescription &setting, const ControlEvents &events)
{
    using Entries = SelectionList::Entries;
    // get returns a null pointer if the default value isn't of this type, so the type of the
    // default decides whether the setting has numbers.
    const bool has_numbers = setting.default_value.get<Entries>();
    const auto changed = [=](const Entries &entries) {
        if (has_numbers)
            return events.changed(TValue(entries));
        // Without numbers the value is just the list of ids, in the order of the selected entries.
        QStringList ids;
        for (const TSettingIdNumber &entry : entries)
            ids += entry.id;
        events.changed(TValue(ids));
    };
    auto *list = new SelectionList(setting.choices, has_numbers, changed, events.describe);
    return list_control(list, [=](const TValue &value) {
        if (has_numbers)
            return list->set_entries(*value.get<Entries>());
        // Each id becomes an entry with number 0 and `enabled` true, so it lands among the
        // selected ones.
        Entries entries;
        for (const QString &id : *value.get<QStringList>())
            entries += {.id = id};
        list->set_entries(entries);
    });
}

SettingControl make_credentials(const Changed &changed, const CredentialEditor &edit_credential)
{
    auto *list = new CredentialListEditor(
        edit_credential, [=](const QList<TCredential> &credentials) { changed(TValue(credentials)); });
    return list_control(
        list, [=](const TValue &value) { list->set_credentials(*value.get<QList<TCredential>>()); });
}

} // namespace

SettingControl make_setting_control(const SettingDescription &setting, const ControlEvents &events,
                                    const CredentialEditor &edit_credential)
{
    const Changed &changed = events.changed;
    switch (setting.editor) {
    case SettingEditor::Text:
    case SettingEditor::TranslatorId:
        return make_text(setting, changed, new QLineEdit);
    case SettingEditor::Number:
        // The type of the default value decides between a box for fractions and one for whole
        // numbers.
        return setting.default_value.kind() == TTypeKind::tkFloat
                   ? make_number<QDoubleSpinBox, double>(setting, changed)
                   : make_number<QSpinBox, int>(setting, changed);
    case SettingEditor::CheckBox:
        return make_check_box(setting, changed);
    case SettingEditor::Folder:
        return make_text(setting, changed,
                         new PathEdit(PathEdit::Kind::folder, translate(u"Choose a folder"_s)));
    case SettingEditor::TextList:
        return make_text_list(setting, events);
    case SettingEditor::LanguageList:
        return make_selection(setting, events);
    case SettingEditor::CredentialList:
        return make_credentials(changed, edit_credential);
    case SettingEditor::ProgramLanguage:
        return make_language_choice(events);
    // These leave the switch for make_choice, as would an editor that has no case. Without a
    // default label, the compiler can warn of an enumerator that was left out.
    case SettingEditor::Choice:
    case SettingEditor::Browser:
        break;
    }
    return make_choice(setting, events);
}

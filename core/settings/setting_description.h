#pragma once

#include "core/settings/setting_check.h"
#include "core/types/value.h"

#include <functional>
#include <optional>
#include <vector>

// What is known of a setting before anybody changes it. All texts are English originals, and a person sees
// them through `translate`.

// The name of a setting in the file, and the type of its value.
template <class T>
struct SettingKey {
    explicit constexpr SettingKey(const char *key) : name(key) {}

    QLatin1StringView name;
};

// Settings by their names, for those who ask the user to look at them.
using SettingNames = QList<QLatin1StringView>;

// How far the settings window goes into detail.
BOOST_DEFINE_FIXED_ENUM_CLASS(EAppSettingExpertise, quint8, settingexpertise_basic,
                              settingexpertise_intermediate, settingexpertise_advanced,
                              settingexpertise_expert)

enum class SettingEditor : quint8 {
    Text,
    Number,
    CheckBox,
    Choice,
    Folder, // which must be writable
    TextList,
    LanguageList,
    CredentialList,
    Browser,         // a choice, among those of this machine too
    ProgramLanguage, // its choices are the translations that there are
    TranslatorId     // a text, by which more of them are found
};

struct TOptionChoice {
    template <class T>
    TOptionChoice(const T &choice, QString title_text, QString hint_text, QString short_text = {})
        : value(choice),
          title(std::move(title_text)),
          hint(std::move(hint_text)),
          short_title(std::move(short_text))
    {
    }

    TValue value;
    QString title;
    QString hint;
    QString short_title;
    QString help = {};   // stored with it, where that is another text than the hint
    QString name = {};   // where it is not known by its value
    QString locale = {}; // the code of the language that it stands for
};

struct SettingLimit {
    double value;
    QString hint;
};

struct SettingLimits {
    SettingLimit minimum;
    SettingLimit maximum;
};

struct SettingDescription {
    QLatin1StringView key = {};
    TValue default_value = {};

    EAppSettingExpertise level = EAppSettingExpertise::settingexpertise_basic;
    SettingEditor editor = SettingEditor::Text;
    QString icon = {}; // of resources/icons, without ".svg"
    QString title = {};
    QString hint = {};
    QString search_tags = {}; // what people call it, besides its title
    QString editor_text = {}; // beside a check box, or in an empty edit
    std::optional<SettingLimits> limits = {};
    QList<TOptionChoice> choices = {};
    // Of a text, or of each in a list. Any thread may ask: a folder on a sleeping disk takes its time.
    std::function<SettingVerdict(const QString &text)> check = {};
    bool gui_readonly = false; // the window shows it, but can't change it
    QByteArray key_text = {};  // what the key points to, unless that is a literal
};

// A section of the settings window. Without a title the window doesn't show it.
struct TAppSettingGroup {
    QString icon = {};
    QString title = {};
    QString hint = {};
    std::vector<SettingDescription> settings = {};
};

// Whether the settings window shows a setting. A search finds those above the level too: each of its words is
// in the title or the tags.
bool is_shown(const SettingDescription &setting, EAppSettingExpertise level, QStringView search_term);

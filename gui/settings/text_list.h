#pragma once

#include "core/settings/setting_check.h"
#include "gui/settings/list_editor.h"

// Edits a list of texts, of which each keystroke counts. Blank ones are left out. An entry that is refused,
// by the check or as the same as another, is marked and stands for what it was before.
class TextList : public ListEditor {
public:
    using Check = std::function<SettingVerdict(const QString &text)>;
    using Changed = std::function<void(const QStringList &texts, const SettingVerdict &refusal)>;

    explicit TextList(const Changed &changed, const Check &check = {});

    void set_texts(const QStringList &texts);

private:
    void take_change();
    void edit_neighbour(int distance);

    const Changed changed_;
    const Check check_;
};

#pragma once

#include "gui/settings/list_editor.h"

// Edits a list of texts. Blank ones don't count.
class TextList : public ListEditor {
public:
    explicit TextList(const std::function<void(const QStringList &)> &changed);

    void set_texts(const QStringList &texts);
    QStringList texts() const;
};

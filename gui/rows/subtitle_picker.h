#pragma once

#include "gui/rows/choices.h"

#include <QPushButton>

// Lets the user tick any number of subtitle languages.
class SubtitlePicker : public QPushButton {
public:
    // `changed` gets the languages as a text like "fr auto-en".
    explicit SubtitlePicker(const std::function<void(const QString &languages)> &changed);

    void show_choices(const RowChoices &choices, const QString &languages);

private:
    QList<QAction *> chosen() const;
    void take_change();
    void show_chosen();

    const std::function<void(const QString &languages)> changed_;
    QMenu *const menu_;
};

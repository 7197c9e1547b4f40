#pragma once

#include "gui/controls/icon_label.h"

// The program's sign, sharp at every scale.
class Logo : public IconLabel {
public:
    explicit Logo(int size) : IconLabel(QIcon(QStringLiteral(":/icons/fetchora.svg")), size) {}
};

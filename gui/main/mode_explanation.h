#pragma once

#include "core/settings/fetchora_settings.h"

// What a mode does that needs no address field, or what keeps it from doing that on this desktop.
struct ModeExplanation {
    QString text;
    bool is_warning = false;
};
ModeExplanation explain_mode(EGUIDownloadModeState mode, QStringView platform); // Qt's name for that

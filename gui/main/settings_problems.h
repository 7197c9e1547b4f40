#pragma once

#include "core/settings/app_settings.h"

class TnotificationService;

// What goes wrong with the settings file is logged at once, and told as soon as there is a window for it.
class SettingsProblems {
public:
    void take_load(const SettingsLoad &load);
    void take_save_error(int error);
    void tell_through(TnotificationService &questions);

private:
    void tell();

    TnotificationService *questions_ = nullptr;
    std::optional<SettingsLoad> bad_load_; // not yet told
    int save_error_ = 0;                   // likewise
};

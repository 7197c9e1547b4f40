#pragma once

#include "core/actions/action_script.h"

// The actions that every script knows: open PATH, show_log, formclose ANSWER, terminate, runas PROGRAM.
ActionTable standard_actions(const std::function<void()> &show_log);

#pragma once

#include "core/log/log_event.h"

// Passwords, cookies, keys and tokens as they appear in command lines, request heads, JSON and addresses
// become "********".
QString without_secrets(const QString &text);
bool has_secret(const QString &text);

// The same for the texts of an event, where one may name an option and the next its value.
void hide_secrets(LogTexts &texts);

#pragma once

#include "core/log/log_event.h"

// Passwords, cookies, keys and tokens as they appear in command lines, request heads, JSON and addresses
// become "********", and so does all of an address's query that isn't known to be harmless.
QString without_secrets(const QString &text);

// Only what is named as a secret: for the user's own eyes, and for what goes on to a server.
QString without_known_secrets(const QString &text);
bool has_secret(const QString &text);

// Of a line among a request's headers. A site can keep its secret under any name, so only the headers that
// all browsers send are known to be harmless.
bool is_harmless_header(const QString &line);

// without_secrets for the texts of an event, where one may name an option and the next its value.
void hide_secrets(LogTexts &texts);

#pragma once

#include "engine/model/progress_bloc.h"

// How passwords and cookies are stored: with a key that is this user's own. Where there is no such key, both
// answer nothing, and no secret is stored.
struct Secrets {
    TextCipher encrypt;
    TextCipher decrypt;
};
Secrets open_secrets(const QString &key_path);

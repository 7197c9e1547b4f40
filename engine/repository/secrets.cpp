/*
 * Builds the two functions that encrypt and decrypt secrets from one engine, made with the key at
 * the given path.
 */
#include "engine/repository/secrets.h"

#include "core/crypto/cipher.h"
#include "core/log/log.h"

using namespace Qt::StringLiterals;

Secrets open_secrets(const QString &key_path)
{
    const EngineResult result = create_twofish_engine(key_path);
    const auto &cipher = result.engine;
    if (cipher)
        log_event(LK_VERBOSE, u"cipher test success. Password will be stored encrypted."_s);
    else
        log_event(LK_ERROR, u"cipher test failed. Passwords will not be stored. %s"_s, result.error);
    // Each function holds its own copy of the engine handle, so both work on after this returns.
    return {
        .encrypt = [cipher](const QString &text) { return cipher ? cipher->encrypt(text) : std::nullopt; },
        .decrypt = [cipher](const QString &text) { return cipher ? cipher->decrypt(text) : std::nullopt; }};
}

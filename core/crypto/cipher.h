#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

// Keeps the secrets of stored credentials from whoever reads the settings. The same secret always gives the
// same text, since items are found again by a hash over their credentials as stored.
class TTwoFishCryptoEngine {
public:
    // The vector has 16 bytes at most.
    TTwoFishCryptoEngine(QByteArrayView password, QByteArrayView salt, QByteArrayView vector);

    // Nothing where Twofish is not available: then the secret must not be stored.
    std::optional<QString> encrypt(QStringView secret) const;
    // Nothing for a text that is damaged, or was not made with this key.
    std::optional<QString> decrypt(QStringView text) const;
    // An empty text stands for no secret.
    static bool can_decrypt(QStringView text);

    // Enciphers a random text and reads it back.
    bool test() const;

private:
    QByteArray key_;
    QByteArray vector_;
};

struct EngineResult {
    std::optional<TTwoFishCryptoEngine> engine; // has passed its test
    QString error;
};

// The engine of this user. Its key is drawn at the first call and kept in the file, which nobody else can
// read; without that file, what was enciphered is lost.
EngineResult create_twofish_engine(const QString &key_file);

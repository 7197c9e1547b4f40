#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

// Keeps the secrets of stored credentials from whoever reads the settings. The same secret always gives the
// same text, since items are found again by a hash over their credentials as stored.
class TTwoFishCryptoEngine {
public:
    static constexpr QStringView default_prefix = u"[cipher=🐟🐟]";

    // With a vector of more than 16 bytes it does nothing.
    TTwoFishCryptoEngine(QByteArrayView password, QByteArrayView salt, QByteArrayView vector);
    const QByteArray &salt() const { return salt_; }
    const QString &prefix() const { return prefix_; }
    void set_prefix(const QString &prefix) { prefix_ = prefix; } // which marks its texts

    // Nothing where Twofish is not available: then the secret must not be stored.
    std::optional<QString> encrypt(QStringView secret) const;
    // Nothing for a text that is damaged, or was not made with this key.
    std::optional<QString> decrypt(QStringView text) const;
    // An empty text stands for no secret.
    static bool can_decrypt(QStringView text, QStringView prefix = default_prefix);

    // Enciphers a random text and reads it back.
    bool test() const;

private:
    QByteArray key_;
    QByteArray salt_;
    QByteArray vector_;
    QString prefix_ = default_prefix.toString();
};

struct EngineResult {
    std::optional<TTwoFishCryptoEngine> engine; // has passed its test
    QString error;
};

// The engine of this user. Its key is drawn at the first call and kept in the file, which nobody else can
// read; without that file, what was enciphered is lost.
EngineResult create_twofish_engine(const QString &key_file);

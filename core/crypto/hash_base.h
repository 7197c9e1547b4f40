#pragma once

#include <QByteArray>
#include <QString>

#include <limits>
#include <optional>
#include <stdexcept>

class QIODevice;

struct THashDescription {
    QString name;
    QByteArray OID; // the content of its ASN.1 OBJECT IDENTIFIER
    int BitLength = 0;
    int Tag = 0; // HAVAL: the number of passes
};

enum class EHashState { hashstate_burned, hashstate_initialized };

// A digest was finished before it had a message, or the algorithm is not to be had.
class EHashException : public std::logic_error {
    using std::logic_error::logic_error;
};

// A digest in the making: any number of updates, then finalize; then it can take the next message.
class THash {
public:
    virtual ~THash() = default;

    const THashDescription &description() const { return description_; }
    EHashState hash_state() const { return state_; }

    void Init(); // forgets what was added; the first update does it too
    void Update(QByteArrayView data);
    // Adds what is left in the device, up to `most` bytes, and says how many; nothing when reading fails.
    std::optional<qint64> Update(QIODevice &source, qint64 most = std::numeric_limits<qint64>::max());
    QByteArray finalize();
    void Burn(); // gives the message up

    QByteArray hash(QByteArrayView message);
    // The digest with its algorithm, as signatures hold it: a DER-encoded PKCS #1 DigestInfo.
    QByteArray hash_der(QByteArrayView message);
    // Tells files apart quickly: of one above 1 MiB, only its start, middle and end are read.
    std::optional<QByteArray> hash_file(QIODevice &file);

    // finalize, folded to a number.
    quint64 Finish64();
    quint32 Finish32();
    quint16 Finish16();
    quint8 Finish08();

protected:
    explicit THash(THashDescription description) : description_(std::move(description)) {}

    virtual void start() = 0;
    virtual void add(QByteArrayView data) = 0;
    virtual QByteArray finish() = 0;
    virtual bool is_chained() const { return false; } // the next message goes on from this one

private:
    THashDescription description_;
    EHashState state_ = EHashState::hashstate_burned;
};

#pragma once

#include <QByteArray>
#include <QString>

#include <optional>
#include <stdexcept>

class QIODevice;

struct THashDescription {
    QString name;
    QByteArray OID; // the content of its ASN.1 OBJECT IDENTIFIER
    int BitLength = 0;
    int Tag = 0; // HAVAL: the number of passes
};

// A digest was finished before it had a message, or OpenSSL was told to refuse the algorithm.
class EHashException : public std::logic_error {
    using std::logic_error::logic_error;
};

// A digest in the making: any number of updates, then finalize; then it can take the next message.
class THash {
public:
    virtual ~THash() = default;

    const THashDescription &description() const { return description_; }

    void Init(); // forgets what was added; the first update does it too
    void Update(QByteArrayView data);
    // Adds all that is left in the device and says how many bytes that was; nothing when reading fails.
    std::optional<qint64> Update(QIODevice &source);
    QByteArray finalize();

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
    bool initialized_ = false;
};

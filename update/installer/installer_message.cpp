#include "update/installer/installer_message.h"

#include "core/streams/record_store.h"

#include <QBuffer>

#include <algorithm>

namespace {

constexpr ERTTISaveOptions stored_form{ERTTISaveOption::rso_utf8_strings, ERTTISaveOption::rso_add_hash};

// A record in that form begins with a head whose last 4 bytes tell the length of the rest.
constexpr QByteArrayView record_magic = "RECH";
constexpr qsizetype head_size = 32;

template <class T>
QByteArray stored(const T &record)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    save_record_to_stream(record, buffer, stored_form);
    return buffer.data();
}

QList<quint8> as_blob(const QByteArray &bytes)
{
    return {bytes.begin(), bytes.end()};
}

} // namespace

QByteArray to_bytes(const TInstallerMessage &message)
{
    return stored(message);
}

std::optional<TInstallerMessage> read_installer_message(QByteArray bytes)
{
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    try {
        const auto message = load_record_from_stream<TInstallerMessage>(buffer, stored_form);
        if (std::ranges::equal(message.HDR, TInstallerMessage().HDR))
            return message;
    } catch (const EReadError &) {
    }
    return std::nullopt;
}

qsizetype installer_message_length(const QByteArray &bytes)
{
    if (!record_magic.startsWith(bytes.left(record_magic.size())))
        return bytes.size(); // it won't get any better
    if (bytes.size() < head_size)
        return 0;
    const qsizetype length = head_size + qFromLittleEndian<quint32>(bytes.constData() + head_size - 4);
    return bytes.size() < length ? 0 : length;
}

QList<quint8> to_blob(const QList<TInstallItem> &components)
{
    return as_blob(stored(components));
}

QList<quint8> to_blob(const QList<TRemoteParameter> &pairs)
{
    return as_blob(stored(pairs));
}

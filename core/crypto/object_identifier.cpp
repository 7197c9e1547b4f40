/*
 * Converts object identifiers between DER content and dotted text by way of a temporary OpenSSL
 * object, clearing the error queue on every way out.
 */
#include "core/crypto/object_identifier.h"

#include "core/crypto/openssl.h"

#include <openssl/objects.h>

namespace {

using Object = OpenSslPtr<ASN1_OBJECT, ASN1_OBJECT_free>;

// Makes OpenSSL use the dotted digits even for identifiers it has names for.
constexpr int never_by_name = 1;

} // namespace

QString oid_der_to_text(const QByteArray &der)
{
    const OpenSslErrorCleaner cleaner;
    QByteArray content = der;
    const Object object(ASN1_OBJECT_create(NID_undef, reinterpret_cast<uchar *>(content.data()),
                                           int(content.size()), nullptr, nullptr));
    // The first call only measures. Its result excludes the closing zero, hence the extra byte
    // below.
    const int length = object ? OBJ_obj2txt(nullptr, 0, object.get(), never_by_name) : 0;
    if (length <= 0)
        return {};
    QByteArray text(length + 1, '\0');
    OBJ_obj2txt(text.data(), int(text.size()), object.get(), never_by_name);
    return QString::fromLatin1(text.first(length));
}

QByteArray oid_text_to_der(const QString &text)
{
    const OpenSslErrorCleaner cleaner;
    const Object object(OBJ_txt2obj(text.toLatin1().constData(), never_by_name));
    if (!object)
        return {};
    // Copies the bytes, since they belong to the object that is freed on return.
    return QByteArray(reinterpret_cast<const char *>(OBJ_get0_data(object.get())),
                      qsizetype(OBJ_length(object.get())));
}

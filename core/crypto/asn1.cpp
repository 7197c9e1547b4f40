/*
 * Reads DER elements into a tree of values and builds the padded block that an RSA signature
 * covers. take_element consumes one element from the front of its input and calls itself on the
 * content of a SEQUENCE or SET, so one unreadable element inside discards the whole tree.
 * pem_to_asn1 takes off the PEM lines and the Base64 before it hands the bytes to parse_asn1.
 */
#include "core/crypto/asn1.h"

#include "core/crypto/hash.h"
#include "core/crypto/openssl.h"
#include "core/text/base64.h"

#include <openssl/asn1.h>

#include <algorithm>

namespace {

constexpr int known_tags[] = {
    V_ASN1_BOOLEAN,   V_ASN1_INTEGER,   V_ASN1_BIT_STRING, V_ASN1_OCTET_STRING,
    V_ASN1_NULL,      V_ASN1_OBJECT,    V_ASN1_UTF8STRING, V_ASN1_PRINTABLESTRING,
    V_ASN1_T61STRING, V_ASN1_IA5STRING, V_ASN1_BMPSTRING,
};
constexpr int deepest = 16;

// Moves `der` behind the element.
std::optional<TASN1Value> take_element(QByteArrayView &der, int depth)
{
    const auto *content = reinterpret_cast<const uchar *>(der.data());
    long length;
    int tag, tag_class;
    const int form = ASN1_get_object(&content, &length, &tag, &tag_class, der.size());
    // The low bit reports an indefinite length, which DER does not allow. 0x80 reports a malformed
    // header or a length that runs past the input, so the copy below stays within `der`.
    constexpr int has_end_mark = 0x01, is_broken = 0x80;
    if (form & (has_end_mark | is_broken) || tag_class != V_ASN1_UNIVERSAL)
        return std::nullopt;

    TASN1Value element;
    element.tag = quint8(form | tag);
    element.data = QByteArray(reinterpret_cast<const char *>(content), length);
    der = der.sliced(reinterpret_cast<const char *>(content) + length - der.data());
    if (form != V_ASN1_CONSTRUCTED)
        return std::ranges::count(known_tags, tag) ? std::optional(element) : std::nullopt;

    // The outermost element has depth 0, so 16 containers may be nested and a seventeenth is
    // refused, which bounds the recursion.
    if ((tag != V_ASN1_SEQUENCE && tag != V_ASN1_SET) || depth == deepest)
        return std::nullopt;
    for (QByteArrayView rest = element.data; !rest.isEmpty();) {
        std::optional<TASN1Value> value = take_element(rest, depth + 1);
        if (!value)
            return std::nullopt;
        element.values.push_back(std::move(*value));
    }
    return element;
}

} // namespace

std::optional<TASN1Value> parse_asn1(QByteArrayView der)
{
    const OpenSslErrorCleaner cleaner;
    while (der.startsWith('\0'))
        der = der.sliced(1);
    return take_element(der, 0);
}

std::optional<TASN1Value> pem_to_asn1(QByteArray text, QByteArray *header)
{
    text = text.trimmed().replace('\r', '\n');
    const QByteArray first_line = text.startsWith('-') ? text.split('\n').first() : QByteArray();
    if (header)
        *header = first_line;
    // Base64 has no '-', so the data ends at the closing line, or at the end of a bare text.
    const std::optional<QByteArray> der =
        base64_decode(QByteArrayView(text.sliced(first_line.size()).split('-').first()));
    const std::optional<TASN1Value> value = der ? parse_asn1(*der) : std::nullopt;
    return value && value->tag & V_ASN1_CONSTRUCTED ? value : std::nullopt;
}

std::optional<QByteArray> emsa_pkcs1_v15_encode(QByteArrayView message, qsizetype size, QStringView hash_name)
{
    const std::unique_ptr<THash> hash = find_hash_by_name(hash_name);
    const QByteArray digest = hash ? hash->hash_der(message) : QByteArray();
    if (!hash || size < digest.size() + 11)
        return std::nullopt;
    // With a digest of 51 bytes and a size of 256, this puts 256 - 51 - 3 = 202 bytes of 0xFF in
    // between; the check above leaves at least eight. The literal needs its length because it
    // begins with a zero byte.
    return QByteArray("\0\1", 2) + QByteArray(size - digest.size() - 3, '\xFF') + '\0' + digest;
}

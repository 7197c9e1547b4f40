#pragma once

#include <QByteArray>
#include <QStringView>

#include <optional>
#include <vector>

// An element of a DER-encoded structure: a value, or a SEQUENCE or SET of values.
struct TASN1Value {
    quint8 tag = 0;
    QByteArray data;
    std::vector<TASN1Value> values;
};

// The element that these bytes begin with, after any zeros such as the first byte of a BIT STRING. Reads the
// tags that keys and signatures use, and no others.
std::optional<TASN1Value> parse_asn1(QByteArrayView der);
// The SEQUENCE or SET in Base64, bare or between the two lines of a PEM file; `header` gets the first line.
std::optional<TASN1Value> pem_to_asn1(QByteArray text, QByteArray *header = nullptr);

// What an RSA signature of that many bytes covers. Nothing for an unknown hash, or one too long for that.
std::optional<QByteArray> emsa_pkcs1_v15_encode(QByteArrayView message, qsizetype size,
                                                QStringView hash_name);

#pragma once

#include <QByteArray>

#include <optional>
#include <vector>

// An element of a DER-encoded structure: a value, or a SEQUENCE or SET of values.
struct TASN1Value {
    quint8 tag = 0;
    QByteArray data;
    std::vector<TASN1Value> values;
};

// The element that these bytes begin with. Reads the tags that keys and signatures use, and no others.
std::optional<TASN1Value> parse_asn1(QByteArrayView der);

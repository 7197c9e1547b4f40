#pragma once

#include <QByteArrayView>
#include <QVarLengthArray>

// Integers of 1 to 9 bytes. Of the first byte, the zero bits in front of the highest one tell the length, the
// bits behind it begin the number, which goes on big-endian: 5 is 85, 300 is 41 2C.
//
// The signed and the unsigned form differ: 100 is 40 64 as a signed number and E4 as an unsigned one. A
// signed number that is not negative may be read as unsigned, and stored lengths are.

using EbmlCode = QVarLengthArray<uchar, 9>;

// At least `min_length` bytes; empty for what can't be coded: 2^63 - 1 and above, below -2^62 or from 2^62.
EbmlCode ebml_encode(quint64 value, int min_length = 1);
EbmlCode ebml_encode_signed(qint64 value, int min_length = 1);

// The length of the whole code, from its first byte.
int ebml_length(uchar first);

// From a whole code.
quint64 ebml_decode(const EbmlCode &code);
qint64 ebml_decode_signed(const EbmlCode &code);

#pragma once

#include <QByteArrayView>

enum class TTextEncoding {
    tf_binary,
    tf_ansi_nointl, // ASCII
    tf_ansi_intl,   // 8-bit text that is not UTF-8
    tf_utf8,
    tf_utf16be,
    tf_utf16le
};

struct DetectedEncoding {
    TTextEncoding encoding;
    int bom_length; // 0 without a byte order mark
};
DetectedEncoding detect_text_encoding(QByteArrayView bytes);

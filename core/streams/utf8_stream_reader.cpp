#include "core/streams/utf8_stream_reader.h"

std::optional<QString> TUTF8StreamReader::ReadText(QStringView stop_characters, bool include_stop_character)
{
    if (text_.atEnd())
        return std::nullopt;
    QString text;
    while (!text_.atEnd()) {
        QChar character;
        text_ >> character;
        const bool is_stop = stop_characters.contains(character);
        if (!is_stop || include_stop_character)
            text += character;
        if (is_stop)
            break;
    }
    return text;
}

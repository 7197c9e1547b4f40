#pragma once

#include <QString>
#include <QTextStream>

#include <optional>

// Cuts the text of a stream at stop characters. A byte-order mark tells the encoding, else it is UTF-8.
class TUTF8StreamReader {
public:
    explicit TUTF8StreamReader(QIODevice *stream) : text_(stream) {}

    // The text up to the next stop character, which is passed over, or up to the end; nothing after that.
    std::optional<QString> ReadText(QStringView stop_characters, bool include_stop_character);

private:
    QTextStream text_;
};

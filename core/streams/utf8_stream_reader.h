#pragma once

#include <QIODevice>
#include <QString>
#include <QStringDecoder>

#include <optional>

// Cuts the text of a stream at stop characters.
class TUTF8StreamReader {
public:
    // Without an encoding, a byte-order mark tells it, or it is UTF-8. The stream is read in pages of at
    // least 128 bytes.
    explicit TUTF8StreamReader(QIODevice *stream, std::optional<QStringConverter::Encoding> encoding = {},
                               bool skip_bom = true, qint64 buffer_size = 4096);

    struct Piece {
        QString text;
        char32_t stop_character; // 0 where the stream ended first
    };
    // Looks at what follows `scan_pos`, which counts from the reading position and is moved behind the piece.
    // `trim` drops the spaces in front. Nothing at the end.
    std::optional<Piece> PeekText(QStringView stop_characters, qsizetype &scan_pos,
                                  bool include_stop_character, bool trim = false);
    // The text up to the next stop character, which is passed over, or up to the end; nothing after that.
    std::optional<QString> ReadText(QStringView stop_characters, bool include_stop_character);

private:
    QStringView character_at(qsizetype position); // one unit or two, until the next call; none at the end

    QIODevice *const stream_;
    const qint64 page_size_;
    QStringDecoder decoder_;
    QString unread_;
};

/*
 * Decodes a device page by page into unread_, the text that is decoded but not yet consumed, and
 * cuts it at stop characters. PeekText walks over it with character_at, which loads pages as
 * needed, and moves just the caller's scan_pos. ReadText is a peek from 0 that then removes what
 * it passed, so a scan_pos kept from before a ReadText no longer fits.
 */
#include "core/streams/utf8_stream_reader.h"

#include "core/streams/align_up.h"

namespace {

QStringConverter::Encoding encoding_of(QIODevice &stream)
{
    // The mark is peeked, so the decoder still meets it and skip_bom decides what becomes of it.
    // Away from the start no mark is looked for.
    const QByteArray mark = stream.pos() == 0 ? stream.peek(4) : QByteArray();
    return QStringConverter::encodingForData(mark).value_or(QStringConverter::Utf8);
}

bool is_separator(QChar unit)
{
    // Tabs and line breaks are control characters, so trimming keeps them.
    return unit.isSpace() && unit.category() != QChar::Other_Control;
}

} // namespace

TUTF8StreamReader::TUTF8StreamReader(QIODevice *stream, std::optional<QStringConverter::Encoding> encoding,
                                     bool skip_bom, qint64 buffer_size)
    : stream_(stream),
      page_size_(align_up(std::max<qint64>(buffer_size, 128), 4)),
      decoder_(encoding ? *encoding : encoding_of(*stream),
               skip_bom ? QStringDecoder::Flag::Default : QStringDecoder::Flag::ConvertInitialBom)
{
}

QStringView TUTF8StreamReader::character_at(qsizetype position)
{
    // One unit beyond the position is loaded too, or a surrogate pair split between two pages
    // would come out as halves.
    while (unread_.size() < position + 2) {
        const QByteArray page = stream_->read(page_size_);
        if (page.isEmpty())
            break;
        unread_ += QString(decoder_(page));
    }
    const QStringView two = QStringView(unread_).mid(position, 2);
    return two.size() == 2 && two[0].isHighSurrogate() && two[1].isLowSurrogate() ? two : two.left(1);
}

std::optional<TUTF8StreamReader::Piece> TUTF8StreamReader::PeekText(QStringView stop_characters,
                                                                    qsizetype &scan_pos,
                                                                    bool include_stop_character, bool trim)
{
    // A stop character at once gives an empty piece: ";;" cut at ";" is two empty pieces, then
    // nothing.
    if (character_at(scan_pos).isEmpty())
        return std::nullopt;
    Piece piece{{}, 0};
    for (QStringView character; !(character = character_at(scan_pos)).isEmpty();) {
        scan_pos += character.size();
        const bool is_stop = stop_characters.contains(character);
        const bool is_trimmed = trim && piece.text.isEmpty() && is_separator(character[0]);
        if (is_stop ? include_stop_character : !is_trimmed)
            piece.text += character;
        if (is_stop) {
            piece.stop_character = character.toUcs4().first();
            break;
        }
    }
    return piece;
}

std::optional<QString> TUTF8StreamReader::ReadText(QStringView stop_characters, bool include_stop_character)
{
    qsizetype end = 0;
    const std::optional<Piece> piece = PeekText(stop_characters, end, include_stop_character);
    unread_.remove(0, end);
    return piece ? std::optional(piece->text) : std::nullopt;
}

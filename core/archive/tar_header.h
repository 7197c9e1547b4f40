#pragma once

#include "core/archive/tar_entry.h"

#include <optional>

// What stands before an entry's content: ustar blocks, with GNU's long names or PAX records before them.

// From the stream's position on; nothing at the block of zeros that ends an archive. All else that is no
// header raises EReadError.
std::optional<TTarBallItem> read_tar_headers(QIODevice &archive);

// One block, behind PAX records where that can't hold everything. Raises EWriteError for a time before 1970.
QByteArray tar_headers(const TTarBallItem &entry);
qint64 tar_headers_size(const TTarBallItem &entry);

// Exactly that much of an archive, or EReadError with the stream's own reason.
void read_from_archive(QIODevice &archive, char *data, qint64 size);

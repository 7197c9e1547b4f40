#pragma once

#include "core/archive/tar_entry.h"

#include <QStringList>

#include <optional>

struct ExtractResult {
    int files = 0;       // written whole
    QStringList skipped; // or not made as what they are, each with its reason
    QString error;       // what ended it early
    bool cancelled = false;

    bool complete() const { return problem().isEmpty(); }
    QString problem() const; // for the log
};

// Reads a tar archive in the ustar, GNU or PAX form, from where the stream stands now. The stream must stay
// open and able to seek; the decoding streams are.
class TTarBallReader {
public:
    explicit TTarBallReader(QIODevice &archive);

    // Nothing at the end, and from a damage on; error() tells which of the two it is.
    std::optional<TTarBallItem> next();
    const QString &error() const { return error_; }
    const TTarBallDict &entries() const { return entries_; } // so far

    // Unpacks the whole archive, whatever was listed before, and never outside of the folder. Symbolic links,
    // devices and pipes become empty files, and the result tells of them. Of an entry's mode only the plain
    // permissions are kept, as far as the umask allows; owners and times are not. What was written before a
    // failure stays, but no half of a file does.
    //
    // `progress` hears positions in the archive: at each entry, where it can end the work, and within large
    // ones, where it can leave that one out. It all takes long, so it belongs on a worker.
    ExtractResult extract(const QString &dest_dir, const TExtractCB &progress = {});

private:
    void read_to_end();

    QIODevice &archive_;
    const qint64 start_;
    std::optional<qint64> next_header_; // none once the listing has ended
    TTarBallDict entries_;
    QString error_;
};

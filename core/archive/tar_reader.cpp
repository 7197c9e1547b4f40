/*
 * Walks a tar archive header by header and can put its entries into a folder. next() seeks to the
 * remembered header position, reads one entry, adds it to the listing and works out where the
 * following header lies, so content is jumped over. extract() starts again from the first
 * position, drives next() and hands each entry to an Unpacker, which writes through a
 * TargetFolder. Damage travels as EReadError and ends the listing, while a failure that concerns
 * one entry becomes a line in `skipped` and the work goes on.
 */
#include "core/archive/tar_reader.h"

#include "core/archive/tar_header.h"
#include "core/archive/target_folder.h"
#include "core/streams/stream_io.h"

#include <QDir>
#include <QSet>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 piece_size = 256 << 10; // stays in the processor's cache between decoding and writing
// Has to be a multiple of piece_size, since copy() asks only where a piece starts exactly on such
// a step.
constexpr qint64 progress_step = 4 << 20;

int write_all(int file, QByteArrayView bytes)
{
    // The system may take fewer bytes than offered, so the rest is offered again. An interrupted
    // call counts as 0 bytes and is simply repeated.
    while (!bytes.isEmpty()) {
        const ssize_t count = ::write(file, bytes.data(), bytes.size());
        if (count < 0 && errno != EINTR)
            return errno;
        bytes = bytes.sliced(std::max<ssize_t>(count, 0));
    }
    return 0;
}

// Puts entries into a folder, one by one.
class Unpacker {
public:
    // The archive's size is only asked for when there is a callback to hear it.
    Unpacker(QIODevice &archive, const TargetFolder &folder, const TExtractCB &progress)
        : archive_(archive), folder_(folder), progress_(progress), total_(progress ? archive.size() : 0)
    {
    }

    bool may_go_on(const TTarBallItem &entry, qint64 copied) const
    {
        return !progress_ || progress_(entry, entry.data_start() + copied, total_);
    }

    // Why it isn't there as what it is, if so. A damaged archive raises EReadError.
    QString unpack(const TTarBallItem &entry)
    {
        const auto steps = TargetFolder::steps_of(entry.archive_path);
        if (!steps)
            return u"It lies outside of the folder"_s;
        if (entry.is_directory())
            return reason(folder_.make_folder(*steps));

        int error = 0;
        if (entry.file_type == ETarFileType::tarfiletype_hardlink) {
            const auto existing = TargetFolder::steps_of(entry.link_name);
            // Only files that this run has put in place can be linked to, so a link can't reach a
            // file that was in the folder before. The steps are compared, not the names: "./a"
            // finds "a".
            if (!existing || !written_.contains(*existing))
                return u"It is a link to no file of the archive"_s;
            error = folder_.make_link(*steps, *existing);
        } else {
            // The mask drops the set-user-ID, set-group-ID and sticky bits: 04755 becomes 0755.
            error = folder_.make_file(*steps, entry.mode & 0777, [&](int file) { return copy(entry, file); });
        }
        if (error == 0)
            written_.insert(*steps);
        // Even an entry that was made can give a reason here, because an empty file now stands for
        // a link, a device or a pipe.
        return error == 0 ? unlike(entry.file_type) : reason(error);
    }

private:
    // Of these only an empty file is made, which must not pass for a program, say.
    static QString unlike(ETarFileType type)
    {
        switch (type) {
        case ETarFileType::tarfiletype_symlink:
            return u"It is a symbolic link"_s;
        case ETarFileType::tarfiletype_chardevice:
        case ETarFileType::tarfiletype_blockdevice:
            return u"It is a device"_s;
        case ETarFileType::tarfiletype_pipe:
            return u"It is a pipe"_s;
        default:
            return {};
        }
    }

    static QString reason(int error) { return error == 0 ? QString() : qt_error_string(error); }

    int copy(const TTarBallItem &entry, int file)
    {
        for (qint64 copied = 0; copied < entry.size; copied += piece_size) {
            // extract() has already asked at 0, so the first question comes at 4 MiB, after 16
            // pieces. ECANCELED leaves out this file only: its temporary file goes, the entry is
            // listed as skipped, and the callback is asked again at the next one.
            if (copied > 0 && copied % progress_step == 0 && !may_go_on(entry, copied))
                return ECANCELED;
            // The last piece is the remainder: 600 KiB are copied as 256, 256 and 88.
            const qint64 size = std::min(piece_size, entry.size - copied);
            archive_.seek(entry.data_start() + copied); // the callback may have read it
            // An EReadError from here passes through make_file(), whose clean-up removes the
            // unfinished file on the way.
            read_from_archive(archive_, piece_.data(), size);
            if (const int error = write_all(file, {piece_.constData(), size}))
                return error;
        }
        return 0;
    }

    QIODevice &archive_;
    const TargetFolder &folder_;
    const TExtractCB &progress_;
    const qint64 total_;
    QByteArray piece_{piece_size, Qt::Uninitialized};
    QSet<TargetFolder::Steps> written_;
};

} // namespace

// Gives the gravest cause alone: a cancel hides an error, and an error hides the skipped entries.
// The entry's text is filled in last, so that a "%1" in a file name is left as it is.
QString ExtractResult::problem() const
{
    if (cancelled)
        return u"Cancelled"_s;
    if (!error.isEmpty() || skipped.isEmpty())
        return error;
    return u"%1 skipped, first %2"_s.arg(skipped.size()).arg(skipped.first());
}

TTarBallReader::TTarBallReader(QIODevice &archive)
    : archive_(archive), start_(archive.pos()), next_header_(start_)
{
}

std::optional<TTarBallItem> TTarBallReader::next()
{
    // The position is taken away first and only given back after a good entry. So after the end or
    // a failure each further call returns nothing, and error_ keeps its reason.
    const std::optional<qint64> position = std::exchange(next_header_, {});
    if (!position)
        return {};
    try {
        if (!archive_.isReadable())
            throw EReadError("The archive is not open");
        if (!archive_.seek(*position))
            throw EReadError("The archive is cut short");
        const std::optional<TTarBallItem> entry = read_tar_headers(archive_);
        if (entry) {
            next_header_ = entry->next_header();
            entries_.Add(*entry);
        } else {
            read_to_end();
        }
        return entry;
    } catch (const EReadError &error) {
        error_ = QString::fromUtf8(error.what());
        return {};
    }
}

// A compressed stream has its last checksum there. And a header that was wiped is not the end.
void TTarBallReader::read_to_end()
{
    QByteArray rest(piece_size, Qt::Uninitialized);
    qint64 count = archive_.read(rest.data(), tar_block_size);
    // An archive that stops right after its first block of zeros is accepted, as count is 0 then.
    // If more follows, what this read brings must be zeros too.
    if (count > 0 && QByteArrayView(rest).first(count).count('\0') != count)
        throw EReadError("TAR header error: a lone block of zeros");
    // What comes after that is read and dropped, without a look at its content.
    while (count > 0)
        count = archive_.read(rest.data(), rest.size());
    if (count < 0)
        throw EReadError(archive_.errorString().toStdString());
}

ExtractResult TTarBallReader::extract(const QString &dest_dir, const TExtractCB &progress)
{
    next_header_ = start_;
    entries_.Clear();
    error_.clear();

    ExtractResult result;
    const TargetFolder folder(dest_dir);
    if (folder.error() != 0) {
        result.error = u"\"%1\": %2"_s.arg(dest_dir, qt_error_string(folder.error()));
        return result;
    }
    Unpacker unpacker(archive_, folder, progress);
    try {
        while (const std::optional<TTarBallItem> entry = next()) {
            // Position 0 of an entry is the one place where the callback's refusal ends the whole
            // extraction.
            result.cancelled = !unpacker.may_go_on(*entry, 0);
            if (result.cancelled)
                break;
            const QString name = QFile::decodeName(entry->archive_path);
            if (const QString reason = unpacker.unpack(*entry); !reason.isEmpty()) {
                result.skipped.append(u"\"%1\": %2"_s.arg(name, reason));
            } else if (!entry->is_directory()) {
                // cleanPath() drops the same empty and "." steps as steps_of(), so "./a" is noted
                // under the path where it was really written.
                entries_.Find(entry->archive_path)->local_path = QDir::cleanPath(dest_dir + u'/' + name);
                ++result.files;
            }
        }
    } catch (const EReadError &error) {
        // next() catches its own errors, so this one comes from an entry's content. The listing
        // ends here as well, since the stream can't be relied on behind the damage.
        error_ = QString::fromUtf8(error.what());
        next_header_.reset();
    }
    result.error = error_;
    return result;
}

/*
 * Presents a cluster's files as one seekable device. Reads and writes both go through
 * pass_pieces(), which cuts a request at the file borders and hands each piece to the matching
 * file. For reading, the constructor opens and checks all files at once; in other modes a file is
 * opened when a piece first falls in it. Sizes that grow by writing go back into the shared
 * cluster, from which size() is taken. The void stream does the same arithmetic on a number alone.
 */
#include "core/files/file_cluster_stream.h"

using namespace Qt::StringLiterals;

namespace {

std::unique_ptr<TZemFileStream> open_to_read(const QString &path, bool use_cache)
{
    constexpr qsizetype cache_size = 128 << 10;
    if (use_cache)
        return std::make_unique<TZEMCachedFileStream>(path, TFile::OpenOptions(), cache_size);
    return std::make_unique<TZemFileStream>(path);
}

} // namespace

// The slots of open_files_ match the cluster's files by index, so a file added or removed later
// would break the pairing.
TFileClusterStream::TFileClusterStream(std::shared_ptr<TFileCluster> cluster, OpenMode mode, bool use_cache)
    : cluster_(std::move(cluster)), open_files_(size_t(cluster_->files().size()))
{
    for (size_t i = 0; i < open_files_.size() && mode == ReadOnly; ++i) {
        const TFileAtom &atom = cluster_->files()[qsizetype(i)];
        const QString path = cluster_->path_of(atom);
        open_files_[i] = open_to_read(path, use_cache);
        if (!open_files_[i]->isOpen() || (!cluster_->NoSizeCheck && open_files_[i]->size() != atom.size)) {
            setErrorString(
                u"File \"%1\" has been modified or deleted, or you do not have sufficient rights to "
                "read it."_s.arg(path));
            return;
        }
    }
    // Unbuffered keeps pos() at the place where readData() has to read, which pass_pieces() relies
    // on. The device must be open before the seek below can work.
    open(mode | Unbuffered);
    if (mode & WriteOnly)
        QIODevice::seek(cluster_->size());
}

TFileClusterStream TFileClusterStream::CreateSpannedReaderStream(const QString &base_file, bool use_cache)
{
    return {std::make_shared<TFileCluster>(TFileCluster::BuildSpannedReaderFileCluster(base_file)), ReadOnly,
            use_cache};
}

TFileClusterStream TFileClusterStream::CreateSpannedWriterStream(const QString &base_file, qint64 total_size,
                                                                 qint64 part_size)
{
    // Rounds up: 250 bytes in parts of 100 need 3 files, 200 need 2. `part_size` must not be 0.
    const auto count = int((total_size + part_size - 1) / part_size);
    return {std::make_shared<TFileCluster>(
                TFileCluster::BuildSpannedWriterFileCluster(base_file, count, part_size)),
            ReadWrite};
}

bool TFileClusterStream::set_file_size(qsizetype index, qint64 size)
{
    // If the open file can't be resized, the cluster keeps its old size, so the two still agree.
    if (const auto &file = open_files_[size_t(index)]; file && !file->resize(size))
        return false;
    cluster_->set_file_size(index, size);
    // seek() clamps, so a position past the new end moves back to it.
    return seek(pos());
}

void TFileClusterStream::tolerate_errors(int count, const ErrorEvent &on_untolerated_error)
{
    errors_tolerated_ = count;
    on_untolerated_error_ = on_untolerated_error;
}

// Passes each piece to the file that it falls in.
template <class Pass>
qint64 TFileClusterStream::pass_pieces(qint64 size, bool may_grow, const Pass &pass)
{
    qint64 done = 0;
    for (qsizetype i = 0; i < std::ssize(open_files_) && done < size; ++i) {
        const TFileAtom atom = cluster_->files()[i];
        const qint64 offset = pos() + done - atom.cluster_offset;
        // Reading 80 bytes at 60 from two files of 100 takes 40 at offset 60 of the first, then 40
        // at offset 0 of the second. A write may fill a file up to max_size(), which leaves the
        // offsets of later files as they are.
        const qint64 piece = std::min(size - done, (may_grow ? atom.max_size() : atom.size) - offset);
        // A negative offset means that the file starts further on; no piece means that the
        // position lies behind what this file can give or take.
        if (offset < 0 || piece <= 0)
            continue;
        std::unique_ptr<TZemFileStream> &file = open_files_[size_t(i)];
        if (!file)
            file = TFile::RWStream(cluster_->path_of(atom), EFileShareMode::share_allow_read);
        const qint64 count = file && file->seek(offset) ? pass(*file, done, piece) : -1;
        if (count < 0) {
            setErrorString(file ? file->errorString()
                                : u"File \"%1\" can't be opened."_s.arg(cluster_->path_of(atom)));
            // Bytes that were already passed count as a success; -1 is for a call that passed
            // none.
            return done > 0 ? done : -1;
        }
        done += count;
        if (offset + count > atom.size)
            cluster_->set_file_size(i, offset + count);
        // Going on to the next file after a short piece would leave a hole in the data.
        if (count < piece)
            break;
    }
    return done;
}

qint64 TFileClusterStream::readData(char *data, qint64 size)
{
    int error = 0;
    const qint64 count = pass_pieces(size, false, [&](TZemFileStream &file, qint64 done, qint64 piece) {
        const qint64 read = file.read(data + done, piece);
        error = file.GetLastError();
        return read;
    });
    // The count goes up even without a callback, as corrupted() depends on it. `error` is still 0
    // if the file couldn't be opened or positioned, since the lambda didn't run then.
    if (count < 0 && ++errors_reported_ > errors_tolerated_ && on_untolerated_error_)
        on_untolerated_error_(error, errors_reported_);
    return count;
}

qint64 TFileClusterStream::writeData(const char *data, qint64 size)
{
    // Once the last file is at its limit, fewer bytes than asked for are taken, down to 0.
    return pass_pieces(size, true, [data](TZemFileStream &file, qint64 done, qint64 piece) {
        return file.write(data + done, piece);
    });
}

TFileClusterVoidStream::TFileClusterVoidStream(const TFileCluster &cluster) : size_(cluster.size())
{
    open(ReadWrite | Unbuffered);
}

qint64 TFileClusterVoidStream::readData(char *data, qint64 size)
{
    // seek() keeps the position within the size, so this doesn't become negative; at the end it is
    // 0.
    const qint64 count = std::min(size, size_ - pos());
    std::fill_n(data, count, '\0');
    return count;
}

qint64 TFileClusterVoidStream::writeData(const char *, qint64 size)
{
    // With 100 bytes, a write of 30 at 90 makes 120, while one at 10 changes nothing.
    size_ = std::max(size_, pos() + size);
    return size;
}

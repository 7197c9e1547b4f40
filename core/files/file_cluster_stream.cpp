#include "core/files/file_cluster_stream.h"

using namespace Qt::StringLiterals;

TFileClusterStream::TFileClusterStream(const TFileCluster &cluster, OpenMode mode)
    : cluster_(cluster), open_files_(size_t(cluster.files.size()))
{
    for (size_t i = 0; i < open_files_.size() && mode == ReadOnly; ++i) {
        const TFileAtom &atom = cluster_.files[qsizetype(i)];
        open_files_[i] = TFile::ROStream(atom.path, EFileShareMode::share_allow_readwrite, true);
        if (!open_files_[i] || open_files_[i]->size() != atom.size) {
            setErrorString(
                u"File \"%1\" has been modified or deleted, or you do not have sufficient rights to "
                "read it."_s.arg(atom.path));
            return;
        }
    }
    open(mode | Unbuffered);
    if (mode & WriteOnly)
        QIODevice::seek(cluster_.size());
}

// Passes each piece to the file that it falls in.
template <class Pass>
qint64 TFileClusterStream::pass_pieces(qint64 size, qint64 TFileAtom::*end_of_file, const Pass &pass)
{
    qint64 done = 0;
    for (size_t i = 0; i < open_files_.size() && done < size; ++i) {
        TFileAtom &atom = cluster_.files[qsizetype(i)];
        const qint64 offset = pos() + done - atom.cluster_offset;
        const qint64 piece = std::min(size - done, atom.*end_of_file - offset);
        if (offset < 0 || piece <= 0)
            continue;
        if (!open_files_[i])
            open_files_[i] = TFile::RWStream(atom.path, EFileShareMode::share_allow_read);
        const qint64 count =
            open_files_[i] && open_files_[i]->seek(offset) ? pass(*open_files_[i], done, piece) : -1;
        if (count < 0)
            return done > 0 ? done : -1;
        done += count;
        atom.size = std::max(atom.size, offset + count);
        if (count < piece)
            break;
    }
    return done;
}

qint64 TFileClusterStream::readData(char *data, qint64 size)
{
    return pass_pieces(size, &TFileAtom::size, [data](QFile &file, qint64 done, qint64 piece) {
        return file.read(data + done, piece);
    });
}

qint64 TFileClusterStream::writeData(const char *data, qint64 size)
{
    return pass_pieces(size, &TFileAtom::max_size, [data](QFile &file, qint64 done, qint64 piece) {
        return file.write(data + done, piece);
    });
}

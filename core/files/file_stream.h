#pragma once

#include "core/files/open.h"

#include <QFile>

#include <memory>

// A file opened by TFile::Open, as a QIODevice; without options, an existing file to read. An opening that
// fails leaves it closed, and GetLastError() and errorString() tell why.
class TZemFileStream : public QFile {
public:
    explicit TZemFileStream(QStringView path, const TFile::OpenOptions &options = {})
        : TZemFileStream(path, options, Unbuffered)
    {
    }
    ~TZemFileStream() override { TZemFileStream::close(); }

    // Empties or creates the file, and its folders.
    static TZemFileStream CreateToWrite(QStringView path, bool allow_sharing = false, bool no_retry = false);

    QString fileName() const override { return path_; } // absolute
    void close() override; // deletes a file that was opened with flag_delete_on_close
    // A full disk may take a part first, without a word; the second try learns the reason.
    bool flush() { return QFile::flush() || QFile::flush(); }

    int GetLastError() const { return last_error_; } // the system's number, 0 once it is open
    bool ChMod(mode_t permissions);
    bool Preallocate(qint64 size); // makes the file at least this long, with the space for it if the disk can

protected:
    TZemFileStream(QStringView path, const TFile::OpenOptions &options, OpenMode buffering);

private:
    QString path_;
    bool delete_on_close_;
    int last_error_ = 0;
};

// The same with buffers, for many small reads and writes. What close() can't write is lost: call flush()
// first and heed its answer. It can't be positioned past its end.
class TZEMCachedFileStream : public TZemFileStream {
public:
    explicit TZEMCachedFileStream(QStringView path, const TFile::OpenOptions &options = {})
        : TZemFileStream(path, options, {})
    {
    }

    bool seek(qint64 position) override;
    bool resize(qint64 size) override;

protected:
    qint64 readData(char *data, qint64 size) override;
};

namespace TFile {

// Nothing when the file can't be opened. The last two create missing folders.
std::unique_ptr<TZemFileStream> ROStream(QStringView path, EFileShareMode share, bool buffered = false);
std::unique_ptr<TZemFileStream> RWStream(QStringView path, EFileShareMode share, bool buffered = false);
std::unique_ptr<TZemFileStream> NewRWStream(QStringView path, EFileShareMode share, bool buffered = false);

} // namespace TFile

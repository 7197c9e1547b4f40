#pragma once

#include "core/files/open.h"

#include <QFile>

#include <memory>

// A file opened by TFile::Open, as a QIODevice; without options, an existing file to read. An opening that
// fails leaves it closed. After any failure, GetLastError() and errorString() tell why.
class TZemFileStream : public QFile {
public:
    explicit TZemFileStream(QStringView path, const TFile::OpenOptions &options = {});
    ~TZemFileStream() override { TZemFileStream::close(); }

    // Empties or creates the file, and its folders.
    static TZemFileStream CreateToWrite(QStringView path, bool allow_sharing = false, bool no_retry = false);
    static TZemFileStream CreateTemporary(QStringView path,
                                          bool delete_on_close); // the same, for itself alone
    // A second stream on the file, with a position of its own, that neither empties nor deletes it. It stays
    // closed where this one has locked the file.
    TZemFileStream Clone() const;

    QString fileName() const override { return path_; } // absolute
    void close() override; // deletes a file that was opened with flag_delete_on_close
    bool resize(qint64 size) override;

    int GetLastError() const { return last_error_; } // the system's number, 0 before the first failure
    quint32 io_timeout() const { return options_.timeout_ms; } // for a file that isn't ready
    void set_io_timeout(quint32 timeout_ms) { options_.timeout_ms = timeout_ms; }
    bool ChMod(mode_t permissions);
    bool Preallocate(qint64 size); // makes the file at least this long, with the space for it if the disk can

protected:
    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *data, qint64 size) override;
    bool fail(const char *context = nullptr); // keeps what errno says; always false

private:
    template <class Transfer>
    qint64 with_retries(const Transfer &transfer);

    QString path_;
    TFile::OpenOptions options_;
    int last_error_ = 0;
};

// The same with a window of the file in memory, for many small reads and writes; those of its size go past
// it. What close() can't write is lost: call write_back() first and heed its answer. It can't be positioned
// past its end.
class TZEMCachedFileStream : public TZemFileStream {
public:
    explicit TZEMCachedFileStream(QStringView path, const TFile::OpenOptions &options = {},
                                  qsizetype capacity = 32678);
    ~TZEMCachedFileStream() override { write_back(); }

    qsizetype capacity() const { return capacity_; }
    bool set_capacity(qsizetype capacity); // the size of the window; 0 stands for 32 MiB
    bool write_back();                     // what fails stays for the next time

    void close() override;
    qint64 size() const override;
    bool seek(qint64 position) override;
    bool resize(qint64 size) override;

protected:
    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    qint64 window_end() const { return window_start_ + window_.size(); }
    bool reaches(qint64 position) const { return window_start_ <= position && position <= window_end(); }
    bool restart_window(qint64 position);
    qint64 read_some(qint64 position, char *data, qint64 size);

    QByteArray window_;
    qint64 window_start_ = 0;
    qsizetype capacity_;
    bool is_dirty_ = false;
};

namespace TFile {

// Nothing when the file can't be opened. The last two create missing folders.
std::unique_ptr<TZemFileStream> ROStream(QStringView path, EFileShareMode share, bool buffered = false);
std::unique_ptr<TZemFileStream> RWStream(QStringView path, EFileShareMode share, bool buffered = false);
std::unique_ptr<TZemFileStream> NewRWStream(QStringView path, EFileShareMode share, bool buffered = false);

} // namespace TFile

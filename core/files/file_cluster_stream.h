#pragma once

#include "core/files/file_cluster.h"
#include "core/files/file_stream.h"

#include <functional>
#include <vector>

// All files of a cluster as one stream. To be read, each must be there with the size that the cluster knows;
// else the stream stays closed and errorString() names the file. To be written, they are created as they are
// needed, and writing starts at the end. No file may join or leave the cluster meanwhile.
class TFileClusterStream : public QIODevice {
public:
    TFileClusterStream(std::shared_ptr<TFileCluster> cluster, OpenMode mode, bool use_cache = true);

    static TFileClusterStream CreateSpannedReaderStream(const QString &base_file, bool use_cache = true);
    static TFileClusterStream CreateSpannedWriterStream(const QString &base_file, qint64 total_size,
                                                        qint64 part_size = TFileCluster::vob_size_limit);

    qint64 size() const override { return cluster_->size(); }
    bool seek(qint64 position) override { return QIODevice::seek(std::clamp<qint64>(position, 0, size())); }

    bool set_file_size(qsizetype index, qint64 size); // in the cluster, and of the file if it is open

    // Each failed read beyond this many marks the stream as corrupted, and is reported.
    using ErrorEvent = std::function<void(int error, int errors_reported)>;
    void tolerate_errors(int count, const ErrorEvent &on_untolerated_error = {});
    bool corrupted() const { return errors_reported_ > errors_tolerated_; }

protected:
    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    template <class Pass>
    qint64 pass_pieces(qint64 size, bool may_grow, const Pass &pass);

    const std::shared_ptr<TFileCluster> cluster_;
    std::vector<std::unique_ptr<TZemFileStream>> open_files_; // each of the cluster's, once it is open
    int errors_tolerated_ = std::numeric_limits<int>::max();
    int errors_reported_ = 0;
    ErrorEvent on_untolerated_error_;
};

// Touches no file: it only measures how long a cluster would become. It reads as zeros.
class TFileClusterVoidStream : public QIODevice {
public:
    explicit TFileClusterVoidStream(const TFileCluster &cluster);

    qint64 size() const override { return size_; }
    bool seek(qint64 position) override { return QIODevice::seek(std::clamp<qint64>(position, 0, size_)); }

protected:
    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    qint64 size_;
};

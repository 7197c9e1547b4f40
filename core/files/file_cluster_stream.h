#pragma once

#include "core/files/file_cluster.h"
#include "core/files/file_stream.h"

#include <algorithm>
#include <vector>

// All files of a cluster as one stream. To be read, each must be there with the size that the cluster knows;
// else the stream stays closed and errorString() names the file. To be written, they are created as they are
// needed, and writing starts at the end.
class TFileClusterStream : public QIODevice {
public:
    TFileClusterStream(const TFileCluster &cluster, OpenMode mode);

    qint64 size() const override { return cluster_.size(); }
    bool seek(qint64 position) override { return QIODevice::seek(std::min(position, size())); }

protected:
    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    template <class Pass>
    qint64 pass_pieces(qint64 size, qint64 TFileAtom::*end_of_file, const Pass &pass);

    TFileCluster cluster_;
    std::vector<std::unique_ptr<TZemFileStream>>
        open_files_; // one for each of the cluster's, once it is open
};

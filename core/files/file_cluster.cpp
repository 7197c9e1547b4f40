#include "core/files/file_cluster.h"

#include "core/files/file_operations.h"
#include "core/paths/file_system.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using TPath::Dot;

namespace {

struct Numbers {
    int first;
    int count;
    int digits;
};

QString padded(int number, int digits)
{
    return QString::number(number).rightJustified(digits, u'0');
}

QStringList numbered(const QString &before, Numbers numbers, const QString &after = {})
{
    QStringList names;
    for (int number = numbers.first; number < numbers.first + numbers.count; ++number)
        names += before + padded(number, numbers.digits) + after;
    return names;
}

// The names before the first that is missing.
QStringList existing(const QStringList &names)
{
    const auto missing =
        std::ranges::find_if(names, [](const QString &name) { return !TPath::FileExists(name); });
    return names.first(missing - names.begin());
}

QStringList vob_names(const QString &folder, int titleset_number, bool menu)
{
    if (titleset_number == 0)
        return {TPath::Combine(folder, u"VIDEO_TS.VOB")};
    const QString title = u"VTS_"_s + padded(titleset_number, 2) + u'_';
    return numbered(TPath::Combine(folder, title), menu ? Numbers{0, 1, 1} : Numbers{1, 9, 1}, u".VOB"_s);
}

// The path up to its last dot, and the rest.
std::pair<QString, QString> split(const QString &path)
{
    const QString extension = TPath::ExtractExtension(path, Dot::Last);
    return {path.chopped(extension.size()), extension.isEmpty() ? u"."_s : extension};
}

} // namespace

TFileCluster::TFileCluster(const QStringList &paths, qint64 max_size)
{
    for (const QString &file : paths)
        AddFileAtom(file, max_size);
}

void TFileCluster::AddFileAtom(const QString &path, qint64 max_size)
{
    const qint64 size = qint64(TPath::GetFileSize(path).value_or(0));
    const qint64 offset = files.isEmpty() ? 0 : files.last().cluster_offset + files.last().max_size;
    files += {path, offset, size, std::max(size, max_size)};
}

TFileCluster TFileCluster::BuildCluster(const QString &first_file)
{
    const QString extension = split(first_file).second.toLower();
    if (extension == u".vob")
        return BuildVobReaderCluster(first_file);
    if (extension == u".avi" && TPath::FileExists(first_file))
        return TFileCluster({first_file});
    return BuildTsReaderCluster(first_file);
}

TFileCluster TFileCluster::BuildTsReaderCluster(const QString &first_file)
{
    constexpr int most = 998;
    QStringList others = existing(numbered(first_file + u'.', {1, most, 3}));
    const auto [stem, extension] = split(first_file);
    bool is_number = false;
    const int number = extension.sliced(1).toInt(&is_number);
    if (others.isEmpty() && is_number)
        others = existing(numbered(stem + u'.', {number + 1, most, int(extension.size()) - 1}));
    return TFileCluster(QStringList(first_file) + others);
}

TFileCluster TFileCluster::BuildVobReaderCluster(const QString &vob_file)
{
    const QString name = TPath::ExtractFileName(vob_file); // VTS_01_1.VOB
    return TFileCluster(existing(
        vob_names(TPath::ExtractDirectory(vob_file), name.mid(4, 2).toInt(), name.mid(7, 1) == u"0")));
}

TFileCluster TFileCluster::BuildVobWriterCluster(const QString &folder, int titleset_number, bool menu)
{
    return TFileCluster(vob_names(folder, titleset_number, menu), 0x3FFF8000);
}

TFileCluster TFileCluster::BuildSpannedReaderFileCluster(const QString &base_name)
{
    const auto [stem, extension] = split(base_name);
    const QString before = stem + (extension.size() > 2 ? extension.chopped(2) : u"."_s);
    return TFileCluster(existing(QStringList(base_name) + numbered(before, {0, 100, 2})));
}

TFileCluster TFileCluster::BuildSpannedWriterFileCluster(const QString &base_name, int file_count,
                                                         qint64 base_size)
{
    const auto [stem, extension] = split(base_name);
    return TFileCluster(QStringList(base_name) + numbered(stem, {0, file_count - 1, 2}, extension),
                        base_size);
}

qint64 TFileCluster::size() const
{
    qint64 size = 0;
    for (const TFileAtom &file : files)
        size += file.size;
    return size;
}

QStringList TFileCluster::Check_and_fix()
{
    QStringList changes;
    TFileCluster now;
    for (const TFileAtom &file : files) {
        now.AddFileAtom(file.path, file.max_size > file.size ? file.max_size : 0);
        const QString expected = QString::number(file.size);
        const QString size = QString::number(now.files.last().size);
        if (!TPath::FileExists(file.path))
            changes += u"File \"%1\" not found: expected size %2 bytes."_s.arg(file.path, expected);
        else if (size != expected)
            changes +=
                u"File \"%1\" changed: expected size %2 bytes, got %3."_s.arg(file.path, expected, size);
    }
    *this = now;
    return changes;
}

bool TFileCluster::Delete() const
{
    return std::ranges::count_if(files,
                                 [](const TFileAtom &file) { return !TFile::Delete(file.path, 200); }) == 0;
}

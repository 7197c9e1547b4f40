/*
 * Keeps an ordered list of files that together form one stream, with the size and the start offset
 * of each. The static builders derive the names from one given name: those for readers stop at the
 * first gap in the numbering, those for writers keep all names and set a size limit. Any change to
 * the list or to a size ends in update_offsets(), so the offsets always fit the list. Sizes are
 * what the cluster last learned; Check() compares them with the disk and Check_and_fix() adopts
 * what it finds there.
 */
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

// Pads but never cuts: 7 with three digits gives "007", 1000 stays "1000".
QString padded(int number, int digits)
{
    return QString::number(number).rightJustified(digits, u'0');
}

// With "a." before and the numbers {1, 2, 3}, this gives a.001 and a.002. A count of zero or less
// gives no names.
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
    // A gap ends the run: if a.001 and a.003 exist but a.002 doesn't, only a.001 is taken.
    const auto missing =
        std::ranges::find_if(names, [](const QString &name) { return !TPath::FileExists(name); });
    return names.first(missing - names.begin());
}

QStringList vob_names(const QString &folder, int titleset_number, bool menu)
{
    // Titleset 0 has this one name, with or without `menu`. For the others, the menu is number 0
    // and the titles are 1 to 9.
    if (titleset_number == 0)
        return {TPath::Combine(folder, u"VIDEO_TS.VOB")};
    const QString title = u"VTS_"_s + padded(titleset_number, 2) + u'_';
    return numbered(TPath::Combine(folder, title), menu ? Numbers{0, 1, 1} : Numbers{1, 9, 1}, u".VOB"_s);
}

// The path up to its last dot, and the rest.
std::pair<QString, QString> split(const QString &path)
{
    // "a.ts" gives "a" and ".ts". A name without an extension gets "." as its second part, so that
    // callers can cut off the dot without a check for an empty string.
    const QString extension = TPath::ExtractExtension(path, Dot::Last);
    return {path.chopped(extension.size()), extension.isEmpty() ? u"."_s : extension};
}

} // namespace

TFileCluster::TFileCluster(const QStringList &paths, qint64 size_limit, const QString &base_dir)
    : base_dir_(base_dir.isEmpty() ? QString() : TPath::IncludeTrailingPathDelimiter(base_dir))
{
    for (const QString &file : paths)
        AddFileAtom(file, size_limit);
}

// The declared move constructor rules out copies, so no two clusters delete the same files by way
// of a copy. A cluster that was moved from has an empty list and deletes nothing.
TFileCluster::~TFileCluster()
{
    if (DeleteOnDestroy)
        Delete();
}

TFileCluster TFileCluster::BuildCluster(const QString &first_file)
{
    const QString extension = split(first_file).second.toLower();
    if (extension == u".vob")
        return BuildVobReaderCluster(first_file);
    // An .avi that doesn't exist goes on to the numbered search below.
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
    // Only when nothing like a.001.001 follows is the extension itself taken as a number: a.001
    // goes on with a.002, up to a.999. The digits are those of the extension without its dot, here
    // 3.
    if (others.isEmpty() && is_number)
        others = existing(numbered(stem + u'.', {number + 1, most, int(extension.size()) - 1}));
    // The first file stays in the list even if it is missing; its size is then 0.
    return TFileCluster(QStringList(first_file) + others);
}

TFileCluster TFileCluster::BuildVobReaderCluster(const QString &vob_file)
{
    return BuildVobSetReaderCluster(vob_file, TPath::ExtractFileName(vob_file).mid(7, 1) == u"0");
}

TFileCluster TFileCluster::BuildVobSetReaderCluster(const QString &file_of_set, bool menu)
{
    // In VIDEO_TS.VOB, these two characters are "O_", which is no number, so toInt() gives 0 and
    // vob_names() picks the name for titleset 0.
    const int titleset_number = TPath::ExtractFileName(file_of_set).mid(4, 2).toInt(); // VTS_01_1.VOB
    return TFileCluster(existing(vob_names(TPath::ExtractDirectory(file_of_set), titleset_number, menu)));
}

TFileCluster TFileCluster::BuildVobWriterCluster(const QString &folder, int titleset_number, bool menu)
{
    // The names aren't checked for existence, as the files are yet to be written. With the limit,
    // the second file starts at offset 1073709056 however little the first one holds.
    return TFileCluster(vob_names(folder, titleset_number, menu), vob_size_limit);
}

TFileCluster TFileCluster::BuildSpannedReaderFileCluster(const QString &base_name)
{
    const auto [stem, extension] = split(base_name);
    // The last two characters make way for the number: ".zip" leaves ".z", hence a.z00. An
    // extension too short for that gives a.00.
    const QString before = stem + (extension.size() > 2 ? extension.chopped(2) : u"."_s);
    // The base file is the first name checked, so without it the cluster is empty.
    return TFileCluster(existing(QStringList(base_name) + numbered(before, {0, 100, 2})));
}

TFileCluster TFileCluster::BuildSpannedWriterFileCluster(const QString &base_name, int file_count,
                                                         qint64 base_size)
{
    const auto [stem, extension] = split(base_name);
    // The base file counts as one of the files: a count of 3 gives a.zip, a00.zip and a01.zip.
    return TFileCluster(QStringList(base_name) + numbered(stem, {0, file_count - 1, 2}, extension),
                        base_size);
}

void TFileCluster::AddFileAtom(const QString &path, qint64 size_limit)
{
    InsertFileAtom(files_.size(), path, size_limit);
}

void TFileCluster::InsertFileAtom(qsizetype index, const QString &path, qint64 size_limit)
{
    const QString within = path.mid(base_dir_.size());
    // With the base "/v/", "/v/a.ts" is kept as "a.ts". "/v//a.ts" would leave "/a.ts", which is
    // absolute, so there the full path is kept.
    const bool is_within = path.startsWith(base_dir_) && TPath::IsPathRelative(within);
    files_.insert(index, {.name = is_within ? within : path, .size_limit = size_limit});
    // Comes after the insertion, since it works on the entry in the list. A missing file counts as
    // 0 bytes.
    set_file_size(index, qint64(TPath::GetFileSize(path_of(files_[index])).value_or(0)));
}

void TFileCluster::RemoveFileAtom(qsizetype index)
{
    files_.removeAt(index);
    update_offsets();
}

void TFileCluster::set_file_size(qsizetype index, qint64 size)
{
    files_[index].size = size;
    update_offsets();
}

void TFileCluster::update_offsets()
{
    qint64 offset = 0;
    for (TFileAtom &file : files_) {
        file.cluster_offset = offset;
        // Two files of 100 bytes start at 0 and 100; with a limit of 1000 they start at 0 and
        // 1000, which leaves room for the first to grow without moving the second.
        offset += file.max_size();
    }
}

QString TFileCluster::path_of(const TFileAtom &file) const
{
    return TPath::Combine(base_dir_, file.name);
}

QString TFileCluster::GetBaseDir() const
{
    if (!base_dir_.isEmpty() || files_.isEmpty())
        return base_dir_;
    const QString &first = files_.first().name;
    // Without a "/", lastIndexOf() gives -1 and the result is empty.
    return first.first(first.lastIndexOf(u'/') + 1);
}

QStringList TFileCluster::Get_FileList(bool with_size) const
{
    QStringList list;
    for (const TFileAtom &file : files_)
        list += with_size ? file.name + u',' + QString::number(file.size) : file.name;
    return list;
}

qsizetype TFileCluster::IndexAtPos(qint64 position) const
{
    // Offsets never decrease, so the search can end at the first one past the position. In the gap
    // between a file's size and its limit, no file matches.
    for (qsizetype i = 0; i < files_.size() && files_[i].cluster_offset <= position; ++i)
        if (position - files_[i].cluster_offset < files_[i].size)
            return i;
    return -1;
}

qint64 TFileCluster::size() const
{
    // Adds what the files hold, without the gaps that limits leave, so the last file may end
    // beyond this sum.
    qint64 size = 0;
    for (const TFileAtom &file : files_)
        size += file.size;
    return size;
}

bool TFileCluster::Exists() const
{
    return std::ranges::all_of(files_,
                               [this](const TFileAtom &file) { return TPath::FileExists(path_of(file)); });
}

bool TFileCluster::Check() const
{
    return std::ranges::all_of(files_, [this](const TFileAtom &file) {
        // A missing file gives no size, which equals no number, so it fails even where 0 bytes are
        // expected.
        return TPath::GetFileSize(path_of(file)) == quint64(file.size);
    });
}

QStringList TFileCluster::Check_and_fix()
{
    QStringList changes;
    for (TFileAtom &file : files_) {
        const QString path = path_of(file);
        const QString expected = QString::number(file.size);
        const std::optional<quint64> size = TPath::GetFileSize(path);
        if (!size)
            changes += u"File \"%1\" not found: expected size %2 bytes."_s.arg(path, expected);
        else if (*size != quint64(file.size))
            changes += u"File \"%1\" changed: expected size %2 bytes, got %3."_s.arg(path, expected,
                                                                                     QString::number(*size));
        // A missing file stays in the list with 0 bytes, so the indexes of the others don't shift.
        file.size = qint64(size.value_or(0));
    }
    update_offsets();
    return changes;
}

bool TFileCluster::Delete_File(qsizetype index)
{
    if (!TFile::Delete(path_of(files_[index]), 200))
        return false;
    set_file_size(index, 0);
    return true;
}

bool TFileCluster::Delete()
{
    // A failure doesn't end the loop: the remaining files are still tried, and the result only
    // tells whether all went.
    bool all_gone = true;
    for (qsizetype i = 0; i < files_.size(); ++i)
        all_gone &= Delete_File(i);
    return all_gone;
}

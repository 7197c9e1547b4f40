/*
 * Recognises the files and folder layouts of DVD and Blu-ray copies by name patterns and by
 * looking for marker files on disk. For DVDs, a title set and index, parsed from a VOB name or
 * given by the caller, go to vob_set, which spells out the files to play in order. Both questions
 * about a disc folder end in folder_with, which climbs from a path until the marker files are
 * found.
 */
#include "core/paths/disc_structures.h"

#include "core/paths/file_system.h"
#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// 8 GiB, or 8589934592 bytes; an image must be larger than this, not equal to it.
constexpr quint64 smallest_blu_ray = 8ull << 30;

bool name_matches(QStringView path, const QString &pattern)
{
    // The pattern must cover the whole file name, and case counts.
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern))
        .match(TPath::ExtractFileName(path))
        .hasMatch();
}

QStringList vob_set(const QString &folder, TPath::VobNumber number)
{
    // Title set 0 and, below, index 0 each name a single file, which is returned without checking
    // that it exists.
    if (number.ts_number == 0)
        return {TPath::PathIn(folder, u"VIDEO_TS.VOB")};
    const auto file = [&](int index) {
        return TPath::PathIn(folder, u"VTS_%1_%2.VOB"_s.arg(number.ts_number, 2, 10, QChar(u'0')).arg(index));
    };
    if (number.ts_index == 0)
        return {file(0)};
    QStringList files;
    // Stops at the first gap: with indexes 1, 2 and 4 on disk, only 1 and 2 are returned.
    for (int index = 1; index <= 9 && TPath::FileExists(file(index)); ++index)
        files += file(index);
    return files;
}

// The nearest folder, from the path upwards, that holds all these files.
std::optional<QString> folder_with(QStringView path, const QStringList &files)
{
    QString folder = TPath::path_text(TPath::native_path_or_none(path));
    for (; !folder.isEmpty(); folder = TPath::ExtractDirectory(folder))
        if (std::ranges::all_of(files, [&](const QString &file) { return TPath::FileExists(folder + file); }))
            return folder;
    return std::nullopt;
}

} // namespace

bool TPath::IsDVDVideoFile(QStringView path)
{
    return name_matches(path, u"(VIDEO_TS|VTS_\\d\\d_\\d)\\.(VOB|IFO|BUP)"_s);
}

bool TPath::IsClipInformationFile(QStringView path)
{
    return name_matches(path, u"\\d{5}\\.(CPI|clpi)"_s);
}

std::optional<TPath::VobNumber> TPath::DVDGetVobTitlesetNumber(QStringView path)
{
    // The lookahead refuses title set 00. VIDEO_TS.VOB matches with both groups unset, which
    // toInt() turns into 0 and 0, while VTS_02_3.VOB gives 2 and 3.
    static const QRegularExpression vob(u"^(?:VIDEO_TS|VTS_(?!00)(\\d\\d)_(\\d))\\.VOB$"_s,
                                        QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = vob.match(ExtractFileName(path));
    if (!match.hasMatch())
        return std::nullopt;
    return VobNumber{match.captured(1).toInt(), match.captured(2).toInt()};
}

QStringList TPath::DVDGetVobSet(QStringView path)
{
    const auto number = DVDGetVobTitlesetNumber(path);
    return number ? vob_set(ExtractDirectory(path), *number) : QStringList();
}

QStringList TPath::DVDBuildVobSet(QStringView dvd_path, int ts_number)
{
    // Any index but 0 would do here: it only makes vob_set count through the numbered files.
    return vob_set(Combine(dvd_path, u"VIDEO_TS"), {ts_number, 1});
}

std::optional<QString> TPath::IsDVDPathLikely(QStringView any_path)
{
    return folder_with(any_path, {u"/VIDEO_TS/VIDEO_TS.IFO"_s, u"/VIDEO_TS/VTS_01_0.IFO"_s});
}

std::optional<QString> TPath::IsBDPathLikely(QStringView any_path)
{
    const bool is_image = ExtractExtension(any_path, Dot::Last).compare(u".iso", Qt::CaseInsensitive) == 0;
    // An image that is too small or has no readable size goes on to the folder search below.
    if (is_image && GetFileSize(any_path).value_or(0) > smallest_blu_ray)
        return any_path.toString();
    return folder_with(any_path, {u"/BDMV/index.bdmv"_s, u"/BDMV/MovieObject.bdmv"_s});
}

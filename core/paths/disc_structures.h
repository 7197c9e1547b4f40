#pragma once

#include <QStringList>

#include <optional>

// Films as they lie on a DVD or a Blu-ray disc, or in a copy of one.
namespace TPath {

bool IsDVDVideoFile(QStringView path);        // VTS_01_1.VOB
bool IsClipInformationFile(QStringView path); // 00001.CPI

struct VobNumber {
    int ts_number; // the title set; 0 is the menu of the disc
    int ts_index;
};
std::optional<VobNumber> DVDGetVobTitlesetNumber(QStringView path);

// The files that play one after another, for one of them or for a title set of the disc.
QStringList DVDGetVobSet(QStringView path);
QStringList DVDBuildVobSet(QStringView dvd_path, int ts_number);

// The folder (or disc image) at whose top the structure lies.
std::optional<QString> IsDVDPathLikely(QStringView any_path);
std::optional<QString> IsBDPathLikely(QStringView any_path);

} // namespace TPath

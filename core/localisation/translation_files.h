#pragma once

#include "core/localisation/catalogue.h"
#include "core/localisation/translation_list.h"

// A translation is a pair of files, "Fetchora 6_fr-FR_meta.json" and "Fetchora 6_fr-FR_data.json". All of
// this is for a worker, and logs why it fails.

std::optional<QJsonObject> read_json_file(const QString &path);

// From a meta and a data object, which may be the same one.
std::optional<TTranslation> load_meta_and_data(const TranslatedSoftware &software, const QJsonObject &meta,
                                               const QJsonObject &data);
// An entry of the folder, or of the program's resources.
std::optional<TTranslation> load_available(const TranslatedSoftware &software,
                                           const TTranslationAvailable &entry);
// A later revision of a translation. Nothing for an earlier one, or another language.
std::optional<TTranslation> LoadFromFile(const TTranslation &present, const QString &path,
                                         qint64 new_revision);

QString data_file_path(const TTranslation &translation, const QString &folder);
// A data file written by hand that is in its place stays beside it as ".bak".
bool SaveToDirectory(const TTranslation &translation, const QString &folder);
bool CheckPublicTranslationPresenceInLocal(const TTranslation &translation, const QString &folder);

// Makes the folder if it is missing. A count, a date or a flag that a meta file lacks is written into it.
std::optional<TranslationList::Entries> scan_local_folder(const TranslatedSoftware &software,
                                                          const QString &folder, const QString &flag_cache);

// Makes pairs in `folder` of the files "<ini_prefix>*.ini" in `ini_path`, and gives their number. One that
// wasn't converted is never deleted, and a pair that is there already never replaced.
int convert_old_translation(const TranslatedSoftware &software, const QString &folder,
                            const QString &ini_prefix, const QString &ini_path, bool delete_ini);

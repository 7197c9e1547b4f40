#pragma once

#include "core/localisation/catalogue.h"
#include "core/localisation/translation_list.h"
#include "core/net/json_request.h"

// What is asked of the translation service, and what its answers mean. `service` is its address as
// services.json has it. Whatever is wrong with an answer is logged.

TJSONRequest list_request(const QUrl &service, const QString &soft_name, const QString &channel);
// The list among the program's resources has the same form.
TranslationList::Entries parse_list_answer(const QJsonObject &answer, ETranslationSource source);

// Nothing where the entry's address is not a safe one.
std::optional<TJSONRequest> download_request(const QUrl &service, const QString &soft_name,
                                             const TTranslationAvailable &entry);
std::optional<TTranslation> load_download_answer(const TranslatedSoftware &software,
                                                 const TTranslationAvailable &entry,
                                                 const QJsonObject &answer);

// A translator's work as it stands in the service's editor.
TJSONRequest channel_request(const QUrl &service, const QString &soft_name,
                             const TTranslationAvailable &entry);
std::optional<TTranslation> load_channel_answer(const TranslatedSoftware &software,
                                                const TTranslationAvailable &entry,
                                                const QJsonObject &answer);

#pragma once

#include "engine/model/progress_bloc.h"

// What is written down of a download, without letting out its user's secrets.

// Only its owner may read the file. With a cipher it is sealed as a whole: a secret in an address comes back
// in many members. False where that can't be done.
bool write_private_json(const QString &path, const QJsonObject &json, const TextCipher *seal);
// A damaged file stays beside its place, for whoever wants to look into it.
QJsonObject read_private_json(const QString &path, const TextCipher &open);

bool is_sealed(const QString &path);

// Takes the user's cookies and passwords out of a page's document. A download gets them anew.
void remove_secrets(QJsonObject &json, const QStringList &more_headers = {}); // by their names
// Who logs in is as secret as the password, which comes enciphered.
void encipher_names(QJsonObject &json, const TextCipher &cipher, bool keep_others);

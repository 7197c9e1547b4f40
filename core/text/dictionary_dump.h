#pragma once

#include <QStringList>
#include <QVariantMap>

// What the system has answered, for the log: a heading, and a line for each key with the kind of its value.
// Of lists and nested dictionaries it tells only the size.
QStringList nsdictionary_dump(const QVariantMap &dictionary);

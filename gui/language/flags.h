#pragma once

#include <QIcon>

class TLocaleItem;

// The flag of that code, from the system's package or else from the flag cache; the globe's where there is
// none. It is read when it is first drawn.
QIcon flag_icon(const QString &code);

// A null icon without a locale.
QIcon language_flag(const TLocaleItem *locale);

#pragma once

#include <QStringList>

class TLocaleItem;

// Puts what the locale has in place of "{lcode}", "{lang_eng}" and the like.
QString locale_format(const TLocaleItem &locale, const QString &format);

// The main locales as the source text of a PHP array, for the web services.
QString BuildPhpTable();
QStringList BuildPhpTableItem(const TLocaleItem &locale, int indent); // the lines of one of them

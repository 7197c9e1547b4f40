#pragma once

#include <QStringList>

// Sites have short and former names: a page at "youtu.be" is one of "youtube.com". A site is told as
// `site_of` tells it.
QString real_name(const QString &site);
QStringList all_names(const QString &site);

// For a page that has another name there, the site that it is of. Settings may know that with "www.".
QStringList real_addresses(const QString &page);
QStringList other_addresses(const QString &page); // under all other names

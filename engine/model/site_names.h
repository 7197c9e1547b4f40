#pragma once

#include <QStringList>

// Sites have short and former names: a page at "youtu.be" is one of "youtube.com". A site is told as
// `site_of` tells it.
QString real_name(const QString &site);
QStringList all_names(const QString &site);

// Of its site under all other names. Settings may know them with "www.".
QStringList other_addresses(const QString &page);
// Itself, or where its host only leads to a site, that site's first page.
QString page_of_real_site(const QString &page);

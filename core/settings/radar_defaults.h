#pragma once

#include <QStringList>

// What the detection of media passes over until the user decides otherwise.
namespace radar_defaults {

QStringList mime_types_excluded();
QStringList headers_removed();
QStringList files_excluded();
QStringList fragment_blacklist(); // regular expressions for whole addresses
QStringList ads_blacklist();      // parts of host names, or of addresses where they hold a "/"

} // namespace radar_defaults

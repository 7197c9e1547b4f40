#pragma once

#include <QByteArray>

// Whether a stream goes on, as its HLS playlist or DASH manifest says.
bool is_live_manifest(const QByteArray &text);

// Of a DASH manifest, with all its periods, in seconds. 0 where it doesn't tell.
double manifest_length(const QByteArray &text);
double dash_seconds(const QString &duration); // "PT1H2M3.5S"

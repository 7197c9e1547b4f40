#pragma once

#include <QByteArray>

// Whether a stream goes on, as its HLS playlist or DASH manifest says.
bool is_live_manifest(const QByteArray &text);

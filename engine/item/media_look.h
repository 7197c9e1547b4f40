#pragma once

#include "engine/item/engines.h"
#include "engine/model/media_reading.h"

// Has ffprobe read what the file holds: nothing where it is no media. The answer comes unless the owner is
// gone by then.
void look_into_file(const QString &path, const Engines &engines, QObject *owner,
                    const std::function<void(const std::optional<MediaReading> &reading)> &done);

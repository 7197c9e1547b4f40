#pragma once

#include "engine/item/item_runner.h"
#include "engine/model/media_reading.h"

// Has ffprobe read what the file holds: nothing where it is no media. That is a job with a turn of its own,
// as the order says, since a large file may lie on a slow disk; it may be cut off.
void look_into_file(
    const QString &path, const Engines &engines, ItemRunner &runner, const ItemRunner::Order &order,
    const std::function<void(EngineRunEnd end, const std::optional<MediaReading> &reading)> &done);

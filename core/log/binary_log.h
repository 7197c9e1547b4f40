#pragma once

#include "core/log/log_group.h"

#include <QByteArrayView>

// A log as a row of blocks that check themselves, one for each event.

bool begins_as_binary_log(QByteArrayView start);

QByteArray save_binary_log(const TLogGroup &group);
// Nothing for what is no such log, or only a group of one. Of a damaged one, what stands before the damage.
std::shared_ptr<TLogGroup> load_binary_log(QByteArrayView data, const QString &name, bool &is_whole);

#pragma once

#include "core/log/log_group.h"

#include <QByteArrayView>

// A log as a row of blocks that check themselves, one for each event.

QByteArray save_binary_log(const TLogGroup &root);
// Nothing for what is no such log. Of a damaged one, what stands before the damage.
std::shared_ptr<TLogGroup> load_binary_log(QByteArrayView data);

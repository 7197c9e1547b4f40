#pragma once

#include "core/log/log_group.h"

bool begins_as_text_log(QByteArrayView start);

// A log from the text file that TextLogFile made of it, newest event last or first. Nothing for any other
// file.
std::shared_ptr<TLogGroup> load_text_log(QByteArrayView content, const QString &filename);

#pragma once

#include "core/log/log_group.h"

// A log from the text file that TextLogFile made of it, newest event last or first. Nothing for any other
// file.
std::shared_ptr<TLogGroup> load_text_log(const QByteArray &content, const QString &filename);

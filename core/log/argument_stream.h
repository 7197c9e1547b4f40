#pragma once

#include "core/text/argument.h"

#include <QIODevice>

// One argument of a log entry in its stored form: a byte with the kind, then the value.

void varrec_write(QIODevice &stream, const TVarRec &argument);
// Addresses come back as numbers to show, nothing more. An unknown kind has no value.
TVarRec varrec_read(QIODevice &stream);

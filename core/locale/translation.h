#pragma once

#include "core/text/argument.h"

// Every text that a person sees passes through one of these, from any thread.
QString translate(const QString &text);
QString translate_fmt(const QString &format, const TVarRecArray &arguments); // see core/text/format.h

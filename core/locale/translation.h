#pragma once

#include "core/text/argument.h"

// Every text that a person sees passes through one of these, from any thread.
QString translate(const QString &text);
QString translate_fmt(const QString &format, const TVarRecArray &arguments); // see core/text/format.h

// Marks a text that stands in a table and passes `translate` later, so that the build finds it for
// translators.
template <class Text>
constexpr Text translatable(Text text)
{
    return text;
}

#pragma once

#include "core/text/argument.h"

#include <optional>

// Format texts come from translations and logs, so they are read by this formatter alone.
//
// A specifier is  % [index:] [-] [width] [.precision] letter,  and %% is a percent sign.
//   d  whole number       u  without a sign     x  in hexadecimal capitals; precision = least digits
//   s  text; precision = longest                p  address
//   f  float, 2 decimals unless told otherwise  n  like f, in groups of three
//   e  scientific, g  the shorter of e and f; 15 digits unless told otherwise
//   m  an amount in the user's currency
// An index counts from 0, and the next specifier goes on behind it. Width and precision may be *, which takes
// them from the arguments. Letters are read in either case. Floats have the separators of the user's locale.

// Nothing where a specifier is broken, lacks its argument or does not fit it.
std::optional<QString> format_text(QStringView format, const TVarRecArray &arguments);

// Always a text: each specifier becomes its argument in plain form, or "[arg. out of range]".
QString format_tolerant(QStringView format, const TVarRecArray &arguments);

// What format_text gives, else what format_tolerant gives.
QString format_safe(QStringView format, const TVarRecArray &arguments);

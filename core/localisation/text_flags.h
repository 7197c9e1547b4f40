#pragma once

#include "core/types/enum_set.h"

#include <QString>

#include <boost/describe/enum.hpp>

// What a translator has to know of a text. The names stand in the originals file. A tf_array is a list, in
// which each line is a string of its own. The translation of what is tf_sensitive needs a signature.
BOOST_DEFINE_ENUM_CLASS(ETranslationFlag, tf_array, tf_multiline, tf_font, tf_var_printf, tf_var_environment,
                        tf_var_dollar, tf_html, tf_keep_links, tf_markdown, tf_logging, tf_important,
                        tf_sensitive)
using ETranslationFlags = EnumSet<ETranslationFlag>;

QString AsString(ETranslationFlag flag);

// Adds the flags that the text itself shows.
ETranslationFlags AnalyseFlags(const QString &text, ETranslationFlags flags = {});

// A word of a comment in the source: "html" adds that flag, "-html" takes it away. False for an unknown one.
bool parse_flag_word(QStringView word, ETranslationFlags &flags);

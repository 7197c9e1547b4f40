/*
 * Turns texts and comment words into translation flags, and flags into readable names.
 * AnalyseFlags() only adds what patterns find in a text, whereas parse_flag_word() follows a word
 * of a source comment and can also take a flag away. The readable names are a list of their own,
 * and not all of them can be parsed back.
 */
#include "core/localisation/text_flags.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using enum ETranslationFlag;

namespace {

struct TTranslationFlagCapture {
    QStringView name;
    ETranslationFlag flag;
};

constexpr TTranslationFlagCapture flag_capture_names[] = {
    {u"array", tf_array},
    {u"multiline", tf_multiline},
    {u"font", tf_font},
    {u"printf_var", tf_var_printf},
    {u"printf", tf_var_printf},
    {u"environment_var", tf_var_environment},
    {u"environment", tf_var_environment},
    {u"dollar_var", tf_var_dollar},
    {u"dvar", tf_var_dollar},
    {u"html", tf_html},
    {u"keep_links", tf_keep_links},
    {u"markdown", tf_markdown},
    {u"log", tf_logging},
    {u"important", tf_important},
    {u"sensitive", tf_sensitive},
};

} // namespace

QString AsString(ETranslationFlag flag)
{
    // Stands in the order of the enumerators, since the value is the index; a new flag needs its
    // name at the same place.
    static constexpr QStringView names[] = {u"array",       u"multiline", u"font",      u"printf",
                                            u"environment", u"variables", u"html",      u"keep links",
                                            u"markdown",    u"logging",   u"important", u"sensitive"};
    return std::size_t(flag) < std::size(names) ? names[int(flag)].toString() : u"unknown"_s;
}

ETranslationFlags AnalyseFlags(const QString &text, ETranslationFlags flags)
{
    static const std::pair<ETranslationFlag, QRegularExpression> signs[] = {
        {tf_var_printf, QRegularExpression(uR"((?i)%(\d{1,2}:)?-?\d{0,2}(\.\d{1,2})?[duefgnmpsx])"_s)},
        {tf_var_environment, QRegularExpression(uR"(%\w+%)"_s)},
        {tf_var_dollar, QRegularExpression(uR"(\$\w)"_s)},
        {tf_html, QRegularExpression(u"<[^>]+>"_s)},
        {tf_sensitive, QRegularExpression(uR"(https?://[a-z]{1,64}\.[a-z0-9_-]{1,128}\.[a-z])"_s)},
    };
    // Signs add up: "%s costs $x" gets both tf_var_printf and tf_var_dollar.
    for (const auto &[flag, sign] : signs)
        if (text.contains(sign))
            flags.insert(flag);

    // Breaks at either end don't make a text multiline, and HTML doesn't get the flag here, so its
    // sign must be tested first.
    const QString inside = text.trimmed();
    if (!flags.contains(tf_html) && (inside.contains(u'\n') || inside.contains(u'\r')))
        flags.insert(tf_multiline);
    return flags;
}

bool parse_flag_word(QStringView word, ETranslationFlags &flags)
{
    bool removes = false;
    // Each minus turns the sense round: "-html" removes, "--html" adds again.
    for (; !word.isEmpty() && u"+- "_s.contains(word.front()); word = word.sliced(1))
        removes ^= word.front() == u'-';

    for (const auto &[name, flag] : flag_capture_names)
        if (name.compare(word.trimmed(), Qt::CaseInsensitive) == 0) {
            removes ? flags.remove(flag) : flags.insert(flag);
            return true;
        }
    return false;
}

#include "core/locale/translation.h"

#include "core/locale/translator.h"
#include "core/text/format.h"

#include <atomic>

using namespace Qt::StringLiterals;

namespace {

constinit std::atomic<std::shared_ptr<const ITranslator>> installed;

} // namespace

void set_translator(std::shared_ptr<const ITranslator> translator)
{
    installed = std::move(translator);
}

const TLocaleItem *translation_locale()
{
    const auto translator = installed.load();
    return translator ? translator->software_locale() : nullptr;
}

QString translate(const QString &text)
{
    const auto translator = installed.load();
    return translator ? translator->have_translation(text).value_or(text) : text;
}

QString translate_fmt(const QString &format, const TVarRecArray &arguments)
{
    // A translated format may not fit its arguments; the program's own ones have to.
    if (const auto translator = installed.load())
        return format_safe(translator->have_translation(format).value_or(format), arguments);
    const std::optional<QString> text = format_text(format, arguments);
    return text ? *text : u"***Format ERROR*** "_s + format;
}

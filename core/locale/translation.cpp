#include "core/locale/translation.h"

#include "core/locale/international.h"
#include "core/locale/translator.h"
#include "core/text/format.h"

#include <atomic>
#include <mutex>

using namespace Qt::StringLiterals;

namespace {

constinit std::atomic<const ITranslator *> installed = nullptr;

// Never destroyed: a worker may still translate while the program ends.
struct Kept {
    std::mutex mutex;
    QList<std::shared_ptr<const ITranslator>> translators;
    QString folder;
};

Kept &kept()
{
    static Kept *const all = new Kept;
    return *all;
}

} // namespace

void set_translator(std::shared_ptr<const ITranslator> translator)
{
    const std::lock_guard lock(kept().mutex);
    if (!kept().translators.contains(translator))
        kept().translators += translator;
    installed = translator.get();
}

const TLocaleItem *translation_locale()
{
    const ITranslator *translator = installed;
    return translator ? translator->software_locale() : nullptr;
}

const TLocaleItem &active_language_id()
{
    const TLocaleItem *locale = translation_locale();
    return locale ? *locale : get_international().user_default();
}

QString translations_folder()
{
    const std::lock_guard lock(kept().mutex);
    return kept().folder;
}

void set_translations_folder(const QString &folder)
{
    const std::lock_guard lock(kept().mutex);
    kept().folder = folder;
}

QString translate(const QString &text)
{
    const ITranslator *translator = installed;
    return translator ? translator->have_translation(text).value_or(text) : text;
}

QString translate_fmt(const QString &format, const TVarRecArray &arguments)
{
    if (const std::optional<QString> text = format_text(translate(format), arguments))
        return *text;
    // A translated format may not fit its arguments; the program's own ones have to.
    return translation_locale() ? format_safe(format, arguments) : u"***Format ERROR*** "_s + format;
}

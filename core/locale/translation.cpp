/*
 * Hands out texts in the installed language and keeps, per thread, where they came from, so that a
 * text on show can be made again in another one. set_translator publishes a pointer that any
 * thread reads without a lock, while the list under the mutex keeps its object alive. A source is
 * either an original from remember_sources or a function from with_origin, and retranslate looks
 * it up by the address of the characters. untranslated takes the same path with translate switched
 * to originals.
 */
#include "core/locale/translation.h"

#include "core/locale/international.h"
#include "core/locale/retranslation.h"
#include "core/locale/translator.h"
#include "core/text/format.h"

#include <QScopedValueRollback>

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

struct Source {
    QString text; // held, so that no other text gets its address
    QString original;
    std::function<QString()> again;
};

struct Sources {
    QHash<const QChar *, Source> by_address;
    qsizetype size_to_sweep_at = 0;
};

thread_local std::optional<Sources> sources;
constinit thread_local bool wants_originals = false;

std::optional<Source> source_of(const QString &text)
{
    if (!sources)
        return {};
    const auto found = sources->by_address.constFind(text.constData());
    return found == sources->by_address.cend() ? std::nullopt : std::optional(*found);
}

// Forgets the texts that nobody else holds any more.
void sweep()
{
    // Detached means that this entry is the only holder left.
    sources->by_address.removeIf([](const auto &entry) { return entry.value().text.isDetached(); });
    // Waiting for the number to double keeps sweeps rare: with 500 texts left the next one comes
    // at 1000.
    sources->size_to_sweep_at = 2 * sources->by_address.size();
}

// `again` gives that text in a later language.
QString with_origin(QString text, std::function<QString()> again)
{
    // A thread without sources gets its text back unrecorded, and so is an empty text.
    if (!sources || text.isEmpty())
        return text;
    if (sources->by_address.size() >= sources->size_to_sweep_at)
        sweep();
    text.detach(); // it may be one of its pieces, which has a source of its own
    sources->by_address.insert(text.constData(), {text, {}, std::move(again)});
    return text;
}

} // namespace

void set_translator(std::shared_ptr<const ITranslator> translator)
{
    const std::lock_guard lock(kept().mutex);
    if (!kept().translators.contains(translator))
        kept().translators += translator;
    // Published only after the list holds it, so that a reader never gets a pointer without an
    // owner.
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
    // A text without a translation comes back as it is. Nothing is recorded here: the address of a
    // translated text is known from remember_sources.
    return translator && !wants_originals ? translator->have_translation(text).value_or(text) : text;
}

QString translate_fmt(const QString &format, const TVarRecArray &arguments)
{
    // A translated format may not fit its arguments; the program's own ones have to.
    std::optional<QString> text = format_text(translate(format), arguments);
    if (!text)
        text = translation_locale() ? format_safe(format, arguments) : u"***Format ERROR*** "_s + format;

    // The captured copies share their characters with the caller's texts, so retranslate still
    // knows an argument by its address; one of unknown origin comes back unchanged.
    return with_origin(*std::move(text), [format, arguments] {
        TVarRecArray current = arguments;
        for (TVarRec &argument : current)
            if (auto *piece = std::get_if<QString>(&argument.value))
                *piece = retranslate(*piece);
        return translate_fmt(format, current);
    });
}

QString retranslate(const QString &text)
{
    const std::optional<Source> source = source_of(text);
    if (!source)
        return text;
    return source->again ? source->again() : translate(source->original);
}

QString untranslated(const QString &text)
{
    if (!translation_locale())
        return text;
    // Reset on leaving, even by an exception; being per thread, it does not disturb what other
    // threads translate.
    const QScopedValueRollback originals(wants_originals, true);
    return retranslate(text);
}

QString compose(const std::function<QString()> &make)
{
    // The new text is recorded with the same function, so it can follow the next change of
    // language too.
    return with_origin(make(), [make] { return compose(make); });
}

QString derive(const QString &text, const std::function<QString(const QString &)> &form)
{
    return with_origin(form(text), [text, form] { return derive(retranslate(text), form); });
}

QString join_texts(const QStringList &texts, const QString &separator)
{
    return compose([texts, separator] {
        QStringList current = texts;
        std::ranges::transform(current, current.begin(), retranslate);
        return current.join(separator);
    });
}

std::optional<QString> original_of(const QString &text)
{
    const std::optional<Source> source = source_of(text);
    // A text that is made by a function has no single original.
    return source && !source->again ? std::optional(source->original) : std::nullopt;
}

void remember_sources(const QHash<QString, QString> &texts)
{
    if (!sources)
        sources.emplace();
    for (const auto &[original, text] : texts.asKeyValueRange())
        sources->by_address.insert(text.constData(), {text, original, {}});
}

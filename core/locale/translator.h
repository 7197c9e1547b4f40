#pragma once

#include <QString>

#include <memory>
#include <optional>

class TLocaleItem;

// A language that the program can be shown in. Asked from any thread, so it must not change once it is set.
class ITranslator {
public:
    virtual ~ITranslator() = default;
    virtual const TLocaleItem *software_locale() const = 0;
    virtual std::optional<QString> have_translation(const QString &text) const = 0;
};

// From here on `translate` asks this one; null gives the program's own texts back. It is kept until the
// program ends, so that readers need no lock.
void set_translator(std::shared_ptr<const ITranslator> translator);

// The language that the program is shown in; null while it shows its own texts.
const TLocaleItem *translation_locale();
// The same, or the user's locale.
const TLocaleItem &active_language_id();

// Where translation files are; paths may name it as %TRANSLATIONS%. Empty until it is set.
QString translations_folder();
void set_translations_folder(const QString &folder);

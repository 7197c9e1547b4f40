/*
 * Turns a page's language code into the one that files carry, and that into ffmpeg's options; an
 * unknown language stays an empty string all the way and ends as no options.
 */
#include "engine/commands/sound_language.h"

#include "core/locale/international.h"
#include "engine/model/format_selection.h"

using namespace Qt::StringLiterals;

QString file_language(const QString &page_language)
{
    const TLocaleItem *locale =
        page_language.isEmpty() ? nullptr : get_international().find_lang(page_language, false);
    return locale ? locale->iso639_2_lang_code() : QString();
}

QString chosen_language(const Tydl_meta_information &information, const TProgressBloc &progress)
{
    const etarget_container target = progress.conversion.target_container;
    return file_language(chosen_offer(information, progress.user_format, target).language);
}

// "deu" gives "-metadata:s:a:0" and "language=deu", for the first sound of the output.
QStringList language_options(const QString &file_language)
{
    return file_language.isEmpty() ? QStringList()
                                   : QStringList{u"-metadata:s:a:0"_s, u"language="_s + file_language};
}

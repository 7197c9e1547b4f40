/*
 * Ties the language setting to the texts on show. Requests for lists wait in a queue and are
 * handed to the parser one at a time; when one is done, take_list() fetches missing flags, may
 * start a load and sends the next. A loaded translation comes back through apply(), which installs
 * it, sets the font, crawls the windows and then tells Qt. Until the first list is in, no load
 * starts. The program's own texts serve whenever the parser has no current translation.
 */
#include "gui/language/translation_engine.h"

#include "core/locale/locale_item.h"
#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/localisation/own_originals.h"
#include "core/log/log.h"
#include "core/net/services.h"
#include "core/settings/app_settings.h"
#include "core/settings/fetchora_settings.h"
#include "gui/language/translated_font.h"

#include <QApplication>
#include <QFontDatabase>
#include <QLibraryInfo>
#include <QStandardPaths>

using namespace Qt::StringLiterals;
using enum ETranslationSource;
using enum ETranslationParserState;

namespace {

void install(const TranslationPtr &translation)
{
    remember_sources(translation->texts());
    set_translator(translation);
}

void apply_font()
{
    // Starts from the system's font each time, so nothing of the last language's font is carried
    // over. The own text has both values empty and thus leaves the system's font as it is.
    const QFont font = translated_font(QFontDatabase::systemFont(QFontDatabase::GeneralFont),
                                       translate(/* flags: font */ u"Family=\nStyle="_s));
    if (font != QApplication::font())
        QApplication::setFont(font);
}

} // namespace

// The parser is made from own_texts_, which has taken over the originals, so own_texts_ must stay
// declared before parser_.
TTranslationEngine::TTranslationEngine(TAppSettings &settings, const Services &services,
                                       std::shared_ptr<const TNakedOriginalProvider> originals,
                                       const QString &folder_path)
    : settings_(settings),
      translator_page_(services.translator_page),
      own_texts_(std::make_shared<TTranslation>(
          TranslatedSoftware{software_name.toString(), std::move(originals), services.translation_key})),
      parser_(
          own_texts_->software(),
          {.local_path = folder_path, .service = services.translations, .flag_cache = flag_cache_folder()}),
      flags_(services.flags, flag_cache_folder())
{
    install(own_texts_);
    set_translations_folder(folder_path);
    // Else Qt's own translation decides, and our controls aren't drawn for the other direction.
    QGuiApplication::setLayoutDirection(Qt::LeftToRight);

    // Connected before the first listing is asked for below, so that its end can't be missed.
    connect(&parser_, &TTranslationParser::list_op_done, this, &TTranslationEngine::take_list);
    connect(&parser_, &TTranslationParser::translation_loaded, this, &TTranslationEngine::apply);
    connect(&flags_, &TFlagImageDictionary::OnCountryFlagNotify, this, [this](const QString &code) {
        if (flags_.state(code) == eFlagImageState::available)
            parser_.update_lang_flag(code, flags_.svg_source(code));
    });
    settings_.set_on_change(setting::lang_langid, [this](const QString &) { start_load_translation(false); });
    refresh_local_list();
}

TTranslationEngine::~TTranslationEngine()
{
    // The settings outlive this object, and the handler set in the constructor holds a pointer to
    // it.
    settings_.set_on_change(setting::lang_langid, [](const QString &) {});
    set_translator(nullptr);
}

QString TTranslationEngine::default_folder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/ZEM/Fetchora/6/lang"_L1;
}

void TTranslationEngine::refresh_local_list()
{
    list({txsrc_local_file});
}

void TTranslationEngine::refresh_list(const QString &channel)
{
    refresh_local_list();
    list({txsrc_online, channel});
}

void TTranslationEngine::list(const Listing &listing)
{
    // The same source and channel wait only once, however often they are asked for.
    if (!listings_.contains(listing))
        listings_ += listing;
    list_next();
}

void TTranslationEngine::list_next()
{
    // A listing that the parser doesn't start stays first in the queue. The end of the next list,
    // or another request, tries it again.
    if (!listings_.isEmpty() && parser_.start_list_op(listings_.first().source, listings_.first().channel))
        listings_.removeFirst();
}

void TTranslationEngine::take_list()
{
    const ETranslationParserState state = parser_.state();
    // The service is asked unbidden only as long as there is no translation at all.
    const bool is_first = !std::exchange(is_folder_listed_, true);
    if (is_first && parser_.availables().isEmpty() && !parser_.places().service.isEmpty())
        listings_ += {txsrc_online};

    if (state == tps_success_changed) {
        for (const TTranslationAvailable &entry : TranslationList::Entries(parser_.availables()))
            if (installed_flag_path(entry.lang->lang_flag_id()).isEmpty())
                flags_.start_load(entry.lang->lang_flag_id());
        emit OnTranslationListChanged();
    }
    // After the first list a load is tried even if nothing changed, since earlier requests were
    // turned away.
    if (is_first || state == tps_success_changed)
        start_load_translation(false);

    // Asked before list_next(), which takes the last listing out when it starts it. With the
    // online list still waiting, the end of the folder's list emits nothing; the end of the online
    // one does.
    if (listings_.isEmpty())
        emit lists_done(state == tps_error);
    list_next();
}

bool TTranslationEngine::start_load_translation(bool force_load)
{
    if (!is_folder_listed_)
        return false; // it follows then
    const QString lang_id = settings_.value(setting::lang_langid);
    const TranslationList::Found entry = parser_.find_or_prepare_online(lang_id);
    if (!entry) {
        parser_.unload();
        return false;
    }
    if (entry->loaded && !force_load) {
        parser_.cancel_loads(); // of another one, which was chosen in between
        return false;
    }
    parser_.start_load_op(*entry);
    return true;
}

void TTranslationEngine::apply()
{
    const TranslationPtr translation = parser_.current() ? parser_.current() : own_texts_;
    emit OnTranslationBeforeApply();
    // Must come before the font and the crawl, as both look up texts in the translation that is
    // installed. Listeners to the signal above still find the old one.
    install(translation);
    apply_font();
    if (const int failed = crawl_.crawl_application().failed_reference_count; failed > 0)
        translation_log().AddLog(LK_WARNING, u"%d texts on show could not be changed"_s, failed);
    load_qt_translation(translation->meta.locale);
    // Posted rather than sent, so it arrives once control is back in the event loop and the steps
    // here are done. It is needed even where Qt has no translation file of its own to install.
    QCoreApplication::postEvent(qApp, new QEvent(QEvent::LanguageChange));
    emit OnTranslationAfterApply();
}

// For the file dialog, the menus of text fields and the like.
void TTranslationEngine::load_qt_translation(const TLocaleItem *locale)
{
    // The old one goes first, so a language without a file for Qt falls back on Qt's built-in
    // texts instead of keeping the last language's.
    QCoreApplication::removeTranslator(&qt_translation_);
    if (locale && qt_translation_.load(QLocale(locale->platform_langid()), u"qtbase"_s, u"_"_s,
                                       QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&qt_translation_);
}

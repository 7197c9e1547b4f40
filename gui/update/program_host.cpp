/*
 * Answers what the updates ask about the program by passing it on to the engines, the translations
 * and the application. Only the proxy program is looked up here, by an object that is made on
 * first use and dropped when programs have to be found anew.
 */
#include "gui/update/program_host.h"

#include "core/locale/locale_item.h"
#include "core/localisation/translation_files.h"
#include "core/localisation/translation_parser.h"
#include "engine/programs/engines.h"
#include "gui/questions/standard_actions.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

ProgramHost::ProgramHost(Engines &engines, TTranslationParser &translations,
                         const std::function<void()> &show_log)
    : engines_(engines), translations_(translations), actions_(::standard_actions(show_log))
{
}

void ProgramHost::programs(const std::function<void(const InstalledPrograms &)> &done)
{
    // Kept between calls, so the search is set up once, though each call runs it.
    if (!proxy_) {
        proxy_.emplace(u"tarnel"_s);
        proxy_->add_search(Tknown_folder::KF_EXECUTABLE);
        proxy_->set_version_cmdline(u"--version"_s);
    }
    proxy_->which([this, done](bool) {
        // Called whether or not the proxy was found. The pointer to it holds only until
        // find_programs_again().
        done({&engines_.download_engine(), &engines_.conversion_engine(), &*proxy_});
    });
}

void ProgramHost::find_programs_again(const std::function<void()> &done)
{
    // The next programs() makes a new one, which knows nothing of the old file.
    proxy_.reset();
    engines_.find_engines(true, [done](bool) { done(); });
}

std::optional<TranslationFacts> ProgramHost::translation() const
{
    TranslationFacts facts{translations_.soft_name(), translations_.availables().size()};
    // A translation without a locale counts as none, since its language code is read from there.
    if (const TranslationPtr current = translations_.current(); current && current->meta.locale) {
        facts.current = {
            .is_public = current->is_public(),
            .has_public_copy =
                CheckPublicTranslationPresenceInLocal(*current, translations_.places().local_path),
            .soft_name = current->software().soft_name,
            .revision = current->meta.revision,
            .date = current->meta.date,
            .lang_code = current->meta.locale->language_code(),
            .channel = current->meta.channel,
        };
    }
    return facts;
}

void ProgramHost::apply_translation(const QString &path, qint64 revision,
                                    const std::function<void(bool applied)> &done)
{
    translations_.start_update_op(path, revision, done);
}

void ProgramHost::shutdown_application()
{
    // Only asks the event loop to end, so the caller still runs on.
    QCoreApplication::exit();
}

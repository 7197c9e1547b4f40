/*
 * Works through a script as one shared list of words, words_, from which each step takes what it
 * needs off the front. go_on looks up the next word as an action; standard actions are done inside
 * its loop, while the class's own actions leave the loop and come back to go_on, directly or from
 * a callback, with their success. The first failure or an empty list ends the script and calls
 * done_.
 */
#include "update/bundle/install_actions.h"

#include "core/files/directory.h"
#include "core/files/file_operations.h"
#include "core/os/process/install_package.h"
#include "core/paths/environment.h"
#include "core/paths/path_parts.h"
#include "core/tasks/while_alive.h"
#include "core/tasks/worker.h"
#include "update/bundle/unpack.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto time_to_end = 10s; // after which the installer kills us

// Takes off one pair of quotes and nothing else. A lone quote has size 1 and stays as it is, where
// slicing would ask for a negative length.
QString without_quotes(const QString &word)
{
    return word.size() >= 2 && word.startsWith(u'"') && word.endsWith(u'"') ? word.sliced(1, word.size() - 2)
                                                                            : word;
}

void remove_files(const QString &path)
{
    const QString name = TPath::ExtractFileName(path);
    if (!name.contains(u'*') && !name.contains(u'?')) {
        TFile::Delete(path, 200);
        return;
    }
    using enum EWalkThroughParsingOption;
    for (const QString &file :
         TDirectory::Walkthrough(TPath::ExtractDirectory(path), name, {}, {include_normal, include_hidden}))
        TFile::Delete(file, 200);
}

} // namespace

InstallScript::InstallScript(UpdateHost &host, TInstallerClient &installer, const ObjectLog &log)
    : host_(host),
      installer_(installer),
      log_(log),
      next_(while_alive(this, [this](bool success) { go_on(success); }))
{
}

void InstallScript::run(const QString &script, const TInstallItem &component, const Done &done)
{
    component_ = component;
    words_ = quoted_script_words(script);
    // An empty word would otherwise be taken for a parameter, and as the first one for the program
    // to run.
    words_.removeAll(QString());
    // Has to be set before go_on, which may reach the end of the script at once.
    done_ = done;
    go_on(true);
}

void InstallScript::go_on(bool success)
{
    static const std::map<QString, void (InstallScript::*)()> own_actions{
        {u"install"_s, &InstallScript::install},
        {u"sfx"_s, &InstallScript::sfx},
        {u"install_full"_s, &InstallScript::install_package},
        {u"installer"_s, &InstallScript::install_package},
        {u"auto_update"_s, &InstallScript::auto_update},
        {u"clean"_s, &InstallScript::clean},
        {u"untar"_s, &InstallScript::untar},
        {u"txapply"_s, &InstallScript::apply_translation},
    };
    const ActionTable &standard_actions = host_.standard_actions();
    // A word that neither table knows is passed over and leaves success as it was. The host's
    // table is asked first, so it wins where both have a name.
    while (success && !words_.isEmpty()) {
        const QString word = words_.takeFirst();
        if (const auto standard = find_action(standard_actions, word); standard != standard_actions.end())
            success = standard->second(words_) != EActionResult::action_error;
        else if (const auto own = own_actions.find(word); own != own_actions.end())
            return (this->*own->second)(); // which comes back here
    }
    // done_ is emptied before the call, so the callback may itself start the next script with run
    // without its new done_ being wiped.
    std::exchange(done_, nullptr)(success);
}

QStringList InstallScript::take_parameters()
{
    // The "-" is taken off as well but not returned: "a b - clean" gives a and b and leaves
    // "clean" as the next action. Without a "-" the whole rest of the script is used up.
    QStringList parameters;
    while (!words_.isEmpty()) {
        const QString word = words_.takeFirst().trimmed();
        if (word == u'-')
            break;
        parameters += word;
    }
    return parameters;
}

// After the script was cut into words, so a path stays one word whatever it holds.
QString InstallScript::with_macros(const QString &word) const
{
    // With the file /tmp/x/app.run, "$(target_dir)lib" becomes "/tmp/x/lib".
    return QString(word)
        .replace("$(target_dir)"_L1, TPath::ExtractDirectory(component_.target_path) + u'/',
                 Qt::CaseInsensitive)
        .replace("$(target_path)"_L1, component_.target_path, Qt::CaseInsensitive);
}

QString InstallScript::path_of(const QString &word) const
{
    // Macros come last, so the component's path is put in as it is and not searched for references
    // to environment variables.
    return with_macros(TPath::ResolveEnvVarReferences(without_quotes(word), true));
}

TRunWait *InstallScript::started(TRunWait *run, const QString &what)
{
    if (!run) {
        // Read before anything else, since the work of logging may change errno.
        const int error = errno;
        log_.AddLog(TLogEvent(LK_ERROR, u"\"%s\" can't be started"_s, what).add_oserror(error));
    }
    return run;
}

void InstallScript::run_program(bool elevated)
{
    const QStringList parameters = take_parameters();
    if (parameters.isEmpty())
        return go_on(false);
    const QString program = path_of(parameters.first());
    // The program leads its own argument list. The other words get macros but, unlike the program,
    // no environment variables.
    QStringList args{program};
    for (const QString &word : parameters.sliced(1))
        args += with_macros(without_quotes(word));

    // The component's file goes whether the program succeeded, failed or never started, so later
    // actions can't count on it. This waits for the process to end, as the program may be that
    // very file.
    const auto end = [this](bool success) {
        TFile::Delete(component_.target_path, 0);
        go_on(success);
    };
    const QString folder = TPath::ExtractDirectory(program);
    TRunWait *run =
        started(elevated ? run_checked_as_admin(args, folder, component_.target_path, component_.file_hash)
                         : run_args_detached(args, folder),
                program);
    if (!run)
        return end(false);
    connect(run, &TRunWait::on_process_ended, this, [this, end, program](TRunWait *ended) {
        if (ended->exit_code() != 0)
            log_.AddLog(LK_ERROR, u"\"%s\" has ended with code %d"_s, program, ended->exit_code());
        end(ended->exit_code() == 0);
    });
}

void InstallScript::install_package()
{
    // The parameters have no use here, but must be taken off so that go_on doesn't read them as
    // actions.
    take_parameters();
    const int us = int(QCoreApplication::applicationPid());
    TRunWait *run =
        started(install_pkg_as_admin(component_.target_path, component_.file_hash, us), u"pkexec"_s);
    if (!run)
        return go_on(false);
    connect(run, &TRunWait::on_authorization, this, [this, run](bool agreed) {
        // Success means that the process was authorized and is still there waiting for our end,
        // not that the package is installed. One that has already ended waits for nothing and
        // counts as a failure.
        const bool waits_for_us = agreed && run->running();
        if (!waits_for_us)
            log_.AddLog(LK_ERROR, u"\"%s\" was not accepted for installation"_s, component_.target_path);
        // Only ever switched on, so a later action can't take back the wish of an earlier one.
        wants_shutdown_ |= waits_for_us;
        go_on(waits_for_us);
    });
}

void InstallScript::auto_update()
{
    const QStringList parameters = take_parameters();
    // Without parameters the component's own file is run with "/SILENT". With "setup a b" the
    // program is setup and the arguments are "a b", in which no macros are replaced.
    const QString program = parameters.isEmpty() ? component_.target_path : path_of(parameters.first());
    const QString arguments = parameters.isEmpty() ? u"/SILENT"_s : parameters.sliced(1).join(u' ');

    // With what has gone wrong, if anything.
    const auto end = while_alive(this, [this](const QString &problem) {
        if (!problem.isEmpty())
            log_.AddLog(
                TLogEvent(LK_ERROR, u"Elevated installer failed. Details follow"_s).AddLogText(problem));
        wants_shutdown_ |= problem.isEmpty();
        go_on(problem.isEmpty());
    });
    // Holds the installer and copies of the texts but not this, so it may still be called when the
    // script is gone; end then does nothing.
    const auto hand_over = [&installer = installer_, program, arguments, end](bool fits) {
        if (!fits)
            return end(u"Elevated installer core version mismatch"_s);
        installer.launch_update(
            program, QCoreApplication::applicationFilePath(), arguments, time_to_end,
            [end](bool taken) { end(taken ? QString() : u"It has not taken the update"_s); });
    };
    installer_.set_installer_connected(true, [&installer = installer_, hand_over, end](bool connected) {
        connected ? installer.check_version(hand_over) : end(installer.start_problem());
    });
}

void InstallScript::clean()
{
    // Resolved here and copied into the job, so the worker touches no member of this object.
    QStringList paths;
    for (const QString &word : take_parameters())
        paths += path_of(word);
    const auto remove = [paths] {
        for (const QString &path : paths)
            remove_files(path);
        return true; // what stays does no harm
    };
    run_on_worker(this, remove, next_);
}

void InstallScript::untar()
{
    // Takes exactly one word, not a list. Both a "-" and the end of the script stand for the
    // file's own folder.
    const QString word = words_.isEmpty() ? u"-"_s : words_.takeFirst();
    const QString folder = path_of(word == u'-' ? u"$(target_dir)"_s : word);
    run_on_worker(this, std::bind_front(unpack_update, component_.target_path, folder, log_), next_);
}

void InstallScript::apply_translation()
{
    bool is_number = false;
    // A language pack's version has to be a whole number: "1234" passes, "1.2" fails the script.
    const qint64 revision = component_.file_version.toLongLong(&is_number);
    if (!is_number)
        return go_on(false);
    host_.apply_translation(component_.target_path, revision, next_);
}

/*
 * Keeps the program's settings in a map and mirrors them in a JSON file. Commits and applied edits
 * both end in change(), which stores the value, counts the change, starts the save timer and runs
 * the handler. The timer has a snapshot written on a single worker thread, while save() writes in
 * place and waits. Two counters, changes_ and saved_changes_, tell whether anything is unsaved.
 * load() sets values without running handlers, and an error it leaves in load_error_ keeps every
 * later save from touching the file.
 */
#include "core/settings/app_settings.h"

#include "core/files/file_content.h"
#include "core/files/file_stream.h"
#include "core/files/replacement.h"
#include "core/log/log.h"
#include "core/os/machine/program_path.h"
#include "core/paths/known_folders.h"
#include "core/paths/new_names.h"
#include "core/paths/path_parts.h"
#include "core/settings/setting_values.h"
#include "core/tasks/worker.h"
#include "core/types/value_json.h"

#include <QFileInfo>
#include <QJsonArray>
#include <QScopeGuard>

#include <sys/stat.h>

#include <cerrno>
#include <cmath>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

QString default_path()
{
    return u"%1/ZEM/%2/%3/settings.json"_s.arg(TPath::GetSpecialFolderName(Tknown_folder::KF_USER_APPDATA),
                                               QFileInfo(program_path()).completeBaseName(),
                                               QStringLiteral(FETCHORA_VERSION).section(u'.', 0, 0));
}

int write_private_file(QStringView path, QByteArrayView text)
{
    // Mode 0600: only the owner may read and write the file.
    Replacement file(path, S_IRUSR | S_IWUSR);
    file.write(text);
    return file.commit(Replacement::Until::OnDisk);
}

bool is_number(const TypeInfo &type)
{
    return type.is_ordinal() || type.kind == TTypeKind::tkFloat;
}

// The value as the type that a setting has, from the number of a spin box or of a pop-up's button too.
std::optional<TValue> converted(const TValue &value, const TypeInfo &type)
{
    // Types are compared by address, so each type must have one TypeInfo.
    if (value.type() == &type)
        return value;
    const std::optional<long double> number = number_of(value);
    if (!number || !is_number(type))
        return std::nullopt;

    TValue result(type, nullptr);
    // An ordinal is rounded to the nearest whole number, 2.6 to 3. The limit of 2^63 is checked
    // first because llrint has no defined result beyond it; written as a negation, the check also
    // turns away NaN.
    if (type.kind == TTypeKind::tkFloat)
        type.set_real(result.data(), *number);
    else if (!(std::abs(*number) < 0x1p63L) || !type.set_ordinal(result.data(), std::llrint(*number)))
        return std::nullopt;
    return result;
}

// Records that an older version wrote lack the newest fields, which then keep their defaults.
QJsonObject with_newest_fields(QJsonObject list, const TypeInfo &type)
{
    if (!type.is_array() || !type.element->is_record())
        return list;
    const auto count = qsizetype(type.element->fields.size());
    QJsonArray records = list["v"_L1].toArray();
    for (QJsonValueRef stored : records) {
        QJsonObject record = stored.toObject();
        const qsizetype stored_count = record["v"_L1].toObject().size();
        // Only a record that agrees with itself counts as old. If the type has 5 fields, "nf" 4
        // with four values is raised to 5, but "nf" 4 with three values stays as it is.
        if (record["nf"_L1] == stored_count && stored_count < count) {
            record["nf"_L1] = count;
            stored = record;
        }
    }
    list["v"_L1] = records;
    return list;
}

} // namespace

TAppSettings::TAppSettings(std::vector<TAppSettingGroup> groups, QString path,
                           std::function<void(int)> save_failed, std::chrono::milliseconds save_delay)
    : groups_(std::move(groups)),
      path_(path.isEmpty() ? default_path() : path),
      save_failed_(std::move(save_failed))
{
    for (const TAppSettingGroup &group : groups_)
        for (const SettingDescription &setting : group.settings) {
            // A key may stand in several groups and then shares one row, made from its first
            // description. The map's keys and the description pointers lead into groups_, which is
            // why that is const and this class can't be copied or moved.
            const auto known = settings_.emplace(setting.key, Setting{&setting, setting.default_value}).first;
            if (known->second.current.type() != setting.default_value.type())
                throw std::invalid_argument("Setting already exist with a different data type");
        }

    save_timer_.setSingleShot(true);
    save_timer_.setInterval(save_delay);
    save_timer_.callOnTimeout([this] { save_on_worker(); });
    writer_.setMaxThreadCount(1);
}

SettingsLoad TAppSettings::load()
{
    SettingsLoad result;
    TZemFileStream file(path_);
    // No file yet is the normal first start: the defaults hold and no error is reported.
    if (!file.isOpen() && file.GetLastError() == ENOENT)
        return result;
    const auto text = file.isOpen() ? TFile::preload_stream(file) : std::nullopt;
    if (!text) {
        // Setting load_error_ as well blocks saving, so that defaults don't overwrite a file that
        // merely couldn't be read. EIO stands for a file that opened but gave no text.
        result.error = load_error_ = file.isOpen() ? EIO : file.GetLastError();
        return result;
    }

    const std::optional<QJsonObject> stored = settings_from_file(*text);
    if (stored)
        header_ = settings_header(*stored);
    for (auto &[key, setting] : settings_) {
        if (!stored || !stored->contains(key))
            continue;
        // Reading goes into a copy of the default, so a failure halfway leaves the current value
        // untouched.
        TValue value = setting.description->default_value;
        if (tvalue_from_json(value, with_newest_fields((*stored)[key].toObject(), *value.type())))
            setting.current = value;
        else
            result.defaulted += key;
    }
    if (stored && result.defaulted.isEmpty())
        return result;

    // The next save drops what made no sense, so the file is kept as it was first.
    result.kept_as = TPath::SuggestNewFileName(TPath::PostfixFileName(path_, u".damaged"));
    // The copy has to exist before anything replaces the file. If it can't be written, load_error_
    // blocks saving and the original remains the only record.
    result.error = load_error_ = write_private_file(result.kept_as, *text);
    if (load_error_ != 0)
        result.kept_as.clear();
    // Nobody changed a value, but without this the next save would find nothing to do.
    mark_changed();
    return result;
}

void TAppSettings::save_on_worker()
{
    if (saved_changes_ == changes_)
        return;
    // Everything is captured by value, since settings may change on the main thread while the
    // worker writes.
    const auto write = [path = path_, text = file_text(false), error = load_error_] {
        return error != 0 ? error : write_private_file(path, text);
    };
    // Carries the count that belongs to the snapshot. If it was 5 and two changes came during the
    // write, saved_changes_ becomes 5 against 7, and the timer starts again.
    const auto take = [this, changes = changes_](int error) {
        if (saved_changes_ < changes) // else save() was faster
            take_written(changes, error);
    };
    run_on_worker(&save_timer_, write, take, &writer_);
}

int TAppSettings::save(bool forced)
{
    // Waits first, or an older text still being written could replace this one.
    writer_.waitForDone();
    if (saved_changes_ == changes_ && !forced)
        return 0;
    return take_written(changes_,
                        load_error_ != 0 ? load_error_ : write_private_file(path_, file_text(forced)));
}

int TAppSettings::take_written(int changes, int error)
{
    if (error == 0)
        saved_changes_ = changes;
    // Starting the timer again serves changes that came meanwhile and also repeats a failed write
    // after the same delay.
    if (saved_changes_ == changes_)
        save_timer_.stop();
    else
        save_timer_.start();
    // Success resets the remembered error. A full disk met twice, then a success, then a full disk
    // again makes two reports, not three.
    if (std::exchange(save_error_, error) != error && error != 0)
        save_failed_(error);
    return error;
}

QByteArray TAppSettings::file_text(bool with_defaults) const
{
    QJsonObject changed;
    // Settings at their default are left out, so they follow when a later program has another
    // default.
    for (const auto &[key, setting] : settings_)
        if (with_defaults || !tvalue_equals(setting.current, setting.description->default_value, false))
            changed[key] = tvalue_to_json(setting.current, true);
    return settings_to_file(changed, header_.revision, program_);
}

bool TAppSettings::commit_value(QLatin1StringView key, const TValue &value)
{
    Setting &setting = row_of(key);
    const auto own_value = converted(value, *setting.current.type());
    return own_value && setting.edited.is_empty() && change(setting, *own_value);
}

const TAppSettings::Setting &TAppSettings::row_of(QLatin1StringView key) const
{
    const auto found = settings_.find(key);
    if (found == settings_.end())
        throw std::out_of_range("No row of the settings has the key \"" +
                                std::string(key.data(), key.size()) + '"');
    return found->second;
}

bool TAppSettings::change(Setting &setting, const TValue &value)
{
    // The lock also stops a handler that commits its own setting: it gets false instead of calling
    // itself without end.
    if (setting.lock_count > 0 || tvalue_equals(setting.current, value, false))
        return false;
    setting.current = value;
    mark_changed();
    if (!setting.on_change)
        return true;

    ++setting.lock_count;
    try {
        // Runs a copy, because set_on_change() from within would destroy the function being
        // executed.
        const auto handler = setting.on_change; // it may set another one
        handler();
    } catch (const std::exception &error) {
        log_exception(error, "The handler of this setting is removed: "_L1 + setting.description->key);
        // The value stays and the change still counts as made; only the handler is lost.
        setting.on_change = {};
    }
    unlock_changes(setting.description->key);
    return true;
}

int TAppSettings::unlock_changes(QLatin1StringView key)
{
    int &count = row_of(key).lock_count;
    // One unlock too many has no effect, so it can't cancel out a later lock.
    return count = std::max(0, count - 1);
}

bool TAppSettings::pull_value(QLatin1StringView key, const std::function<void(const TValue &)> &take)
{
    if (!has_setting(key))
        return false;
    lock_changes(key);
    // The guard also undoes the lock when `take` throws.
    const auto unlock = qScopeGuard([&] { unlock_changes(key); });
    take(current_value(key));
    return true;
}

void TAppSettings::mark_changed()
{
    ++changes_;
    // A running timer isn't restarted, or steady changes would put off saving for as long as they
    // go on.
    if (!save_timer_.isActive())
        save_timer_.start();
}

const TValue &TAppSettings::edit_value(QLatin1StringView key) const
{
    const Setting &setting = row_of(key);
    return setting.edited.is_empty() ? setting.current : setting.edited;
}

bool TAppSettings::set_edit_value(QLatin1StringView key, const TValue &value)
{
    Setting &setting = row_of(key);
    std::optional<TValue> own_value = converted(value, *setting.current.type());
    // The tracker is asked only when the value differs from the one now being edited, so showing
    // it again in a control causes no call.
    if (own_value && setting.tracker && !tvalue_equals(edit_value(key), *own_value, false)) {
        if (!setting.tracker(setting.current, *own_value))
            return false;
        // The tracker may have put in a value of another type, so it is converted once more.
        own_value = converted(*own_value, *setting.current.type());
    }
    if (own_value)
        setting.edited = *own_value;
    return own_value.has_value();
}

void TAppSettings::editing_set_defaults()
{
    // Groups without a title are passed over. The defaults go in as edits, past the trackers, and
    // take effect only with editing_apply().
    for (const TAppSettingGroup &group : groups_)
        if (!group.title.isEmpty())
            for (const SettingDescription &setting : group.settings)
                set_edit_value(setting.key, setting.default_value);
}

void TAppSettings::editing_apply()
{
    for (auto &[key, setting] : settings_)
        if (const TValue edited = std::exchange(setting.edited, {}); !edited.is_empty())
            change(setting, edited);
}

void TAppSettings::editing_cancel()
{
    for (auto &[key, setting] : settings_)
        setting.edited = {};
}

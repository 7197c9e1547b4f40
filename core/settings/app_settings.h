#pragma once

#include "core/settings/setting_description.h"
#include "core/settings/settings_file.h"

#include <QStringList>
#include <QThreadPool>
#include <QTimer>

#include <algorithm>
#include <chrono>
#include <functional>
#include <map>

// What happened to a settings file that could not be read as a whole: something to tell the user.
struct SettingsLoad {
    int error = 0;         // of the system; the file stays as it is, so nothing is saved until the next start
    QString kept_as;       // the file as it was, when something in it made no sense
    QStringList defaulted; // the settings that this concerns; none when it was the whole file
};

// The settings of the program, and the file that keeps them. Lives on the main thread.
class TAppSettings {
public:
    // `save_failed` is told the system's error number, and then no more until it is another one. Without a
    // path, the file is in the program's folder among the user's data.
    TAppSettings(std::vector<TAppSettingGroup> groups, QString path, std::function<void(int)> save_failed,
                 std::chrono::milliseconds save_delay = std::chrono::seconds(10));
    Q_DISABLE_COPY_MOVE(TAppSettings)

    SettingsLoad load();
    // Changes are saved by themselves after a while, and the disk keeps only a worker waiting.
    void save_on_worker();
    // Comes back when they are on the disk, for the program's end; 0 is success. When `forced` it writes in
    // any case, and the defaults too.
    int save(bool forced = false);
    const SettingsHeader &header() const { return header_; } // of the file as it was read
    // From now on the file tells which program wrote it. The record has to outlive this object.
    void set_program(const TExeVersion *program) { program_ = program; }

    // Numbers are within their limits, whatever the file says.
    template <class T>
    T value(SettingKey<T> key) const
    {
        const Setting &setting = row_of(key.name);
        const T &current = *setting.current.template get<T>();
        if constexpr (std::is_arithmetic_v<T>)
            if (const auto &limits = setting.description->limits)
                return std::clamp(current, T(limits->minimum.value), T(limits->maximum.value));
        return current;
    }

    // False when nothing changes, and for a setting that the user is editing: theirs would replace it.
    template <class T>
    bool commit_value(SettingKey<T> key, const std::type_identity_t<T> &value)
    {
        return commit_value(key.name, TValue(value));
    }

    // Replaces the setting's former handler. It can't commit the same setting again.
    template <class T>
    void set_on_change(SettingKey<T> key, std::type_identity_t<std::function<void(const T &)>> handler)
    {
        row_of(key.name).on_change = [this, key, handler] { handler(value(key)); };
    }

    // A handler's word that its change counts only from the next start on.
    void request_restart() { need_restart_ = true; }
    bool need_restart() const { return need_restart_; }

    // The settings window and the pop-ups know a setting by its description. Numbers of any type will do.
    const std::vector<TAppSettingGroup> &groups() const { return groups_; }
    const SettingDescription &description(QLatin1StringView key) const { return *row_of(key).description; }
    bool has_setting(QLatin1StringView key) const { return settings_.contains(key); }
    const TValue &current_value(QLatin1StringView key) const { return row_of(key).current; }
    bool commit_value(QLatin1StringView key, const TValue &value);

    // Nothing is committed to a setting until each lock is undone. Both say how many there are.
    int lock_changes(QLatin1StringView key) { return ++row_of(key).lock_count; }
    int unlock_changes(QLatin1StringView key);
    // Hands out its value, which stays so during the call. False where there is no such setting.
    bool pull_value(QLatin1StringView key, const std::function<void(const TValue &)> &take);

    // What the user edits stays apart until it is applied.
    const TValue &edit_value(QLatin1StringView key) const;
    bool set_edit_value(QLatin1StringView key, const TValue &value); // false for a value of another kind
    // Hears of every edit before it is kept, may amend it, and refuses it with false.
    using Tracker = std::function<bool(const TValue &current, TValue &edited)>;
    void set_on_value_tracking(QLatin1StringView key, const Tracker &tracker)
    {
        row_of(key).tracker = tracker;
    }
    void editing_set_defaults(); // of all that the window shows
    void editing_apply();
    void editing_cancel();

private:
    struct Setting {
        const SettingDescription *description;
        TValue current;
        TValue edited = {}; // empty unless the user changed it
        std::function<void()> on_change = {};
        Tracker tracker = {};
        int lock_count = 0;
    };
    // Inlined and optimised, Qt's own "<" draws a false warning from GCC 12.
    struct KeyOrder {
        bool operator()(QLatin1StringView a, QLatin1StringView b) const { return a.compare(b) < 0; }
    };

    const Setting &row_of(QLatin1StringView key) const; // throws std::out_of_range with the key that has none
    Setting &row_of(QLatin1StringView key) { return const_cast<Setting &>(std::as_const(*this).row_of(key)); }
    bool change(Setting &setting, const TValue &value);
    void mark_changed();
    QByteArray file_text(bool with_defaults) const;
    int take_written(int changes, int error);

    const std::vector<TAppSettingGroup> groups_;
    const QString path_;
    const std::function<void(int)> save_failed_;
    std::map<QLatin1StringView, Setting, KeyOrder> settings_;
    SettingsHeader header_;
    QTimer save_timer_;
    const TExeVersion *program_ = nullptr;
    bool need_restart_ = false;
    int changes_ = 0; // so many until now
    int saved_changes_ = 0;
    int load_error_ = 0;
    int save_error_ = 0;
    QThreadPool writer_; // a single thread, so that the newest text comes last
};

#pragma once

#include "core/actions/action_script.h"

#include <QDateTime>

#include <optional>

class TBinary;

// The outside programs that an update may bring; null where there is none.
struct InstalledPrograms {
    const TBinary *download_engine = nullptr;
    const TBinary *conversion_engine = nullptr;
    const TBinary *proxy = nullptr;
};

// What the service must know to offer a language pack.
struct TranslationFacts {
    struct Current {
        bool is_public = false;
        bool has_public_copy = false; // of a translator's own: the public one is on this machine too
        QString soft_name = {};
        qint64 revision = 0;
        QDateTime date = {};
        QString lang_code = {};
        QString channel = {};
    };

    QString soft_name;
    qsizetype count = 0; // of the translations that are known
    std::optional<Current> current = {};
};

// What updates need from around them. Each `done` is called once, perhaps at once.
class UpdateHost {
public:
    virtual ~UpdateHost() = default;

    // As they are in use; the pointers are good only within `done`.
    virtual void programs(const std::function<void(const InstalledPrograms &)> &done) = 0;
    // New ones may have been put in place.
    virtual void find_programs_again(const std::function<void()> &done) = 0;

    virtual std::optional<TranslationFacts> translation() const = 0;
    // Loads the file as that revision of the translation in use, and shows it.
    virtual void apply_translation(const QString &path, qint64 revision,
                                   const std::function<void(bool applied)> &done) = 0;

    virtual const ActionTable &standard_actions() const = 0;
    virtual void shutdown_application() = 0;
};

/*
 * Declares the host through which the update code reaches the running program: its installed
 * programs, its translation, its standard actions and its end. Answers that take time come through
 * a callback.
 */
#pragma once

#include "core/os/machine/binary.h"
#include "update/bundle/update_host.h"

class Engines;
class TTranslationParser;

// Fetchora as its updates see it.
class ProgramHost : public UpdateHost {
public:
    ProgramHost(Engines &engines, TTranslationParser &translations, const std::function<void()> &show_log);

    void programs(const std::function<void(const InstalledPrograms &)> &done) override;
    void find_programs_again(const std::function<void()> &done) override;
    std::optional<TranslationFacts> translation() const override;
    void apply_translation(const QString &path, qint64 revision,
                           const std::function<void(bool applied)> &done) override;
    const ActionTable &standard_actions() const override { return actions_; }
    void shutdown_application() override;

private:
    // Borrowed, so both have to outlive the host.
    Engines &engines_;
    TTranslationParser &translations_;
    // Made once, in the constructor, so the reference handed out stays valid as long as the host.
    const ActionTable actions_;
    std::optional<TBinary> proxy_; // from the first check on, and until it may have been replaced
};

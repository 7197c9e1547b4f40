#pragma once

#include "core/files/directory.h"
#include "tests/core/files/fixture.h"
#include "update/bundle/update_host.h"

// A home of its own, and a program around the updates that only notes what is asked of it.
class FakeHost : public UpdateHost {
public:
    FakeHost()
    {
        qputenv("PATH", QFile::encodeName(home.filePath(QStringLiteral("bin"))) + ':' + search_path_);
        static const QTemporaryDir runtime_folder; // the program asks for it only once
        qputenv("XDG_RUNTIME_DIR", QFile::encodeName(runtime_folder.path()));
    }

    ~FakeHost() override { TDirectory::DelTree(home.path()); } // Qt leaves names that are no text

    void programs(const std::function<void(const InstalledPrograms &)> &done) override { done(installed); }
    void find_programs_again(const std::function<void()> &done) override
    {
        ++searches_for_programs;
        done();
    }
    std::optional<TranslationFacts> translation() const override { return translation_facts; }
    void apply_translation(const QString &, qint64 revision, const std::function<void(bool)> &done) override
    {
        notes += QStringLiteral("revision %1").arg(revision);
        done(true);
    }
    const ActionTable &standard_actions() const override { return actions_; }
    void shutdown_application() override { notes += QStringLiteral("shutdown"); }

    const QTemporaryDir home{QDir::tempPath() + QStringLiteral("/a \"home\" XXXXXX")};
    InstalledPrograms installed;
    std::optional<TranslationFacts> translation_facts;
    int searches_for_programs = 0;
    QStringList notes; // "note WORD" in a script adds one

private:
    const QByteArray search_path_ = qgetenv("PATH");
    const Home home_{home.path()};
    const ActionTable actions_{
        {QStringLiteral("note"),
         [this](QStringList &words) {
             notes += words.takeFirst();
             return EActionResult::action_completed;
         }},
        {QStringLiteral("fail"), [](QStringList &) { return EActionResult::action_error; }}};
};

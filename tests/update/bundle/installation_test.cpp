#include "tests/update/bundle/fixture.h"
#include "update/installer/installer_client.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

namespace {

class Installation : public Bundle {
protected:
    Installation()
    {
        write_file(engine, "old");
        service.add_file("tool", new_engine);
        service.offer("tool", "~/engine/tool");
    }

    QStringList engine_folder() const
    {
        return QDir(home("engine")).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }
    void expect_as_before()
    {
        EXPECT_EQ(content(engine), "old");
        EXPECT_EQ(engine_folder(), QStringList{u"tool"_s});
    }

    const QString engine = home("engine/tool");
    const QByteArray new_engine = "#!/bin/sh\n" + QByteArray(200'000, '#');
};

TEST_F(Installation, ANewEngineTakesThePlaceOfOneThatRuns)
{
    QFile::remove(engine);
    ASSERT_TRUE(QFile::copy(u"/bin/cat"_s, engine));
    QProcess running;
    running.start(engine, QStringList());
    ASSERT_TRUE(running.waitForStarted());
    write_file(engine + ".part"_L1, QByteArray(500'000, 'x')); // of a run that was killed

    EXPECT_EQ(update(), obs_updating_success) << log();
    EXPECT_EQ(statuses.mid(2),
              (QList{obs_preupdating, obs_downloading, obs_postupdating, obs_updating_success}));
    EXPECT_EQ(content(engine), new_engine);
    EXPECT_EQ(QProcess::execute(engine, {}), 0);
    EXPECT_EQ(engine_folder(), QStringList{u"tool"_s});
    EXPECT_EQ(host.searches_for_programs, 1);
    running.closeWriteChannel();
    EXPECT_TRUE(running.waitForFinished());
}

TEST_F(Installation, TheSizeMayBeVagueOrUntold)
{
    for (const auto &[fault, size] :
         {std::pair("file_no_length", "{size:tool}"), {"", "~5"}, {"file_no_length", ""}}) {
        write_file(engine, "old");
        service.set_fault(fault);
        service.offer("tool", "~/engine/tool", "file_size_0="_qba + size);
        EXPECT_EQ(update(), obs_updating_success) << log();
        EXPECT_EQ(content(engine), new_engine);
    }
}

TEST_F(Installation, AFileThatIsNotTheSignedOneLeavesAllAsItWas)
{
    const struct {
        QByteArray fault;
        QByteArray lines;
        std::string reason;
    } cases[] = {
        {"file_changed", {}, "file signature doesn't match"},
        {"file_longer", {}, "unexpected file size"},
        {"file_endless", {}, "unexpected file size"},
        {"file_error_page", {}, "Response: 503"},
        {"file_cut", {}, "unexpected end of download"},
        {{}, "file_hash_0=", "without a hash"},
        {{}, "file_hash_0=--", "without a hash"},
        {{}, "target_path_0=tool", "without a place"},
        {{}, "dl_count=", "no components"},
    };
    for (const auto &[fault, lines, reason] : cases) {
        start_anew();
        service.set_fault(fault);
        service.offer("tool", "~/engine/tool", "ok_action_0=note ran\n" + lines);
        EXPECT_EQ(update(), obs_updating_failed) << reason;
        EXPECT_THAT(log(), HasSubstr(reason));
        EXPECT_THAT(log(), Not(HasSubstr("s3cr3t")));
        expect_as_before();
    }
    EXPECT_EQ(host.notes, QStringList());
}

TEST_F(Installation, AStalledTransferEndsByItselfOrByTheUserAndTheNextTrySucceeds)
{
    service.set_fault("file_stall");
    start_anew(5s);
    EXPECT_EQ(update(), obs_updating_failed);
    EXPECT_THAT(log(), HasSubstr("timed out"));

    start_anew();
    begin_update();
    ASSERT_TRUE(wait_for([&] { return bundle->progress().total_percent() == 50; }));
    EXPECT_FALSE(bundle->reset());
    bundle->cancel();
    EXPECT_EQ(outcome(), obs_updating_failed);
    EXPECT_THAT(log(), HasSubstr("Update cancelled by user."));
    expect_as_before();

    service.set_fault({});
    EXPECT_EQ(update(), obs_updating_success);
}

TEST_F(Installation, AFullDiskLeavesTheOldEngineWhileFetchingAndWhileUnpacking)
{
    service.add_archive("pack.tar.xz", {{"tool", "new"}, {"a", new_engine}, {"z", new_engine}});
    {
        const FullDisk disk(100'000);
        EXPECT_EQ(update(), obs_updating_failed);
        expect_as_before();

        service.offer("pack.tar.xz", "~/pack.tar.xz", "ok_action_0=untar $(TARGET_DIR)engine");
        EXPECT_EQ(update(), obs_updating_failed);
        EXPECT_THAT(log(), HasSubstr("can't unpack"));
        expect_as_before();
    }
    EXPECT_EQ(update(), obs_updating_success) << log();
    EXPECT_EQ(content(engine), "new");
}

TEST_F(Installation, AnArchiveIsUnpackedIntoWhatIsThere)
{
    for (const QByteArray name : {"pack.tar.xz", "pack.tar.gz"}) {
        for (const char *file : {"engine/lib/kept", "engine/.a.old", "engine/.unpacking/of a killed run"})
            write_file(home(file), "old");
        service.add_archive(name, {{"tool", name}, {"lib/.new", "new"}});
        service.offer(name, "~/engine/" + name, "ok_action_0=untar - clean ~/engine/*.old, - note ran");
        EXPECT_EQ(update(), obs_updating_success) << log();
        EXPECT_EQ(content(engine), name);
        EXPECT_TRUE(QFileInfo(engine).isExecutable());
        EXPECT_EQ(content(home("engine/lib/kept")) + content(home("engine/lib/.new")), "oldnew");
        EXPECT_EQ(engine_folder(), (QStringList{u"lib"_s, u"tool"_s}));
    }
    EXPECT_EQ(host.notes.size(), 2);
}

TEST_F(Installation, FoldersAndFilesTakeEachOthersPlaceAndNoLinkIsFollowed)
{
    for (const char *file : {"engine/was_file", "engine/was_folder/old", "outside/kept"})
        write_file(home(file), "old");
    ASSERT_TRUE(QFile::link(home("outside"), home("engine/was_link")));
    service.add_archive("pack.tar.xz", {{"was_file/a", "1"}, {"was_folder", "2"}, {"was_link/kept", "3"}});
    service.offer("pack.tar.xz", "~/pack.tar.xz", "ok_action_0=untar ~/engine");
    EXPECT_EQ(update(), obs_updating_success) << log();
    EXPECT_EQ(content(home("engine/was_file/a")) + content(home("engine/was_folder")) +
                  content(home("engine/was_link/kept")) + content(home("outside/kept")),
              "123old");
    EXPECT_EQ(engine_folder(), (QStringList{u"tool"_s, u"was_file"_s, u"was_folder"_s, u"was_link"_s}));
}

TEST_F(Installation, AnArchiveWithMoreThanFilesLeavesTheOldEngine)
{
    const std::pair<QString, std::string> cases[] = {
        {u"ln -s tool-2 tool"_s, "It is a symbolic link"},
        {u"mkfifo tool"_s, "It is a pipe"},
        {u"echo whole >tool; tar -cf ../pack tool; ln -sf tool-2 tool"_s, "It is a symbolic link"},
    };
    for (const auto &[make, reason] : cases) {
        const QString pack =
            u"rm -rf pack pack.gz x; mkdir x; cd x; %1; tar -rf ../pack tool; gzip ../pack"_s;
        ASSERT_EQ(
            QProcess::execute(u"sh"_s, {u"-c"_s, u"cd '%1'; "_s.arg(host.home.path()) + pack.arg(make)}), 0);
        service.add_file("pack.gz", content(home("pack.gz")));
        service.offer("pack.gz", "~/fetched.gz", "ok_action_0=untar ~/engine");
        EXPECT_EQ(update(), obs_updating_failed);
        EXPECT_THAT(log(), HasSubstr("\"tool\": " + reason));
        expect_as_before();
    }
}

TEST_F(Installation, NamesInAnyEncodingAreUnpacked)
{
    const QString pack = u"cd '%1'; mkdir x; cd x; echo new >tool; touch \"$(printf '\\351')\"; "
                         "tar -czf ../pack.gz *"_s;
    ASSERT_EQ(QProcess::execute(u"sh"_s, {u"-c"_s, pack.arg(host.home.path())}), 0);
    service.add_file("pack.gz", content(home("pack.gz")));
    service.offer("pack.gz", "~/fetched.gz", "ok_action_0=untar ~/engine");
    EXPECT_EQ(update(), obs_updating_success) << log();
    EXPECT_TRUE(std::filesystem::exists(QFile(home("engine")).filesystemFileName() / "\xe9"));
}

TEST_F(Installation, ScriptsPrepareInOrderAndCloseBackwards)
{
    const QByteArray scripts =
        "pre_action=note pre\npre_action_0=note pre0\nok_action=note ok\nok_action_0=note ok0\n"
        "ko_action=note ko\nko_action_0=note ko0 fail\n";
    const struct {
        QByteArray lines;
        EOnlineBundleStatus outcome;
        QString notes;
    } cases[] = {
        {{}, obs_updating_success, u"pre pre0 ok0 ok"_s},
        {"pre_action=fail", obs_updating_failed, {}},
        {"file_size_0=1", obs_updating_failed, u"pre pre0 ko0 ko"_s},
        {"ok_action_0=fail note more", obs_updating_failed, u"pre pre0"_s},
        {"ok_action_0=txapply\nfile_version_0=12", obs_updating_success, u"pre pre0 revision 12 ok"_s},
        {"ok_action_0=txapply\nfile_version_0=new", obs_updating_failed, u"pre pre0"_s},
        {"ok_action_0=sfx", obs_updating_failed, u"pre pre0"_s},
        {"ok_action_0=sfx /bin/false", obs_updating_failed, u"pre pre0"_s},
    };
    for (const auto &[lines, expected, notes] : cases) {
        service.offer("tool", "~/engine/tool", scripts + lines);
        EXPECT_EQ(update(), expected) << lines.data();
        EXPECT_EQ(std::exchange(host.notes, {}).join(u' '), notes) << lines.data();
    }
}

TEST_F(Installation, AProgramGetsEachPathAsOneArgument)
{
    service.add_file("setup", "#!/bin/sh\nprintf '<%s>' \"$@\" > arguments");
    service.offer("setup", "~/set up",
                  R"(ok_action_0=sfx $(target_path) "two words" $(target_path) - note ran)");
    EXPECT_EQ(update(), obs_updating_success) << log();
    EXPECT_EQ(content(home("arguments")), "<two words><" + home("set up").toUtf8() + '>');
    EXPECT_FALSE(QFile::exists(home("set up")));
    EXPECT_EQ(host.notes, QStringList{u"ran"_s});
}

// With stand-ins for the installer and for the program that asks for the password.
class Elevated : public Installation {
protected:
    Elevated()
    {
        QFile::remove(installer);
        EXPECT_TRUE(QFile::link(QStringLiteral(STAND_INS "/installer.py"), installer));
        set_pkexec(agrees);
        service.offer("tool", "~/engine/tool", "ok_action_0=install $(target_path)");
    }
    ~Elevated() override
    {
        bundle.reset();
        QFile::remove(installer);
    }

    void set_pkexec(const QByteArray &script) { write_file(home("bin/pkexec"), "#!/bin/sh\n" + script); }
    QByteArray requests() const { return content(home("installer_requests")); }
    // The next installer gets this fault.
    void end_installer(const QByteArray &fault)
    {
        start_anew();
        write_file(home("installer_fault"), fault);
    }

    const QByteArray agrees = R"([ "$1" != --keep-cwd ] || shift; echo >> ~/passwords; exec "$@")";
    const QString installer = QCoreApplication::applicationDirPath() + "/zem_install_engine"_L1;
};

TEST_F(Elevated, TheInstallerDoesAllUpdatesUnderOnePasswordAndEndsWithUs)
{
    EXPECT_EQ(update(), obs_updating_success) << log();
    EXPECT_EQ(statuses.mid(2), (QList{obs_preupdating, obs_downloading, obs_updating_success}));
    EXPECT_EQ(content(engine), new_engine);
    EXPECT_THAT(log(), HasSubstr("Elevated installer report: as root"));
    EXPECT_EQ(update(), obs_updating_success);
    EXPECT_EQ(content(home("passwords")), "\n");
    bundle.reset();
    EXPECT_TRUE(wait_for([&] { return requests().endsWith("13\n"); }));
}

TEST_F(Elevated, RequestsThatAreMadeAtOnceAreServedInTheirOrder)
{
    TInstallerClient client;
    QList<EOperation_result> results;
    const auto note = [&](EOperation_result result, const QString &) { results += result; };
    client.delete_file(u"too early"_s, note);
    client.set_installer_connected(true, [&](bool) {
        client.copy_file(u"a"_s, u"é"_s, true, note);
        client.install_certificate(u"file"_s, u"name"_s, u"store"_s, note);
        client.download(u"url"_s, u"c"_s, false, {{u"Accept"_s, u"*"_s}}, note);
    });
    ASSERT_TRUE(wait_for([&] { return results.size() == 4; }));
    using enum EOperation_result;
    EXPECT_EQ(results, (QList{opres_disconnected, opres_success, opres_success, opres_success}));
    EXPECT_EQ(requests(), "2 source_path=a target_path=é shell_copy=-1\n"
                          "14 cert_path=file cert_store=store cert_cname=name\n"
                          "6 source_url=url target_path=c can_resume=0\n");
}

TEST_F(Elevated, ItsProgressIsShownAndItCanBeCancelled)
{
    end_installer("slow");
    begin_update();
    ASSERT_TRUE(wait_for([&] { return bundle->progress().total_percent() == 50; })) << log();
    bundle->cancel();
    EXPECT_EQ(outcome(), obs_updating_failed);
    EXPECT_THAT(log(), HasSubstr("Update cancelled by user."));

    end_installer({});
    set_pkexec("while :; do sleep 0.1; done"); // nobody answers
    begin_update();
    bundle->cancel();
    EXPECT_EQ(outcome(), obs_updating_failed);
    expect_as_before();
}

TEST_F(Elevated, WhateverGoesWrongEndsAsAFailureWithItsReason)
{
    const auto expect_failure = [&](const QByteArray &fault, const std::string &reason) {
        end_installer(fault);
        EXPECT_EQ(update(), obs_updating_failed) << reason;
        EXPECT_THAT(log(), HasSubstr(reason));
        expect_as_before();
    };
    expect_failure("old", "version mismatch");
    expect_failure("damaged", "opres_invalid_data");
    expect_failure("dies", "no longer responsive");
    set_pkexec("exit 126");
    expect_failure({}, "The administrator has not agreed");
    QFile::remove(installer);
    expect_failure({}, "There is no zem_install_engine");
}

TEST_F(Elevated, AFolderThatIsClosedToTheUserTakesThatRoad)
{
    ASSERT_TRUE(QFile::setPermissions(host.home.path(), QFile::Permissions(0x7777)));
    ASSERT_TRUE(QFile::setPermissions(home("engine"), QFile::Permissions(0x5555)));
    {
        const AsNobody nobody;
        EXPECT_TRUE(needs_elevation({{}, {.download_link = u"x"_s, .target_path = engine}}));
        EXPECT_FALSE(needs_elevation({{}, {.download_link = u"x"_s, .target_path = home("open/tool")}}));
    }
    QFile::setPermissions(home("engine"), QFile::Permissions(0x7755));
}

TEST_F(Elevated, ASwappedFileDoesNotRunAsAdministrator)
{
    service.add_file("setup", "#!/bin/sh\necho \"$1\" > ran");
    service.offer("setup", "~/set up", R"(ok_action_0=note first install $(target_path) "a, b" - note ran)");
    EXPECT_EQ(update(), obs_updating_success) << log();
    EXPECT_EQ(content(home("ran")), "a, b\n");
    EXPECT_FALSE(QFile::exists(home("set up")));

    QFile::remove(home("ran"));
    set_pkexec("echo '#!/bin/sh\ntouch ran' >'set up'; " + agrees); // while the password is asked for
    EXPECT_EQ(update(), obs_updating_failed);
    EXPECT_FALSE(QFile::exists(home("ran")));
}

TEST_F(Elevated, TheProgramEndsOnlyOnceItsSuccessorIsHandedOver)
{
    service.offer("tool", "~/new", "ok_action=install_full $(target_path)\ntarget_path=/no/package");
    set_pkexec("exit 126");
    EXPECT_EQ(update(), obs_updating_failed);
    service.offer("tool", "~/new", "ok_action_0=auto_update");
    EXPECT_EQ(update(), obs_updating_failed);
    EXPECT_EQ(host.notes, QStringList());

    set_pkexec(agrees);
    EXPECT_EQ(update(), obs_updating_shutdown) << log();
    EXPECT_THAT(requests().toStdString(),
                HasSubstr(u"8 installer_path=%1 exe_path=%2 kill_timeout=10000 installer_params=/SILENT\n"_s
                              .arg(home("new"), QCoreApplication::applicationFilePath())
                              .toStdString()));

    start_anew();
    service.offer("tool", "~/new", "ok_action_0=note first install_full $(target_path)");
    set_pkexec("exec tail --pid=$PPID -f /dev/null"); // as the script that waits for our end
    EXPECT_EQ(update(), obs_updating_shutdown) << log();
    EXPECT_EQ(host.notes.join(u' '), u"shutdown first shutdown"_s);
}

} // namespace

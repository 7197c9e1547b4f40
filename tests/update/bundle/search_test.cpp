#include "core/os/machine/binary.h"
#include "tests/update/bundle/fixture.h"
#include "update/bundle/check_record.h"
#include "update/online/signed_answer.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum TAutoUpdateRules;
using testing::HasSubstr;

namespace {

UpdateOffer offer_of(const QByteArray &lines)
{
    return read_offer(read_signed_answer(lines, TRSAKey())->values, u"session"_s);
}

TEST(Offer, TheProductComesFirstAndTheComponentsByTheirNumbers)
{
    const UpdateOffer offer =
        offer_of("status=HAVE_UPDATE\nupdate_flavor=version engine\ndl_count=2\nrr_version=3\n"
                 "release_note= New \nfile_size_0=~1000\nrr_version_1=4\nfile_size_1=500\n"
                 "reqd_size_1=700\ntarget_path_1=%KF_ROOT%opt\nrelease_note_1=Too");
    EXPECT_EQ(offer.status, obs_update_available);
    EXPECT_EQ(offer.flavors,
              (EUpdateFlavors{EUpdateFlavor::update_enginepack, EUpdateFlavor::update_new_version}));
    ASSERT_EQ(offer.components.size(), 3);
    const auto facts = [&](int index) {
        const TInstallItem &item = offer.components[index];
        return std::tuple(item.id, item.rr_version, item.file_size, item.approx_size, item.target_size,
                          item.target_path);
    };
    EXPECT_EQ(facts(0), std::tuple(u"session"_s, 3, 0, false, 0, QString()));
    EXPECT_EQ(facts(1), std::tuple(QString(), 3, 1000, true, 0, QString()));
    EXPECT_EQ(facts(2), std::tuple(QString(), 4, 500, false, 700, u"/opt"_s));
    EXPECT_EQ(release_notes(offer.components), u"<p>New</p><br><p>Too</p><br>"_s);

    for (const char *count : {"", "dl_count=-1", "dl_count=two", "dl_count=2000000000"})
        EXPECT_TRUE(offer_of("status=have_update\n"_qba + count).components.isEmpty()) << count;
    for (const char *lines : {"status=error", "status=what", "a=1"})
        EXPECT_EQ(offer_of(lines).status, obs_net_error) << lines;
}

TEST(UpdateRule, ACheckIsDueWhenItsTimeIsOverOrUnknown)
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const struct {
        TAutoUpdateRules rule;
        std::optional<int> hours_ago;
        bool is_due;
    } cases[] = {{UpdateRule_Daily, 23, false},    {UpdateRule_Daily, 25, true},
                 {UpdateRule_Daily, -1, true},     {UpdateRule_Daily, std::nullopt, true},
                 {UpdateRule_Weekly, 167, false},  {UpdateRule_Weekly, 169, true},
                 {UpdateRule_Monthly, 719, false}, {UpdateRule_Monthly, 721, true},
                 {UpdateRule_EachStart, 0, true},  {UpdateRule_Never, std::nullopt, false}};
    for (const auto &[rule, hours_ago, is_due] : cases) {
        const CheckRecord last{.timestamp = hours_ago ? now.addSecs(-3600 * *hours_ago) : QDateTime()};
        EXPECT_EQ(must_check_update(rule, last, now, nullptr), is_due)
            << int(rule) << ' ' << hours_ago.value_or(0);
    }
}

TEST(SignedTime, OnlyAnOlderAnswerIsRefused)
{
    const QDateTime now = QDateTime::fromSecsSinceEpoch(1'000'000);
    const CheckRecord last{.signed_at = now.addSecs(-10)};
    EXPECT_TRUE(is_out_of_date(now.addSecs(-11), last, now));
    EXPECT_FALSE(is_out_of_date(now.addSecs(-10), last, now));
    EXPECT_FALSE(is_out_of_date(now.addSecs(-11), {}, now));
    EXPECT_FALSE(is_out_of_date(now, {.signed_at = now.addYears(10)}, now)) << "that clock was wrong";
}

TEST_F(Bundle, WithoutAnAddressOrAKeyTheCheckIsSkippedAtOnce)
{
    Services without_address = service.services();
    Services without_key = service.services();
    without_address.update.clear();
    without_key.answer_key.clear();
    for (const Services &services : {without_address, without_key}) {
        TOnlineBundle off(services, host);
        off.set_mandatory(true);
        EXPECT_FALSE(off.start_check_update_avail(updatecheck_automatic));
        EXPECT_EQ(off.Status(), obs_updatecheck_ignored);
    }
}

TEST_F(Bundle, EachSearchTellsWhatIsInstalledNow)
{
    TBinary engine(u"yt-dlp"_s);
    engine.add_search(Tknown_folder::KF_USER_ROOT);
    const auto install = [&](const QByteArray &version) {
        QFile::remove(home("yt-dlp"));
        engine.which([](bool) {});
        write_file(home("yt-dlp"), "#!/bin/sh\necho " + version);
        engine.which([](bool) {});
        EXPECT_TRUE(wait_for([&] { return engine.available(); }));
    };
    host.installed.download_engine = &engine;
    bundle->set_update_rule(UpdateRule_OnceAVersion);
    bundle->set_version_map({TVersionStatus::version_release, TVersionStatus::version_beta});

    install("2023.1");
    EXPECT_EQ(check(updatecheck_automatic), obs_uptodate) << log();
    EXPECT_EQ(check(updatecheck_automatic), obs_updatecheck_ignored);
    install("2024.2");
    EXPECT_EQ(check(updatecheck_automatic), obs_uptodate);

    const QList<QJsonObject> searches = service.searches();
    ASSERT_EQ(searches.size(), 2);
    const QByteArray hash =
        QCryptographicHash::hash(content(home("yt-dlp")), QCryptographicHash::Sha1).toHex();
    for (const auto &[key, value] : QMap<QString, QString>{
             {u"t"_s, u"have_update"_s},
             {u"search"_s, u"beta,release"_s},
             {u"ProductID"_s, u"70"_s},
             {u"ydlp_v"_s, u"2024.2"_s},
             {u"ydlp_h"_s, QString::fromLatin1(hash)},
             {u"ffm6_h"_s, u"0"_s}}.toStdMap())
        EXPECT_EQ(searches.last()[key].toString(), value);
    // The README tells operators and users of each of these.
    EXPECT_EQ(
        searches.last().keys().join(u' '),
        u"ComputerName ComputerUID ExeHash FileVersion LocaleID PlatformID ProductID Target ffm6_h ffm6_v "
        "os_arch os_build os_major os_minor os_name os_platform os_sp_major os_sp_minor rr_version search "
        "sys_locale t target_directory tarn_h tarn_v usr_locale ydlp_h ydlp_v"_s);
}

TEST_F(Bundle, AnAnswerIsRememberedAndNotAskedForAgainAndAgain)
{
    host.translation_facts = {u"Fetchora 6"_s, 2, {{.is_public = true, .revision = 7, .lang_code = u"fr"_s}}};
    EXPECT_EQ(check(updatecheck_lang_pack), obs_uptodate);
    EXPECT_EQ(statuses, (QList{obs_checking_update, obs_uptodate}));
    EXPECT_EQ(service.searches().value(0)["translation_rev"_L1].toString(), u"7"_s);
    EXPECT_EQ(check(), obs_updatecheck_ignored);

    start_anew();
    bundle->set_update_rule(UpdateRule_Daily);
    EXPECT_EQ(check(updatecheck_automatic), obs_updatecheck_ignored);
    write_file(state_file_path(), "[update]\ntimestamp=yesterday\n\x01\xff");
    EXPECT_EQ(check(updatecheck_automatic), obs_uptodate);

    bundle->set_update_rule(UpdateRule_Never);
    bundle->set_mandatory(true);
    EXPECT_EQ(check(updatecheck_automatic), obs_uptodate);
    EXPECT_EQ(service.searches().size(), 3);
}

TEST_F(Bundle, AnAnswerThatIsNotTheOperatorsDoesNothingAndALaterCheckWorks)
{
    service.set_answer("status=have_update\nupdate_flavor=engine\ndl_count=0\npre_action=note ran");
    for (const QByteArray fault : {"unsigned", "other_key", "changed_byte", "line_behind", "error_page",
                                   "endless", "cut", "stall", "drip"}) {
        const bool is_slow = fault == "stall" || fault == "drip";
        start_anew(is_slow ? 1s : 60s);
        bundle->set_update_rule(UpdateRule_FullAuto);
        service.set_fault(fault);
        EXPECT_EQ(check(updatecheck_automatic), obs_net_error) << fault.data();
        EXPECT_THAT(log(), HasSubstr(is_slow || fault == "cut" ? "not responding" : "invalid/unsigned"))
            << fault.data();
    }
    EXPECT_EQ(host.notes, QStringList());
    EXPECT_FALSE(QFile::exists(state_file_path()));

    start_anew();
    service.set_fault("cut");
    EXPECT_EQ(check(), obs_net_error);
    service.set_fault("stall");
    bundle->reset();
    const qsizetype searches = service.searches().size();
    bundle->start_check_update_avail(updatecheck_software);
    ASSERT_TRUE(wait_for([&] { return service.searches().size() > searches; }));
    bundle->cancel();
    EXPECT_EQ(bundle->Status(), obs_ready);
    service.set_fault({});
    EXPECT_EQ(check(), obs_update_available);
}

TEST_F(Bundle, OnlyTheRuleOrNecessityInstallsWithoutAsking)
{
    service.set_answer("status=have_update\nupdate_flavor=engine\ndl_count=0\nok_action=note ran");
    EXPECT_EQ(check(updatecheck_automatic), obs_update_available);
    start_anew();
    bundle->set_update_rule(UpdateRule_FullAuto);
    EXPECT_EQ(check(updatecheck_automatic), obs_updating_success);
    EXPECT_EQ(check(updatecheck_software), obs_update_available);
    bundle->set_update_rule(UpdateRule_Never);
    bundle->set_mandatory(true);
    EXPECT_EQ(check(updatecheck_automatic), obs_updating_success);
    EXPECT_EQ(host.notes.size(), 2);
}

} // namespace

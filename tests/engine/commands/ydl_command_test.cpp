#include "engine/commands/ydl_command.h"
#include "tests/engine/model/recorded.h"
#include "tests/print.h"

#include <QJsonObject>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

namespace {

const EngineAbilities abilities;

// The lines of the private file, without its first.
QStringList private_lines(const YdlRequest &ydl)
{
    return QString::fromUtf8(private_config(ydl, abilities)).split(u'\n', Qt::SkipEmptyParts).mid(1);
}

std::string download(const char *document, const QString &format, const TProgressBloc &changes = {},
                     const YdlDownload &options = {})
{
    TProgressBloc progress = changes;
    progress.user_format = format;
    if (progress.workfile_path.isEmpty())
        progress.workfile_path = u"/temp/id.mp4"_s;
    const YdlRequest ydl{.request = {.url = u"http://site/page"_s}};
    return download_arguments(ydl, options, recorded_information(document), progress, abilities)
        .join(u' ')
        .toStdString();
}

TEST(PrivateConfig, NothingInASecretBecomesAnOption)
{
    const YdlRequest ydl{
        .request = {.headers =
                        u"Cookie:a='b'\r\n:method:GET\r\n--exec rm\r\nOrigin:it's '--exec' \"rm\" \\ # é"_s},
        .referer = u"http://site/"_s};
    EXPECT_EQ(private_config(ydl, abilities), R"(# coding: utf-8
'--add-headers=Origin:it'"'"'s '"'"'--exec'"'"' "rm" \ # é'
'--add-headers=Referer:http://site/'
)");
}

TEST(PrivateConfig, NamesTheCookiesButNoLogin)
{
    using enum ECredentialType;
    TCredential credential{.credential_type = ct_cookies_from_browser,
                           .cookies_browser = u"firefox"_s,
                           .browser_data_dir = u"/home/me/profile"_s,
                           .username = u"jo"_s,
                           .netrc_command = u"pass show site"_s};
    const auto lines = [&] { return private_lines({.request = {.credential = credential}}); };
    EXPECT_EQ(lines(), QStringList(u"'--cookies-from-browser=firefox:/home/me/profile'"_s));
    EXPECT_TRUE(login_parameters(credential).isEmpty());
    credential.cookies_file = u"/run/cookies"_s;
    EXPECT_EQ(lines(), QStringList(u"'--cookies=/run/cookies'"_s));
    credential.cookies_file.clear();

    credential.credential_type = ct_username_password;
    EXPECT_EQ(lines(), QStringList());
    EXPECT_EQ(login_parameters(credential), (QJsonObject{{u"username"_s, u"jo"_s}}));
    credential.credential_type = ct_netrc;
    EXPECT_EQ(login_parameters(credential),
              (QJsonObject{{u"netrc_cmd"_s, u"pass show site"_s}, {u"usenetrc"_s, true}}));
}

TEST(PrivateConfig, HoldsAnAddressWithALogin)
{
    const YdlRequest ydl{.request = {.url = u"https://me:pw@site/clip"_s}};
    EXPECT_EQ(private_lines(ydl), QStringList(u"'https://me:pw@site/clip'"_s));
    EXPECT_FALSE(info_arguments(ydl, metainfo_download).join(u' ').contains("pw"_L1));
}

TEST(InfoArguments, AskForOnePageOrAPlaylist)
{
    YdlRequest ydl{.request = {.url = u"--exec"_s}, .private_config = u"/run/private"_s};
    const auto arguments = [&](eMetainfoType type) { return info_arguments(ydl, type).join(u' '); };
    EXPECT_EQ(arguments(metainfo_download), u"--ignore-config --config-locations /run/private "
                                            "--dump-single-json --flat-playlist --no-playlist -- --exec"_s);
    EXPECT_EQ(arguments(metainfo_playlist), u"--ignore-config --config-locations /run/private "
                                            "--dump-single-json --flat-playlist --yes-playlist -- --exec"_s);
    ydl = {.request = {.url = u"http://site/clip"_s}, .extra_params = {antibot_parameter}};
    EXPECT_EQ(arguments(metainfo_autosub_infos),
              u"--ignore-config --extractor-args=youtube:player_client=all --dump-single-json "
              "--flat-playlist --no-playlist --write-auto-subs -- http://site/clip"_s);
}

TEST(DownloadArguments, NameTheStreamsAndWhatToTakeWhenTheyAreGone)
{
    EXPECT_THAT(
        download("dash.json", u"0+2"_s),
        HasSubstr(
            R"(-f b*[format_id="0"][height=360]+b*[format_id="2"]/bv*[height<=?360]+ba/b[height<=?360]/wv*+ba/w --abort)"));
    EXPECT_THAT(download("dash.json", u"2"_s), HasSubstr(R"(-f b*[format_id="2"]/ba/b --abort)"));
    EXPECT_THAT(download("plain.json", {}), HasSubstr(R"(-f b*[format_id="mp4"]/bv*+ba/b --abort)"));

    TProgressBloc sound;
    sound.conversion.set_target(tgc_mp3);
    EXPECT_THAT(download("dash.json", u"0+2"_s, sound), HasSubstr(R"(-f b*[format_id="2"]/ba/b --abort)"));
}

TEST(DownloadArguments, MakeTheWorkingFile)
{
    TProgressBloc progress;
    progress.workfile_path = u"/my 100% folder/id.mkv"_s;
    EXPECT_THAT(download("dash.json", u"0+2"_s, progress),
                HasSubstr("-o /my 100%% folder/id.%(ext)s --merge-output-format mkv "));
    EXPECT_THAT(download("dash.json", u"0+2"_s), HasSubstr("--merge-output-format mp4/mkv "));
    EXPECT_THAT(download("dash.json", u"0"_s), Not(HasSubstr("--merge-output-format")));

    Tydl_meta_information pieces = recorded_information("dash.json");
    for (Tydl_stream_spec &stream : pieces.streams) {
        stream.ext = u"mp4"_s;
        stream.protocol = u"m3u8_native"_s;
    }
    progress.workfile_path = u"/temp/id.mp4"_s;
    progress.user_format = u"0+2"_s;
    EXPECT_THAT(download_arguments({}, {}, pieces, progress, abilities).join(u' ').toStdString(),
                HasSubstr("--merge-output-format mp4 "));
}

TEST(DownloadArguments, ReuseTheDocumentInPlaceOfTheAddress)
{
    EXPECT_THAT(download("plain.json", {}), EndsWith(" -- http://site/page"));
    const std::string reused = download("plain.json", {}, {}, {.info_json = u"/temp/id.info"_s});
    EXPECT_THAT(reused, EndsWith("|%(progress.postprocessor)s --load-info-json /temp/id.info"));
    EXPECT_THAT(reused, Not(HasSubstr("http://site/page")));

    // yt-dlp would go on by itself after a lost piece, and from the wrong place.
    EXPECT_THAT(download("dash.json", u"0+2"_s, {}, {.info_json = u"/temp/id.info"_s}),
                EndsWith(" -- http://site/page"));
}

} // namespace

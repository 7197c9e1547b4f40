#include "tests/end_to_end/engine/site_test.h"

namespace {

// The site wants to know "jo" with the password "right".
class Logins : public SiteTest {
protected:
    Logins()
    {
        serve(u"members"_s, {{u"formats"_s, formats({u"small.mp4"_s})}});
        server.special["/pages/members"] =
            [this, page = server.special["/pages/members"]](const HttpRequest &request) {
                logins += request.headers.value("x-login");
                return logins.last() == "jo:right" ? page(request) : refusal("403 Forbidden");
            };
    }

    void set_password(const QString &password)
    {
        TCredential credential{.friendly_name = u"site"_s, .match_string = u"127.0.0.1"_s};
        credential.credential_type = ECredentialType::ct_username_password;
        credential.username = u"jo"_s;
        credential.password = password;
        repo.credentials().add_credential(credential, true);
    }

    QByteArrayList logins; // that were sent
};

TEST_F(Logins, OfTheSettingsAreTakenAsTheyAreWhenTheyAreNeeded)
{
    set_password(u"wrong"_s);
    Tvideo_downloader &item = open(u"members"_s);
    item.start_get_infos();
    ASSERT_TRUE(eventually([&] { return item.state() == yst_info_failed; }));
    EXPECT_EQ(item.download_stop_reason(), ydsr_auth_error);
    EXPECT_EQ(logins.last(), "jo:wrong");
    const ItemRecordPtr stored = repo.surroundings().storage.load(item.download_id());
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->state, yst_info_failed)
        << "or each start would try again, until the site locks the account";

    repo.credentials() = {};
    item.reset_error_state(true);
    ASSERT_TRUE(eventually([&] { return item.state() == yst_info_failed; }));
    EXPECT_EQ(logins.last(), "") << "it was removed";

    set_password(u"right"_s);
    item.reset_error_state(true);
    EXPECT_TRUE(reaches(item, yst_info_avail));
}

TEST_F(Logins, OfAPlaylistServeItsTitles)
{
    const QJsonObject entry{
        {u"_type"_s, u"url"_s}, {u"url"_s, address(u"pages/members"_s)}, {u"duration"_s, 3}};
    serve(u"list"_s, {{u"_type"_s, u"playlist"_s}, {u"entries"_s, QJsonArray{entry}}});
    Tvideo_downloader &playlist = analysed(u"list"_s);
    TCredential credential;
    credential.credential_type = ECredentialType::ct_username_password;
    credential.username = u"jo"_s;
    credential.password = u"right"_s;
    Tvideo_downloader &title = *playlist.list_children().first();
    title.set_user_wanted(true);
    ASSERT_TRUE(eventually([&] { return title.state() == yst_info_failed; }));
    ASSERT_TRUE(playlist.update_credentials(credential));
    title.reset_error_state(true);
    EXPECT_TRUE(reaches(title, yst_info_avail));
}

TEST_F(Logins, GoToTheHostThatAsksForHttpBasicAndToNoOther)
{
    HttpServer elsewhere([&](const HttpRequest &request) { return server.file(request); });
    server.special["/private.html"] = [&](const HttpRequest &request) {
        if (request.headers.value("authorization") != "Basic " + QByteArray("jo:right").toBase64())
            return http_answer("401 Unauthorized",
                               "WWW-Authenticate: Basic realm=\"x\"\r\nContent-Length: 0\r\n", {});
        return http_ok("<title>Private</title><meta property='og:image' content='" +
                       elsewhere.url(u"/picture.jpg"_s).toEncoded() + "'><video src='moved.mp4'></video>");
    };
    server.special["/moved.mp4"] = [&](const HttpRequest &) {
        const QString other =
            elsewhere.url(u"/small.mp4"_s).toString().replace("127.0.0.1"_L1, "localhost"_L1);
        return http_answer("302 Found", "Location: " + other.toUtf8() + "\r\nContent-Length: 0\r\n", {});
    };
    set_password(u"right"_s);
    Tvideo_downloader &item = add(u"private.html"_s);
    item.set_autostart(true);
    // An older yt-dlp would send it along with a redirection, so it gets none.
    const bool is_safe = repo.surroundings().engines.abilities().ydl_keeps_logins();
    ASSERT_TRUE(eventually([&] { return item.state() == (is_safe ? yst_done : yst_info_failed); }));
    EXPECT_NE(elsewhere.requests.isEmpty(), is_safe);
    for (const HttpRequest &request : elsewhere.requests)
        EXPECT_EQ(request.headers.value("authorization"), "");
    EXPECT_FALSE(content(item.metainfo_path()).contains("jo:right"));
    EXPECT_EQ(story(item).find("jo:right"), std::string::npos) << story(item);
}

} // namespace

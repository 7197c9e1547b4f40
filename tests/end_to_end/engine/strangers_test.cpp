#include "tests/end_to_end/engine/site_test.h"

// A page names addresses of hosts that its secrets are not for.

namespace {

class Strangers : public SiteTest {
protected:
    QString elsewhere(const QString &file) const
    {
        QUrl url = stranger.url(u'/' + file);
        url.setHost(u"localhost"_s); // for cookies another port would not be another host
        return url.toString();
    }

    static QByteArrayList secrets_of(const HttpRequest &request)
    {
        QByteArrayList names{"authorization", "cookie", "x-auth-token", "x-own"};
        names.removeIf([&](const QByteArray &name) { return !request.headers.contains(name); });
        return names;
    }

    HttpServer stranger{[this](const HttpRequest &request) { return server.file(request); }};
};

TEST_F(Strangers, GetNoSecretOfARequest)
{
    const QByteArray list = content(media() + "/clip.m3u8"_L1).replace("clip", elsewhere(u"clip"_s).toUtf8());
    server.special["/apart.m3u8"] = [&](const HttpRequest &) { return http_ok(list); };
    server.special["/moved.mp4"] = [this](const HttpRequest &) {
        return http_answer(
            "302 Found", "Location: " + elsewhere(u"clip.mp4"_s).toUtf8() + "\r\nContent-Length: 0\r\n", {});
    };
    const struct {
        QString name;
        QString file;
        QString protocol;
        QString address;
    } cases[] = {
        {u"pieces"_s, u"apart.m3u8"_s, u"m3u8_native"_s, address(u"apart.m3u8"_s)},
        {u"handed_over"_s, u"apart.m3u8"_s, u"m3u8"_s, address(u"apart.m3u8"_s)},
        {u"moved"_s, u"moved.mp4"_s, u"http"_s, address(u"moved.mp4"_s)},
        {u"foreign"_s, u"clip.mp4"_s, u"http"_s, elsewhere(u"clip.mp4"_s)},
        {u"foreign_pieces"_s, u"clip.m3u8"_s, u"m3u8"_s, elsewhere(u"clip.m3u8"_s)},
    };
    for (const auto &[name, file, protocol, address_of_film] : cases) {
        SCOPED_TRACE(name.toStdString());
        QJsonObject format = formats({file}).first().toObject();
        format["url"_L1] = address_of_film;
        format["protocol"_L1] = protocol;
        const QJsonArray texts{QJsonObject{{u"url"_s, elsewhere(u"en.vtt"_s)}, {u"ext"_s, u"vtt"_s}}};
        serve(name, {{u"formats"_s, QJsonArray{format}},
                     {u"thumbnail"_s, elsewhere(u"cover.jpg"_s)},
                     {u"subtitles"_s, QJsonObject{{u"en"_s, texts}}}});
        server.requests.clear();
        stranger.requests.clear();

        Tvideo_downloader &item =
            *repo.create_downloader({.url = address(u"pages/"_s + name),
                                     .headers = u"Authorization:Bearer 1\r\nX-Auth-Token:2\r\nX-Own:3\r\n"
                                                "Cookie:id=4\r\nAccept-Language:de\r\n"_s})
                 .item;
        item.set_subtitle_languages(u"en"_s);
        item.set_autostart(true);
        EXPECT_TRUE(reaches(item, yst_done));
        EXPECT_EQ(count_frames(item.final_path()), clip_frames);
        for (const HttpRequest &request : server.requests)
            EXPECT_EQ(secrets_of(request).size(), 4) << request.path.data();
        QSet<QByteArray> paths;
        for (const HttpRequest &request : stranger.requests) {
            EXPECT_EQ(secrets_of(request), QByteArrayList()) << request.path.data();
            paths += request.path;
        }
        EXPECT_TRUE(paths.contains("/en.vtt") && paths.contains("/cover.jpg") && paths.size() > 2);
    }
}

} // namespace

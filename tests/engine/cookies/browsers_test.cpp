#include "engine/cookies/cookie_imports.h"
#include "tests/core/files/fixture.h"

using namespace Qt::StringLiterals;

namespace {

// A home where nobody has used a browser yet.
class Browsers : public Files {
protected:
    Browsers()
    {
        qputenv("HOME", QFile::encodeName(path()));
        qunsetenv("XDG_CONFIG_HOME");
    }
    ~Browsers() override
    {
        qputenv("HOME", home_);
        qputenv("XDG_CONFIG_HOME", config_);
    }

    void make_profile(const QString &place, const QString &name) const
    {
        QDir(path()).mkpath(place + u'/' + name);
        put(path(place + "/profiles.ini"_L1), "[Profile0]\nIsRelative=1\nPath=" + name.toUtf8());
    }

    static QStringList names(const QList<Tydl_browser_item> &browsers)
    {
        QStringList list;
        for (const Tydl_browser_item &browser : browsers)
            list.append(browser.browser_name);
        return list;
    }

private:
    const QByteArray home_ = qgetenv("HOME");
    const QByteArray config_ = qgetenv("XDG_CONFIG_HOME");
};

} // namespace

TEST_F(Browsers, AreThereOnceTheyWereUsed)
{
    EXPECT_EQ(names(browser_list()), QStringList());
    EXPECT_EQ(browser_list(true).size(), 10);
    EXPECT_EQ(names(browser_list(true, true)), (QStringList{u"brave"_s, u"chrome"_s, u"edge"_s}));

    QDir(path()).mkpath(u".config/google-chrome"_s);
    make_profile(u".mozilla/firefox"_s, u"1.default"_s);
    EXPECT_EQ(names(browser_list()), QStringList()) << "an empty folder tells of no use";
    put(path(u".mozilla/firefox/1.default/cookies.sqlite"_s), "x");
    EXPECT_EQ(names(browser_list()), QStringList{u"firefox"_s});
    put(path(u".config/google-chrome/Local State"_s), "{}");
    EXPECT_EQ(names(browser_list()), (QStringList{u"chrome"_s, u"firefox"_s}));
    EXPECT_EQ(names(browser_list(false, true)), QStringList{u"chrome"_s});

    EXPECT_EQ(browser_find(u"chrome"_s)->default_data_dir, path(u".config/google-chrome"_s));
    EXPECT_FALSE(browser_find(u"Chrome"_s));
    EXPECT_FALSE(browser_find(u"edge"_s));
}

TEST_F(Browsers, OfFirefoxHaveTheProfileThatIsInUse)
{
    const QStringList places{u".mozilla/firefox"_s, u".config/mozilla/firefox"_s,
                             u"snap/firefox/common/.mozilla/firefox"_s,
                             u".var/app/org.mozilla.firefox/.mozilla/firefox"_s,
                             u".var/app/org.mozilla.firefox/config/mozilla/firefox"_s};
    QDateTime changed = QDateTime::currentDateTime().addDays(-1);
    const auto change = [&](const QString &file) {
        put(file, "x");
        QFile written(file);
        changed = changed.addSecs(1);
        EXPECT_TRUE(written.open(QFile::ReadWrite) &&
                    written.setFileTime(changed, QFileDevice::FileModificationTime));
    };
    for (const QString &place : places) {
        make_profile(place, u"a b"_s);
        change(path(place + "/a b/cookies.sqlite"_L1));
        EXPECT_EQ(browser_find(u"firefox"_s)->default_data_dir, path(place + "/a b"_L1));
    }
    change(path(places[0] + "/a b/cookies.sqlite-wal"_L1));
    EXPECT_EQ(browser_find(u"firefox"_s)->default_data_dir, path(places[0] + "/a b"_L1)) << "it is open";
}

TEST_F(Browsers, AreFoundByAPatternAndTellTheirLastUse)
{
    Tydl_browser_item browser{.default_data_dir = u"~/browser-*"_s};
    EXPECT_FALSE(browser_probe(browser));
    EXPECT_EQ(last_active(browser), 0);

    QDir(path()).mkpath(u"browser-beta/Default"_s);
    put(path(u"browser-beta/Default/Cookies"_s), "x");
    EXPECT_TRUE(browser_probe(browser));
    EXPECT_EQ(browser.default_data_dir, path(u"browser-beta"_s));
    EXPECT_EQ(last_active(browser),
              QFileInfo(path(u"browser-beta/Default/Cookies"_s)).metadataChangeTime().toSecsSinceEpoch());
}

TEST_F(Browsers, HaveOneFetchEach)
{
    QDir(path()).mkpath(u".config/google-chrome/Default"_s);
    QDir(path()).mkpath(u".config/chromium/Default"_s);
    TCookiesDict dict;
    CookieImports imports(dict);
    TCookieExtractor *extractor = imports.find_extractor(u"chrome"_s, QUrl(u"http://site.com"_s));
    ASSERT_TRUE(extractor);
    EXPECT_EQ(extractor->data_dir(), path(u".local/share/ZEM/Fetchora/6/Browser Data/chrome"_s));
    EXPECT_EQ(imports.find_extractor(u"chrome"_s, QUrl(u"http://other.com"_s)), extractor);
    EXPECT_FALSE(imports.find_extractor(u"edge"_s, {})) << "not here";
    EXPECT_FALSE(imports.find_extractor(u"chromium"_s, {})) << "can't be asked";
}

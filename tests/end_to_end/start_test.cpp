#include <QDeadlineTimer>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

const QString programs = QStringLiteral(PROGRAM_DIR);

QProcessEnvironment environment_for(const QString &home, const QString &lc_all, const QString &lang)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const QString &name : environment.keys())
        if (name.startsWith("LC_"_L1) || name == "LANG"_L1 || name == "LANGUAGE"_L1)
            environment.remove(name);
    if (!lc_all.isEmpty())
        environment.insert(u"LC_ALL"_s, lc_all);
    if (!lang.isEmpty())
        environment.insert(u"LANG"_s, lang);
    environment.insert(u"HOME"_s, home);
    environment.insert(u"XDG_RUNTIME_DIR"_s, home); // another copy may run on this desktop
    return environment;
}

// A virtual display that ends with the test.
class Display {
public:
    Display()
    {
        // It would start anew whenever a program leaves it alone, and turn the next one away.
        server_.start(u"Xvfb"_s,
                      {u"-noreset"_s, u"-displayfd"_s, u"1"_s, u"-screen"_s, u"0"_s, u"1280x800x24"_s});
        if (server_.waitForReadyRead(10000))
            name_ = u":"_s + QString::fromLatin1(server_.readLine().trimmed());
    }
    ~Display()
    {
        server_.terminate();
        server_.waitForFinished();
    }

    QString name() const { return name_; }

    bool shows(const QByteArray &title) const
    {
        QProcess search;
        search.start(u"env"_s, {"DISPLAY="_L1 + name_, u"xdotool"_s, u"search"_s, u"--onlyvisible"_s,
                                u"--name"_s, u"^%1$"_s.arg(QString::fromUtf8(title))});
        return search.waitForFinished() && search.exitCode() == 0;
    }

private:
    QProcess server_;
    QString name_;
};

struct Locale {
    QString lc_all;
    QString lang;
};

const Locale locales[] = {{u"C"_s, {}}, {{}, {}}, {{}, u"fr_BE.UTF-8"_s}};

TEST(Start, TheWindowOpensUnderEveryLocale)
{
    const QTemporaryDir home;
    const Display display;
    ASSERT_FALSE(display.name().isEmpty());

    for (const Locale &locale : locales) {
        SCOPED_TRACE((locale.lc_all + u'/' + locale.lang).toStdString());
        QProcessEnvironment environment = environment_for(home.path(), locale.lc_all, locale.lang);
        environment.insert(u"DISPLAY"_s, display.name());

        QProcess fetchora;
        fetchora.setProcessEnvironment(environment);
        fetchora.setProcessChannelMode(QProcess::ForwardedChannels);
        fetchora.start(programs + u"/fetchora"_s, QStringList());

        const QDeadlineTimer deadline(20000);
        while (!display.shows("Fetchora 6") && !deadline.hasExpired() && !fetchora.waitForFinished(100))
            ;
        EXPECT_TRUE(display.shows("Fetchora 6"));
        EXPECT_EQ(fetchora.state(), QProcess::Running);
        fetchora.kill();
        fetchora.waitForFinished();
    }
}

TEST(Start, TheProxyTellsItsVersionUnderEveryLocale)
{
    const QTemporaryDir home;
    for (const Locale &locale : locales) {
        QProcess tarnel;
        tarnel.setProcessEnvironment(environment_for(home.path(), locale.lc_all, locale.lang));
        tarnel.start(programs + u"/tarnel"_s, {u"--version"_s});
        ASSERT_TRUE(tarnel.waitForFinished());
        EXPECT_EQ(tarnel.exitCode(), 0);
        EXPECT_EQ(tarnel.readAllStandardOutput(), QByteArray(FETCHORA_VERSION "\n"));
    }
}

} // namespace

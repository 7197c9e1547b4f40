#include "engine/programs/engines.h"
#include "tests/core/process/fixture.h"

#include <QStandardPaths>
#include <QTemporaryDir>
#include <QThreadPool>

using namespace Qt::StringLiterals;

namespace {

class HandshakeTest : public testing::Test {
protected:
    HandshakeTest()
    {
        qputenv("HOME", QFile::encodeName(folder_.path()));
        qputenv("PATH", QFile::encodeName(folder_.path()) + ':' + path_);
    }
    ~HandshakeTest() override
    {
        QThreadPool::globalInstance()->waitForDone(); // one may still write the memory
        qputenv("HOME", home_);
        qputenv("PATH", path_);
    }

    // The installed one, after a line of Python. It notes that it was asked.
    void write_engine(const QByteArray &change)
    {
        write_program(engine_, "echo >>" + QFile::encodeName(calls_) +
                                   "\nexec /usr/bin/python3 - \"$@\" <<'END'\n" +
                                   "import pathlib, sys\n"
                                   "sys.path.insert(0, str(pathlib.Path('" +
                                   QFile::encodeName(installed_) +
                                   "').resolve().parent.parent / 'lib'))\n"
                                   "import yt_dlp\n" +
                                   change + "\nyt_dlp.main()\nEND");
    }

    struct Answer {
        QString version;
        QString problem;
    };
    Answer ask()
    {
        Handshake handshake({});
        std::optional<Answer> answer;
        handshake.ask(engine_, [&](const QString &version, const QString &problem) {
            answer = {version, problem};
        });
        EXPECT_TRUE(wait_for([&] { return answer.has_value(); }));
        return answer.value_or(Answer());
    }

    const QTemporaryDir folder_;
    const QString engine_ = folder_.filePath(u"yt-dlp"_s);
    const QString calls_ = folder_.filePath(u"calls"_s);
    const QString installed_ = QStandardPaths::findExecutable(u"yt-dlp"_s);
    const QByteArray home_ = qgetenv("HOME");
    const QByteArray path_ = qgetenv("PATH");
};

TEST_F(HandshakeTest, FailsWhereAPluginMissesAName)
{
    write_engine("pass");
    EXPECT_NE(ask().version, QString());
    write_engine("del yt_dlp.YoutubeDL.process_info"); // plugins_test.py tries them all
    const auto [version, problem] = ask();
    EXPECT_EQ(version, QString());
    EXPECT_TRUE(problem.contains(u"process_info"_s)) << problem.toStdString();
}

TEST_F(HandshakeTest, IsMadeAnewWhenYtDlpHasChangedAndOnlyThen)
{
    const QString memory = folder_.filePath(u"memory"_s);
    write_engine("pass");
    for (int start = 0; start < 2; ++start) {
        Engines engines(memory);
        engines.find_engines(false);
        ASSERT_TRUE(wait_for([&] { return !engines.is_searching() && QFile::exists(memory); }));
        EXPECT_EQ(engines.download_engine().fq_path(), engine_);
        EXPECT_TRUE(engines.are_known());
        EXPECT_FALSE(engines.known_sites().isEmpty());
        EXPECT_TRUE(engines.abilities().ydl_knows(u"--ignore-config"_s));
        EXPECT_TRUE(engines.abilities().encoders.contains(u"libx264"_s));
        EXPECT_EQ(content(calls_), "\n");
        if (start == 0)
            continue;

        write_engine("del yt_dlp.YoutubeDL.process_info");
        EXPECT_FALSE(engines.are_known());
        QString next;
        engines.when_known([&] { next = engines.download_engine().fq_path(); });
        EXPECT_TRUE(wait_for([&] { return !next.isEmpty(); }));
        EXPECT_EQ(next, installed_);
        EXPECT_TRUE(engines.are_known());
    }
}

} // namespace

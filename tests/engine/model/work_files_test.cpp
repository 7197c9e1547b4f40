#include "engine/model/work_files.h"
#include "tests/print.h"

#include <QJsonDocument>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

WorkFiles stored(const QByteArray &members)
{
    WorkFiles files;
    files.json_read(QJsonDocument::fromJson('{' + members + '}').object());
    return files;
}

QString summary(const WorkFiles &files)
{
    QStringList facts;
    const std::pair<bool, QString> known[] = {{files.has_part_of(u"18"_s), u"part"_s},
                                              {files.has_file_of(u"18"_s), u"file"_s},
                                              {files.is_recording(), u"recording"_s},
                                              {files.is_cut(), u"cut"_s},
                                              {files.has_sound_apart(), u"sound apart"_s}};
    for (const auto &[is_true, name] : known)
        if (is_true)
            facts += name;
    return facts.join(u' ');
}

TEST(WorkFiles, AreReadAsOlderVersionsStoredThem)
{
    const std::pair<QByteArray, QString> cases[] = {
        {R"("streams": "", "extension": "")", {}},
        {R"-("streams": "(given up)", "extension": "")-", {}},
        {R"("streams": "22", "extension": "mp4")", {}},
        {R"("streams": "18", "extension": "")", u"part"_s},
        {R"("streams": "18", "extension": "mp4")", u"file"_s},
        {R"("streams": "18", "extension": "", "is_recording": true)", u"recording"_s},
        {R"("streams": "18", "extension": "mkv", "is_recording": true)", u"file recording"_s},
        {R"("streams": "18", "extension": "mkv", "is_recording": true, "is_cut": true,
            "has_sound_apart": true)",
         u"file recording cut sound apart"_s},
    };
    for (const auto &[members, facts] : cases)
        EXPECT_EQ(summary(stored(members)), facts) << members.toStdString();
}

TEST(WorkFiles, KeepWhatIsKnownOverARestart)
{
    WorkFiles files;
    files.begin(u"18"_s, true);
    files.lose_stream();
    files.lose(2);
    files.finish_cut(u"mkv"_s, true);
    files.learn({.container = u"matroska,webm"_s, .duration = 4});
    files.finish_conversion(u"choices"_s);
    WorkFiles again;
    again.json_read(files.json_write());
    EXPECT_EQ(summary(again), u"file recording cut sound apart"_s);
    EXPECT_EQ(again.reading(), files.reading());
    EXPECT_TRUE(again.broke_off() && again.lost() == 2 && again.is_converted(u"choices"_s));

    again.deliver();
    EXPECT_EQ(summary(again), u"file"_s) << "it is no recording that could get lost";
    EXPECT_FALSE(again.is_converted(u"choices"_s));
}

} // namespace

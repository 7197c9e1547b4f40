#include "core/settings/fetchora_settings.h"

#include <QRegularExpression>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using enum EAppSettingExpertise;

namespace {

QStringList shown(EAppSettingExpertise level, const QString &search_term = {})
{
    QStringList keys;
    for (const TAppSettingGroup &group : fetchora_settings())
        for (const SettingDescription &setting : group.settings)
            if (!group.title.isEmpty() && is_shown(setting, level, search_term))
                keys += setting.key;
    return keys;
}

TEST(FetchoraSettings, AreShownByLevelOrBySearch)
{
    EXPECT_EQ(shown(settingexpertise_basic),
              (QStringList{u"target_folder"_s, u"gui_scale"_s, u"gui_theme"_s}));
    EXPECT_EQ(shown(settingexpertise_expert).size(), 33);
    EXPECT_EQ(shown(settingexpertise_basic, u" "_s).size(), 3);
    EXPECT_EQ(shown(settingexpertise_basic, u" BLACKlist "_s),
              (QStringList{u"fragment_blacklist"_s, u"ads_blacklist"_s}));

    // The words of somebody who doesn't know ours.
    const std::pair<QString, QString> wishes[] = {
        {u"mp3"_s, u"conversion_profile"_s},       {u"music"_s, u"conversion_profile"_s},
        {u"parallel"_s, u"download_max"_s},        {u"where"_s, u"target_folder"_s},
        {u"login"_s, u"auth_credentials"_s},       {u"quality"_s, u"target_resolution"_s},
        {u"subtitles"_s, u"subtitle_languages"_s}, {u"disk temporary folders"_s, u"working_folder"_s},
    };
    for (const auto &[word, key] : wishes)
        EXPECT_TRUE(shown(settingexpertise_basic, word).contains(key)) << word.toStdString();
}

TEST(FetchoraSettings, OfferEveryValueOfAnEnumerationAndTheDefault)
{
    for (const TAppSettingGroup &group : fetchora_settings())
        for (const SettingDescription &setting : group.settings) {
            if (setting.editor != SettingEditor::Choice)
                continue;
            const auto offered = [&](const TValue &value) {
                return std::ranges::any_of(setting.choices, [&](const TOptionChoice &choice) {
                    return tvalue_equals(choice.value, value, true);
                });
            };
            EXPECT_TRUE(offered(setting.default_value)) << setting.key.data();
            for (const EnumeratorInfo &enumerator : setting.default_value.type()->enumerators) {
                TValue value = setting.default_value;
                tvalue_set_ordinal_bits(value, quint64(enumerator.value));
                EXPECT_TRUE(offered(value)) << setting.key.data() << enumerator.name.data();
            }
        }
}

TEST(FetchoraSettings, PassOverTheFragmentsOfAStreamButNotAWholeVideo)
{
    QStringList patterns;
    for (const TAppSettingGroup &group : fetchora_settings())
        for (const SettingDescription &setting : group.settings)
            if (setting.key == setting::fragment_blacklist.name)
                patterns = *setting.default_value.get<QStringList>();
    const QRegularExpression fragment(u'(' + patterns.join(u")|("_s) + u')',
                                      QRegularExpression::CaseInsensitiveOption);
    ASSERT_TRUE(fragment.isValid()) << fragment.errorString().toStdString();

    for (const QString &address :
         {u"http://host/live/1234.ts"_s, u"https://host/a/segment-12.mp4?x=1"_s,
          u"https://host/a/clip-seg-3-v1-a1.mp4"_s, u"https://host/a/init-v1.mp4"_s,
          u"https://host/a/media_b128_7.aac"_s, u"https://host/a.mp4?range=0-4095"_s,
          u"https://host/v.ism/QualityLevels(400000)/Fragments(video=0)"_s,
          u"https://host/a/range/0-99/b.mp4"_s, u"https://host/a.mp4?x=1&bytestart=5"_s,
          u"https://host/a.mp4?segment=4"_s})
        EXPECT_TRUE(fragment.match(address).hasMatch()) << address.toStdString();
    for (const QString &address : {u"https://host/videos/2023/12.mp4"_s, u"https://host/initial.mp4"_s,
                                   u"https://host/ts/clip.webm?quality=1080"_s, u"https://host/list.m3u8"_s})
        EXPECT_FALSE(fragment.match(address).hasMatch()) << address.toStdString();
}

} // namespace

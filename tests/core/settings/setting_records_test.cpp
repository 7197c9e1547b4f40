#include "core/settings/option_choices.h"
#include "core/settings/setting_records.h"
#include "tests/core/settings/fixture.h"

using namespace Qt::StringLiterals;

namespace {

struct Size {
    int width = 3;
};
BOOST_DESCRIBE_STRUCT(Size, (), (width))

struct Options {
    QString title = u"none"_s;
    EPlaylistPolicy policy = EPlaylistPolicy::ask;
    Size size;
};
BOOST_DESCRIBE_STRUCT(Options, (), (title, policy, size))

TEST_F(Settings, ARecordDescribesThemChangesThemAndIsFilledFromThem)
{
    TAppSettings settings({{.settings = add_record({}, TValue(Options()))}}, file_, {});
    EXPECT_EQ(settings.value(SettingKey<int>("sizewidth")), 3);
    EXPECT_EQ(choice_name(settings.description("policy"_L1).choices.at(1)), u"prefer_playlist"_s);

    Options changed;
    changed.title = u"mine"_s;
    EXPECT_EQ(commit_record(settings, TValue(changed)), 1);
    TValue read{Options()};
    EXPECT_EQ(update_record(settings, read), 2);
    EXPECT_EQ(read.get<Options>()->title, u"mine"_s);
    EXPECT_THROW(commit_record(settings, TValue(1)), std::invalid_argument);
}

TEST_F(Settings, ARecordTakesHelpTextsButNoDefaultWithoutAName)
{
    const auto settings = add_record("a_", TValue(Options()), {u"first"_s, {}, u"never"_s});
    EXPECT_EQ(settings[0].hint, u"first"_s);
    EXPECT_EQ(settings[1].hint, QString());
    Options odd;
    odd.policy = EPlaylistPolicy(9);
    EXPECT_THROW(add_record({}, TValue(odd)), std::invalid_argument);
}

TEST(OptionChoices, AListKeepsNamesAndLocalesAndAlwaysOffersTheDefault)
{
    SettingDescription setting{.default_value = TValue(u"c"_s)};
    build_choicelist(setting, {u"A=Caption"_s, u"b"_s});
    setting.choices[0].locale = u"FR"_s;
    const auto read = choices_from_json(choices_to_json({}, setting.choices), type_info<QString>()).value();
    ASSERT_EQ(read.size(), 3);
    EXPECT_EQ(find_choice_by_id(read, u"a@Fr"_s), &read[0]);
    EXPECT_EQ(find_choice_by_id(read, u"a"_s), nullptr);
    EXPECT_EQ(find_choice_by_name(read, u"default"), find_choice_by_value(read, TValue(u"c"_s)));
}

TEST(OptionChoices, AHelpTextIsForTheNextChoiceUnlessItNamesOne)
{
    const QStringList values{u" a "_s, u"b = \"Bee\""_s, u"c"_s};
    const QList<TOptionChoice> choices = init_namevalue(values, {u"b=second"_s, u"third"_s});
    EXPECT_EQ(find_choice_by_name(choices, u"B", Qt::CaseInsensitive)->title, u"Bee"_s);
    EXPECT_EQ(find_choice_by_name(choices, u"B"), nullptr);
    EXPECT_EQ(find_choice_by_value(choices, TValue(u"a"_s))->hint, QString());
    EXPECT_EQ(choices[2].hint, u"third"_s);
    EXPECT_THROW(init_namevalue(values, {u"d=fourth"_s}), std::invalid_argument);
}

TEST(OptionChoices, EveryPresetComesBackFromItsJson)
{
    for (const TAppSettingGroup &group : fetchora_settings()) {
        for (const SettingDescription &setting : group.settings) {
            QJsonObject json = preset_to_json(setting);
            SettingDescription read{.key = setting.key,
                                    .default_value = {*setting.default_value.type(), nullptr}};
            EXPECT_TRUE(preset_from_json(read, json)) << setting.key.data();
            EXPECT_EQ(preset_to_json(read), json) << setting.key.data();
            json["default"_L1] = QJsonObject();
            EXPECT_FALSE(preset_from_json(read, json)) << setting.key.data();
        }
    }
}

} // namespace

#include "core/log/event_texts.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(EventTexts, TellOfIndentedLinesDictionariesAndFaults)
{
    TLogEvent event(LK_INFO, u"old"_s);
    setTextRemoveIndent(event, u"  100% \r\n \n\tb"_s);
    add_dictionary(
        event,
        {{u"a"_s, true}, {u"b"_s, QByteArray("\xAB")}, {u"c"_s, QVariantMap{{u"x"_s, 1}}}, {u"d"_s, 2}});
    EXPECT_EQ(event.text(), u"100% \nb\nNSDictionary (4 keys) to follow :\na :boolean = -1\nb :data = ab\n"
                            "c :dictionary with 1 key(s)\nd :number = 2.00"_s);
    EXPECT_EQ(exception_record_text({0xC0000005, 0, 0x10000ABCD, 2}),
              u"Exception:code=0xC0000005h,flags=0,address=0x10000ABCDh,nb_parameters=2"_s);
}

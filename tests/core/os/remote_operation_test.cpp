#include "core/os/ipc/remote_operation.h"
#include "core/streams/record_store.h"

#include <QBuffer>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(RemoteOperation, StartsAndEndsOnce)
{
    TRemoteOpRecord operation;
    operation.op_name = u"Copy"_s;
    operation.pausable = true;
    EXPECT_EQ(operation.description(), u"Copy waiting to start"_s);
    EXPECT_FALSE(operation.user_cancel());
    EXPECT_TRUE(operation.start_op(10, 20));
    EXPECT_FALSE(operation.start_op(0, 0));
    EXPECT_TRUE(operation.pause());
    EXPECT_FALSE(operation.pause());
    EXPECT_TRUE(operation.user_cancel()); // which lets a paused operation go on to its end
    EXPECT_FALSE(operation.paused);
    EXPECT_TRUE(operation.stop_op(5));
    EXPECT_FALSE(operation.stop_op(0));
    EXPECT_EQ(operation.description(), u"Copy completed with error code 5"_s);
}

TEST(RemoteOperation, EstimatesTheRestFromWhatIsDone)
{
    const THRTimeStamp start = THRTimeStamp::InitSeconds(100);
    TRemoteOpRecord operation;
    operation.op_name = u"Copy"_s;
    operation.start_op(10, 30, start);
    EXPECT_EQ(operation.Remaining(start + THRTimeStamp::InitSeconds(3)), std::nullopt);
    operation.cur_value = 15;
    EXPECT_EQ(operation.Remaining(start + THRTimeStamp::InitSeconds(3)), THRTimeStamp::InitSeconds(9));
    EXPECT_EQ(operation.description(), u"Copy: working 25.00%"_s);
}

TEST(RemoteOperation, ArrivesWholeInAnotherProgram)
{
    TRemoteOpRecord operation;
    operation.reports = {u"one"_s, u"two"_s};
    operation.start_op(0, 100);
    operation.Setparams(u"a"_s, u"1"_s);
    operation.Setparams(u"a"_s, u"2"_s);

    QBuffer wire;
    wire.open(QIODevice::ReadWrite);
    const ERTTISaveOptions options{ERTTISaveOption::rso_utf8_strings, ERTTISaveOption::rso_add_hash};
    save_record_to_stream(operation, wire, options);
    wire.seek(0);
    const auto copy = load_record_from_stream<TRemoteOpRecord>(wire, options);
    EXPECT_EQ(copy.uid, operation.uid);
    EXPECT_EQ(copy.reports, operation.reports);
    EXPECT_EQ(copy.parameters.size(), 1);
    EXPECT_EQ(copy.Getparams(u"a"_s), u"2"_s);
    EXPECT_EQ(copy.start_ticks, operation.start_ticks);
    EXPECT_TRUE(copy.is_running());
}

} // namespace

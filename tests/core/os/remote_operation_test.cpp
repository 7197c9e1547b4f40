/*
 * Checks the record of a pausable, cancellable operation and the object that shares such a record.
 * The first tests work on a plain TRemoteOpRecord: its changes of state, its time estimate and its
 * JSON form. The later ones put the record inside a TRemoteOperation, first as a performer whose
 * state a mirror reads through a stream, then as the follower of a child process. These two depend
 * on callbacks and timers, so they wait for a state instead of expecting it at once.
 */
#include "core/os/ipc/mirrored_run.h"
#include "core/os/ipc/remote_operation.h"
#include "core/os/process/run_app.h"
#include "tests/core/wait_for.h"

#include <QBuffer>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

TEST(RemoteOperation, StartsAndEndsOnce)
{
    TRemoteOpRecord operation;
    operation.op_name = u"Copy"_s;
    operation.pausable = true;
    EXPECT_EQ(operation.description(), u"Copy waiting to start"_s);
    // The return value tells whether the state changed. A cancel before the start, a second start,
    // a second pause and a second stop are all refused.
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
    // The value still stands at its start of 10, so there is no speed to estimate from.
    EXPECT_EQ(operation.Remaining(start + THRTimeStamp::InitSeconds(3)), std::nullopt);
    operation.cur_value = 15;
    // From 10 to 15 is 5 of the 20 steps and took 3 seconds, so the other 15 steps need 9.
    EXPECT_EQ(operation.Remaining(start + THRTimeStamp::InitSeconds(3)), THRTimeStamp::InitSeconds(9));
    EXPECT_EQ(operation.description(), u"Copy: working 25.00%"_s);
}

TEST(RemoteOperation, JsonKeepsEveryField)
{
    TRemoteOpRecord operation;
    operation.uid = u"{1}"_s;
    operation.op_name = u"Télécharger"_s;
    operation.reports = {u" one "_s, u"two"_s};
    // This does not fit in 32 bits, so the tag has to keep its full width on the way through JSON.
    operation.tag = qint64(1) << 60;
    operation.log = {{.uid = 1, .code = -2, .text = u"text"_s, .values = {u"value"_s}}};
    operation.start_op(0, 100, THRTimeStamp{0xAB01});
    operation.Setparams(u"a.b"_s, u"1"_s);
    // Setting a known name again replaces its value in place, and true is stored as "-1".
    operation.Setparams_asbool(u"a.b"_s, true);
    operation.Setparams(u"ab"_s, u"no"_s);
    operation.user_cancel();

    const QByteArray text = operation.JSONencode();
    EXPECT_TRUE(text.contains(R"("parameters":["a.b","-1","ab","no"])")) << text.data();
    // The start stamp 0xAB01 is written in hexadecimal with its lowest byte first: 01, then AB.
    EXPECT_TRUE(text.contains(R"("chrono":"01AB00000000000000000000000000000100000000000000")"));
    EXPECT_EQ(TRemoteOpRecord::JSONdecode(text), operation);
    // Missing fields take their defaults, whereas broken JSON gives no record at all.
    EXPECT_EQ(TRemoteOpRecord::JSONdecode("{}"), TRemoteOpRecord());
    EXPECT_EQ(TRemoteOpRecord::JSONdecode("{"), std::nullopt);
    // The prefix is cut from the names found. Its dot is an ordinary character, so "ab" does not
    // match.
    EXPECT_EQ(operation.GetParamList(u"a."_s), (QList<TRemoteParameter>{{u"b"_s, u"-1"_s}}));
    EXPECT_EQ(operation.report(), u"one\r\ntwo\r\n"_s);
}

TEST(RemoteOperation, AMirrorFollowsThePerformerAndPassesOnACancel)
{
    TRemoteOperation performer(false, true);
    performer.change([](TRemoteOpRecord &record) { record.start_op(0, 100); });
    // The performer ends its own work when asked to. The unusual error code 125 lets the last
    // check see that this very end has reached the mirror.
    QObject::connect(&performer, &TRemoteOperation::cancel_requested,
                     [&] { performer.change([](TRemoteOpRecord &record) { record.stop_op(125); }); });
    TRemoteOperation mirror;
    // The buffer takes the place of a connection. The second load starts one byte late and must
    // fail without spoiling what the first one has loaded, since the records are compared at the
    // end.
    mirror.RegisterRefresher([&](TRemoteOperation &stale) {
        QBuffer wire;
        wire.open(QIODevice::ReadWrite);
        performer.SaveToStream(wire);
        wire.seek(0);
        EXPECT_TRUE(stale.LoadFromStream(wire));
        wire.seek(1);
        EXPECT_FALSE(stale.LoadFromStream(wire));
    });
    mirror.SetActionClient([&](const QString &uid, const QString &action) {
        if (uid == performer.record().uid && action == u"cancel")
            performer.user_cancel();
    });

    QList<bool> results;
    // This wait runs out and reports false, as nothing has ended the performer yet. The next one
    // has an hour, so its true can only come from the cancel.
    mirror.wait_completed(10ms, [&](bool completed) { results += completed; });
    ASSERT_TRUE(wait_for([&] { return !results.isEmpty(); }));
    mirror.wait_completed(1h, [&](bool completed) { results += completed; });
    // The mirror may not change the record by itself, but it hands a cancel to the action client
    // and learns of the result by refreshing.
    EXPECT_FALSE(mirror.change([](TRemoteOpRecord &record) { record.stop_op(0); }));
    EXPECT_FALSE(mirror.pause());
    EXPECT_TRUE(mirror.user_cancel());
    EXPECT_TRUE(wait_for([&] { return results == QList{false, true}; }));
    EXPECT_EQ(mirror.record(), performer.record());
    EXPECT_EQ(mirror.record().error, 125u);
}

TEST(RemoteOperation, FollowsItsRunAndKillsItWhenCancelled)
{
    TRemoteOperation operation(true, false);
    // The printed 12.5% has to arrive as 0.125. The long sleep keeps the process alive, so that
    // its end is the work of the cancel.
    operation.change([](TRemoteOpRecord &record) { record.source = uR"(sh -c "echo 12.5%; sleep 1000")"_s; });
    const auto run = new_runapp_from_args({});
    ASSERT_TRUE(mirror_run(*run, operation) && run->run());
    ASSERT_TRUE(wait_for([&] { return operation.record().cur_normalized() == 0.125; }));
    EXPECT_FALSE(operation.pause());
    EXPECT_FALSE(*operation.cancel_ptr());
    EXPECT_TRUE(operation.user_cancel());
    EXPECT_TRUE(*operation.cancel_ptr());
    ASSERT_TRUE(wait_for([&] { return operation.record().completed; }));
    EXPECT_EQ(operation.record().error, 1u);
}

} // namespace

/*
 * Limits the running copies of a program by a lock file and a message server under a shared uid. A
 * new copy tries to get both; if it can't, it sends its arguments to the running copy, which
 * answers with an exit code or with leave to take over. One side of this talk is the loop in
 * start, the other is answer, which also keeps count of the copies.
 */
#include "core/os/ipc/single_instance.h"

#include "core/text/ascii_json.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Each side sends one object. What doesn't begin as one won't become one.
PipeOptions json_messages()
{
    return {.message_length = [](const QByteArray &bytes) {
        // An object that has begun gives 0 until it can be parsed: {"a":1 isn't complete, {"a":1}
        // is, with 7 bytes. Other text counts as complete at once.
        return bytes.startsWith('{') && QJsonDocument::fromJson(bytes).isNull() ? 0 : bytes.size();
    }};
}

// An empty object when the running copy does not answer.
QJsonObject ask_running_copy(const QString &uid, std::chrono::milliseconds timeout)
{
    const QJsonObject request{{u"new_instance"_s, true},
                              {u"params"_s, QJsonArray::fromStringList(QCoreApplication::arguments())}};
    const auto reply = TPipeClient(uid, json_messages()).send_message(ascii_json(request), timeout);
    return QJsonDocument::fromJson(reply.value_or(QByteArray())).object();
}

// Runs an event loop instead of sleeping, so this copy goes on handling its events meanwhile.
void wait_a_moment()
{
    QEventLoop loop;
    QTimer::singleShot(30ms, &loop, &QEventLoop::quit);
    loop.exec();
}

} // namespace

TAppInstanceControl::TAppInstanceControl(const QString &uid, const QString &lock_file, int max_instances)
    : uid_(uid),
      lock_file_(lock_file),
      max_instances_(std::max(1, max_instances)),
      server_(
          uid, [this](const PipeMessage &request) { return answer(request.bytes); }, json_messages())
{
}

bool TAppInstanceControl::may_run()
{
    // Only EAGAIN speaks for another copy. With any other error the program starts all the same,
    // after a warning.
    const auto is_free = [](int error) {
        if (error != 0 && error != EAGAIN)
            qWarning("Other copies can't be kept from starting: %s", std::strerror(error));
        return error != EAGAIN;
    };
    // A lock from an earlier round is kept and not taken again, since a second try would fail
    // against this copy's own lock. The server is started only after the lock was passed.
    return (lock_.is_held() || is_free(lock_.take_file(lock_file_))) && is_free(server_.start());
}

void TAppInstanceControl::stop()
{
    // The server goes first, so that a copy which gets the lock doesn't find the server still
    // running.
    server_.stop();
    lock_.release();
}

// No value means that this copy may run; a number is the code it should exit with.
std::optional<int> TAppInstanceControl::start(const std::function<bool()> &tries_again,
                                              std::chrono::milliseconds patience)
{
    bool is_successor = false;
    QDeadlineTimer deadline(patience);
    while (!may_run()) {
        // The caller may grant another round of patience each time it runs out; without such a
        // function the wait ends here.
        if (deadline.hasExpired() && tries_again && tries_again())
            deadline.setRemainingTime(patience);
        if (deadline.hasExpired()) {
            qWarning("%s already runs, but does not answer.",
                     qPrintable(QCoreApplication::applicationName()));
            // An exit status keeps the low 8 bits, and 258 - 256 = 2, which tells a failed
            // takeover from the plain 1.
            return is_successor ? 258 : 1; // a shell sees 2
        }
        // A successor doesn't ask again: leave is given once, and a second request would be
        // treated as that of an ordinary new copy.
        if (!is_successor) {
            const QJsonObject answer =
                ask_running_copy(uid_, std::chrono::milliseconds(deadline.remainingTime()));
            // A code of 0 ends this copy too, as the running one has dealt with its arguments.
            if (answer.contains("exit_code"_L1))
                return answer["exit_code"_L1].toInt();
            if (answer["allow"_L1].toBool()) {
                is_successor = true;
                // The old copy now gets 30 seconds to end, whatever was left of the patience.
                deadline.setRemainingTime(30s);
            }
        }
        // The other copy is about to end, or has only begun.
        wait_a_moment();
    }
    return std::nullopt;
}

bool TAppInstanceControl::restart()
{
    // Repeated calls start no second process while the first hasn't asked yet. If the start fails,
    // the flag stays false and a later call tries again.
    if (!awaits_successor_)
        awaits_successor_ = QProcess::startDetached(QCoreApplication::applicationFilePath(), QStringList());
    return awaits_successor_;
}

QByteArray TAppInstanceControl::answer(const QByteArray &request)
{
    const QJsonDocument json = QJsonDocument::fromJson(request);
    if (json.isNull())
        return request;
    // Clears the flag as it reads it, so just one request gets leave.
    if (std::exchange(awaits_successor_, false))
        return ascii_json({{u"allow"_s, true}, {u"wait_for"_s, QCoreApplication::applicationPid()}});
    if (!json["new_instance"_L1].toBool()) { // a copy takes its leave
        instance_count_ = std::max(0, instance_count_ - 1);
        return {};
    }
    // With a maximum of 2 and a count of 1, a request gets 0 and raises the count to 2, and the
    // next gets 1. The receiver sees this code and may replace it.
    int exit_code = instance_count_ < max_instances_ ? 0 : 1;
    if (receiver_)
        exit_code = receiver_(json["params"_L1].toVariant().toStringList(), exit_code);
    // Counted before the reply is made, so the numbers in it include the new copy. When a copy
    // leaves, the count goes down but the id doesn't.
    if (exit_code == 0) {
        ++instance_count_;
        ++instance_id_;
    }
    return ascii_json({{u"instance_count"_s, instance_count_},
                       {u"instance_id"_s, instance_id_},
                       {u"exit_code"_s, exit_code}});
}

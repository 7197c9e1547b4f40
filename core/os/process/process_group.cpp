#include "core/os/process/process_group.h"

#include <QSocketNotifier>
#include <QTimer>

#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <cerrno>
#include <csignal>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// These two keep one end and give the other, for a program. Neither is open after a failure.
Descriptor new_pipe(Descriptor &read_end)
{
    int ends[2] = {-1, -1};
    if (::pipe2(ends, O_CLOEXEC) == 0)
        ::fcntl(ends[0], F_SETFL, O_NONBLOCK);
    read_end = Descriptor(ends[0]);
    return Descriptor(ends[1]);
}

// Unlike a pipe, it raises no signal when nobody reads any more.
Descriptor new_line(Descriptor &our_end)
{
    int ends[2] = {-1, -1};
    ::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends);
    our_end = Descriptor(ends[0]);
    return Descriptor(ends[1]);
}

Descriptor null_device()
{
    return Descriptor(::open("/dev/null", O_RDWR | O_CLOEXEC));
}

} // namespace

ProcessGroup::~ProcessGroup()
{
    blockSignals(true);
    if (leader_ && patience_ > 0s && send_signal(SIGTERM))
        leader_->wait_end(patience_);
    send_signal(SIGKILL);
    if (leader_)
        leader_->wait_end(1s); // killed, so at once
    end_group();
}

int ProcessGroup::start(Spawn program, ErrorOutput errors, bool reads)
{
    const Descriptor input = reads ? new_line(input_) : null_device();
    const Descriptor output = listen(out_);
    const Descriptor apart = errors == ErrorOutput::Apart ? listen(err_) : Descriptor();
    program.input = input.get();
    program.output = errors == ErrorOutput::Alone ? -1 : output.get();
    program.errors = errors == ErrorOutput::Apart ? apart.get() : output.get();

    if (input && output && program.errors >= 0 && start_guard()) {
        program.announcement = lifeline_.get();
        group_ = spawn(program);
    }
    leader_ = group_ != 0 ? wait_for_process(group_) : nullptr;
    if (!leader_) {
        const int error = errno;
        end_group();
        errno = error;
        return 0;
    }
    connect(leader_, &TRunWait::on_process_ended, this, [this](TRunWait *leader) {
        end_group();
        emit ended(leader->exit_code(), leader->state() != eProcessTermState::ptsExited);
    });
    return group_;
}

// The guard waits on a line that only we hold open. If it closes, we have died, and the guard kills the
// group. It comes first and hears the group's number from the program's own process, so there is no moment at
// which our death would leave that behind.
bool ProcessGroup::start_guard()
{
    const Descriptor line = new_line(lifeline_);
    const Descriptor nowhere = null_device();
    if (!line || !nowhere)
        return false;
    const QString request = u"kill -TERM -$group && sleep %1; "_s.arg(patience_.count());
    const QString script = u"read -r group || exit; read -r end; %1kill -KILL -$group"_s.arg(
        patience_ > 0s ? request : QString());
    const int guard = spawn({.args = {u"/bin/sh"_s, u"-c"_s, script},
                             .folder = u"/"_s,
                             .merge_env = false,
                             .input = line.get(),
                             .output = nowhere.get(),
                             .errors = nowhere.get()});
    guard_ = guard != 0 ? wait_for_process(guard) : nullptr;
    return guard_ != nullptr;
}

Descriptor ProcessGroup::listen(Source &source)
{
    Descriptor write_end = new_pipe(source.pipe);
    if (write_end) {
        source.notifier = new QSocketNotifier(source.pipe.get(), QSocketNotifier::Read, this);
        connect(source.notifier, &QSocketNotifier::activated, this, [this, &source] { read(source); });
    }
    return write_end;
}

// Takes all that is there, and no more: the program may write faster than we read.
void ProcessGroup::read(Source &source)
{
    int waiting = 0;
    ::ioctl(source.pipe.get(), FIONREAD, &waiting);
    QByteArray piece(qMax(waiting, 1), Qt::Uninitialized);
    const ssize_t count = ::read(source.pipe.get(), piece.data(), piece.size());
    if (count > 0)
        emit(this->*source.signal)(piece.left(count));
    else if (count == 0)
        source.notifier->setEnabled(false);
}

void ProcessGroup::read_all()
{
    for (Source *source : {&out_, &err_})
        if (source->notifier)
            read(*source);
}

bool ProcessGroup::write(QByteArrayView data)
{
    return input_ &&
           ::send(input_.get(), data.data(), data.size(), MSG_DONTWAIT | MSG_NOSIGNAL) == data.size();
}

void ProcessGroup::close_input()
{
    input_ = Descriptor();
}

bool ProcessGroup::send_signal(int signal)
{
    return group_ != 0 && ::kill(-group_, signal) == 0;
}

void ProcessGroup::kill()
{
    send_signal(patience_ > 0s ? SIGTERM : SIGKILL);
    if (leader_ && patience_ > 0s)
        QTimer::singleShot(patience_, leader_.get(), [leader = leader_] { leader->send_signal(SIGKILL); });
}

// Also ends what the program has left behind.
void ProcessGroup::end_group()
{
    send_signal(SIGKILL);
    group_ = 0;
    if (guard_)
        guard_->send_signal(SIGKILL);
    leader_ = guard_ = nullptr;
    lifeline_ = Descriptor();
    close_input();
    read_all();
    for (Source *source : {&out_, &err_}) {
        delete std::exchange(source->notifier, nullptr);
        source->pipe = Descriptor();
    }
}

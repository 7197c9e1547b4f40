#pragma once

#include <QPointer>
#include <QTimer>

#include <functional>
#include <memory>

// Downloads of one queue that can't reach a host. One of them tries now and then, so that a hundred take no
// more of the machine, and of their queue, than one. Once it has got an answer, all go on.
class Outage : public QObject {
public:
    Outage();

    using Trial = std::shared_ptr<void>; // under way for as long as it lives
    // `go_on` tells whether it still wants that.
    using GoOn = std::function<bool(const Trial &trial)>;
    void await_end(const GoOn &go_on);
    void end();

private:
    void try_later();
    void let_one_try();

    QList<GoOn> waiting_;
    std::weak_ptr<void> trial_;
    QTimer timer_;
    std::chrono::milliseconds pause_;
};

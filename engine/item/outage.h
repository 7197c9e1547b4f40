#pragma once

#include <QPointer>
#include <QTimer>

#include <chrono>
#include <functional>
#include <memory>

// Downloads of one queue that can't reach a host, or that it refuses for having asked so much. One of them
// tries now and then, so that a hundred take no more of the machine, the site, and their queue, than one.
// Once it has got an answer, all go on.
class Outage : public QObject {
public:
    // Each pause between two tries is twice as long as the last.
    explicit Outage(std::chrono::milliseconds shortest_pause = std::chrono::seconds(1),
                    std::chrono::milliseconds longest_pause = std::chrono::seconds(30));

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
    const std::chrono::milliseconds shortest_pause_;
    const std::chrono::milliseconds longest_pause_;
    std::chrono::milliseconds pause_ = shortest_pause_;
};

/*
 * Shows a text over a window, beside one of its controls, and takes it away by itself. show_bubble
 * first removes the bubble that the window still has, then makes a child label that finds its own
 * place and starts its own timer. No pointer to it is kept: hide_bubble finds it by its object
 * name among the window's direct children.
 */
#include "gui/controls/bubble.h"

#include "gui/theme/motion.h"

#include <QEvent>
#include <QGraphicsOpacityEffect>
#include <QLabel>
#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto fade_time = 1000ms;
constexpr int most_width = 340;
constexpr int gap = 6;

const auto bubble_name = u"bubble"_s;

class Bubble : public QLabel {
public:
    Bubble(const QString &text, QWidget &window, const QRect &beside) : QLabel(text, &window), beside_(beside)
    {
        setObjectName(bubble_name);
        setProperty("role", u"bubble"_s);
        setTextFormat(Qt::PlainText);
        setWordWrap(true);
        // The time to read includes the fade. As bubble_time gives at least 4 s, this stays above
        // zero.
        QTimer::singleShot(bubble_time(text) - fade_time, this, &Bubble::fade);
        // The style sheet's font and padding must be in force before place() measures the text.
        ensurePolished();
        place();
    }

protected:
    void mousePressEvent(QMouseEvent *) override { deleteLater(); }

    void changeEvent(QEvent *event) override
    {
        QLabel::changeEvent(event);
        if (event->type() == QEvent::LanguageChange)
            place();
    }

private:
    // Below the control, or else above it; always inside the window.
    void place()
    {
        const QSize room = parentWidget()->size();
        // Leaves a gap on both sides, so the bounds for the x position below stay in order.
        const int wanted = std::min({sizeHint().width(), most_width, room.width() - 2 * gap});
        resize(wanted, heightForWidth(wanted));
        const int below = beside_.bottom() + gap;
        const int top = below + height() < room.height() ? below : beside_.top() - gap - height();
        move(qBound(gap, beside_.center().x() - width() / 2, room.width() - gap - width()),
             std::max(top, gap));
    }

    void fade()
    {
        auto *effect = new QGraphicsOpacityEffect(this);
        setGraphicsEffect(effect);
        effect->setOpacity(1);
        animate(
            *effect, "opacity", 0.0, fade_time, [this] { deleteLater(); }, QEasingCurve::Linear);
    }

    const QRect beside_;
};

} // namespace

std::chrono::milliseconds bubble_time(const QString &text)
{
    constexpr int signs_per_second = 6;
    // 60 signs get 10 s; fewer than 24 get 4 s, more than 120 get 20 s.
    return std::clamp<std::chrono::milliseconds>(1000ms * text.size() / signs_per_second, 4s, 20s);
}

void hide_bubble(const QWidget &source)
{
    // Deleted at once, not later, so that the name is free for the next bubble. Without one this
    // deletes null, which does nothing.
    delete source.window()->findChild<QWidget *>(bubble_name, Qt::FindDirectChildrenOnly);
}

void show_bubble(const QString &text, QWidget &source)
{
    hide_bubble(source);
    QWidget &window = *source.window();
    auto *bubble = new Bubble(text, window, QRect(source.mapTo(&window, QPoint()), source.size()));
    bubble->show();
}

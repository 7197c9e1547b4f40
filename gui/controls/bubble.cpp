#include "gui/controls/bubble.h"

#include <QGraphicsOpacityEffect>
#include <QLabel>
#include <QPropertyAnimation>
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
    Bubble(const QString &text, QWidget &window) : QLabel(text, &window)
    {
        setObjectName(bubble_name);
        setProperty("role", u"bubble"_s);
        setTextFormat(Qt::PlainText);
        setWordWrap(true);
        QTimer::singleShot(bubble_time(text) - fade_time, this, &Bubble::fade);
    }

protected:
    void mousePressEvent(QMouseEvent *) override { deleteLater(); }

private:
    void fade()
    {
        auto *effect = new QGraphicsOpacityEffect(this);
        setGraphicsEffect(effect);
        auto *animation = new QPropertyAnimation(effect, "opacity", this);
        animation->setDuration(int(fade_time.count()));
        animation->setStartValue(1.0);
        animation->setEndValue(0.0);
        connect(animation, &QAbstractAnimation::finished, this, &QObject::deleteLater);
        animation->start();
    }
};

} // namespace

std::chrono::milliseconds bubble_time(const QString &text)
{
    constexpr int signs_per_second = 6;
    return std::clamp<std::chrono::milliseconds>(1000ms * text.size() / signs_per_second, 4s, 20s);
}

void show_bubble(const QString &text, QWidget &source)
{
    QWidget &window = *source.window();
    delete window.findChild<QWidget *>(bubble_name, Qt::FindDirectChildrenOnly);
    auto *bubble = new Bubble(text, window);
    bubble->ensurePolished();
    const int width = std::min({bubble->sizeHint().width(), most_width, window.width() - 2 * gap});
    bubble->resize(width, bubble->heightForWidth(width));

    // Below the control, or else above it; always inside the window.
    const QRect beside(source.mapTo(&window, QPoint()), source.size());
    const int below = beside.bottom() + gap;
    const int top =
        below + bubble->height() < window.height() ? below : beside.top() - gap - bubble->height();
    bubble->move(qBound(gap, beside.center().x() - width / 2, window.width() - gap - width),
                 std::max(top, gap));
    bubble->show();
}

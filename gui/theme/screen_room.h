#pragma once

#include <QRect>
#include <QScreen>

// The settings make do with this, so they stay in reach at any scale.
constexpr QSize least_room(640, 420);

// As a small one is at a large scale. Windows save height there.
inline bool is_low(const QScreen &screen)
{
    return screen.availableSize().height() < 520;
}

// A window's place, moved and made smaller as far as it takes to lie within the room that its screen has.
constexpr QRect within(const QRect &room, const QRect &place)
{
    const QSize size = place.size().boundedTo(room.size());
    return {QPoint(qBound(room.left(), place.left(), room.right() + 1 - size.width()),
                   qBound(room.top(), place.top(), room.bottom() + 1 - size.height())),
            size};
}

#pragma once

#include <QSize>

// Makes all windows, open and future ones, this many times as large as they are designed, on top of the
// desktop's own scale. No widget has to know: its sizes stay the same numbers, and Qt maps them to the
// screen. Where windows would then no longer fit on each screen, they get as large as they can.
//
// Open windows are told with QEvent::ScreenChangeInternal, as their screen has more or less room now.
void apply_scale(qreal scale);

#pragma once

#include <chrono>

class QString;
class QWidget;

// Says something beside a control for as long as it takes to read, in place of what its window said before.
// A click takes it away sooner.
void show_bubble(const QString &text, QWidget &source);
void hide_bubble(const QWidget &source); // what it says is no longer true

std::chrono::milliseconds bubble_time(const QString &text);

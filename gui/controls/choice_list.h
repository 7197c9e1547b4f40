#pragma once

#include <QWidget>

#include <functional>

// Answers to choose from, each with a line that says what it does. The first one is the main one.
// On a low screen they stand in pairs.
class ChoiceList : public QWidget {
public:
    ChoiceList();

    void add(const QString &caption, const QString &hint, const std::function<void()> &choose);

private:
    const int columns_;
};

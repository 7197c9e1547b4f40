#pragma once

#include <QComboBox>

// Shows by "…" where the choice is too long for it. Its list is as wide as the entries need.
class ChoiceBox : public QComboBox {
public:
    using QComboBox::QComboBox;

    void showPopup() override;

protected:
    void paintEvent(QPaintEvent *event) override;
};

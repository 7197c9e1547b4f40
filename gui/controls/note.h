#pragma once

#include "gui/controls/severity.h"

#include <QLabel>

// A remark with a sign that tells how grave it is.
class Note : public QLabel {
public:
    Note();

    void tell(Severity severity, const QString &text); // an empty text hides it
    void tell_refusal();                               // by a download that can't be changed now

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    Severity severity_ = Severity::good;
};

// Gives a field the frame for it.
void mark_field(QWidget &field, Severity severity);

#pragma once

#include <QObject>

class QScrollArea;
class QWidget;

// Keeps in view what the user has scrolled to while the area or its content changes size: the widget at the
// top stays there, unless the one that was last worked in would then get out of sight.
class ScrollAnchor : public QObject {
public:
    // `marks` are widgets of the content, from the top down.
    ScrollAnchor(QScrollArea *area, const QList<QWidget *> &marks);

private:
    int place_of(const QWidget &mark) const;
    void note_place();
    void return_to_place();

    QScrollArea &area_;
    const QList<QWidget *> marks_;
    const QWidget *mark_ = nullptr; // none at the very top
    int offset_ = 0;
    QWidget *worked_in_ = nullptr; // until the user scrolls away from it
    bool is_shifting_ = false;     // the scroll bar moves, but not by the user's will
};

#pragma once

#include <QIcon>
#include <QPainter>
#include <QWidget>

// The program's sign, sharp at every scale.
class Logo : public QWidget {
public:
    explicit Logo(int size) { setFixedSize(size, size); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        icon_.paint(&painter, rect());
    }

private:
    const QIcon icon_{QStringLiteral(":/icons/fetchora.svg")};
};

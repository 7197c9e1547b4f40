#pragma once

#include <QByteArrayList>

// Cuts what a program writes into lines. Each keeps its end: LF, CR, or the two together in either order.
class LineSplitter {
public:
    // The lines that end in this piece of output.
    QByteArrayList add(QByteArrayView piece);

    // What came after the last line end.
    QByteArray take_rest();

private:
    QByteArray rest_;
    char last_ = 0; // the line end that closed the previous piece
};

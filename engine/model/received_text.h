#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

// What a browser has received at an address.
struct ReceivedText {
    QString address = {};
    QString content_type = {};
    QByteArray text = {};
};
using ReceivedTexts = QList<ReceivedText>;

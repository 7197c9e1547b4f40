#pragma once

#include <QByteArrayList>

// The values of a field in the head of a request or an answer, whatever the case of its name.
QByteArrayList head_fields(const QByteArray &head, QByteArrayView name);

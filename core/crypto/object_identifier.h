#pragma once

#include <QByteArray>
#include <QString>

// An object identifier as certificates hold it (the content of its DER form) and as people write it:
// "1.2.840.113549". Empty for what is none.
QString oid_der_to_text(const QByteArray &der);
QByteArray oid_text_to_der(const QString &text);

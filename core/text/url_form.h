#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QList>
#include <QString>

#include <functional>

// The form in which a web form is posted: letters, digits, "-", "_" and "." stand as they are, "+" is a
// blank, and "%c3" any other byte of the UTF-8 text. Signatures are made over these bytes, so the digits stay
// small.
QByteArray url_form_encode(QStringView text);

// A "%" without two digits stays as it is.
QString url_form_decode(QByteArrayView bytes);

struct TUTF8NameValue {
    QByteArray name;
    QString value;
};
using TUTF8NameValueList = QList<TUTF8NameValue>;

// "name=value&name=value", with each value as `convert` writes it.
using TValueStringConvertProc = std::function<QByteArray(QStringView value)>;
QByteArray form_body(const TUTF8NameValueList &fields,
                     const TValueStringConvertProc &convert = url_form_encode);

// "name=value" and a line feed for each, with the values as they are.
QByteArray form_lines(const TUTF8NameValueList &fields);

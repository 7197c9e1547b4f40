#pragma once

#include <QString>

#include <stdexcept>

// A path that can't be used; `error_code` is the system's error number, 0 where there is none.
class EPathException : public std::runtime_error {
public:
    explicit EPathException(const QString &message, int error_code = 0)
        : std::runtime_error(message.toStdString()), error_code_(error_code)
    {
    }

    QString message() const { return QString::fromUtf8(what()); }
    int error_code() const { return error_code_; }

private:
    int error_code_;
};

class EPathTooLongException : public EPathException {
    using EPathException::EPathException;
};

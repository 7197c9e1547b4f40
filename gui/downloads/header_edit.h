#pragma once

#include <QPlainTextEdit>

// Edits the request headers of a download, one "Name:value" a line. Cookies and other secrets stay hidden,
// and a line that still hides one keeps it.
class HeaderEdit : public QPlainTextEdit {
public:
    HeaderEdit();

    void set_headers(const QString &headers);
    QString headers() const; // as TFullRequest has them
    bool is_changed() const { return headers() != stored_; }

private:
    QString stored_;
};

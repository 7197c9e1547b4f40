#pragma once

#include <QClipboard>
#include <QFrame>

#include <functional>

class QLineEdit;

// Where the user enters the address of a page with something to download.
class AddressField : public QFrame {
public:
    explicit AddressField(const std::function<bool(const QString &address)> &add, // whether it was one
                          const std::function<void()> &add_in_detail);

    // What was copied, or selected elsewhere, takes the place of what stands here.
    void paste(QClipboard::Mode from = QClipboard::Clipboard);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QLineEdit *const edit_;
};

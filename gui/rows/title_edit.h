#pragma once

#include <QLineEdit>

#include <functional>

// The name of a download. It looks like a text until the user changes it.
class TitleEdit : public QLineEdit {
public:
    static constexpr int indent = 5; // of the text

    explicit TitleEdit(const std::function<void(const QString &title)> &rename);

    // Leaves alone what the user is writing.
    void show_title(const QString &title);

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QString title_;
};

#pragma once

#include "gui/rows/row_host.h"
#include "gui/rows/row_view.h"

#include <QFrame>

class ChoicePanel;
class ElidedLabel;
class QBoxLayout;
class QLabel;
class QProgressBar;
class QPushButton;
class QToolButton;
class RowViews;
class Switch;
class Thumbnail;
class TitleEdit;
class TitlePanel;

// A download in the list: what it is, how far it is, and what can be done with it.
class DownloadRow : public QFrame {
public:
    static int line_height(); // without the titles of a playlist

    DownloadRow(Tvideo_downloader &item, const RowHost &host, RowViews &views);

    void refresh();
    void glow(const QString &state); // shows that state of the style sheet for a moment

    // Something would be lost with it: what the user opened, or the focus.
    bool is_in_use() const;

private:
    QBoxLayout *make_texts();
    void show_help(RowHelps help);
    void switch_to(bool on);
    void show_file();
    void open_choices(bool open);
    void open_titles(bool open);
    void slide_in(QWidget &panel, const QByteArray &side);

    Tvideo_downloader &item_;
    const RowHost &host_;
    RowViews &views_;
    QString glow_;

    Thumbnail *const picture_;
    TitleEdit *const title_;
    ElidedLabel *const status_;
    ElidedLabel *const address_;
    QLabel *const facts_;
    QProgressBar *const bar_;

    QBoxLayout *const line_;
    QWidget *help_ = nullptr;
    RowHelps shown_help_;
    ChoicePanel *choices_ = nullptr;
    TitlePanel *titles_ = nullptr;

    QPushButton *const expand_;
    QToolButton *const choose_;
    Switch *const start_;
    QToolButton *const folder_;
    QToolButton *const remove_;
};

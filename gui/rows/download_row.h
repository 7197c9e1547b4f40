#pragma once

#include "gui/rows/row_host.h"
#include "gui/rows/row_view.h"

#include <QFrame>

class ChoicePanel;
class ElidedLabel;
class HeadLine;
class ProgressLine;
class QBoxLayout;
class QPushButton;
class QToolButton;
class RowViews;
class Switch;
class Thumbnail;
class TitlePanel;

// A download in the list: what it is, how far it is, and what can be done with it.
class DownloadRow : public QFrame {
public:
    static int line_height(); // without what it opens below

    DownloadRow(Tvideo_downloader &item, const RowHost &host, const RowViews &views);

    void refresh();
    void glow(const QString &state); // shows that state of the style sheet for a moment

    // Something would be lost with it: what the user opened, or the focus.
    bool is_in_use() const;

protected:
    void changeEvent(QEvent *event) override;
    void mousePressEvent(QMouseEvent *) override {} // or it would move the window, or make it large
    void resizeEvent(QResizeEvent *event) override;

private:
    QBoxLayout *make_texts();
    void make_actions();
    void show_texts(RowView view);
    void show_actions(const RowView &view);
    void show_help(const WaysOut &help, bool as_icons);
    void switch_to(bool on);
    void show_file();
    void open_choices(bool open);
    bool place_choices();
    void open_titles(bool open);
    void slide_in(QWidget &panel, const QByteArray &side);

    Tvideo_downloader &item_;
    const RowHost &host_;
    const RowViews &views_;
    QString glow_;

    Thumbnail *const picture_;
    HeadLine *const head_;
    ElidedLabel *const address_;
    ElidedLabel *const facts_;
    ElidedLabel *const error_;
    ProgressLine *const bar_;

    QBoxLayout *const line_;
    QBoxLayout *const actions_;
    QBoxLayout *const below_; // for the choices, where the line has no room for them
    QWidget *help_ = nullptr;
    WaysOut shown_help_;
    bool is_help_in_icons_ = false;
    ChoicePanel *choices_ = nullptr;
    TitlePanel *titles_ = nullptr;

    QPushButton *const expand_;
    QToolButton *const folder_;
    QToolButton *const choose_;
    Switch *const start_;
    QToolButton *const again_; // in the place of the switch, once the file is there
    QToolButton *const remove_;
};

#include "gui/main/main_window.h"

#include "core/locale/international.h"
#include "core/locale/translation.h"
#include "core/paths/environment.h"
#include "core/text/addresses.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/label.h"
#include "gui/desktop/desktop.h"
#include "gui/main/address_field.h"
#include "gui/main/modes.h"
#include "gui/theme/frameless.h"
#include "gui/theme/icon.h"
#include "gui/theme/scale.h"

#include <QBoxLayout>
#include <QContextMenuEvent>
#include <QDialog>
#include <QGuiApplication>
#include <QLabel>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QScreen>
#include <QShortcut>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr int edge = 18; // between the window's border and what it holds
constexpr QSize usual_size(1100, 550);
constexpr QSize least_size(1000, 200);
constexpr QSize compact_size(600, 80);

class Shade : public QWidget {
public:
    using QWidget::QWidget;

protected:
    void paintEvent(QPaintEvent *) override { QPainter(this).fillRect(rect(), QColor(0, 0, 0, 128)); }
};

} // namespace

MainWindow::MainWindow(TAppSettings &settings, const Services &services, TDownloadRepo &repo,
                       TnotificationService &questions, const RowHost &rows, const MainWindowActions &actions)
    : settings_(settings),
      repo_(repo),
      questions_(questions),
      actions_(actions),
      side_bar_(new SideBar(services, actions.open_settings)),
      status_(new StatusLine),
      list_(new DownloadList(rows)),
      downloads_(settings, repo, questions, *list_, *status_),
      address_(new AddressField([this](const QString &text) { add_addresses(text); }, actions.add_in_detail)),
      modes_(new Modes(settings, repo, downloads_)),
      shade_(new Shade(this))
{
    new Frameless(this, Frameless::Edges::resizable);
    setWindowTitle(QGuiApplication::applicationDisplayName());
    setProperty("role", u"window"_s);
    setAttribute(Qt::WA_StyledBackground);
    setAcceptDrops(true);

    QToolButton *folder = icon_button(u"folder"_s, translate(u"Open Destination Folder"_s));
    connect(folder, &QToolButton::clicked, this, [this] {
        open_document(TPath::ResolveEnvVarReferences(settings_.value(setting::target_folder), true));
    });
    heading_ = make_heading();
    entry_ = new QHBoxLayout;
    entry_->setSpacing(10);
    entry_->addWidget(modes_);
    entry_->addWidget(address_, 1);
    entry_->addWidget(folder);
    QSizePolicy keeps_its_place = address_->sizePolicy();
    keeps_its_place.setRetainSizeWhenHidden(true);
    address_->setSizePolicy(keeps_its_place);
    entry_->addSpacing(8);
    QWidget *foot = make_foot();

    auto *content = new QVBoxLayout;
    content->setContentsMargins(edge, 10, 2, 10);
    content->setSpacing(10);
    content->addLayout(heading_);
    content->addLayout(entry_);
    content->addWidget(list_, 1);
    content->addWidget(foot);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(side_bar_);
    layout->addLayout(content, 1);
    hidden_when_compact_ += {side_bar_, folder, list_, foot};

    for (QAbstractButton *button : findChildren<QAbstractButton *>()) {
        button->setStatusTip(button->toolTip());
        button->setFocusPolicy(Qt::TabFocus); // a click leaves the focus in the address field
    }
    connect(new QShortcut(QKeySequence::Paste, this), &QShortcut::activated, address_, &AddressField::paste);
    connect(new QShortcut(QKeySequence::Close, this), &QShortcut::activated, this, &QWidget::close);
    connect(new QShortcut(QKeySequence::Quit, this), &QShortcut::activated, this, &QWidget::close);
    connect(new QShortcut(QKeySequence::Preferences, this), &QShortcut::activated, this,
            actions_.open_settings);

    refresh_.callOnTimeout(this, [this] {
        list_->refresh();
        show_work();
    });
    refresh_.start(500ms);
    connect(modes_, &Modes::chosen, this, &MainWindow::show_mode);
    setMinimumSize(least_size.boundedTo(screen()->availableSize()));
    resize(usual_size);
    shade_->hide();
}

void MainWindow::post_init_start()
{
    modes_->start();
}

QBoxLayout *MainWindow::make_heading()
{
    struct Button {
        QString icon;
        QString text;
        std::function<void()> click;
    };
    const Button buttons[] = {
        {u"widget"_s, translate(u"Small window"_s), [this] { set_compact(true); }},
        {u"minimise"_s, translate(u"Minimize"_s), [this] { showMinimized(); }},
        {u"maximise"_s, translate(u"Maximize Application Size"_s), [this] { toggle_maximised(); }},
        {u"close"_s, translate(u"Close"_s), [this] { close(); }},
    };
    auto *heading = new QHBoxLayout;
    heading->setContentsMargins(0, 0, 8, 0);
    heading->setSpacing(8);
    QLabel *name = make_label(u"Fetchora"_s, u"heading"_s);
    QLabel *version = make_label(QStringLiteral(FETCHORA_VERSION), u"hint"_s);
    heading->addWidget(name);
    heading->addWidget(version);
    heading->addStretch();
    for (const Button &button : buttons) {
        QToolButton *widget = icon_button(button.icon, button.text);
        connect(widget, &QToolButton::clicked, this, button.click);
        heading->addWidget(widget);
        if (&button == buttons)
            hidden_when_compact_ += widget; // there the button that maximises leads back
    }
    hidden_when_compact_ += {name, version};
    return heading;
}

QWidget *MainWindow::make_foot()
{
    QToolButton *sweep = icon_button(u"broom"_s, translate(u"Remove all finished downloads"_s));
    QToolButton *clear = icon_button(u"trash"_s, translate(u"Remove all downloads"_s));
    connect(sweep, &QToolButton::clicked, this, [this] { repo_.cleanup_download_list(false); });
    connect(clear, &QToolButton::clicked, this, [this] { ask_purge(); });

    auto *foot = new QWidget;
    auto *layout = new QHBoxLayout(foot);
    layout->setContentsMargins(0, 0, 8, 0);
    layout->addWidget(status_, 1);
    for (QWidget *button : {make_sort_button(), sweep, clear})
        layout->addWidget(button);
    return foot;
}

void MainWindow::ask_purge()
{
    questions_.PushNotification({
        .uid = u"purge_all"_s,
        .title = translate(u"Purge All Downloads"_s),
        .body = translate(u"Remove all downloads from the list, also those that are not finished? "
                          "Files that have arrived stay where they are."_s),
        .dialog_buttons = {standard_button(answer::Yes), standard_button(answer::No)},
        .completed =
            [this](const TAnswer &given) {
                if (given.modal_result == answer::Yes)
                    repo_.cleanup_download_list(true);
            },
    });
}

QToolButton *MainWindow::make_sort_button()
{
    QToolButton *button = icon_button(u"sort"_s, translate(u"Sort downloads list"_s));
    auto *menu = new QMenu(button);
    const std::pair<ListKey, QString> keys[] = {{ListKey::url, translate(u"Sort By Url"_s)},
                                                {ListKey::name, translate(u"Sort By Filename"_s)},
                                                {ListKey::date, translate(u"Sort By Date"_s)}};
    for (const auto &[key, caption] : keys)
        menu->addAction(caption)->setData(int(key));
    // Another choice of the same entry turns the order round; its icon tells which it is.
    connect(menu, &QMenu::triggered, this,
            [this, menu, descending = false, last = (QAction *)nullptr](QAction *action) mutable {
                descending = action == last && !descending;
                for (QAction *other : menu->actions())
                    other->setIcon({});
                action->setIcon(theme_icon(descending ? u"arrow-down"_s : u"arrow-up"_s));
                last = action;
                list_->sort(ListKey(action->data().toInt()), descending);
            });
    button->setMenu(menu);
    button->setPopupMode(QToolButton::InstantPopup);
    leave_with_menu(button, menu);
    return button;
}

void MainWindow::add_addresses(const QString &text)
{
    for (const QString &address : typed_urls(text))
        downloads_.analyse_url(address);
}

void MainWindow::show_mode(EGUIDownloadModeState mode)
{
    const bool is_manual = mode == EGUIDownloadModeState::Manual;
    address_->setVisible(is_manual);
    (is_manual ? static_cast<QWidget *>(address_) : list_)->setFocus();
    list_->set_empty_text(
        is_manual ? translate(u"Paste the address of a page with a video above, and press Enter."_s)
                  : translate(u"Copy the address of a page with a video, and it is added here."_s));
}

// A small bar that only takes addresses.
void MainWindow::set_compact(bool compact)
{
    is_compact_ = compact;
    if (compact)
        full_size_ = normalGeometry().size();
    showNormal();
    for (QWidget *widget : hidden_when_compact_)
        widget->setVisible(!compact);
    modes_->set_compact(compact);
    QBoxLayout *place = compact ? heading_ : entry_;
    place->insertWidget(0, modes_);
    place->insertWidget(1, address_, 1);
    setMinimumSize(scaled(compact ? compact_size : least_size).boundedTo(screen()->availableSize()));
    resize(compact ? scaled(compact_size) : full_size_);
}

void MainWindow::toggle_maximised()
{
    if (is_compact_)
        set_compact(false);
    else if (isMaximized())
        showNormal();
    else
        showMaximized();
}

void MainWindow::show_work()
{
    int count = 0;
    float speed = 0;
    for (const Tvideo_downloader *item : repo_.list_with_states({yst_downloading})) {
        if (item->is_playlist())
            continue; // its titles are in the list too
        ++count;
        speed += item->progress().ydl_progress.speed;
    }
    const QString speed_text = get_international().user_default().build_speed_string(quint64(speed), false);
    status_->set_work(count == 0 ? QString()
                                 : translate_fmt(u"%d download(s) running · %s"_s, {count, speed_text}));
}

bool MainWindow::event(QEvent *event)
{
    switch (event->type()) {
    case QEvent::StatusTip:
        status_->show_hint(static_cast<QStatusTipEvent *>(event)->tip());
        return true;
    case QEvent::WindowBlocked:
    case QEvent::WindowUnblocked:
        shade_->setGeometry(rect());
        shade_->raise();
        shade_->setVisible(event->type() == QEvent::WindowBlocked);
        break;
    default:
        break;
    }
    return QWidget::event(event);
}

// Windows about a download ask first where something in them isn't saved.
void MainWindow::closeEvent(QCloseEvent *event)
{
    for (QDialog *window : findChildren<QDialog *>(Qt::FindDirectChildrenOnly))
        if (window->isVisible() && window->testAttribute(Qt::WA_DeleteOnClose) && !window->close())
            return event->ignore();
}

void MainWindow::dragEnterEvent(QDragEnterEvent *event)
{
    if (event->mimeData()->hasText())
        event->acceptProposedAction();
}

void MainWindow::dropEvent(QDropEvent *event)
{
    event->acceptProposedAction();
    add_addresses(event->mimeData()->text());
}

void MainWindow::contextMenuEvent(QContextMenuEvent *event)
{
    QMenu menu;
    menu.addAction(translate(u"Stop All"_s), [this] {
        for (Tvideo_downloader *item : repo_.getlist())
            item->stop_async();
    });
    menu.addAction(translate(u"Resume all"_s), [this] {
        for (Tvideo_downloader *item : repo_.getlist())
            item->start_download();
    });
    menu.exec(event->globalPos());
}

void MainWindow::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        toggle_maximised();
}

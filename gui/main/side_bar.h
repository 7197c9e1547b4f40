#pragma once

#include "core/net/services.h"

#include <QWidget>

#include <functional>
#include <map>

class QBoxLayout;
class QMenu;

// The bar at the main window's left: the way to the settings, to other people and to help. Its menus show
// only what leads somewhere.
class SideBar : public QWidget {
public:
    SideBar(const Services &services, const std::function<void()> &open_settings);

    // Entries of the help menu. Each has its place there, and shows once it is offered.
    enum class Help : quint8 { technical_support, log, check_update, about };
    void offer(Help entry, const std::function<void()> &call);

    void add_button(QWidget *button); // below the one for the settings

private:
    QMenu *make_help_menu(const Services &services);
    void add_entry(QMenu &menu, Help entry, const QString &caption);

    QBoxLayout *const buttons_;
    std::map<Help, QAction *> entries_;
    QMenu *need_help_ = nullptr;
};

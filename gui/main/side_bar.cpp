#include "gui/main/side_bar.h"

#include "core/locale/translation.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/layouts.h"
#include "gui/desktop/desktop.h"
#include "gui/main/logo.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

void add_page(QMenu &menu, const QString &caption, const QUrl &page)
{
    if (!page.isEmpty())
        menu.addAction(caption, [page] { open_web_address(page.toString(QUrl::FullyEncoded)); });
}

void hide_if_empty(QMenu &menu)
{
    menu.menuAction()->setVisible(!menu.isEmpty());
}

QMenu *make_community_menu(const Services &services, QWidget *parent)
{
    auto *menu = new QMenu(parent);
    add_page(*menu, translate(u"Tech. support desk"_s), services.support_page);
    add_page(*menu, translate(u"Join ZEM Translation Program"_s), services.translator_page);
    QMenu *networks = menu->addMenu(translate(u"Social Networks"_s));
    add_page(*networks, translate(u"Facebook"_s), services.facebook_page);
    add_page(*networks, translate(u"Youtube"_s), services.youtube_page);
    add_page(*networks, translate(u"Tweeter"_s), services.twitter_page);
    add_page(*networks, translate(u"Reddit"_s), services.reddit_page);
    add_page(*networks, translate(u"Discord"_s), services.discord_page);
    hide_if_empty(*networks);
    return menu;
}

} // namespace

SideBar::SideBar(const Services &services, const std::function<void()> &open_settings)
    : buttons_(new QVBoxLayout)
{
    setProperty("role", u"side"_s);
    setAttribute(Qt::WA_StyledBackground);
    QBoxLayout *layout = in_column({new Logo(36), free_room(), buttons_}, 12);
    lay_out(*this, layout, {10, 12, 10, 18});

    add_button(icon_button(u"settings"_s, translate(u"Open Settings Panel"_s), open_settings));
    if (QMenu *community = make_community_menu(services, this); !community->isEmpty())
        layout->addWidget(menu_button(u"people"_s, translate(u"Community"_s), community), 0,
                          Qt::AlignHCenter);
    layout->addWidget(menu_button(u"help"_s, translate(u"Help, About, Support"_s), make_help_menu(services)),
                      0, Qt::AlignHCenter);
}

void SideBar::offer(Help entry, const std::function<void()> &call)
{
    connect(entries_.at(entry), &QAction::triggered, this, call);
    entries_.at(entry)->setVisible(true);
    hide_if_empty(*need_help_);
}

void SideBar::add_button(QWidget *button)
{
    button->setStatusTip(button->toolTip());
    buttons_->addWidget(button, 0, Qt::AlignHCenter);
}

QMenu *SideBar::make_help_menu(const Services &services)
{
    auto *menu = new QMenu(this);
    need_help_ = menu->addMenu(translate(u"Need Help?"_s));
    add_entry(*need_help_, Help::technical_support, translate(u"ZEM Technical Center"_s));
    add_page(*need_help_, translate(u"Video tutorials"_s), services.tutorials_page);
    add_page(*need_help_, translate(u"Complete guide"_s), services.guide_page);
    add_page(*need_help_, translate(u"Ask for help on our forum!"_s), services.forum_page);
    hide_if_empty(*need_help_);
    add_entry(*menu, Help::log, translate(u"Open Log"_s));
    add_entry(*menu, Help::check_update, translate(u"Check Update"_s));
    add_page(*menu, translate(u"Version history"_s), services.history_page);
    add_entry(*menu, Help::about, translate(u"About"_s));
    return menu;
}

void SideBar::add_entry(QMenu &menu, Help entry, const QString &caption)
{
    entries_[entry] = menu.addAction(caption);
    entries_[entry]->setVisible(false);
}

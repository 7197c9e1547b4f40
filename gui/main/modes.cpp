#include "gui/main/modes.h"

#include "core/locale/translation.h"
#include "core/text/addresses.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/layouts.h"
#include "gui/main/new_downloads.h"
#include "gui/main/radar_mode.h"

#include <QButtonGroup>

using namespace Qt::StringLiterals;
using enum EGUIDownloadModeState;

namespace {

// The mode that the last run ended in counts only if the settings say so.
EGUIDownloadModeState first_mode(const TAppSettings &settings)
{
    switch (settings.value(setting::download_mode)) {
    case EDownloadMode::Clipboard:
        return Clipboard;
    case EDownloadMode::Radar:
        return Radar_startup;
    case EDownloadMode::Latest:
        return std::min(settings.value(setting::runtime_download_mode_state), Radar_startup);
    case EDownloadMode::Manual:
        break;
    }
    return Manual;
}

} // namespace

Modes::Modes(TAppSettings &settings, TDownloadRepo &repo, NewDownloads &downloads)
    : settings_(settings),
      repo_(repo),
      downloads_(downloads),
      clipboard_(written_urls,
                 [&downloads](const QStringList &addresses) {
                     downloads.analyse_urls(addresses, request_origin_clipboard);
                 }),
      buttons_(new QButtonGroup(this))
{
    struct Mode {
        EGUIDownloadModeState mode;
        QString icon;
        QString caption;
        QString hint;
    };
    const Mode modes[] = {
        {Manual, u"cursor"_s, translate(u"Manual"_s),
         translate(u"URL for media to download must be drag/dropped or entered manually"_s)},
        {Clipboard, u"clipboard"_s, translate(u"Clipboard"_s),
         translate(
             u"Clipboard is analysed in the background to add automatically media to the download list"_s)},
        {Radar_startup, u"radar"_s, translate(u"Radar"_s),
         translate(
             u"Your browsing experience is analysed in the background to add automatically media to the download list"_s)},
    };
    setProperty("role", u"tabs"_s);
    lay_out(*this, in_row({}, 2), {3, 3, 3, 3});
    for (const Mode &mode : modes) {
        QToolButton *button = icon_button(mode.icon, mode.hint);
        button->setText(mode.caption);
        button->setAccessibleName(mode.caption);
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        button->setCheckable(true);
        buttons_->addButton(button, int(mode.mode));
        layout()->addWidget(button);
    }
    buttons_->button(int(Radar_startup))->hide();
    // Not only a click chooses; an arrow key does too.
    connect(buttons_, &QButtonGroup::idToggled, this, [this](int id, bool is_checked) {
        if (is_checked)
            set_mode(EGUIDownloadModeState(id));
    });
}

void Modes::offer_radar(TRadarMediaClient &radar, TnotificationService &questions)
{
    QAbstractButton *button = buttons_->button(int(Radar_startup));
    button->setProperty("role", u"badged"_s);
    button->show();
    radar_ = new RadarMode(radar, settings_, repo_, questions, button);
    connect(radar_, &RadarMode::given_up, buttons_->button(int(Manual)), &QAbstractButton::click);
    connect(&radar, &TRadarMediaClient::DoNewItemToParse, &downloads_.radar_finds(), &RadarFinds::take);
}

void Modes::start()
{
    const EGUIDownloadModeState mode = first_mode(settings_);
    buttons_->button(int(mode == Radar_startup && !radar_ ? Manual : mode))->click();
}

QString Modes::first_step() const
{
    if (mode_ == Manual)
        return translate(u"Paste the address of a page with a video above, and press Enter."_s);
    return mode_ == Clipboard
               ? translate(u"Copy the address of a page with a video, and it is added here."_s)
               : translate(
                     u"Play a video in your browser, and it is added here. If not, reload its page with Ctrl+F5."_s);
}

void Modes::set_compact(bool compact)
{
    for (QToolButton *button : findChildren<QToolButton *>())
        button->setToolButtonStyle(compact ? Qt::ToolButtonIconOnly : Qt::ToolButtonTextBesideIcon);
}

void Modes::set_mode(EGUIDownloadModeState mode)
{
    const EGUIDownloadModeState before = std::exchange(mode_, mode);
    emit chosen(mode);
    if (before == mode)
        return;
    clipboard_.set_enabled(mode == Clipboard);
    if (radar_)
        radar_->set_chosen(mode == Radar_startup);
    if (mode == Radar_startup)
        return; // it is stored once it runs
    if (before == Radar_startup)
        downloads_.radar_finds().drop_unshown();
    settings_.commit_value(setting::runtime_download_mode_state, mode);
}

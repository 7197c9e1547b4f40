#include "gui/main/modes.h"

#include "core/locale/translation.h"
#include "core/text/addresses.h"
#include "gui/controls/icon_button.h"
#include "gui/main/new_downloads.h"

#include <QBoxLayout>
#include <QButtonGroup>

using namespace Qt::StringLiterals;
using enum EGUIDownloadModeState;

namespace {

// The mode that the last run ended in counts only if the settings say so. Radar mode is not there yet.
EGUIDownloadModeState first_mode(const TAppSettings &settings)
{
    const EDownloadMode wanted = settings.value(setting::download_mode);
    const bool is_clipboard = wanted == EDownloadMode::Clipboard ||
                              (wanted == EDownloadMode::Latest &&
                               settings.value(setting::runtime_download_mode_state) == Clipboard);
    return is_clipboard ? Clipboard : Manual;
}

} // namespace

Modes::Modes(TAppSettings &settings, TDownloadRepo &repo, NewDownloads &downloads)
    : settings_(settings),
      repo_(repo),
      clipboard_(extract_urls,
                 [&downloads](const QStringList &addresses) {
                     for (const QString &address : addresses)
                         downloads.analyse_url(address);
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
    };
    setProperty("role", u"tabs"_s);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(3, 3, 3, 3);
    layout->setSpacing(2);
    for (const Mode &mode : modes) {
        QToolButton *button = icon_button(mode.icon, mode.hint);
        button->setText(mode.caption);
        button->setAccessibleName(mode.caption);
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        button->setCheckable(true);
        buttons_->addButton(button, int(mode.mode));
        layout->addWidget(button);
    }
    connect(buttons_, &QButtonGroup::idClicked, this,
            [this](int id) { set_mode(EGUIDownloadModeState(id)); });
}

void Modes::start()
{
    buttons_->button(int(first_mode(settings_)))->click();
}

void Modes::set_compact(bool compact)
{
    for (QToolButton *button : findChildren<QToolButton *>())
        button->setToolButtonStyle(compact ? Qt::ToolButtonIconOnly : Qt::ToolButtonTextBesideIcon);
}

void Modes::set_mode(EGUIDownloadModeState mode)
{
    emit chosen(mode);
    if (mode == mode_)
        return;
    mode_ = mode;
    clipboard_.set_enabled(mode == Clipboard);
    repo_.surroundings().info_queue.flush_jobs(true);
    settings_.commit_value(setting::runtime_download_mode_state, mode);
}

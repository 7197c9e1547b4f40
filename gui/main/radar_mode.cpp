#include "gui/main/radar_mode.h"

#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "core/tasks/while_alive.h"
#include "core/text/html.h"
#include "core/types/enum_names.h"
#include "engine/repository/download_repo.h"
#include "gui/main/radar_badge.h"
#include "radar/desktop/system_proxy.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using enum ERadarModeState;

namespace {

const auto proxy_address = u"proxy_address"_s;

struct StateLook {
    ERadarModeState state;
    QStringView symbol;
    QPalette::ColorRole color;
    bool is_shown_in_other_modes;
};

constexpr StateLook looks[] = {
    {radar_initial_state, u"?", ThemeRole::faint, false},
    {radar_unavailable, u"-", ThemeRole::faint, false},
    {radar_installing, u"I", ThemeRole::convert, true},
    {radar_ready, u"💤", ThemeRole::warning, false},
    {radar_starting, u"🚀", ThemeRole::warning, true},
    {radar_active, u"0", ThemeRole::accent, true},
    {radar_stopping, u"⏱", ThemeRole::faint, true},
    {radar_install_error, u"☠", ThemeRole::error, false},
    {radar_runtime_error, u"☠", ThemeRole::error, false},
};
static_assert(std::size(looks) == enum_size<ERadarModeState>);

} // namespace

RadarMode::RadarMode(TRadarMediaClient &radar, TAppSettings &settings, TDownloadRepo &repo,
                     TnotificationService &questions, QWidget *button)
    : QObject(button),
      radar_(radar),
      settings_(settings),
      repo_(repo),
      questions_(questions),
      badge_(new RadarBadge(button))
{
    // Queued, as we answer some states with the next command.
    connect(&radar, &TRadarMediaClient::DoRadarModeChange, this, &RadarMode::take_state,
            Qt::QueuedConnection);
    connect(&radar, &TRadarMediaClient::checked, this, &RadarMode::ask_radar_activation);
    connect(&radar, &TRadarMediaClient::installed, this, &RadarMode::tell_refusing_browsers);
    connect(&repo, &TDownloadRepo::OnMediaMetaInformation, this, &RadarMode::show_state);
}

void RadarMode::set_chosen(bool is_chosen)
{
    is_chosen_ = is_chosen;
    if (is_chosen)
        radar_.proxy_check();
    else
        radar_.shutdown_proxy();
    show_state();
}

void RadarMode::take_state(ERadarModeState state)
{
    const bool has_tried = std::exchange(state_, state) == radar_stopping;
    show_state();
    if (state != radar_active && questions_.withdraw(proxy_address)) // that port serves no longer
        has_told_address_ = false;
    if (!is_chosen_)
        return;
    if (state == radar_ready) {
        radar_.launch_proxy();
    } else if (state == radar_active) {
        settings_.commit_value(setting::runtime_download_mode_state, EGUIDownloadModeState::Radar_running);
        tell_proxy_address();
    } else if (state == radar_install_error) {
        tell_error(u"proxy_install_error"_s, translate(u"Local proxy installation error"_s),
                   translate(u"<p>An error has been encountered while installing local proxy.</p>"_s));
    } else if (state == radar_runtime_error || (state == radar_unavailable && has_tried)) {
        tell_error(u"proxy_runtime_error"_s, translate(u"Radar mode has stopped"_s),
                   translate(u"The local proxy can't run. Another program may be using its port."_s));
    }
}

void RadarMode::show_state()
{
    const StateLook &look = *std::ranges::find(looks, state_, &StateLook::state);
    const std::optional<int> pending =
        state_ == radar_active ? std::optional(repo_.radar_pending_count()) : std::nullopt;
    badge_->set_look(pending ? QString::number(*pending) : look.symbol.toString(), look.color);
    const bool is_news = pending > std::exchange(pending_, pending); // also where radar has just begun
    if (is_news && settings_.value(setting::gui_enable_anim))
        badge_->pulse();
    badge_->setVisible(is_chosen_ || look.is_shown_in_other_modes);
}

void RadarMode::ask_radar_activation(const RadarInstallation &installation)
{
    if (!is_chosen_)
        return;
    if (installation.is_installed)
        return radar_.launch_proxy();

    QStringList body{
        translate(
            u"Radar Mode requires routing internet traffic through our proxy. When turned on, browsing experience may be slightly different."_s),
        translate(
            u"Your browsers will trust a certificate that is made for you, so that radar can read what they send and receive."_s)};
    if (installation.has_own_proxy)
        body += translate(
            u"Your own proxy setting is replaced while radar is on. If you need it to reach the internet, no page will load meanwhile."_s);
    questions_.PushNotification({
        .uid = u"install_proxy"_s,
        .title = translate(u"Radar mode activation"_s),
        .body = paragraphs(body << translate(u"Do you agree to install local proxy?"_s)),
        .dialog_buttons = {standard_button(answer::Install), standard_button(answer::Close)},
        .completed = while_alive(this,
                                 [this](const TAnswer &given) {
                                     if (given.modal_result == answer::Install)
                                         radar_.proxy_start_install();
                                     else if (given.modal_result != answer::None)
                                         give_up();
                                 }),
        .show_once = true,
    });
}

void RadarMode::tell_refusing_browsers(const RadarInstallation &installation)
{
    if (!installation.is_installed || installation.refusing_browsers.isEmpty())
        return;
    QString profiles;
    for (const QString &folder : installation.refusing_browsers)
        profiles += html_element(u"li"_s, html_encode(folder));
    questions_.PushNotification({
        .uid = u"proxy_not_trusted"_s,
        .title = translate(u"Radar mode activation"_s),
        .body = paragraphs(
            {translate(
                 u"These browser profiles don't trust the certificate \"Fetchora Proxy\" yet, as happens where they have a password. Trust it for websites in the browser's list of certificates."_s),
             html_element(u"ul"_s, profiles)}),
    });
}

// Once, and only where some browser doesn't find the proxy by itself.
void RadarMode::tell_proxy_address()
{
    const FollowingBrowsers following = radar_.is_system_proxy() ? browsers_following() : FollowingBrowsers();
    if ((following.chromium && following.firefox) || std::exchange(has_told_address_, true))
        return;
    const auto [host, port] = radar_.proxy_address();
    QStringList body{translate(u"Radar is on, but on this desktop not every browser finds it by itself."_s)};
    if (!following.chromium)
        body += translate_fmt(
            u"Close all windows of Chromium, Chrome or a relative, and start it again with<br><b>--proxy-server=%s:%d</b>"_s,
            {host, port});
    if (!following.firefox)
        body += translate_fmt(
            u"In Firefox's network settings, enter <b>%s</b> and port <b>%d</b> as the proxy for HTTP and HTTPS."_s,
            {host, port});
    questions_.PushNotification({
        .uid = proxy_address,
        .title = translate(u"Lead your browser to radar"_s),
        .body = paragraphs(
            body << translate(u"Undo that when you switch radar off, or the browser loads nothing."_s)),
        .is_modal = false,
    });
}

void RadarMode::tell_error(const QString &uid, const QString &title, const QString &what)
{
    questions_.PushNotification({
        .uid = uid,
        .title = title,
        .body = paragraphs({what, translate(u"<p>See log for details.</p>"_s)}),
        .dialog_buttons = {standard_button(answer::Close), standard_button(answer::OpenLog)},
        .completed = while_alive(this, [this](const TAnswer &) { give_up(); }),
        .is_modal = false,
    });
}

// The user may have chosen again while the question stood.
void RadarMode::give_up()
{
    const bool is_failed =
        state_ == radar_unavailable || state_ == radar_install_error || state_ == radar_runtime_error;
    if (is_chosen_ && is_failed)
        emit given_up();
}

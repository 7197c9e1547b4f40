#pragma once

#include "gui/questions/notification_service.h"
#include "radar/client/radar_media_client.h"

class RadarBadge;

// Radar as the user meets it: the badge on its button, and its questions.
class RadarMode : public QObject {
    Q_OBJECT

public:
    RadarMode(TRadarMediaClient &radar, TAppSettings &settings, TDownloadRepo &repo,
              TnotificationService &questions, QWidget *button);

    void set_chosen(bool is_chosen);

signals:
    void given_up(); // declined, or it can't run: another mode has to take over

private:
    void take_state(ERadarModeState state);
    void show_state();
    void ask_radar_activation(const RadarInstallation &installation);
    void tell_refusing_browsers(const RadarInstallation &installation);
    void tell_proxy_address();
    void tell_error(const QString &uid, const QString &title, const QString &what);
    void give_up();

    TRadarMediaClient &radar_;
    TAppSettings &settings_;
    TDownloadRepo &repo_;
    TnotificationService &questions_;
    RadarBadge *const badge_;
    ERadarModeState state_ = ERadarModeState::radar_initial_state;
    std::optional<int> pending_; // finds that wait for their analysis; none while radar is off
    bool is_chosen_ = false;
    bool has_told_address_ = false;
};

#pragma once

#include "gui/downloads/target_dialog.h"
#include "gui/questions/notification_service.h"

// Asks about finished files that have no place, one after the other. An answer can be for all that wait.
class TargetQuestions {
public:
    explicit TargetQuestions(TnotificationService &questions) : questions_(questions) {}

    void ask(Tvideo_downloader &item, const TargetProblem &problem); // for ItemSurroundings::ask_target

private:
    QDialog *make_window(Tvideo_downloader &item, const TargetProblem &problem, QWidget *parent);
    void take_way(const TFrmTargetFileChoice *answered); // null where there was no window

    TnotificationService &questions_;
    QPointer<TFrmTargetFileChoice> window_;
    int waiting_count_ = 0; // with that in the window
    std::optional<TargetWay> way_for_all_;
    int covered_count_ = 0; // of the next ones, that waited when it was chosen
};

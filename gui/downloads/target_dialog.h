#pragma once

#include "engine/item/video_downloader.h"

#include <QDialog>
#include <QTimer>

class ChoiceList;
class Note;
class QProgressBar;
class Switch;

enum class TargetWay : quint8 { free_name, overwrite, give_up };

// The finished file of a download has no place. Here the user finds one, and the file goes there. Accepted
// once it has arrived.
class TFrmTargetFileChoice : public QDialog {
public:
    TFrmTargetFileChoice(Tvideo_downloader &item, const TargetProblem &problem, QWidget *parent);

    void reject() override; // ends a move first

    void offer_all(); // to treat other files the same way
    std::optional<TargetWay> way_for_all() const;

private:
    void take_way(TargetWay way);
    void choose_file();
    void take_file(const QString &path);
    void move_to(const QString &target, const std::optional<StandingFile> &replaced = {});
    void take_result(int error);

    Tvideo_downloader &item_;
    TargetProblem problem_;
    ChoiceList *const choices_;
    QProgressBar *const progress_;
    Note *const failure_;
    Switch *const for_all_;
    std::optional<TargetWay> way_;

    QString moving_to_; // while the file is on its way
    QTimer glow_;
};

// Why a file could not be brought there, and what the user can do about it.
QString placement_problem(int error, const QString &target);

#pragma once

#include "engine/item/video_downloader.h"
#include "gui/downloads/placement.h"
#include "gui/questions/notification_service.h"

#include <QDialog>
#include <QFutureWatcher>
#include <QTimer>

#include <atomic>

class ChoiceList;
class Note;
class QProgressBar;

// The finished file of a download has no place. Here the user finds one, and the file goes there. Accepted
// once it has arrived.
class TFrmTargetFileChoice : public QDialog {
public:
    TFrmTargetFileChoice(Tvideo_downloader &item, const TargetProblem &problem, QWidget *parent);
    ~TFrmTargetFileChoice() override;

    void reject() override; // ends a move first

private:
    using Place = Placement (*)(const QString &source, const QString &target, const TCopyProgressCallback &);

    void choose_file();
    void move_to(const QString &target, Place place);
    void take_result();

    Tvideo_downloader &item_;
    const TargetProblem problem_;
    ChoiceList *const choices_;
    QProgressBar *const progress_;
    Note *const failure_;

    QFutureWatcher<Placement> move_;
    const std::shared_ptr<std::atomic_bool> goes_on_;
    QTimer glow_;
};

// For ItemSurroundings::ask_target.
void ask_target(TnotificationService &questions, Tvideo_downloader &item, const TargetProblem &problem);

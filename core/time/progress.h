#pragma once

enum class EProgressState {
    ps_not_started,
    ps_progressing_undefined, // nobody knows how far
    ps_progressing,
    ps_paused,
    ps_stalled,
    ps_finished_success,
    ps_finished_failure,
    ps_finished_cancelled
};

// How far a long task has come, for whoever shows it.
struct TaskProgress {
    EProgressState state = EProgressState::ps_not_started;
    float position = 0;
    float total = 0;
    bool failed = false;
};

#pragma once

#include <QString>

// What a question can be answered with. The numbers stand in translated texts and in settings. A button may
// also bring a number and a caption of its own.
namespace answer {

enum : int {
    None, // nobody was asked
    Ok,
    Cancel, // also when the window is closed without an answer
    Abort,
    Retry,
    Ignore,
    Yes,
    No,
    Close,
    Help,
    TryAgain,
    Continue,
    All,
    NoToAll,
    YesToAll,
    Update = 32,
    Allow,
    Deny,
    Accept,
    Reject,
    Download,
    Upload,
    Install,
    Uninstall,
    Keep,
    Remove,
    Delete,
    Rename,
    Copy,
    Move,
    Duplicate,
    Link,
    Clone,
    Comment,
    Feedback,
    OpenLog // shows the log and answers nothing
};

// In English; empty for a number without one.
QString caption(int answer);

} // namespace answer

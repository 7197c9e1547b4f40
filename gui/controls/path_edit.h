#pragma once

#include "gui/controls/elided_edit.h"

// A field for the path of a file or folder that is there, with a button to look for it.
class PathEdit : public ElidedEdit {
public:
    enum class Kind : quint8 { file, folder };

    PathEdit(Kind kind, const QString &title); // of the window to look in

private:
    void choose(Kind kind, const QString &title);
};

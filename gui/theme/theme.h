#pragma once

#include <QColor>
#include <QString>

enum class Theme { dark, light };

// One colour for each role; every window takes its colours from here.
struct ThemeColors {
    QColor window;    // behind everything
    QColor side;      // side bars
    QColor panel;     // rows, cards, fields on the window
    QColor raised;    // fields and buttons on a panel, tracks
    QColor hover;     // pointer over a control
    QColor line;      // borders
    QColor text;      // titles, values
    QColor soft;      // second lines, icons
    QColor faint;     // hints, rare actions
    QColor accent;    // progress, the one main button, what is switched on
    QColor on_accent; // text on the accent
    QColor convert;   // progress while converting
    QColor error;     // what went wrong
    QColor warning;   // take care, already there
};

const ThemeColors &theme_colors(Theme theme);

// The style sheet of the whole program. Widgets pick their variant with the dynamic property `role`.
QString theme_style_sheet(Theme theme);

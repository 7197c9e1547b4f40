#pragma once

#include <QPalette>

class QApplication;

enum class Theme { dark, light };

// The colours by what they are used for. They live in the application's palette, so whoever paints reads them
// from there, and a change of theme reaches every window by itself.
namespace ThemeRole {

inline constexpr auto window = QPalette::Window;             // behind everything
inline constexpr auto side = QPalette::Dark;                 // side bars
inline constexpr auto panel = QPalette::Base;                // rows, cards, fields on the window
inline constexpr auto raised = QPalette::Button;             // fields and buttons on a panel, tracks
inline constexpr auto hover = QPalette::Midlight;            // pointer over a control
inline constexpr auto line = QPalette::Mid;                  // borders
inline constexpr auto text = QPalette::Text;                 // titles, values
inline constexpr auto soft = QPalette::Shadow;               // second lines, icons
inline constexpr auto faint = QPalette::PlaceholderText;     // hints, rare actions
inline constexpr auto accent = QPalette::Highlight;          // progress, the one main button, what is on
inline constexpr auto on_accent = QPalette::HighlightedText; // text on the accent
inline constexpr auto convert = QPalette::LinkVisited;       // progress while converting
inline constexpr auto error = QPalette::BrightText;          // what went wrong
inline constexpr auto warning = QPalette::Light;             // take care, already there

} // namespace ThemeRole

QColor theme_color(QPalette::ColorRole role);

// Gives the whole program its colours and its style sheet. Widgets pick their variant there with the dynamic
// properties `role` and `state`; see resources/theme.qss.
void apply_theme(QApplication &application, Theme theme);

// Sets a property that the style sheet looks at, and has the widget drawn anew.
void set_style_property(QWidget &widget, const char *name, const QString &value);

#include "gui/theme/theme.h"

using namespace Qt::StringLiterals;

const ThemeColors &theme_colors(Theme theme)
{
    static const ThemeColors dark = {
        .window = 0x14161B,
        .side = 0x101216,
        .panel = 0x1B1E25,
        .raised = 0x242832,
        .hover = 0x2C313D,
        .line = 0x2A2F3A,
        .text = 0xE9ECF2,
        .soft = 0x9AA3B2,
        .faint = 0x667083,
        .accent = 0x2EC4A5,
        .on_accent = 0x06221C,
        .convert = 0x9A8CFF,
        .error = 0xFF6B6B,
        .warning = 0xF2B84B,
    };
    static const ThemeColors light = {
        .window = 0xF4F5F8,
        .side = 0xE9EBF0,
        .panel = 0xFFFFFF,
        .raised = 0xEEF0F4,
        .hover = 0xE3E6EC,
        .line = 0xDDE1E8,
        .text = 0x1C212B,
        .soft = 0x5B6575,
        .faint = 0x8C95A5,
        .accent = 0x0E9C80,
        .on_accent = 0xFFFFFF,
        .convert = 0x6A5AE0,
        .error = 0xD93D42,
        .warning = 0xB97A08,
    };
    return theme == Theme::dark ? dark : light;
}

QString theme_style_sheet(Theme theme)
{
    const ThemeColors &colors = theme_colors(theme);
    return uR"(
QWidget { color: %1; font-size: 13px; }
QWidget[role="window"] { background: %2; }
QWidget[role="side"] { background: %3; }
QLabel[role="heading"] { font-size: 16px; font-weight: bold; }
QLabel[role="second"] { color: %4; font-size: 11px; }
)"_s.arg(colors.text.name(), colors.window.name(), colors.side.name(), colors.faint.name());
}

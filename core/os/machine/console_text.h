#pragma once

#include <QStringList>

#include <optional>

// Each is the terminal's number for text of that colour; the one for a background is 10 more.
enum class EconsoleColor : quint8 {
    console_color_black = 30,
    console_color_dark_red,
    console_color_dark_green,
    console_color_orange,
    console_color_dark_blue,
    console_color_magenta,
    console_color_light_blue,
    console_color_light_gray,
    console_color_default = 39,
    console_color_gray = 90,
    console_color_red,
    console_color_green,
    console_color_yellow,
    console_color_blue,
    console_color_pink,
    console_color_cyan,
    console_color_white,
};

struct TColoredConsoleText {
    EconsoleColor txt_color = EconsoleColor::console_color_default;
    EconsoleColor bg_color = EconsoleColor::console_color_default;
    QString txt = {};
};

struct ConsoleMarkup {
    QList<TColoredConsoleText> segments; // the last one has no colours
    bool is_understood = true;
};

std::optional<EconsoleColor> console_color_from_name(QStringView name); // "DARKBLUE"

// "${RED}error${DEFAULT} done"; "${RED_BG}" is a red background. From a marker that names no colour on, the
// text stays as it is.
ConsoleMarkup parse_console_markup(QStringView text);

// With the terminal's codes for the colours.
QString console_colored(const TColoredConsoleText &segment);
QString console_colored(QStringView markup);

// To the standard output, at once.
void console_write_colored(QStringView markup);
void console_writeln_colored(QStringView markup);

// Answers the first of "-v", "--version" and, for a program with a product id, "-vp" and "--zempid" behind
// the program's own path. False where nothing is asked.
bool stdout_version(const QStringList &arguments, const QString &version, const QString &product_id = {});

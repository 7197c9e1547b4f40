#include "core/os/machine/console_text.h"

#include <cstdio>
#include <utility>

using namespace Qt::StringLiterals;
using enum EconsoleColor;

namespace {

constexpr std::pair<QLatin1StringView, EconsoleColor> color_names[] = {
    {"BLACK"_L1, console_color_black},
    {"DARKBLUE"_L1, console_color_dark_blue},
    {"DARKGREEN"_L1, console_color_dark_green},
    {"LIGHTBLUE"_L1, console_color_light_blue},
    {"DARKRED"_L1, console_color_dark_red},
    {"MAGENTA"_L1, console_color_magenta},
    {"ORANGE"_L1, console_color_orange},
    {"LIGHTGRAY"_L1, console_color_light_gray},
    {"GRAY"_L1, console_color_gray},
    {"BLUE"_L1, console_color_blue},
    {"GREEN"_L1, console_color_green},
    {"CYAN"_L1, console_color_cyan},
    {"RED"_L1, console_color_red},
    {"PINK"_L1, console_color_pink},
    {"YELLOW"_L1, console_color_yellow},
    {"WHITE"_L1, console_color_white},
    {"DEFAULT"_L1, console_color_default},
};

bool is_plain(const TColoredConsoleText &segment)
{
    return segment.txt_color == console_color_default && segment.bg_color == console_color_default;
}

} // namespace

std::optional<EconsoleColor> console_color_from_name(QStringView name)
{
    for (const auto &[known, color] : color_names)
        if (name == known)
            return color;
    return std::nullopt;
}

ConsoleMarkup parse_console_markup(QStringView text)
{
    ConsoleMarkup markup;
    TColoredConsoleText now;
    for (qsizetype open; (open = text.indexOf(u"${")) >= 0;) {
        const qsizetype close = text.indexOf(u'}', open);
        const QString name =
            close < 0 ? QString() : text.first(close).sliced(open + 2).toString().trimmed().toUpper();
        const bool is_background = name.endsWith("_BG"_L1);
        const std::optional<EconsoleColor> color =
            console_color_from_name(name.chopped(is_background ? 3 : 0));
        markup.is_understood = color.has_value();
        if (!color)
            break;
        if (open > 0)
            markup.segments.append({now.txt_color, now.bg_color, text.first(open).toString()});
        (is_background ? now.bg_color : now.txt_color) = *color;
        text = text.sliced(close + 1);
    }
    markup.segments.append({now.txt_color, now.bg_color, text.toString()});
    if (!is_plain(now))
        markup.segments.append(TColoredConsoleText());
    return markup;
}

QString console_colored(const TColoredConsoleText &segment)
{
    if (is_plain(segment))
        return u"\x1b[0m"_s + segment.txt;
    // Also the default background is named, or that of the segment before would stay.
    return u"\x1b[%1;%2m"_s.arg(int(segment.txt_color)).arg(int(segment.bg_color) + 10) + segment.txt;
}

QString console_colored(QStringView markup)
{
    const QList<TColoredConsoleText> segments = parse_console_markup(markup).segments;
    if (segments.size() == 1) // without any colour
        return segments.first().txt;
    QString colored;
    for (const TColoredConsoleText &segment : segments)
        colored += console_colored(segment);
    return colored;
}

void console_write_colored(QStringView markup)
{
    std::fputs(console_colored(markup).toUtf8(), stdout);
    std::fflush(stdout);
}

void console_writeln_colored(QStringView markup)
{
    console_write_colored(markup.toString() + u'\n');
}

bool stdout_version(const QStringList &arguments, const QString &version, const QString &product_id)
{
    if (version.isEmpty())
        return false;
    for (const QString &argument : arguments.mid(1)) {
        const bool asks_version = argument == "-v"_L1 || argument == "--version"_L1;
        const bool asks_product = argument == "-vp"_L1 || argument == "--zempid"_L1;
        if (asks_version || (asks_product && !product_id.isEmpty())) {
            std::puts((asks_version ? version : product_id).toUtf8());
            return true;
        }
    }
    return false;
}

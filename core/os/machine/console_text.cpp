#include "core/os/machine/console_text.h"

#include <QRegularExpression>

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

struct Color {
    QLatin1StringView name;
    int code; // as text; 10 more as background
};

constexpr Color colors[] = {
    {"BLACK"_L1, 30},   {"DARKBLUE"_L1, 34}, {"DARKGREEN"_L1, 32}, {"LIGHTBLUE"_L1, 36}, {"DARKRED"_L1, 31},
    {"MAGENTA"_L1, 35}, {"ORANGE"_L1, 33},   {"LIGHTGRAY"_L1, 37}, {"GRAY"_L1, 90},      {"BLUE"_L1, 94},
    {"GREEN"_L1, 92},   {"CYAN"_L1, 96},     {"RED"_L1, 91},       {"PINK"_L1, 95},      {"YELLOW"_L1, 93},
    {"WHITE"_L1, 97},   {"DEFAULT"_L1, 39},
};

} // namespace

QString console_colored(QStringView text)
{
    static const QRegularExpression marker(uR"(\$\{\s*([^}]*?)(_BG)?\s*\})"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    QString colored;
    qsizetype done = 0;
    for (const QRegularExpressionMatch &match : marker.globalMatch(text)) {
        const QString name = match.captured(1).toUpper();
        const auto *color = std::ranges::find_if(colors, [&](const Color &one) { return one.name == name; });
        if (color == std::end(colors))
            break;
        colored += text.sliced(done, match.capturedStart() - done);
        colored += u"\x1b[%1m"_s.arg(color->code + (match.hasCaptured(2) ? 10 : 0));
        done = match.capturedEnd();
    }
    colored += text.sliced(done);
    return done == 0 ? colored : colored + u"\x1b[0m"_s;
}

void console_writeln_colored(QStringView text)
{
    std::puts(console_colored(text).toUtf8());
    std::fflush(stdout);
}

bool stdout_version(const QStringList &arguments, const QString &version, const QString &product_id)
{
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

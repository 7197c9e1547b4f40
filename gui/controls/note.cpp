/*
 * Shows a remark with an icon painted into the label's left margin. tell() keeps the severity for
 * paintEvent(), sets the text and the style state, and shows or hides the label. The icon, its
 * colour and the style state come from one table, which mark_field() also uses for other widgets.
 */
#include "gui/controls/note.h"

#include "core/locale/translation.h"
#include "gui/theme/icon.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int icon_size = 16;
constexpr int gap = 6;

struct Look {
    QLatin1StringView icon;
    QPalette::ColorRole color;
    QLatin1StringView state; // in the style sheet
};
// In the order of the enumeration.
constexpr Look looks[] = {
    {"check"_L1, ThemeRole::accent, ""_L1},
    {"warning"_L1, ThemeRole::warning, "warning"_L1},
    {"error"_L1, ThemeRole::error, "error"_L1},
};

} // namespace

Note::Note()
{
    setProperty("role", u"second"_s);
    setTextFormat(Qt::PlainText);
    setWordWrap(true);
    // Keeps 16 + 6 = 22 pixels on the left free of text, for the icon.
    setContentsMargins(icon_size + gap, 0, 0, 0);
    // Else a text in a small font could leave too little height for the icon.
    setMinimumHeight(icon_size);
    hide();
}

void Note::tell(Severity severity, const QString &text)
{
    severity_ = severity;
    setText(text);
    mark_field(*this, severity);
    setVisible(!text.isEmpty());
}

void Note::tell_refusal()
{
    tell(Severity::warning, translate(u"This can't be changed in the present state of the download."_s));
}

void Note::paintEvent(QPaintEvent *event)
{
    QLabel::paintEvent(event);
    // A Severity without a row in the table would read past its end.
    const Look &look = looks[int(severity_)];
    QPainter painter(this);
    const int height_of_line = qMax(icon_size, fontMetrics().height());
    theme_icon(look.icon, look.color)
        .paint(&painter, 0, (height_of_line - icon_size) / 2, icon_size, icon_size);
}

void mark_field(QWidget &field, Severity severity)
{
    set_style_property(field, "state", looks[int(severity)].state);
}

/*
 * Builds a palette and a style sheet from one table of dark and light colours, so that what code
 * paints and what the style sheet draws agree. A keeper object then holds the palette for as long
 * as the theme lasts, and puts it and the Fusion style back when something else replaces them.
 * Each new theme gets a new keeper.
 */
#include "gui/theme/theme.h"

#include <QApplication>
#include <QFile>
#include <QPointer>
#include <QStyle>
#include <QWidget>

#include <iterator>

using namespace Qt::StringLiterals;

namespace {

struct ThemeColor {
    QPalette::ColorRole role;
    QLatin1StringView name; // in the style sheet, behind an @
    QRgb dark;
    QRgb light;
};

// The names are replaced in this order, so none may begin with an earlier one: after "text", an
// "@text_low" would already be spoilt.
constexpr ThemeColor theme_colors[] = {
    {ThemeRole::window, "window"_L1, 0xFF14161B, 0xFFF4F5F8},
    {ThemeRole::side, "side"_L1, 0xFF101216, 0xFFE9EBF0},
    {ThemeRole::panel, "panel"_L1, 0xFF1B1E25, 0xFFFFFFFF},
    {ThemeRole::raised, "raised"_L1, 0xFF242832, 0xFFEEF0F4},
    {ThemeRole::hover, "hover"_L1, 0xFF2C313D, 0xFFE3E6EC},
    {ThemeRole::line, "line"_L1, 0xFF2A2F3A, 0xFFDDE1E8},
    {ThemeRole::text, "text"_L1, 0xFFE9ECF2, 0xFF1C212B},
    {ThemeRole::soft, "soft"_L1, 0xFF9AA3B2, 0xFF5B6575},
    {ThemeRole::faint, "faint"_L1, 0xFF8690A3, 0xFF646D7D},
    {ThemeRole::on_accent, "on_accent"_L1, 0xFF06221C, 0xFFFFFFFF},
    {ThemeRole::accent, "accent"_L1, 0xFF2EC4A5, 0xFF0A7A65},
    {ThemeRole::convert, "convert"_L1, 0xFF9A8CFF, 0xFF6A5AE0},
    {ThemeRole::error, "error"_L1, 0xFFFF6B6B, 0xFFC93238},
    {ThemeRole::warning, "warning"_L1, 0xFFF2B84B, 0xFF946005},
};

// Plasma and LXQt give running programs their own style and palette, too, when the user changes those.
class LookKeeper : public QObject {
public:
    LookKeeper(QApplication &application, const QPalette &palette) : QObject(&application), palette_(palette)
    {
        apply();
        application.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        // Queued, so that the change is over before it is undone.
        if (event->type() == QEvent::ApplicationPaletteChange)
            QMetaObject::invokeMethod(this, &LookKeeper::apply, Qt::QueuedConnection);
        return false;
    }

private:
    void apply()
    {
        // Ends the circle: setting the palette below brings another palette event, and the call
        // that follows from it finds everything in place.
        if (style_ && QApplication::palette() == palette_)
            return;
        QApplication::setPalette(palette_);
        style_ = QApplication::setStyle(u"fusion"_s); // last, as it gives the palette to all widgets
        // Qt deletes a style when another is set, which is how the keeper learns of it.
        connect(style_, &QObject::destroyed, this, &LookKeeper::apply, Qt::QueuedConnection);
    }

    QPalette palette_;
    QPointer<QStyle> style_; // until another takes its place
};

} // namespace

QColor theme_color(QPalette::ColorRole role)
{
    return QGuiApplication::palette().color(role);
}

void apply_theme(QApplication &application, Theme theme)
{
    QFile file(u":/theme.qss"_s);
    file.open(QIODevice::ReadOnly);
    QString style_sheet = QString::fromUtf8(file.readAll());
    QPalette palette;
    for (const ThemeColor &color : theme_colors) {
        const QColor value = theme == Theme::dark ? color.dark : color.light;
        palette.setColor(color.role, value);
        // In the dark theme "@accent" becomes "#2ec4a5".
        style_sheet.replace(u'@' + color.name, value.name());
    }
    style_sheet.replace("@theme"_L1, theme == Theme::dark ? "dark"_L1 : "light"_L1);
    QColor selection = palette.color(ThemeRole::accent);
    selection.setAlphaF(0.3F);
    // Plain name() would leave out the alpha.
    style_sheet.replace("@selection"_L1, selection.name(QColor::HexArgb));
    for (const auto role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText}) {
        // Without a group this sets the disabled colour too, so that one has to come second.
        palette.setColor(role, palette.color(ThemeRole::text));
        palette.setColor(QPalette::Disabled, role, palette.color(ThemeRole::faint));
    }
    palette.setColor(QPalette::AlternateBase, palette.color(ThemeRole::window));
    palette.setColor(QPalette::Link, palette.color(ThemeRole::accent));
    palette.setColor(QPalette::ToolTipBase, palette.color(ThemeRole::raised));
    palette.setColor(QPalette::ToolTipText, palette.color(ThemeRole::text));
    // A newer Qt has more, and would take those from the desktop.
    for (int role = 0; role < QPalette::NColorRoles; ++role)
        if (!palette.isBrushSet(QPalette::Active, QPalette::ColorRole(role)))
            palette.setColor(QPalette::ColorRole(role), palette.color(ThemeRole::accent));
    static QPointer<LookKeeper> keeper;
    // The former keeper has to go first, or it would answer the new palette by putting back its
    // own.
    delete keeper;
    keeper = new LookKeeper(application, palette);
    application.setStyleSheet(style_sheet);
}

void set_style_property(QWidget &widget, const char *name, const QString &value)
{
    if (widget.property(name) == value)
        return;
    widget.setProperty(name, value);
    // The style sheet's rules for a property are matched when a widget is polished, so a new value
    // shows only after this.
    widget.style()->unpolish(&widget);
    widget.style()->polish(&widget);
}

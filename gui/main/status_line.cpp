/*
 * Holds three texts and shows one of them: a message while its time runs, else the hint, else the
 * work. Each setter stores its text and calls refresh(), which chooses afresh, so a text that was
 * covered comes back by itself.
 */
#include "gui/main/status_line.h"

#include "core/locale/retranslation.h"
#include "gui/controls/elided_label.h"
#include "gui/controls/layouts.h"
#include "gui/theme/icon.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

StatusLine::StatusLine() : icon_(new QLabel), text_(new ElidedLabel(u"second"_s))
{
    lay_out(*this, in_row({icon_, {text_, 1}}, 6));
    message_time_.setSingleShot(true);
    message_time_.callOnTimeout(this, &StatusLine::refresh);
    refresh();
}

void StatusLine::show_message(const QString &text, Kind kind)
{
    message_ = text;
    kind_ = kind;
    // A new message restarts the full 8 s. The timer runs for an empty one too, which is why
    // refresh() checks both.
    message_time_.start(8s);
    refresh();
}

void StatusLine::show_hint(const QString &text)
{
    hint_ = text;
    refresh();
}

void StatusLine::set_work(const QString &text)
{
    work_ = text;
    refresh();
}

void StatusLine::refresh()
{
    struct Look {
        QString icon;
        QPalette::ColorRole color;
        QString state;
    };
    // Indexed by Kind, so the rows must keep the order of that enumeration, and a new kind needs a
    // row here.
    static const Look looks[] = {{u"info"_s, ThemeRole::soft, u"soft"_s},
                                 {u"warning"_s, ThemeRole::warning, u"warning"_s},
                                 {u"error"_s, ThemeRole::error, u"error"_s}};
    const bool has_message = message_time_.isActive() && !message_.isEmpty();
    const Look &look = looks[has_message ? int(kind_) : int(Kind::info)];
    icon_->setVisible(has_message);
    icon_->setPixmap(theme_icon(look.icon, look.color).pixmap(14));
    text_->setText(retranslate(has_message ? message_ : !hint_.isEmpty() ? hint_ : work_));
    set_style_property(*text_, "state", look.state);
}

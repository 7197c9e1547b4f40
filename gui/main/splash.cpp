/*
 * Builds the frameless start window and later hands the screen over to the main window. The
 * constructor lays out everything once and shows the window; after that, callers change only the
 * two text lines, the bar and the cancel button. One flag, fixed at construction, decides whether
 * both the appearance and the handover fade or happen at once. The free function at the end writes
 * the status text for one download, with the title shortened and encoded for an HTML label.
 */
#include "gui/main/splash.h"

#include "core/locale/translation.h"
#include "core/text/html.h"
#include "engine/item/video_downloader.h"
#include "gui/controls/html_label.h"
#include "gui/controls/label.h"
#include "gui/controls/layouts.h"
#include "gui/controls/one_line.h"
#include "gui/controls/window_parts.h"
#include "gui/main/logo.h"
#include "gui/theme/frameless.h"
#include "gui/theme/motion.h"
#include "gui/theme/theme.h"

#include <QGuiApplication>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr QSize splash_size(675, 400);

TCSSLookupHtLabel *make_line(const QString &role)
{
    auto *line = new TCSSLookupHtLabel;
    line->setProperty("role", role);
    line->setWordWrap(false);
    line->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // a long text is cut
    return line;
}

// The rectangle starts at 0,0, so only the window's size counts. For 675 x 400 around the point
// 960,540 the top left corner becomes 623,341. The size must be final before this is called.
void centre(QWidget &window, QPoint point)
{
    QRect place = window.rect();
    place.moveCenter(point);
    window.move(place.topLeft());
}

} // namespace

TSplashForm::TSplashForm(bool is_animated)
    : fades_(is_animated && windows_can_be_animated()),
      step_(make_line({})),
      status_(make_line(u"second"_s)),
      progress_(new QProgressBar),
      cancel_(make_button(translate(u"Cancel"_s)))
{
    new Frameless(this, Frameless::Edges::fixed);
    setProperty("role", u"splash"_s);
    setWindowTitle(translate(u"Starting"_s));
    setFixedSize(splash_size);

    status_->setAlignment(Qt::AlignRight);
    progress_->setTextVisible(false);
    // Qt ignores the shortcut of a hidden button, so Escape works only while a cancel is on offer.
    cancel_->setShortcut(Qt::Key_Escape);
    cancel_->hide();
    QBoxLayout *lines = in_row({{step_, 4, Qt::AlignBottom}, {status_, 5, Qt::AlignBottom}, cancel_});
    lines->addStrut(cancel_->sizeHint().height()); // so that nothing moves when it comes
    QLabel *name = make_label(u"FETCHORA"_s, u"product"_s);
    QLabel *version = make_label(QStringLiteral("ZEM · " FETCHORA_VERSION), u"hint"_s);
    lay_out(*this,
            in_column({free_room(),
                       {new Logo(96), 0, Qt::AlignHCenter},
                       space(8),
                       {name, 0, Qt::AlignHCenter},
                       {version, 0, Qt::AlignHCenter},
                       free_room(),
                       lines,
                       progress_},
                      10),
            {28, 28, 28, 24});

    // screenAt() gives null when the pointer is on no known screen; the widget's own screen then
    // stands in.
    const QScreen *pointed_at = QGuiApplication::screenAt(QCursor::pos());
    centre(*this, (pointed_at ? pointed_at : screen())->availableGeometry().center());
    if (fades_) {
        // Transparent before show(), or the window would flash up ahead of the fade. With the wait
        // of 0.8 s and the fade of 1 s it is fully visible after 1.8 s.
        setWindowOpacity(0);
        fade_in_.setSingleShot(true);
        fade_in_.callOnTimeout(this, [this] { animate(*this, "windowOpacity", 1.0, 1s); });
        fade_in_.start(800ms); // a quick start is over by then
    }
    show();
}

void TSplashForm::update_current_step(const QString &html)
{
    if (!html.isEmpty())
        step_->set_html(html);
}

void TSplashForm::update_status_caption(const QString &html)
{
    if (!html.isEmpty())
        status_->set_html(html);
}

void TSplashForm::show_progress(int position, int maximum)
{
    // The range goes first, because QProgressBar ignores a value outside it: 30 of 200 would be
    // lost while the maximum was still 1.
    progress_->setMaximum(qMax(maximum, 1)); // without one the bar would run to and fro
    progress_->setValue(position);
}

void TSplashForm::offer_cancel(const std::function<void()> &cancel)
{
    // Drops the handler of an earlier offer, so that one click can't run two of them.
    disconnect(cancel_, &QPushButton::clicked, this, nullptr);
    if (cancel)
        connect(cancel_, &QPushButton::clicked, this, cancel);
    cancel_->setVisible(bool(cancel));
}

void TSplashForm::give_way_to(QWidget &window)
{
    // Shrunk before it is centred, since centre() works with the size the window has at that
    // moment.
    window.resize(window.size().boundedTo(screen()->availableSize()));
    centre(window, geometry().center());
    if (fades_) {
        // A start shorter than 800 ms leaves this timer pending, and it would fade in a window
        // that is on its way out.
        fade_in_.stop();
        window.setWindowOpacity(0);
        animate(window, "windowOpacity", 1.0, 2s);
    }
    window.show();
    window.activateWindow();
    // Hidden only at the end of the fade, and not deleted: StartUp still holds a reference to it.
    if (fades_)
        animate(*this, "windowOpacity", 0.0, 2s, [this] { hide(); });
    else
        hide();
}

QString loading_caption(const Tvideo_downloader &item)
{
    constexpr size_t longest_title = 42;
    constexpr size_t cut_title = 36;
    const QString name = discreet(item.title().isEmpty() ? item.url() : item.title());
    // UTF-32, so that the cut falls between code points and never splits a surrogate pair. A name
    // of 42 stays whole; one of 43 keeps 36 and gets the six characters of " [...]", which makes
    // 42 again. Encoding comes after the cut, or an HTML entity could be torn apart.
    const std::u32string characters = name.toStdU32String();
    const QString title =
        html_encode(characters.size() > longest_title
                        ? QString::fromStdU32String(characters.substr(0, cut_title)) + " [...]"_L1
                        : name);
    const QString color = theme_color(ThemeRole::accent).name();
    // The order matters for a playlist that has an owner itself: it is announced as a playlist,
    // not as a title in one.
    if (item.is_playlist())
        return translate_fmt(u"Loading playlist <font color=\"%s\">%s</font> ..."_s, {color, title});
    if (item.owner())
        return translate_fmt(u"Loading playlist title <font color=\"%s\">%s</font> ..."_s, {color, title});
    return translate_fmt(u"Loading title <font color=\"%s\">%s</font> ..."_s, {color, title});
}

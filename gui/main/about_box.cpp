/*
 * Builds the about box: logo, name and versions at the top, then the credits, a remark and the
 * button. `credits` turns the table of components into one translated sentence of links, and the
 * constructor lays it out with the rest in a dialog whose size follows its content.
 */
#include "gui/main/about_box.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/text/html.h"
#include "gui/controls/html_label.h"
#include "gui/controls/layouts.h"
#include "gui/controls/window_parts.h"
#include "gui/main/logo.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

// The texts go into HTML without being encoded, so an entry must not hold characters such as & or
// <. Names are read as Latin-1.
struct Component {
    const char *name;
    const char *address;
    const char *licence;
};

// What the program is linked to, and the programs that do the work.
constexpr Component components[] = {
    {"Qt 6", "https://www.qt.io", "LGPL 3"},
    {"Boost", "https://www.boost.org", "BSL 1.0"},
    {"ICU", "https://icu.unicode.org", "Unicode"},
    {"OpenSSL", "https://www.openssl.org", "Apache 2.0"},
    {"Botan", "https://botan.randombit.net", "BSD 2-Clause"},
    {"zlib", "https://zlib.net", "zlib"},
    {"XZ Utils", "https://tukaani.org/xz", "public domain"},
    {"Brotli", "https://github.com/google/brotli", "MIT"},
    {"Zstandard", "https://facebook.github.io/zstd", "BSD 3-Clause"},
    {"yt-dlp", "https://github.com/yt-dlp/yt-dlp", "Unlicense"},
    {"FFmpeg", "https://ffmpeg.org", "GPL 2"},
    {"QuickJS", "https://bellard.org/quickjs", "MIT"},
};

QString credits()
{
    // A line may break after an ordinary hyphen, which would tear "yt-dlp" apart. Only the name
    // that is shown gets the other character; the address keeps its own. The &nbsp; below likewise
    // holds the licence to its name.
    constexpr QChar unbroken_hyphen(0x2011);
    QStringList links;
    // All three values go into one call of arg(), which fills the markers in a single pass. A
    // percent sign in an address is therefore not taken for a marker, as it could be with chained
    // calls.
    for (const Component &component : components)
        links += u"<a href=\"%1\">%2</a>&nbsp;(%3)"_s.arg(
            QLatin1StringView(component.address),
            QString::fromLatin1(component.name).replace(u'-', unbroken_hyphen),
            QLatin1StringView(component.licence));
    return translate_fmt(u"Made with %s"_s, {links.join(", "_L1)});
}

} // namespace

TAboutForm::TAboutForm(const QString &yt_dlp_version, const QString &ffmpeg_version, QWidget *parent)
    : QDialog(parent)
{
    // The dialog deletes itself when it is closed, so it has to be made with new, and a caller
    // must not use it afterwards.
    setAttribute(Qt::WA_DeleteOnClose);
    new Frameless(this, Frameless::Edges::fixed);
    setWindowTitle(translate(u"About"_s));

    // The versions are text that comes from elsewhere, so they are encoded before they go into the
    // HTML.
    auto *versions = new TCSSLookupHtLabel(
        join_texts({translate_fmt(u"<div id=\"splash-version\">Engine Version: %s</div>"_s,
                                  {html_encode(yt_dlp_version)}),
                    translate_fmt(u"<div id=\"splash-version\">FFMPEG Version: %s</div>"_s,
                                  {html_encode(ffmpeg_version)})}));
    versions->setProperty("state", u"soft"_s);

    QBoxLayout *product = in_column({make_label(u"Fetchora"_s, u"heading"_s),
                                     make_label(QCoreApplication::applicationVersion()), space(6), versions},
                                    2);
    QBoxLayout *top = in_row({{new Logo(64), 0, Qt::AlignTop}, {product, 1}}, 18);

    auto *thanks = new TCSSLookupHtLabel(credits());
    thanks->setProperty("role", u"second"_s);
    QPushButton *ok = make_button(translate(u"Ok"_s), u"primary"_s, [this] { accept(); });

    QLabel *remark =
        make_paragraph(translate(u"By ZEM. Download only what you have the right to keep."_s), u"hint"_s);
    lay_out(
        *this,
        in_column({make_label(windowTitle(), u"group"_s), top, thanks, remark, {ok, 0, Qt::AlignRight}}, 18),
        {24, 24, 24, 18});
    // The dialog keeps to the size that the layout asks for, so the user can't resize it.
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    // The long line of credits needs a given width: it settles where the text wraps, and with that
    // the height of the dialog.
    thanks->setFixedWidth(380);
    // With the focus here, the space bar closes the box.
    ok->setFocus();
}

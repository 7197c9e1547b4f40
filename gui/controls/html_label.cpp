#include "gui/controls/html_label.h"

#include "gui/controls/css_dictionary.h"
#include "gui/controls/label.h"
#include "gui/desktop/desktop.h"
#include "gui/theme/theme.h"

#include <QEvent>
#include <QRegularExpression>
#include <QTextDocument>
#include <QTextFormat>

using namespace Qt::StringLiterals;

namespace {

// The look of what translated texts hold.
QString style_sheet()
{
    const QString accent = theme_color(ThemeRole::accent).name();
    return u"a { text-decoration: none; }"
           ".enhanced { color: %1; }"
           ".button-zem { background-color: %1; color: %2; font-weight: bold; }"
           "#diagcontentverbose { font-size: 11px; }"
           "h1, h2, h3 { font-size: medium; font-weight: normal; }"
           "ul { margin-left: -20px; }"_s.arg(accent, theme_color(ThemeRole::on_accent).name());
}

// Rich text knows no buttons, so they become links that look like some.
QString buttons_to_links(QString html)
{
    static const QRegularExpression answer(u"<button\\b[^>]*\\bmodalresult=\"(\\d+)\"[^>]*>"_s);
    static const QRegularExpression call(u"<button\\b[^>]*\\bonclick=\"(\\w+)\"[^>]*>"_s);
    html.replace(answer, u"<a class=\"button-zem\" href=\"answer:\\1\">&nbsp;"_s);
    html.replace(call, u"<a class=\"button-zem\" href=\"call:\\1\">&nbsp;"_s);
    return html.replace("</button>"_L1, "&nbsp;</a>"_L1);
}

// What the text says of a link in its data-hint, or else the web address that it leads to.
QString link_hint(QString html, const QString &link)
{
    QTextDocument document;
    document.setHtml(html.replace(" data-hint="_L1, " title="_L1));
    for (const QTextFormat &format : document.allFormats())
        if (const QTextCharFormat text = format.toCharFormat();
            text.anchorHref() == link && !text.toolTip().isEmpty())
            return text.toolTip();
    return link.startsWith("http"_L1) ? link : QString();
}

} // namespace

TCSSLookupHtLabel::TCSSLookupHtLabel(const QString &html, QWidget *parent) : QLabel(parent)
{
    setWordWrap(true);
    setAlignment(text_alignment);
    connect(this, &QLabel::linkActivated, &open_web_address);
    connect(this, &QLabel::linkHovered, [this](const QString &link) {
        const QString hint = link.isEmpty() ? link : link_hint(html_, link);
        setToolTip(hint.isEmpty() ? hint : Qt::convertFromPlainText(hint));
    });
    set_html(html);
}

void TCSSLookupHtLabel::set_html(const QString &html)
{
    // Some texts bring colours of their own, which don't suit both themes.
    static const QRegularExpression color(u"(<[^>]*\\bstyle=\")color:\\s*\\w+;\\s*"_s);
    html_ = buttons_to_links(html).replace(color, u"\\1"_s).replace("</br>"_L1, "<br>"_L1);
    given_html_ = html;
    // Without a link it is nothing to stop at with the Tab key.
    setTextInteractionFlags(html_.contains(" href="_L1)
                                ? Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard
                                : Qt::NoTextInteraction);
    refresh();
}

void TCSSLookupHtLabel::set_css_dictionary(TCSSDictionary *dictionary)
{
    if (dictionary_)
        dictionary_->disconnect(this);
    dictionary_ = dictionary;
    if (dictionary)
        connect(dictionary, &TCSSDictionary::css_changed, this, &TCSSLookupHtLabel::refresh);
    refresh();
}

void TCSSLookupHtLabel::refresh()
{
    // Most texts need no layout of a whole document, which takes several times as long.
    const bool is_plain = !html_.contains(u'<') && !html_.contains(u'&');
    setTextFormat(is_plain ? Qt::PlainText : Qt::RichText);
    if (is_plain)
        return setText(html_);
    const QString css = dictionary_ ? dictionary_->find_css(u"default"_s).value_or(QString()) : style_sheet();
    setText("<style>"_L1 + css + "</style>"_L1 + html_);
}

void TCSSLookupHtLabel::changeEvent(QEvent *event)
{
    QLabel::changeEvent(event);
    if (event->type() == QEvent::StyleChange) // the theme is another one
        refresh();
}

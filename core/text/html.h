#pragma once

#include <QList>
#include <QString>

#include <stdexcept>

enum class EHTmlEntityErrorHandling {
    ENTERROR_skip,   // a number counts as far as its digits go; everything else stays as it is
    ENTERROR_ignore, // stays as it is
    ENTERROR_raise   // EHtmlException
};

class EHtmlException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

struct HtmlReference {
    char32_t character = 0;
    qsizetype length = 0;        // of its text
    const char *error = nullptr; // why it could not be read
};

// The character reference at the front of a text, which begins with "&". One that stays as it is gives that
// "&" alone.
HtmlReference html_decode_char(QStringView text, EHTmlEntityErrorHandling mode);

// Character references and \u escapes become their characters, and every line break a line feed. The mode
// says what becomes of a reference that cannot be read; `ok` tells that there was none, and no such escape.
QString html_decode(QStringView text, EHTmlEntityErrorHandling mode, bool *ok = nullptr);

// Only \u and four digits.
QString json_unescape_unicode(QStringView text);

// Safe as content and inside an attribute with quotes of either kind.
QString html_encode(const QString &text);

// What a page says, without its scripts and styles: a link becomes "text(address)" and <br> a line break.
// Other tags stay.
QString html_to_text(const QString &html, const QString &line_break);
// Its steps. `count` receives the number of replacements; without `rewrite` a link becomes its address alone.
QString html_replace_links(QString html, bool rewrite, int *count = nullptr);
QString html_replace_tag(QString html, const QString &tag, bool keep_inside, int *count = nullptr);
QString html_br_to_text(QString html, const QString &line_break);

struct TKeyValue {
    QString key;
    QString value;
};

// The tag may bring attributes of its own: "span class=big". The content is HTML, so texts from outside have
// to pass html_encode first.
QString html_element(const QString &tag, const QString &content, const QList<TKeyValue> &attributes = {});
QString html_div(const QString &content, const QString &id = {});

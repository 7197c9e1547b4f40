#include "core/text/html.h"

#include "core/text/html_entities.h"
#include "core/text/primitives/digits.h"
#include "core/text/split.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// The number behind "&#" or "&#x", as far as its digits go.
HtmlReference read_number(QStringView text, bool hex)
{
    const Digits<quint32> digits = read_digits<quint32>(text, hex ? 16 : 10);
    HtmlReference number{.character = digits.value};
    const bool is_character = number.character != 0 && number.character <= QChar::LastValidCodePoint &&
                              !QChar::isSurrogate(number.character);
    if (!is_character)
        number.character = 0;
    if (digits.count < text.size())
        number.error = hex ? "invalid character in hex entity" : "invalid character in decimal entity";
    else if (!is_character)
        number.error =
            hex ? "unreachable codepoint in hex entity" : "unreachable codepoint in decimal entity";
    return number;
}

// The character reference at the front of a text.
HtmlReference read_reference(QStringView text)
{
    constexpr qsizetype longest = 10; // "&thetasym;"
    const qsizetype end = text.first(std::min(text.size(), longest)).indexOf(u';');
    if (end < 0)
        return {0, 0, "unterminated entity. \";\" expected"};

    const QStringView name = text.sliced(1, end - 1);
    HtmlReference reference;
    if (name.startsWith("#x"_L1, Qt::CaseInsensitive))
        reference = read_number(name.sliced(2), true);
    else if (name.startsWith(u'#'))
        reference = read_number(name.sliced(1), false);
    else if ((reference.character = html_entity(name)) == 0)
        reference.error = "unknown entity";
    reference.length = end + 1;
    return reference;
}

constexpr qsizetype escape_length = 6; // "\\u00e9"

// The unit that a \u escape at the front of a text stands for.
std::optional<QChar> read_escape(QStringView text)
{
    if (text.size() < escape_length || !text.startsWith("\\u"_L1))
        return std::nullopt;
    const Digits<quint16> code = read_digits<quint16>(text.sliced(2, 4), 16);
    return code.count == 4 ? std::optional(QChar(code.value)) : std::nullopt;
}

QRegularExpression pattern(const QString &text)
{
    return QRegularExpression(text, QRegularExpression::CaseInsensitiveOption |
                                        QRegularExpression::DotMatchesEverythingOption);
}

int count_matches(const QRegularExpression &expression, const QString &text)
{
    int count = 0;
    for (auto matches = expression.globalMatch(text); matches.hasNext(); matches.next())
        ++count;
    return count;
}

} // namespace

HtmlReference html_decode_char(QStringView text, EHTmlEntityErrorHandling mode)
{
    const HtmlReference reference = read_reference(text);
    if (reference.error && mode == EHTmlEntityErrorHandling::ENTERROR_raise)
        throw EHtmlException(reference.error);
    if (reference.error && (mode == EHTmlEntityErrorHandling::ENTERROR_ignore || !reference.character))
        return {U'&', 1, reference.error};
    return reference;
}

QString html_decode(QStringView text, EHTmlEntityErrorHandling mode, bool *ok)
{
    bool is_all_read = true;
    QString decoded;
    decoded.reserve(text.size());
    while (!text.isEmpty()) {
        qsizetype taken = 1;
        const QChar unit = text.front();
        if (unit == u'\n' || unit == u'\r') {
            const QChar other = unit == u'\n' ? u'\r' : u'\n';
            taken = text.sliced(1).startsWith(other) ? 2 : 1;
            decoded += u'\n';
        } else if (const std::optional<QChar> escaped = read_escape(text)) {
            taken = escape_length;
            decoded += *escaped;
        } else if (unit == u'&') {
            const HtmlReference reference = html_decode_char(text, mode);
            is_all_read &= !reference.error;
            taken = reference.length;
            decoded += QChar::fromUcs4(reference.character);
        } else {
            is_all_read &= !(unit == u'\\' && text.sliced(1).startsWith(u'u'));
            decoded += unit;
        }
        text = text.sliced(taken);
    }
    if (ok)
        *ok = is_all_read;
    return decoded;
}

QString json_unescape_unicode(QStringView text)
{
    QString unescaped;
    unescaped.reserve(text.size());
    while (!text.isEmpty()) {
        const std::optional<QChar> escaped = read_escape(text);
        unescaped += escaped.value_or(text.front());
        text = text.sliced(escaped ? escape_length : 1);
    }
    return unescaped;
}

QString html_encode(const QString &text)
{
    return text.toHtmlEscaped().replace(u'\'', "&#39;"_L1);
}

QString html_replace_links(QString html, bool rewrite, int *count)
{
    static const QString link = u"<a\\s[^>]*?href=[\"']?([^\"'\\s>]+)[^>]*>%1</a>"_s;
    static const QRegularExpression without_text = pattern(link.arg(QString()));
    static const QRegularExpression with_text = pattern(link.arg(u"(.*?)"_s));
    if (count)
        *count = count_matches(with_text, html);
    return html.replace(without_text, u"\\1"_s).replace(with_text, rewrite ? u"\\2(\\1)"_s : u"\\1"_s);
}

QString html_replace_tag(QString html, const QString &tag, bool keep_inside, int *count)
{
    const QRegularExpression element =
        pattern(u"<%1\\b[^>]*>(.*?)</%1>"_s.arg(QRegularExpression::escape(tag)));
    if (count)
        *count = count_matches(element, html);
    return html.replace(element, keep_inside ? u"\\1"_s : QString());
}

QString html_br_to_text(QString html, const QString &line_break)
{
    static const QRegularExpression br = pattern(u"<br\\s*/?>"_s);
    return html.replace(br, line_break);
}

QString html_to_text(const QString &html, const QString &line_break)
{
    static const QRegularExpression without_content = pattern(u"<(meta|link)\\b[^>]*>"_s);
    QString text = html_replace_links(html, true).remove(without_content);
    text = html_replace_tag(text, u"script"_s, false);
    text = html_replace_tag(text, u"style"_s, false);
    text = html_replace_tag(text, u"title"_s, true);
    text = html_decode(text, EHTmlEntityErrorHandling::ENTERROR_skip);
    return trim_text(html_br_to_text(text, line_break)).toString();
}

QString html_element(const QString &tag, const QString &content, const QList<TKeyValue> &attributes)
{
    if (tag.isEmpty())
        return content;
    QString html = u'<' + tag;
    for (const TKeyValue &attribute : attributes)
        html += u' ' + attribute.key + u"=\""_s + QString(attribute.value).replace(u'"', "&quot;"_L1) + u'"';
    return html + u'>' + content + u"</"_s + tag.section(u' ', 0, 0) + u'>';
}

QString html_div(const QString &content, const QString &id)
{
    return html_element(u"div"_s, content,
                        id.isEmpty() ? QList<TKeyValue>() : QList<TKeyValue>{{u"id"_s, id}});
}

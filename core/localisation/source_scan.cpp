/*
 * Finds the texts that C++ source hands to a fixed set of functions. The code is cut into tokens,
 * and at each opening bracket behind one of the function names capture() walks the tokens of that
 * call and collects the literals of the one argument that counts. Tokens are views into the
 * caller's bytes, which have to outlive them, and their distance from the start of those bytes
 * gives line and column.
 */
#include "core/localisation/source_scan.h"

#include <algorithm>
#include <cctype>
#include <span>
#include <string_view>
#include <vector>

using enum ETranslationFlag;

namespace {

// Arguments count from 0: in AddLog(LK_ERROR, u"..."_s) the text is argument 1.
struct TCapturedFunc {
    std::string_view name;
    int argument; // the one that is the text
    ETranslationFlags flags;
};

constexpr TCapturedFunc captured_functions[] = {
    {"translate", 0, {}},
    {"translatable", 0, {}},
    {"translate_fmt", 0, {tf_var_printf}},
    {"AddLog", 1, {tf_logging}},
    {"log_event", 1, {tf_logging}},
    {"AddLogText", 0, {tf_logging}},
    {"AddLogTextArray", 0, {tf_logging}},
    {"TLogEvent", 1, {tf_logging}},
};

struct Token {
    enum Kind { word, literal, raw_literal, comment, other } kind;
    std::string_view text; // without quotes and comment marks
};

// As much of C++ as it takes to tell texts from comments and code.
class Lexer {
public:
    explicit Lexer(std::string_view code) : rest_(code) {}

    std::vector<Token> tokens()
    {
        std::vector<Token> all;
        // The comma first drops white space and then tests what is left, so next() has at least
        // one character to look at.
        while (take_while([](char c) { return c == ' ' || c == '\n' || c == '\t' || c == '\r'; }),
               !rest_.empty())
            all.push_back(next());
        return all;
    }

private:
    Token next()
    {
        if (skip("//"))
            return {Token::comment, take_until("\n")};
        if (skip("/*"))
            return {Token::comment, take_until("*/")};
        if (skip("\""))
            return {Token::literal, take_quoted('"')};
        if (skip("'")) {
            // The content is dropped, lest a bracket or comma in it, as in '(', be counted by
            // capture().
            take_quoted('\'');
            return {Token::other, {}};
        }
        // In 1'000 the mark separates digits and begins no character literal.
        const bool is_number = std::isdigit(uchar(rest_.front()));
        const std::string_view word = take_while(
            [&](char c) { return std::isalnum(uchar(c)) || c == '_' || (is_number && c == '\''); });
        if (word.empty())
            return {Token::other, take(1)};
        // The inner call runs first and takes the delimiter: for uR"-(a)-" that is "-", so the
        // text ends at )-" and is a.
        if (word.ends_with('R') && skip("\""))
            return {Token::raw_literal, take_until(')' + std::string(take_until("(")) + '"')};
        if (skip("\"")) // the word was its prefix
            return {Token::literal, take_quoted('"')};
        return {Token::word, word};
    }

    std::string_view take(std::size_t count)
    {
        const std::string_view taken = rest_.substr(0, count);
        rest_.remove_prefix(taken.size());
        return taken;
    }

    std::string_view take_while(auto fits)
    {
        return take(std::size_t(std::find_if_not(rest_.begin(), rest_.end(), fits) - rest_.begin()));
    }

    bool skip(std::string_view mark) { return rest_.starts_with(mark) && !take(mark.size()).empty(); }

    std::string_view take_until(std::string_view end)
    {
        // Without an end mark, find() gives npos and the whole rest is taken.
        const std::string_view taken = take(rest_.find(end));
        skip(end);
        return taken;
    }

    std::string_view take_quoted(char quote)
    {
        std::size_t length = 0;
        // An escaped quote is stepped over with its backslash. A backslash as the very last
        // character makes length one too large, which take() cuts back.
        while (length < rest_.size() && rest_[length] != quote)
            length += rest_[length] == '\\' ? 2 : 1;
        const std::string_view taken = take(length);
        take(1);
        return taken;
    }

    std::string_view rest_;
};

QString from_utf8(std::string_view text)
{
    return QString::fromUtf8(text.data(), qsizetype(text.size()));
}

QString unescaped(const QString &literal)
{
    QString text;
    for (qsizetype at = 0; at < literal.size(); ++at) {
        if (literal[at] != u'\\' || at + 1 == literal.size()) {
            text += literal[at];
            continue;
        }
        const QChar sign = literal[++at];
        const qsizetype most_digits = sign == u'u' || sign == u'x' ? 4 : sign == u'U' ? 8 : 0;
        QString digits;
        while (digits.size() < most_digits && at + 1 < literal.size() &&
               std::isxdigit(uchar(literal[at + 1].toLatin1())))
            digits += literal[++at];
        if (!digits.isEmpty())
            text += QStringView(QChar::fromUcs4(digits.toUInt(nullptr, 16)));
        else
            text += sign == u'n' ? u'\n' : sign == u'r' ? u'\r' : sign == u't' ? u'\t' : sign.unicode();
    }
    return text;
}

// The texts in one argument of a call; `tokens` begins behind its opening bracket.
QList<TCapturedEntity> capture(const TCapturedFunc &function, std::span<const Token> tokens,
                               const QByteArray &code)
{
    QList<TCapturedEntity> texts;
    QStringList comments;
    int depth = 0;
    int argument = 0;
    bool goes_on = false;
    for (const Token &token : tokens) {
        if (token.kind == Token::other) {
            // Depth 0 is the call itself, and its closing bracket makes -1 and ends the walk. A
            // comma counts only at depth 0, so those of inner calls don't move the argument on.
            depth += token.text == "(" || token.text == "{" || token.text == "[";
            depth -= token.text == ")" || token.text == "}" || token.text == "]";
            argument += depth == 0 && token.text == ",";
            // An operator such as ? or : ends the running text, while a suffix like _s or a
            // comment lets the next literal join it.
            goes_on = false;
        }
        if (depth < 0 || argument > function.argument)
            break;
        // A literal in inner brackets is passed over: in AddLog(LK_ERROR, translate("x"))
        // scan_source() finds it at the bracket of translate.
        if (depth > 0 || argument < function.argument || token.kind == Token::other ||
            token.kind == Token::word)
            continue;

        const QString text = from_utf8(token.text);
        if (token.kind == Token::comment) {
            comments += text.trimmed();
            continue;
        }
        if (!std::exchange(goes_on, true)) {
            // These are the bytes up to and with the opening quote. For f("a") they are 3,
            // lastIndexOf() gives -1 and the column is 4, that of the a.
            const QByteArrayView before(code.constData(), token.text.data());
            texts += {.content = {},
                      .line = int(before.count('\n')) + 1,
                      .col = int(before.size() - before.lastIndexOf('\n')),
                      .flags = function.flags};
        }
        texts.last().content += token.kind == Token::literal ? unescaped(text) : text;
    }
    texts.removeIf([](const TCapturedEntity &text) { return text.content.isEmpty(); });
    // Handed out only now, as a comment may also stand behind its text.
    for (TCapturedEntity &text : texts)
        text.comments = comments;
    return texts;
}

} // namespace

QList<TCapturedEntity> scan_source(const QByteArray &code)
{
    const auto is_called = [&](const TCapturedFunc &function) {
        return code.contains(QByteArrayView(function.name));
    };
    // A cheap test that spares the lexer. Longer words may pass it too, as whole names are
    // compared only below.
    if (std::ranges::none_of(captured_functions, is_called))
        return {};

    const std::vector<Token> tokens = Lexer({code.constData(), std::size_t(code.size())}).tokens();
    QList<TCapturedEntity> texts;
    for (std::size_t at = 1; at < tokens.size(); ++at) {
        if (tokens[at].kind != Token::other || tokens[at].text != "(" || tokens[at - 1].kind != Token::word)
            continue;
        const bool declares_event = at >= 2 && tokens[at - 2].text == "TLogEvent"; // TLogEvent name(...)
        const std::string_view called = tokens[at - (declares_event ? 2 : 1)].text;
        for (const TCapturedFunc &function : captured_functions)
            if (called == function.name)
                texts += capture(function, std::span(tokens).subspan(at + 1), code);
    }
    return texts;
}

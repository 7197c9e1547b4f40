/*
 * Builds the button records of a question, searches lists of them, and turns them into text and
 * back. ParseButtons cuts the text into items, and parse_button lets an AttributeReader walk
 * through the tag of an item to fill a record. GetScript writes such text again from caption,
 * action and properties. The answer of a button is kept as the text of a property, so searches by
 * answer go through ModalResult(), which makes a number of it at each call.
 */
#include "gui/questions/button_list.h"

#include "core/locale/translation.h"
#include "gui/questions/answer.h"

#include <QStringList>

#include <optional>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

constexpr QLatin1StringView modal_result_name = "modalresult"_L1;

bool is_blank(QChar character)
{
    return character == u' ' || character == u'\t';
}

// At the commas outside quotes. An item whose quote isn't closed is dropped.
QList<QStringView> split_items(QStringView script)
{
    QList<QStringView> items;
    bool in_quotes = false;
    qsizetype start = 0;
    for (qsizetype i = 0; i <= script.size(); ++i) {
        if (i < script.size() && script[i] == u'"')
            in_quotes = !in_quotes;
        // The end of the script counts as a comma, so the last item is taken too.
        // Ok<hint="a,b">,No makes two items, since the first comma is inside quotes.
        if (in_quotes || (i < script.size() && script[i] != u','))
            continue;
        if (const QStringView item = script.sliced(start, i - start).trimmed(); !item.isEmpty())
            items += item;
        start = i + 1;
    }
    return items;
}

// Reads the attributes of one tag, from behind its "<".
class AttributeReader {
public:
    AttributeReader(QStringView item, qsizetype position) : item_(item), position_(position) {}

    // Gives nothing once the tag has ended. A name runs up to "=", "," or ">" and is put in lower
    // case, which ModalResult() relies on when it compares names.
    std::optional<TObjProp> read_attribute()
    {
        if (at_end_of_tag())
            return std::nullopt;
        const qsizetype start = position_;
        while (position_ < item_.size() && !u",>="_s.contains(item_[position_]))
            ++position_;
        const QString name = item_.sliced(start, position_ - start).trimmed().toString().toLower();
        if (position_ == item_.size() || item_[position_] != u'=') {
            position_ += position_ < item_.size() && item_[position_] == u',';
            return TObjProp{name, {}};
        }
        ++position_;
        return TObjProp{name, at_end_of_tag() ? QString() : read_value()};
    }

    // The position behind the tag, once there is nothing more in it.
    std::optional<qsizetype> end_of_tag()
    {
        skip_blanks();
        if (position_ == item_.size())
            return position_;
        return item_[position_] == u'>' ? std::optional(position_ + 1) : std::nullopt;
    }

private:
    void skip_blanks()
    {
        while (position_ < item_.size() && is_blank(item_[position_]))
            ++position_;
    }

    bool at_end_of_tag()
    {
        skip_blanks();
        return position_ == item_.size() || u"\r\n>"_s.contains(item_[position_]);
    }

    // Needs a character at position_, which read_attribute makes sure of through at_end_of_tag().
    // A bare value ends at a space or ">", a quoted one at its closing quote, and either at a
    // control character such as a tab.
    QString read_value()
    {
        const bool is_quoted = item_[position_] == u'"';
        position_ += is_quoted;
        QString value;
        while (position_ < item_.size() && item_[position_] >= u' ') {
            const QChar character = item_[position_];
            if (is_quoted ? character == u'"' : character == u' ' || character == u'>')
                break;
            ++position_;
            value += character == u'\\' ? read_escape() : character;
        }
        position_ += is_quoted && position_ < item_.size() && item_[position_] == u'"';
        return value;
    }

    QChar read_escape()
    {
        // A letter and its meaning stand at the same position in the two strings.
        static constexpr char16_t letters[] = u"abtnvfr\\\"'?<>";
        static constexpr char16_t meanings[] = u"\a\b\t\n\v\f\r\\\"'?<>";
        const QChar letter = position_ < item_.size() ? item_[position_] : QChar();
        // This digit is not stepped over, as it is already the first of the code; an "x" or "u"
        // is.
        if (letter >= u'0' && letter <= u'7')
            return read_code(8);
        ++position_;
        if (letter == u'x' || letter == u'u')
            return read_code(16);
        const qsizetype index = letter.isNull() ? -1 : QStringView(letters).indexOf(letter);
        if (index < 0)
            throw std::invalid_argument("Unknown escape sequence");
        return meanings[index];
    }

    // Takes as many digits as follow. Octal 101 is (1 * 8 + 0) * 8 + 1 = 65, an "A"; hexadecimal
    // 10041 loses its top digit and ends as 0x41, the same letter.
    QChar read_code(int base)
    {
        char16_t code = 0; // only the last 16 bits count
        for (; position_ < item_.size(); ++position_) {
            bool is_digit = false;
            const int digit = item_.sliced(position_, 1).toInt(&is_digit, base);
            if (!is_digit)
                break;
            code = char16_t(code * base + digit);
        }
        return code;
    }

    QStringView item_;
    qsizetype position_;
};

TButtonRec parse_button(QStringView item)
{
    const qsizetype tag = item.indexOf(u'<');
    // An item that begins with "<" is taken as a plain caption, like one without a tag.
    if (tag <= 0)
        return {item.toString()};

    TButtonRec button;
    AttributeReader reader(item, tag + 1);
    while (const auto attribute = reader.read_attribute()) {
        if (attribute->name == "onclick"_L1 || attribute->name == "action"_L1)
            button.Action = attribute->value;
        else
            button.props += *attribute;
        if (const auto end = reader.end_of_tag()) {
            // The text on both sides of the tag makes the caption: Try<modalresult=10> again
            // becomes "Try again".
            button.Caption = (item.first(tag).toString() + item.sliced(*end).toString()).trimmed();
            break;
        }
    }
    return button;
}

} // namespace

// The first property of that name counts. A value that is no number gives 0, like a missing one.
int TButtonRec::ModalResult() const
{
    for (const TObjProp &property : props)
        if (property.name == modal_result_name)
            return property.value.toInt();
    return 0;
}

QString TButtonRec::GetScript() const
{
    QStringList attributes;
    const auto add = [&](const QString &name, QString value) {
        // The value is put between double quotes, so one inside it would end it too early when the
        // text is read again.
        attributes += name + "=\""_L1 + value.remove(u'"') + u'"';
    };
    if (!Action.isEmpty())
        add(u"action"_s, Action);
    for (const TObjProp &property : props)
        add(property.name, property.value);
    return Caption.trimmed() + (attributes.isEmpty() ? QString() : u'<' + attributes.join(u' ') + u'>');
}

TButtonRec create_button(const QString &caption, int modal_result, const QString &hint,
                         const std::function<void()> &on_click)
{
    TButtonRec button{.Caption = caption, .OnClick = on_click};
    // A missing property already reads as 0.
    if (modal_result != 0)
        button.props += {modal_result_name, QString::number(modal_result)};
    if (!hint.isEmpty())
        button.props += {u"hint"_s, hint};
    return button;
}

TButtonRec standard_button(int modal_result, const QString &hint)
{
    return create_button(translate(answer::caption(modal_result)), modal_result, hint);
}

void add_standard_button(TButtonList &buttons, int modal_result, const QString &hint)
{
    // Every button without an answer reads as None, so a search for None could find an unrelated
    // one. Such a button is added without looking.
    if (modal_result == answer::None || !GetButton(buttons, modal_result))
        buttons += standard_button(modal_result, hint);
}

std::optional<TButtonRec> GetButton(const TButtonList &buttons, int modal_result)
{
    for (const TButtonRec &button : buttons)
        if (button.ModalResult() == modal_result)
            return button;
    return std::nullopt;
}

std::set<int> GetButtonSet(const TButtonList &buttons)
{
    std::set<int> answers;
    for (const TButtonRec &button : buttons)
        if (const int given = button.ModalResult(); given >= answer::Ok && given <= answer::YesToAll)
            answers.insert(given);
    return answers;
}

int GetMSWindowsButtonSet(const TButtonList &buttons)
{
    using namespace answer;
    // The position is the style number of a Windows message box, so the order has to stay: Yes
    // with No is 4. A set that isn't listed gives -1, which is raised to 0, the style with Ok
    // alone.
    static const QList<std::set<int>> styles = {
        {Ok}, {Ok, Cancel}, {Abort, Retry, Ignore}, {Yes, No, Cancel}, {Yes, No}, {Retry, Cancel}};
    return qMax(int(styles.indexOf(GetButtonSet(buttons))), 0);
}

void SetDefault(TButtonList &buttons)
{
    buttons = {standard_button(answer::Ok)};
}

// Returns a copy, so changes to it don't reach the list. A null control finds the first button
// that has no control.
std::optional<TButtonRec> FindButton(const TButtonList &buttons, const QObject *control)
{
    for (const TButtonRec &button : buttons)
        if (button.Obj == control)
            return button;
    return std::nullopt;
}

void ClearButtonObjects(TButtonList &buttons)
{
    for (TButtonRec &button : buttons)
        button.Obj = nullptr;
}

// The call that ends the loop is counted too: false at the second of three buttons gives 2.
int ForEach(TButtonList &buttons, const std::function<bool(TButtonRec &)> &call)
{
    int count = 0;
    for (TButtonRec &button : buttons) {
        ++count;
        if (!call(button))
            break;
    }
    return count;
}

TButtonList ParseButtons(QStringView script)
{
    TButtonList buttons;
    for (const QStringView item : split_items(script))
        buttons += parse_button(item);
    return buttons;
}

QString GetScript(const TButtonList &buttons)
{
    QStringList scripts;
    for (const TButtonRec &button : buttons)
        scripts += button.GetScript();
    return scripts.join(u',');
}

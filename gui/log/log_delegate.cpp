/*
 * Lays out and paints the rows of a log, whose heights vary with their text. places() divides a
 * row's rectangle into its parts, and painting, measuring and tooltips all start from it, so they
 * agree on where things are. Lines breaks the text to the width that places() leaves over; it is
 * built anew for measuring and for painting, and both must give it the same font and width. Rows
 * are looked up in the model by number, so an index has to be a valid one of that same model.
 */
#include "gui/log/log_delegate.h"

#include "core/locale/translation.h"
#include "core/log/log_printer.h"
#include "gui/theme/icon.h"

#include <QAbstractItemView>
#include <QFileInfo>
#include <QHelpEvent>
#include <QPainter>
#include <QTextLayout>
#include <QToolTip>

using namespace Qt::StringLiterals;

namespace {

constexpr int margin = 4;
constexpr int gap = 8;
constexpr int icon_size = 16;
constexpr int step = 18; // to the right, for each group around a row
// Deeper rows aren't moved any further: 12 steps of 18 pixels make 216 at most.
constexpr int deepest_step = 12;
constexpr qsizetype longest_text = 20'000; // of a file from outside; a copy has it all

struct Look {
    QLatin1StringView sign;
    QPalette::ColorRole sign_color;
    QPalette::ColorRole text_color;
};
// In the order of the kinds.
constexpr Look looks[] = {
    {"minus"_L1, ThemeRole::faint, ThemeRole::soft},
    {"folder"_L1, ThemeRole::soft, ThemeRole::text},
    {"stop"_L1, ThemeRole::error, ThemeRole::error},
    {"flash"_L1, ThemeRole::error, ThemeRole::error},
    {"bug"_L1, ThemeRole::error, ThemeRole::error},
    {"error"_L1, ThemeRole::error, ThemeRole::error},
    {"warning"_L1, ThemeRole::warning, ThemeRole::warning},
    {"bulb"_L1, ThemeRole::accent, ThemeRole::text},
    {"flag"_L1, ThemeRole::accent, ThemeRole::text},
    {"info"_L1, ThemeRole::soft, ThemeRole::text},
    {"list"_L1, ThemeRole::faint, ThemeRole::soft},
    {"search"_L1, ThemeRole::faint, ThemeRole::soft},
    {"bug"_L1, ThemeRole::faint, ThemeRole::soft},
    {"settings"_L1, ThemeRole::faint, ThemeRole::soft},
};
// A kind is used as an index into the table, so the build stops if the two differ in length.
static_assert(std::size(looks) == std::size_t(LK_UNDEFINED) + 1);

QString count_text(const LogModel::Row &row)
{
    if (row.event->kind == LK_GROUP)
        return translate_fmt(u"%d event(s)"_s, {row.child_count});
    // An empty text means that the row gets no place for a count. Groups show theirs even when it
    // is zero.
    if (row.event->repeat_count == 0)
        return {};
    return translate_fmt(u"repeated %d time(s)"_s, {qint64(row.event->repeat_count)});
}

// Whether it is a group with errors, which are hidden while it is closed.
bool holds_errors(const TLogEvent &event)
{
    const auto *group = dynamic_cast<const TLogGroup *>(&event);
    // For an event that is no group the cast gives null, and the loop doesn't run.
    for (int kind = 0; group && kind <= int(LK_UNDEFINED); ++kind)
        if (log_error_kinds.contains(Tlog_kind(kind)) && group->kind_count(Tlog_kind(kind)) > 0)
            return true;
    return false;
}

QFont second_font(QFont font)
{
    font.setPixelSize(11);
    return font;
}

// A row's text, broken to a width.
class Lines {
public:
    Lines(const QModelIndex &index, QFont font, bool is_bold, int width)
    {
        font.setBold(is_bold);
        QTextOption option;
        option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        // QTextLayout breaks at a line separator but not at a newline, so the newlines are
        // exchanged. Cutting first bounds the work for a huge text.
        layout_.setText(index.data().toString().left(longest_text).replace(u'\n', QChar::LineSeparator));
        layout_.setFont(font);
        layout_.setTextOption(option);

        const int line_height = QFontMetrics(font).height() + 1;
        // Centres the first line in a row of minimum height: with lines of 14 pixels it starts at
        // (24 - 14 + 1) / 2 = 5. Tall lines start at the margin.
        top_ = std::max(margin, (LogDelegate::minimum_height - line_height + 1) / 2);
        layout_.beginLayout();
        // The height grows after each line, so in the loop it is the top of the present line and
        // at the end the sum: three lines of 16 make 48, and a row of 56 with its margins.
        for (QTextLine line; (line = layout_.createLine()).isValid(); height_ += line_height) {
            line.setLineWidth(width);
            line.setPosition(QPointF(0, height_));
        }
        layout_.endLayout();
    }

    int row_height() const { return std::max(LogDelegate::minimum_height, height_ + 2 * margin); }
    void paint(QPainter &painter, const QRect &place) const
    {
        layout_.draw(&painter, place.topLeft() + QPoint(0, top_));
    }

private:
    QTextLayout layout_;
    int top_ = 0;
    int height_ = 0;
};

void paint_icon(QPainter &painter, const QIcon &icon, const QRect &place, QIcon::Mode mode = QIcon::Normal)
{
    QRect square(0, 0, icon_size, icon_size);
    square.moveCenter(place.center());
    // Callers pass on the place of a part that a row may lack; its rectangle is empty and nothing
    // is drawn.
    if (!place.isEmpty())
        icon.paint(&painter, square, Qt::AlignCenter, mode);
}

} // namespace

LogDelegate::LogDelegate(const LogModel &model, QObject *parent)
    : QAbstractItemDelegate(parent),
      model_(model),
      closed_(theme_icon(u"chevron-right"_s)),
      opened_(theme_icon(u"chevron-down"_s)),
      copy_(theme_icon(u"copy"_s)),
      open_(theme_icon(u"document"_s, ThemeRole::accent))
{
    // Keeps the order of the table, so that paint() can pick a sign by its kind.
    for (const Look &look : looks)
        signs_ += theme_icon(look.sign, look.sign_color);
}

LogDelegate::Places LogDelegate::places(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const LogModel::Row &row = model_.row(index.row());
    const TLogEvent &event = *row.event;
    const QFontMetrics second(second_font(option.font));
    // The small parts are as high as the first line, not as the row, so they stay at the top
    // beside it when the text has many lines.
    const int first_line = std::max(minimum_height, option.fontMetrics.height() + 1 + 2 * margin);

    QRect rest = option.rect.adjusted(margin, 0, -margin, 0);
    const auto take_left = [&](int width) {
        const QRect place(rest.left(), rest.top(), width, first_line);
        rest.setLeft(rest.left() + width);
        return place;
    };
    const auto take_right = [&](int width) {
        // The right edge of a QRect is its last pixel, so the part that was cut off begins one
        // further.
        rest.setRight(rest.right() - width);
        return QRect(rest.right() + 1, rest.top(), width, first_line);
    };

    Places places;
    // A direct child of the displayed group isn't moved. With the root at depth 0, an event at
    // depth 3 moves by 2 steps, 36 pixels.
    take_left(step * std::clamp(event.depth - model_.display_root()->depth - 1, 0, deepest_step));
    // Taken from every row, though only groups use it, so that the signs stand in line.
    const QRect front = take_left(step);
    if (event.kind == LK_GROUP)
        places.expander = front;
    places.sign = take_left(step);
    take_left(gap);
    if (event.kind > LK_GROUP)
        places.time = take_left(second.horizontalAdvance(u"00:00:00.000"_s) + gap);
    // From the right edge inwards: copy, open, count. The text comes last, since it gets whatever
    // width is left.
    places.copy = take_right(minimum_height);
    if (!event.file_uri.isEmpty())
        places.open = take_right(minimum_height);
    if (const QString count = count_text(row); !count.isEmpty())
        places.count = take_right(second.horizontalAdvance(count) + 2 * gap);
    places.text = rest;
    return places;
}

void LogDelegate::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const LogModel::Row &row = model_.row(index.row());
    const TLogEvent &event = *row.event;
    const Places at = places(option, index);
    painter->save();
    painter->setClipRect(option.rect, Qt::IntersectClip);
    paint_background(*painter, option, event.kind);

    paint_icon(*painter, row.is_open ? opened_ : closed_, at.expander);
    // A group that holds errors bears the error sign, but its text keeps the colour of a group.
    paint_icon(*painter, signs_[int(holds_errors(event) ? LK_ERROR : event.kind)], at.sign);
    if (!at.open.isEmpty())
        paint_icon(*painter, open_, at.open,
                   QFileInfo::exists(event.file_uri) ? QIcon::Normal : QIcon::Disabled);
    // Shown only on the row in hand, yet places() keeps the room free on all rows. Otherwise the
    // text would be broken anew when the mouse comes.
    if (option.state & (QStyle::State_MouseOver | QStyle::State_Selected))
        paint_icon(*painter, copy_, at.copy);

    painter->setPen(theme_color(looks[int(event.kind)].text_color));
    Lines(index, option.font, event.kind == LK_GROUP, at.text.width()).paint(*painter, at.text);
    painter->setPen(theme_color(ThemeRole::soft));
    painter->setFont(second_font(option.font));
    if (!at.time.isEmpty())
        painter->drawText(at.time, Qt::AlignVCenter | Qt::TextDontClip, preprocess(event, u"{time}", false));
    painter->drawText(at.count, Qt::AlignCenter, count_text(row));
    painter->restore();
}

void LogDelegate::paint_background(QPainter &painter, const QStyleOptionViewItem &option,
                                   Tlog_kind kind) const
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(Qt::NoPen);
    if (option.state & QStyle::State_Selected)
        painter.setBrush(theme_color(ThemeRole::raised));
    else if (option.state & QStyle::State_MouseOver)
        painter.setBrush(theme_color(ThemeRole::window));
    // The focus goes before the error outline, so a focused error row doesn't pulse.
    if (option.state & QStyle::State_HasFocus) {
        painter.setPen(theme_color(ThemeRole::accent));
    } else if (log_error_kinds.contains(kind)) {
        QColor outline = theme_color(ThemeRole::error);
        outline.setAlphaF(float(pulse_));
        painter.setPen(outline);
    }
    // Half pixels put the thin outline on whole ones. The larger inset at the top leaves a gap
    // between neighbouring rows.
    painter.drawRoundedRect(QRectF(option.rect).adjusted(0.5, 1.5, -0.5, -0.5), 6, 6);
}

QSize LogDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const bool is_group = model_.row(index.row()).event->kind == LK_GROUP;
    // The height depends on the width, so the option must carry the row's real rectangle, as it
    // does when painting. A group is measured in bold because it is painted so.
    return {option.rect.width(),
            Lines(index, option.font, is_group, places(option, index).text.width()).row_height()};
}

bool LogDelegate::helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                            const QModelIndex &index)
{
    if (!index.isValid() || event->type() != QEvent::ToolTip)
        return false;
    const Places at = places(option, index);
    QString tip = index.data(Qt::ToolTipRole).toString();
    if (at.copy.contains(event->pos()))
        tip = translate(u"Copy"_s);
    else if (at.open.contains(event->pos()))
        tip = Qt::convertFromPlainText(model_.row(index.row()).event->file_uri.left(PATH_MAX));
    QToolTip::showText(event->globalPos(), tip, view);
    return true;
}

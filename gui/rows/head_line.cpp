/*
 * Keeps a title, a mark for done and a status on one line and shares its width out by hand,
 * without a layout. show_view() sets the texts and what is seen, and share_room() then gives each
 * its place; a change of the title's text and a resize lead there, too.
 */
#include "gui/rows/head_line.h"

#include "gui/controls/elided_label.h"
#include "gui/controls/icon_label.h"
#include "gui/rows/title_edit.h"
#include "gui/theme/icon.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int gap = 10;
constexpr int mark_size = 16;

} // namespace

HeadLine::HeadLine(const std::function<void(const QString &)> &rename)
    : title_(new TitleEdit(rename)),
      done_mark_(new IconLabel(theme_icon(u"done"_s, ThemeRole::accent), mark_size)),
      status_(new ElidedLabel)
{
    for (QWidget *part : QList<QWidget *>{title_, done_mark_, status_})
        part->setParent(this);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    connect(title_, &QLineEdit::textChanged, this, &HeadLine::share_room);
}

void HeadLine::show_view(const RowView &view)
{
    title_->setVisible(!view.is_pending || title_->hasFocus()); // what the user is writing isn't cut off
    title_->show_title(view.title);
    done_mark_->setVisible(view.is_done && !view.is_warning && !view.status.isEmpty());
    status_->setText(view.status);
    set_style_property(*status_, "role", view.is_pending ? QString() : u"second"_s);
    set_style_property(*status_, "state",
                       view.is_warning ? u"warning"_s
                       : view.is_done  ? u"done"_s
                                       : u"soft"_s);
    share_room();
}

QSize HeadLine::sizeHint() const
{
    return {0, title_->sizeHint().height()};
}

void HeadLine::resizeEvent(QResizeEvent *)
{
    share_room();
}

void HeadLine::share_room()
{
    if (title_->isHidden())
        return status_->setGeometry(rect().adjusted(TitleEdit::indent, 0, 0, 0));
    // Before the first showing the style sheet's font may not be applied yet, and the text would
    // be measured in another.
    title_->ensurePolished();
    const int mark = done_mark_->isHidden() ? 0 : mark_size + 4;
    const int title = title_->fontMetrics().horizontalAdvance(title_->text()) + 3 * TitleEdit::indent;
    // The state is whole, up to the time that is left. Of a long title something stays.
    const int status =
        std::min(status_->sizeHint().width() + 1, width() - std::min(title, width() / 4) - gap - mark);
    // With a width of 400, a title of 300, a status hint of 149 and the mark, the status gets
    // min(150, 400 - 100 - 10 - 20) = 150, and the title min(300, 250 - 20 - 10) = 220.
    status_->setGeometry(width() - status, 0, status, height());
    done_mark_->move(status_->x() - mark, (height() - done_mark_->height()) / 2);
    // No wider than its text: a click beside it is none on the title.
    title_->setGeometry(0, 0, std::min(title, status_->x() - mark - gap), height());
}

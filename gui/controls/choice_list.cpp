/*
 * Builds a grid of buttons that each hold a title and a second line. The number of columns is
 * settled once, from the screen at construction, and add fills the grid row by row.
 */
#include "gui/controls/choice_list.h"

#include "gui/controls/layouts.h"
#include "gui/controls/window_parts.h"
#include "gui/theme/screen_room.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int width_of_pair = 560;

class ChoiceButton : public QPushButton {
public:
    ChoiceButton(const QString &caption, const QString &hint)
    {
        // The texts are in child labels and the button's own text stays empty, so a screen reader
        // needs them here.
        setAccessibleName(caption);
        setAccessibleDescription(hint);
        QLabel *title = make_paragraph(caption, u"title"_s);
        QLabel *second = make_paragraph(hint, u"second"_s);
        lay_out(*this, in_column({title, {second, 1, Qt::AlignTop}}, 2), {14, 9, 14, 9});
        QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Minimum);
        policy.setHeightForWidth(true);
        setSizePolicy(policy);
    }

    // QPushButton would measure its own empty text; the layout knows what the two labels need.
    QSize sizeHint() const override { return layout()->totalSizeHint(); }
    QSize minimumSizeHint() const override { return sizeHint(); }
};

} // namespace

ChoiceList::ChoiceList() : columns_(is_low(*screen()) ? 2 : 1)
{
    if (columns_ > 1)
        setFixedWidth(width_of_pair);
    auto *layout = new QGridLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(8);
}

void ChoiceList::add(const QString &caption, const QString &hint, const std::function<void()> &choose)
{
    auto *button = new ChoiceButton(caption, hint);
    connect(button, &QPushButton::clicked, this, choose);
    // Must be asked before the button joins the layout, or no button would count as the first.
    if (layout()->isEmpty()) {
        button->setProperty("role", u"primary"_s);
        setFocusProxy(button);
    }
    auto *grid = static_cast<QGridLayout *>(layout());
    // With two columns, the third button has place 2 and goes to row 1, column 0.
    const int place = grid->count();
    grid->addWidget(button, place / columns_, place % columns_);
    grid->setColumnStretch(place % columns_, 1);
}

/*
 * Lays out the window of a question and turns what the user does in it into a dialog result.
 * Buttons, "answer:" links and the end of the countdown all lead to click(), which runs what
 * belongs to the button and then either closes the window with its answer or leaves it open.
 * Whoever opened the window finds the answer in result().
 */
#include "gui/questions/general_dialog.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "gui/controls/html_label.h"
#include "gui/controls/layouts.h"
#include "gui/controls/switch.h"
#include "gui/controls/window_parts.h"
#include "gui/theme/frameless.h"

#include <QPushButton>
#include <QScreen>
#include <QScrollArea>

using namespace Qt::StringLiterals;

namespace {

constexpr int width_of_dialog = 480;
constexpr int margin = 24;
constexpr int least_body_height = 72;

// As high as the text, unless that would be too much for the screen.
QScrollArea *scrolled(QLabel *text, int width, int most_height)
{
    auto *area = new QScrollArea;
    scroll_down(*area, text);
    // With 500 as the most, a text 300 high gets 300, one of 20 gets 72, and one of 900 gets 500
    // and has to be scrolled.
    area->setMinimumHeight(qBound(least_body_height, text->heightForWidth(width), most_height));
    return area;
}

QString with_seconds(const QString &caption, int seconds)
{
    return compose([=] { return u"%1(%2)"_s.arg(retranslate(caption)).arg(seconds); });
}

} // namespace

TGeneralDialog::TGeneralDialog(const TNotificationInstance &question, const ActionTable &actions,
                               QWidget *parent)
    : QDialog(parent),
      question_(question),
      actions_(actions),
      seconds_left_(int(question.auto_answer_delay.count()))
{
    new Frameless(this, Frameless::Edges::resizable);
    // The user may be in the browser. One that doesn't block could come to cover a window that blocks it.
    setWindowFlag(Qt::WindowStaysOnTopHint, question.is_modal);
    // The language may have changed while the question waited.
    setWindowTitle(retranslate(question.title));

    auto *title = new QLabel(windowTitle());
    title->setProperty("role", u"heading"_s);
    title->setTextFormat(Qt::PlainText);
    title->setWordWrap(true);

    auto *body = new TCSSLookupHtLabel(retranslate(question.body));
    body->setAlignment(Qt::AlignTop);
    body->setTextInteractionFlags(body->textInteractionFlags() | Qt::TextSelectableByMouse);
    // The style has to be applied before scrolled() measures the text, or the height would be
    // worked out with another font.
    body->ensurePolished();
    connect(body, &QLabel::linkActivated, this, &TGeneralDialog::follow_link);

    remember_ = new Switch(translate(u"Remember my choice"_s));

    // The main button stands at the right end and takes the Return key.
    auto *buttons = new QHBoxLayout;
    buttons->setSpacing(10);
    buttons->setDirection(QBoxLayout::RightToLeft);
    // A copy, since the question is const and an empty list is filled with "Ok". The layout
    // therefore has at least one button, which itemAt(0) below depends on.
    TButtonList records = question.dialog_buttons;
    if (records.isEmpty())
        SetDefault(records);
    for (const TButtonRec &record : records)
        buttons->addWidget(make_button(record));
    buttons->addStretch();
    // Index 0 is the button that was added first, whatever the direction of the layout.
    auto *main_button = static_cast<QPushButton *>(buttons->itemAt(0)->widget());
    main_button->setProperty("role", u"primary"_s);
    main_button->setDefault(true);

    QWidget *text = scrolled(body, width_of_dialog - 2 * margin, screen()->availableSize().height() / 2);
    lay_out(*this, in_column({title, {text, 1}, {remember_, 0, Qt::AlignLeft}, space(6), buttons}, 10),
            {margin, margin, margin, 18});
    // A question with a setting offers the switch even without show_remember, as there is a place
    // to keep the choice.
    remember_->setVisible(question.show_remember || !question.ioption.isEmpty());
    // The layout's minimum height takes the place of the 0.
    resize(width_of_dialog, 0);
    main_button->setFocus();

    // Set by make_button, and only if some button has the automatic answer; without one the
    // question waits for the user.
    if (auto_button_) {
        countdown_.callOnTimeout(this, &TGeneralDialog::count_down);
        countdown_.start(std::chrono::seconds(1));
    }
}

QPushButton *TGeneralDialog::make_button(const TButtonRec &record)
{
    // A push button takes a single "&" as the mark of a shortcut key, so it is doubled to be shown
    // as it is.
    auto *button = new QPushButton(
        derive(retranslate(record.Caption), [](QString caption) { return caption.replace(u'&', "&&"_L1); }));
    if (record.ModalResult() == answer::Cancel)
        button->setProperty("role", u"quiet"_s);
    for (const TObjProp &property : record.props)
        button->setProperty(property.name == "hint"_L1 ? "toolTip" : property.name.toLatin1().constData(),
                            retranslate(property.value));
    // The record is captured by value, because the constructor's list is gone when the click
    // comes.
    connect(button, &QPushButton::clicked, this, [this, record] { click(record); });

    if (question_.auto_answer != answer::None && record.ModalResult() == question_.auto_answer) {
        auto_button_ = button;
        auto_caption_ = button->text();
        button->setText(with_seconds(auto_caption_, seconds_left_));
    }
    return button;
}

bool TGeneralDialog::remember_checked() const
{
    return remember_->isChecked();
}

// The button's own function runs first, then its script, and the window closes last. A button with
// OpenLog or without an answer leaves it open.
void TGeneralDialog::click(const TButtonRec &record)
{
    if (record.OnClick)
        record.OnClick();
    PerformActions(actions_, record.Action);
    if (record.ModalResult() == answer::OpenLog)
        PerformActions(actions_, u"show_log"_s);
    else if (record.ModalResult() != answer::None)
        done(record.ModalResult());
}

void TGeneralDialog::follow_link(const QString &link)
{
    // Everything behind the first colon: "answer:6" gives "6" and closes with Yes. A call leaves
    // the question open, and an unknown name is ignored.
    const QString target = link.section(u':', 1);
    if (link.startsWith("answer:"_L1))
        click(create_button({}, target.toInt()));
    else if (link.startsWith("call:"_L1) && question_.calls.contains(target))
        question_.calls.at(target)();
}

void TGeneralDialog::count_down()
{
    // From 3 the caption shows 3, 2 and 1, and the third tick presses the button.
    if (--seconds_left_ > 0) {
        auto_button_->setText(with_seconds(auto_caption_, seconds_left_));
        return;
    }
    // Stopped first, because an answer such as OpenLog leaves the window open, and the button
    // would be pressed again each second.
    countdown_.stop();
    auto_button_->click();
}

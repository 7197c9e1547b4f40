/*
 * Shows one setting as a row with title, hint, control, verdict and a reset button. An edit goes
 * from the control through take into the edit value of the settings; refresh carries that value
 * back to the control. Folders are also checked on a worker thread, after a pause in typing, and
 * take_check shows the result and emits `checked`. is_check_due_ is true from the edit until a
 * verdict arrives with no further check pending.
 */
#include "gui/settings/setting_row.h"

#include "core/locale/translation.h"
#include "gui/controls/html_label.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/icon_label.h"
#include "gui/controls/label.h"
#include "gui/controls/layouts.h"
#include "gui/settings/field_edge.h"
#include "gui/theme/icon.h"
#include "gui/theme/theme.h"

#include <QApplication>
#include <QtConcurrentRun>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum EAppSettingAcceptState;

namespace {

constexpr int icon_size = 18;
constexpr int least_text_width = 200; // beside the control, with the icon

TCSSLookupHtLabel *second_line()
{
    auto *label = new TCSSLookupHtLabel;
    label->setProperty("role", u"second"_s);
    return label;
}

// Of a control that is made of several widgets, the one that holds the value.
QWidget &field(QWidget &control)
{
    return control.focusProxy() ? *control.focusProxy() : control;
}

// Whether the widget is part of the control, or of a list that the control opens.
bool has(const QWidget &control, const QWidget *widget)
{
    // parentWidget leads on from a popup window to the widget that owns it, which is how an open
    // list counts as part of the control. A null widget, as when the program loses the focus,
    // gives false.
    while (widget && widget != &control)
        widget = widget->parentWidget();
    return widget;
}

} // namespace

// The callbacks use the labels and the reset button, which stand after control_ in this list, so a
// control must not call them while it is being made.
SettingRow::SettingRow(TAppSettings &settings, const SettingDescription &setting,
                       const CredentialEditor &edit_credential, QWidget *parent)
    : QWidget(parent),
      settings_(settings),
      setting_(setting),
      control_(make_setting_control(
          setting,
          {.changed = [this](const TValue &value) { take(value); },
           .describe = [this](const QString &hint) { describe(hint); },
           .criticise = [this](const SettingVerdict &verdict) { show_verdict(verdict); }},
          edit_credential)),
      description_(second_line()),
      verdict_(second_line()),
      level_(make_paragraph({}, u"hint"_s)),
      reset_(icon_button(u"undo"_s, translate(u"Reset to default"_s), [this] { reset(); })),
      line_(new QHBoxLayout),
      below_(new QHBoxLayout)
{
    QLabel *title = make_paragraph(translate(setting.title), u"title"_s);
    QWidget *control = control_.widget;
    field(*control).setAccessibleName(title->text());
    reset_->setAccessibleDescription(title->text());
    // The hint is HTML and may contain a link to "reset", which does the same as the button.
    connect(description_, &QLabel::linkActivated, this, [this](const QString &link) {
        if (link == "reset"_L1)
            reset();
    });
    // For as long as there is a description: an open list loses the focus only while it is deleted.
    connect(qApp, &QApplication::focusChanged, description_,
            [this](const QWidget *before, const QWidget *now) {
                if (has(*control_.widget, before) && !has(*control_.widget, now))
                    describe({});
            });

    level_->hide();
    // Indented by the icon and its gap, so these lines start below the title.
    for (QLabel *second : QList<QLabel *>{description_, verdict_, level_})
        second->setContentsMargins(icon_size + field_gap, 0, 0, 0);
    auto *icon = new IconLabel(theme_icon(setting.icon), icon_size);
    QBoxLayout *head = in_row({icon, {title, 1}}, field_gap);
    line_->setSpacing(field_gap);
    line_->addLayout(in_column({free_room(), head, description_, level_, free_room()}, 1), 1);
    QBoxLayout *layout = in_column({line_, below_}, 1);
    lay_out(*this, layout);
    place_control(control_.is_wide);
    line_->addWidget(reset_); // after the control, for the Tab key
    layout->addWidget(verdict_);

    setEnabled(!setting.gui_readonly);
    // Each start() begins the wait anew, so a check runs 300 ms after the last edit and not for
    // each letter.
    check_delay_.setSingleShot(true);
    check_delay_.setInterval(300ms);
    check_delay_.callOnTimeout(this, &SettingRow::check);
    connect(&check_, &QFutureWatcherBase::finished, this, &SettingRow::take_check);
    // Comes last, as it needs the labels, the button and the finished connection to the checker.
    refresh();
}

void SettingRow::tell_level(const QString &name)
{
    level_->setText(name.isEmpty() ? name : translate_fmt(u"Settings level: %s"_s, {name}));
    level_->setVisible(!name.isEmpty());
}

void SettingRow::refresh()
{
    const TValue &value = settings_.edit_value(setting_.key);
    control_.show(value);
    reset_->setEnabled(!tvalue_equals(value, setting_.default_value, false));
    describe({});
    // Clears the old verdict at once; for a folder the new one comes later, from the worker.
    show_verdict({});
    if (setting_.editor == SettingEditor::Folder)
        check();
}

void SettingRow::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::LanguageChange && setting_.editor == SettingEditor::Folder)
        check(); // a worker has worded the verdict
    QWidget::changeEvent(event);
}

void SettingRow::resizeEvent(QResizeEvent *)
{
    // QWidgetItem's size hint respects a fixed or minimum width, which the widget's own sizeHint()
    // doesn't. Say the control takes 230, the button 30 and each gap 10, 280 in all: a row of 500
    // leaves 220 for the text and keeps them side by side, while 400 leaves 120, under 200, and
    // the control goes below.
    const int beside = QWidgetItem(control_.widget).sizeHint().width() + reset_->width() + 2 * field_gap;
    place_control(control_.is_wide || width() - beside < least_text_width);
}

void SettingRow::place_control(bool is_below)
{
    QWidget *control = control_.widget;
    // Already in the right place, so most resizing changes no layout.
    if ((is_below ? below_ : line_)->indexOf(control) >= 0)
        return;
    (is_below ? line_ : below_)->removeWidget(control);
    // Without a control the lower line gets no margins, so it takes no room of its own. Beside the
    // text, index 1 puts the control between the text and the reset button.
    below_->setContentsMargins(is_below ? QMargins(icon_size + field_gap, 6, 0, 0) : QMargins());
    if (is_below)
        below_->addWidget(control, 0, control_.is_wide ? Qt::Alignment() : Qt::AlignLeft);
    else
        line_->insertWidget(1, control);
}

bool SettingRow::is_edited() const
{
    return !tvalue_equals(settings_.edit_value(setting_.key), settings_.current_value(setting_.key), false);
}

void SettingRow::take(const TValue &value)
{
    settings_.set_edit_value(setting_.key, value);
    // Compared as read back from the settings, not as handed in, so the button follows what was
    // stored.
    reset_->setEnabled(!tvalue_equals(settings_.edit_value(setting_.key), setting_.default_value, false));
    if (setting_.editor == SettingEditor::Folder) {
        // Set at the edit and not when the timer ends, because the verdict on show no longer fits
        // the value.
        is_check_due_ = true;
        check_delay_.start();
    }
}

// Without a choice to tell of, the setting's own hint comes back.
void SettingRow::describe(const QString &choice_hint)
{
    const QString hint = choice_hint.isEmpty() ? translate(setting_.hint) : choice_hint;
    description_->set_html(hint);
    description_->setVisible(!hint.isEmpty());
}

void SettingRow::reset()
{
    if (reset_->hasFocus())
        focus_control(); // the button is about to be switched off
    settings_.set_edit_value(setting_.key, setting_.default_value);
    // Stores first, then refreshes, since refresh reads the value from the settings. It also
    // disables the button.
    refresh();
}

void SettingRow::check()
{
    is_check_due_ = true;
    // The text is copied here, before the worker starts, so that thread never reads the settings.
    // The watcher follows only the newest future, and an older check that ends late isn't shown.
    check_.setFuture(QtConcurrent::run(setting_.check, *settings_.edit_value(setting_.key).get<QString>()));
}

void SettingRow::take_check()
{
    // With the timer running another check will follow, so this verdict is shown but doesn't
    // settle the matter.
    is_check_due_ = check_delay_.isActive(); // the user has typed on
    show_verdict(check_.result());
    emit checked();
}

void SettingRow::show_verdict(const SettingVerdict &verdict)
{
    accept_ = verdict.accept;
    // An accepted value gives an empty state, which takes off an earlier "error" or "warning".
    const QString state = verdict.accept == acceptstate_error  ? u"error"_s
                          : verdict.accept == acceptstate_warn ? u"warning"_s
                                                               : QString();
    verdict_->set_html(verdict.description);
    verdict_->setVisible(!verdict.description.isEmpty());
    set_style_property(*verdict_, "state", state);
    // Marks the inner widget that holds the value, not the container around it.
    set_style_property(field(*control_.widget), "state", state);
}

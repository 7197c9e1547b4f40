#include "gui/settings/setting_row.h"

#include "core/locale/translation.h"
#include "gui/controls/html_label.h"
#include "gui/controls/icon_button.h"
#include "gui/settings/setting_icon.h"
#include "gui/theme/theme.h"

#include <QGridLayout>
#include <QPainter>
#include <QtConcurrentRun>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum EAppSettingAcceptState;

namespace {

TCSSLookupHtLabel *second_line()
{
    auto *label = new TCSSLookupHtLabel;
    label->setProperty("role", u"second"_s);
    return label;
}

// Draws an icon in the colours that the theme has now.
class IconLabel : public QWidget {
public:
    explicit IconLabel(const QIcon &icon) : icon_(icon) { setFixedSize(18, 18); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        icon_.paint(&painter, rect());
    }

private:
    const QIcon icon_;
};

} // namespace

SettingRow::SettingRow(TAppSettings &settings, const SettingDescription &setting,
                       const CredentialEditor &edit_credential, QWidget *parent)
    : QWidget(parent),
      settings_(settings),
      setting_(setting),
      control_(make_setting_control(
          setting, [this](const TValue &value) { take(value); }, edit_credential)),
      description_(second_line()),
      verdict_(second_line()),
      reset_(icon_button(u"undo"_s, translate(u"Reset to default"_s)))
{
    auto *title = new QLabel(translate(setting.title));
    title->setProperty("role", u"title"_s);
    title->setTextFormat(Qt::PlainText);
    QWidget *control = control_.widget;
    (control->focusProxy() ? control->focusProxy() : control)->setAccessibleName(title->text());
    reset_->setAccessibleDescription(title->text());
    connect(reset_, &QToolButton::clicked, this, &SettingRow::reset);

    auto *layout = new QGridLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setHorizontalSpacing(12);
    layout->setVerticalSpacing(1);
    layout->setColumnStretch(1, 1);
    layout->setRowStretch(0, 1); // centres a title that stands alone
    layout->addWidget(new IconLabel(setting_icon(setting.icon)), 0, 0);
    layout->addWidget(title, 0, 1);
    layout->addWidget(description_, 1, 1);
    layout->addWidget(verdict_, 2, 1);
    layout->addWidget(reset_, 0, 3, 3, 1, Qt::AlignVCenter);
    if (control_.is_wide) {
        layout->setRowMinimumHeight(3, 6);
        layout->addWidget(control, 4, 1, 1, 2);
    } else {
        layout->addWidget(control, 0, 2, 3, 1, Qt::AlignVCenter | Qt::AlignRight);
    }

    verdict_->hide();
    check_delay_.setSingleShot(true);
    check_delay_.setInterval(300ms);
    check_delay_.callOnTimeout(this, &SettingRow::check);
    connect(&checked_, &QFutureWatcherBase::finished, this, [this] { show_verdict(checked_.result()); });
    refresh();
}

void SettingRow::refresh()
{
    const TValue &value = settings_.edit_value(setting_.key);
    control_.show(value);
    reset_->setEnabled(!tvalue_equals(value, setting_.default_value, false));
    describe(setting_.hint);
    check();
}

void SettingRow::take(const TValue &value)
{
    settings_.set_edit_value(setting_.key, value);
    const TValue &edited = settings_.edit_value(setting_.key);
    reset_->setEnabled(!tvalue_equals(edited, setting_.default_value, false));
    for (const TOptionChoice &choice : setting_.choices)
        if (tvalue_equals(choice.value, edited, false))
            describe(choice.hint);
    check_delay_.start();
}

void SettingRow::describe(const QString &hint)
{
    description_->set_html(translate(hint));
    description_->setVisible(!hint.isEmpty());
}

void SettingRow::reset()
{
    settings_.set_edit_value(setting_.key, setting_.default_value);
    refresh();
}

void SettingRow::check()
{
    if (setting_.editor != SettingEditor::Folder && setting_.editor != SettingEditor::TextList)
        return; // nothing else can be wrong
    checked_.setFuture(QtConcurrent::run(check_setting, setting_, settings_.edit_value(setting_.key)));
}

void SettingRow::show_verdict(const SettingVerdict &verdict)
{
    const QString state = verdict.accept == acceptstate_error  ? u"error"_s
                          : verdict.accept == acceptstate_warn ? u"warning"_s
                                                               : QString();
    verdict_->set_html(verdict.description);
    verdict_->setVisible(!verdict.description.isEmpty());
    set_style_property(*verdict_, "state", state);
    set_style_property(*control_.widget, "state", state);
}

#include "gui/rows/subtitle_picker.h"

#include "core/locale/translation.h"
#include "gui/controls/icon_button.h"

#include <QKeyEvent>
#include <QMenu>
#include <QTextDocument>

using namespace Qt::StringLiterals;

namespace {

// Stays open while the user ticks one entry after the other.
class TickMenu : public QMenu {
public:
    using QMenu::QMenu;

protected:
    void mouseReleaseEvent(QMouseEvent *event) override
    {
        if (QAction *action = activeAction())
            action->trigger();
        else
            QMenu::mouseReleaseEvent(event);
    }

    void keyPressEvent(QKeyEvent *event) override
    {
        QAction *action = activeAction();
        if (event->key() == Qt::Key_Space && action)
            action->trigger();
        else
            QMenu::keyPressEvent(event);
    }
};

} // namespace

SubtitlePicker::SubtitlePicker(const std::function<void(const QString &)> &changed)
    : changed_(changed), menu_(new TickMenu(this))
{
    setProperty("role", u"choice"_s);
    menu_->setToolTipsVisible(true);
    setMenu(menu_);
    leave_with_menu(this, menu_);
    connect(menu_, &QMenu::triggered, this, &SubtitlePicker::take_change);
}

void SubtitlePicker::show_choices(const RowChoices &choices, const QString &languages)
{
    menu_->clear();
    for (const RowChoice &choice : choices) {
        QAction *action = menu_->addAction(QString(choice.text).replace(u'&', "&&"_L1));
        action->setData(choice.value);
        action->setToolTip(Qt::convertFromPlainText(choice.hint));
        action->setCheckable(true);
        action->setChecked(choice.is_offered && is_subtitle_chosen(choice, languages));
        action->setEnabled(choice.is_offered);
    }
    show_chosen();
}

QList<QAction *> SubtitlePicker::chosen() const
{
    QList<QAction *> actions = menu_->actions();
    actions.removeIf([](const QAction *action) { return !action->isChecked(); });
    return actions;
}

void SubtitlePicker::take_change()
{
    QStringList languages;
    for (const QAction *action : chosen())
        languages += action->data().toString();
    changed_(languages.join(u' '));
    show_chosen();
}

void SubtitlePicker::show_chosen()
{
    const QList<QAction *> actions = chosen();
    if (actions.isEmpty())
        setText(translate(u"No subtitles"_s));
    else if (actions.size() == 1)
        setText(actions.first()->text());
    else
        setText(translate_fmt(u"%d subtitles"_s, {actions.size()}));
}

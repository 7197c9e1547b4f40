/*
 * Replaces a field's standard context menu by one that is built anew at each request, so its texts
 * and what is enabled fit that moment.
 */
#include "gui/controls/edit_menu.h"

#include "core/locale/translation.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLineEdit>
#include <QMenu>

using namespace Qt::StringLiterals;

void give_edit_menu(QLineEdit &edit)
{
    edit.setContextMenuPolicy(Qt::CustomContextMenu);
    QObject::connect(&edit, &QWidget::customContextMenuRequested, &edit, [&edit](const QPoint &place) {
        auto *menu = new QMenu(&edit);
        // popup() returns while the menu is still open, so the menu has to live on the heap and
        // delete itself.
        menu->setAttribute(Qt::WA_DeleteOnClose);
        const auto add = [&](const QString &text, auto act, bool is_possible) {
            // The field is the receiver, so each action calls its slot directly.
            menu->addAction(text, &edit, act)->setEnabled(is_possible);
        };
        add(translate(u"Cut"_s), &QLineEdit::cut, edit.hasSelectedText());
        add(translate(u"Copy"_s), &QLineEdit::copy, edit.hasSelectedText());
        add(translate(u"Paste"_s), &QLineEdit::paste, !QGuiApplication::clipboard()->text().isEmpty());
        menu->addSeparator();
        add(translate(u"Select all"_s), &QLineEdit::selectAll, !edit.text().isEmpty());
        add(translate(u"Clear"_s), &QLineEdit::clear, !edit.text().isEmpty());
        menu->popup(edit.mapToGlobal(place));
    });
}

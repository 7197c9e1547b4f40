/*
 * Fills a read-only text view with log entries, a coloured tag before each text, and copies the
 * whole log on a double click. The view holds its own const list, so the entries can't change
 * while they are added bit by bit. The text for copying is made from that list and not from what
 * is on the screen.
 */
#include "gui/downloads/raw_log_view.h"

#include "core/tasks/slices.h"
#include "gui/theme/theme.h"

#include <QClipboard>
#include <QFontDatabase>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace {

QPalette::ColorRole color_of(elog_level level)
{
    // The levels are compared by order here, so anything above an error is coloured as one too.
    if (level >= log_level_error)
        return ThemeRole::error;
    if (level == log_level_warning)
        return ThemeRole::warning;
    return level == log_level_info ? ThemeRole::accent : ThemeRole::faint;
}

void append(QTextDocument &document, const TrawLogEntry &entry)
{
    const QString text = rawlog_entry_text(entry);
    // The entry's text is taken to stand at the end of the whole line. If the line has 30
    // characters and the text 20, the first 10 are the tag.
    const qsizetype tag_length = text.size() - entry.txt.size();
    QTextCursor cursor(&document);
    cursor.movePosition(QTextCursor::End);
    // An empty document already has one block. A new one there would leave a blank first line.
    if (!document.isEmpty())
        cursor.insertBlock();
    QTextCharFormat format;
    format.setForeground(theme_color(color_of(entry.level)));
    format.setFontWeight(QFont::Bold);
    cursor.insertText(text.first(tag_length), format);
    format.setFontWeight(QFont::Normal);
    format.setForeground(theme_color(ThemeRole::text));
    cursor.insertText(entry.txt, format);
}

} // namespace

QString raw_log_text(const QList<TrawLogEntry> &entries)
{
    QString text;
    for (const TrawLogEntry &entry : entries)
        text += rawlog_entry_text(entry) + u'\n';
    return text;
}

RawLogView::RawLogView(const QList<TrawLogEntry> &entries, const std::function<void()> &copied)
    : entries_(entries), copied_(copied)
{
    setReadOnly(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    // There can be very many.
    run_in_slices(this, [this, index = 0]() mutable {
        if (index == entries_.size())
            return false;
        const TrawLogEntry &entry = entries_[index++];
        if (!entry.txt.isEmpty() && entry.txt != "null"_L1)
            append(*document(), entry);
        return true;
    });
}

void RawLogView::mouseDoubleClickEvent(QMouseEvent *)
{
    // This takes in the entries that the view leaves out and those it hasn't reached yet.
    QGuiApplication::clipboard()->setText(raw_log_text(entries_));
    copied_();
}

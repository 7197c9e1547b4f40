#pragma once

#include <QHash>
#include <QStringList>

#include <functional>
#include <optional>

// How a text that is on show follows when the language changes.
//
// Copies of a QString share their characters, so the address of those tells where a text came from, whatever
// it reads: a caption from `translate` is known, a page's title with the same letters is not. Whatever
// changes a text, if only by adding a blank, makes it an unknown one.
//
// Sources are known only to the thread that has called remember_sources, which is the main one.

// The text in the language of now, if it came from `translate`, `translate_fmt` or `compose`.
QString retranslate(const QString &text);
// The same in English, for the log.
QString untranslated(const QString &text);

// For a text that is made in any other way. `make` is called again at any later time, so it owns all that
// it uses.
QString compose(const std::function<QString()> &make);
// The same for a text that is another one in a new form: derive(translate(u"..."_s), html_encode).
QString derive(const QString &text, const std::function<QString(const QString &)> &form);
// The same for texts that follow each other.
QString join_texts(const QStringList &texts, const QString &separator = {});

// What was handed to `translate` for that text.
std::optional<QString> original_of(const QString &text);

// Of a translator that is about to be set: each original, and the very string that it hands out for it.
void remember_sources(const QHash<QString, QString> &texts);

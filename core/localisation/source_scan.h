#pragma once

#include "core/localisation/text_flags.h"

#include <QStringList>

// A text that source code hands to `translate`, `translate_fmt` or `translatable`, or to the log.
struct TCapturedEntity {
    QString content;
    int line = 0;
    int col = 0;
    ETranslationFlags flags = {}; // that its function gives it

    // Those within the same argument. They are for the translator, and may say more of the text:
    //     translate(/* flags: important */ /* id: open_verb */ u"Open"_s)
    QStringList comments = {};
};

// Literals that follow each other are one text; both sides of a ?: are a text each.
QList<TCapturedEntity> scan_source(const QByteArray &code);

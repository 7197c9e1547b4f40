#include "gui/downloads/header_edit.h"

#include "core/locale/translation.h"
#include "core/log/secrets.h"
#include "engine/model/request.h"

#include <algorithm>

using namespace Qt::StringLiterals;

HeaderEdit::HeaderEdit()
{
    setAccessibleName(translate(u"EXTRA HEADERS"_s));
    setTabChangesFocus(true);
}

void HeaderEdit::set_headers(const QString &headers)
{
    QStringList shown;
    stored_.clear();
    for (const QString &line : header_lines(headers)) {
        stored_ += line.trimmed() + "\r\n"_L1;
        shown += without_known_secrets(line.trimmed());
    }
    setPlainText(shown.join(u'\n'));
}

QString HeaderEdit::headers() const
{
    QString headers;
    QStringList stored = header_lines(stored_);
    for (const QString &line : header_lines(toPlainText())) {
        QString header = line.trimmed();
        const auto same = std::ranges::find(stored, header, &without_known_secrets);
        if (same != stored.end()) {
            header = *same;
            stored.erase(same);
        }
        headers += header + "\r\n"_L1;
    }
    return headers;
}

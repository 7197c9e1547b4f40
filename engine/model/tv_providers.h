#pragma once

#include <QList>
#include <QString>

// A TV provider that yt-dlp can log in to.
struct TMSO {
    QString mso_name; // for people
    QString mso_id;   // for yt-dlp
};

enum class EMSOSortStyle : quint8 { sort_none, sort_by_name, sort_by_id };

// Out of what yt-dlp prints for --ap-list-mso.
QList<TMSO> parse_mso_list(QStringView output, EMSOSortStyle style);

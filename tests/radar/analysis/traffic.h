/*
 * Makes the input for tests of the traffic analysis and shortens its results. The stream from
 * recorded() and the settings from usual_settings() go through analyse() as the report of a single
 * client, and addresses() turns the candidates into one string to compare.
 */
#pragma once

#include "core/settings/radar_defaults.h"
#include "radar/analysis/traffic_analysis.h"
#include "tests/print.h"

#include <QUrl>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// "GET https://host/path" as tarnel records it. Headers are apart by "|".
inline RecordedStream recorded(const QByteArray &line, QByteArray response, QByteArray request = {},
                               const QByteArray &status = "200 OK")
{
    const QByteArray method = line.split(' ').first();
    const QByteArray url = line.split(' ').last();
    const bool is_tunnelled = url.startsWith("https://");
    const QUrl address = QUrl::fromEncoded(url);
    const QByteArray port = QByteArray::number(address.port(is_tunnelled ? 443 : 80));
    const QByteArray target = is_tunnelled ? url.sliced(url.indexOf('/', 8)) : url;
    // Each stream gets the id 1, so a test with two in one report must change one of them.
    return {.id = 1,
            .request = method + ' ' + target + " HTTP/1.1\r\n" + request.replace('|', "\r\n") + "\r\n\r\n",
            .port = port,
            .connect =
                is_tunnelled ? "CONNECT " + address.host().toUtf8() + ':' + port + " HTTP/1.1" : QByteArray(),
            .have_connect = is_tunnelled,
            .response = "HTTP/1.1 " + status + "\r\n" + response.replace('|', "\r\n") + "\r\n\r\n",
            .in_content = true};
}

inline RadarSettings usual_settings()
{
    return {.heuristic = true,
            .minimum_size = 1000,
            .mime_types_excluded = radar_defaults::mime_types_excluded(),
            .headers_removed = radar_defaults::headers_removed(),
            .fragment_blacklist = fragment_patterns(radar_defaults::fragment_blacklist()),
            .ads_blacklist = radar_defaults::ads_blacklist(),
            .has_extractor = [](const QString &url) { return url.contains("known.org"_L1); }};
}

inline ReportFindings analyse(const RecordedStream &stream, const RadarSettings &settings = usual_settings())
{
    // No earlier findings are passed on, so each call judges its stream afresh.
    return analyse_clients_report({{7, {stream}}}, settings);
}

inline QString addresses(const QList<TDownloaditemToParse> &candidates)
{
    QStringList urls;
    for (const TDownloaditemToParse &candidate : candidates)
        urls += candidate.url;
    return urls.join(u' ');
}

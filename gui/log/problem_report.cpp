/*
 * Builds an HTML page about a failed download and writes the files of a report side by side. Texts
 * of the download go through the hiding of secrets first, then through HTML encoding, and only
 * then into the table. save_report derives the names of the list and the page from that of the
 * binary log, and collects the written files together with the arguments that name them to the
 * report tool.
 */
#include "gui/log/problem_report.h"

#include "core/files/file_content.h"
#include "core/log/log_file.h"
#include "core/log/log_search.h"
#include "core/log/secrets.h"
#include "core/paths/path_parts.h"
#include "core/text/html.h"
#include "engine/item/video_downloader.h"
#include "engine/model/credential.h"
#include "engine/model/secret_address.h"

#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// In this order: on markup, hiding a secret would take the tags behind it along.
QString cell(const QString &text)
{
    // The pair stands first, so that "a\r\nb" gives one break and not two. Breaks are replaced
    // after encoding, which would otherwise turn the new tags into text.
    static const QRegularExpression line_break(u"\r\n|\r|\n"_s);
    return html_encode(without_secrets(text)).replace(line_break, u"<br/>"_s);
}

QString shown_header(const QString &line)
{
    // "X-Key: abc", if not harmless, becomes "X-Key:********". Without a colon indexOf gives -1,
    // so nothing of the line is kept but the stars.
    return is_harmless_header(line) ? line : line.first(line.indexOf(u':') + 1) + "********"_L1;
}

QString headers_cell(const TFullRequest &request)
{
    QString items;
    // The value is masked first, then what the request itself gives away is removed, and cell
    // encodes what remains.
    for (const QString &line : header_lines(request.headers))
        items += "  <li>"_L1 + cell(without_overheard(shown_header(line), request)) + "</li>\r\n"_L1;
    return items.isEmpty() ? items : "<ol>\r\n"_L1 + items + "</ol>\r\n"_L1;
}

QString credentials_cell(const TCredential &credential)
{
    QString items;
    for (const QString &line : generate_report(credential))
        items += "<li>"_L1 + cell(line) + "</li>\r\n"_L1;
    return "<ul>\r\n"_L1 + items + "</ul>\r\n"_L1;
}

QString error_of(const Tvideo_downloader &download)
{
    const LogGroupPtr group = download.log().log_group();
    // Depth 0 is a root, whose last error may belong to something else. Then, or when the group
    // has no error, the download's own error text is used, and a dash if that is empty.
    const bool is_its_own = group && group->depth > 0;
    if (const LogEventPtr event = is_its_own ? select_last(*group, LK_ERROR) : nullptr)
        return event->text();
    return download.error().isEmpty() ? u"-"_s : download.error();
}

QString binary_log_name(const QString &log_file_name)
{
    if (!log_file_name.isEmpty())
        return TPath::ChangeExtension(log_file_name, u".binlog", TPath::Dot::Last);
    // Without a text log the files go to the temporary folder, and the time down to the
    // millisecond keeps reports from overwriting each other.
    const QString program = QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName();
    return QDir::temp().filePath(program + QDateTime::currentDateTime().toString(u".yyyyMMdd.HHmmss.zzz") +
                                 ".binlog"_L1);
}

} // namespace

QString generate_report_question(const Tvideo_downloader *download)
{
    if (!download || !in_error_state(download->state()))
        return {};
    const TFullRequest &request = download->request();
    // The values are put into the page as they are, so a new row with text from elsewhere has to
    // go through cell.
    const std::pair<QLatin1StringView, QString> rows[] = {
        {"state"_L1, ydl_state_name(download->state())},
        {"link"_L1, cell(without_overheard(request.url, request))},
        {"headers"_L1, headers_cell(request)},
        {"credentials"_L1, credentials_cell(download->credential())},
        {"origin"_L1, request_origin_text(request.origin)},
        {"error"_L1, cell(error_of(*download))},
    };
    QString page = u"<h1>I'm unable to download this content</h1>\n<h2>Details:</h2>\n<table>\n"_s;
    for (const auto &[name, value] : rows)
        page += u"  <tr>\n    <td>%1</td>\n    <td>%2</td>\n  </tr>\n"_s.arg(name, value);
    return page + "</table>"_L1;
}

SavedReport save_report(const TLogGroup &log, const QString &log_file_name, const QString &question)
{
    SavedReport report;
    // Tells the log of each outcome, but adds only written files to the report. The options come
    // right before the path, as in --binary_log followed by the file.
    const auto note = [&report](bool is_written, const QStringList &options, const QString &path) {
        if (!is_written)
            return log_event(LK_ERROR, u"Report file \"%s\" can't be written"_s, path);
        log_event(LK_IMPORTANT, u"Report file saved: %s"_s, path);
        report.files << path;
        report.arguments << options << path;
    };

    const QString binary_log = binary_log_name(log_file_name);
    // Its result isn't needed: if the folder is missing, the write below fails and is noted.
    QDir().mkpath(TPath::ExtractDirectory(binary_log));
    note(SaveToFile(log, binary_log, LogFormat::binary), {u"--binary_log"_s}, binary_log);

    const QString list = TPath::ChangeExtension(binary_log, u".ext_fileset.json", TPath::Dot::Last);
    // A count of 0 means no list and no message, a negative one a list that could not be written.
    if (const int count = write_external_filelist(log, list, LK_ERROR); count != 0)
        note(count > 0, {u"--external_files"_s}, list);

    const QString page = TPath::ChangeExtension(binary_log, u".report.html", TPath::Dot::Last);
    if (!question.isEmpty()) {
        // Only the owner may read the page. The tool gets the reason's id and, as the reason's
        // text, the path of this page.
        note(TFile::WriteBytes(page, question.toUtf8(), 0600),
             {u"--reason_id"_s, u"DOWNLOAD_ERROR"_s, u"--reason_text"_s}, page);
    }
    return report;
}

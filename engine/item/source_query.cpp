#include "engine/item/source_query.h"

#include "core/files/file_content.h"

EngineRun::Launch SourceQuery::launch()
{
    context_.prepare(); // the user may have chosen while it waited
    const std::optional<PrivateRequest> request = runner_.make_request();
    if (!request)
        return {};
    cookies_ = PrivateFile::make(TFile::ReadRawByteStringFile(request->ydl.request.credential.cookies_file)
                                     .value_or("# Netscape HTTP Cookie File\n"));
    if (!cookies_)
        return {};
    const ItemRecord &record = context_.record;
    return {.command = QStringList{context_.surroundings.engines.download_engine().fq_path()} +
                       source_arguments(request->ydl, cookies_->path(), record.information, record.progress),
            .private_files = request->files,
            .environment = request->environment};
}

QStringList SourceQuery::take_line(const QByteArray &line)
{
    if (!line.startsWith('{'))
        return {QString::fromUtf8(line).trimmed()};
    document_ = line; // with secrets
    return {};
}

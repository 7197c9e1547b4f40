#include "engine/item/source_query.h"

#include "engine/item/ydl_fetch.h"

EngineRun::Launch SourceQuery::launch()
{
    context_.prepare(); // the user may have chosen while it waited
    std::optional<PrivateRequest> request = runner_.make_request();
    if (!request)
        return {};
    cookies_ = add_cookie_jar(*request);
    const ItemRecord &record = context_.record;
    const auto document = page_document(context_, AddressSource::site);
    if (!cookies_)
        return {};
    return {.command = QStringList{context_.surroundings.engines.download_engine().fq_path()} +
                       source_arguments(request->ydl, document ? document->path() : QString(),
                                        record.information, record.progress),
            .private_files = request->files + PrivateFiles{document},
            .environment = request->environment};
}

QStringList SourceQuery::take_line(const QByteArray &line)
{
    if (!line.startsWith('{'))
        return {QString::fromUtf8(line).trimmed()};
    document_ = line; // with secrets
    return {};
}

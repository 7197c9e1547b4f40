// A step of the build: collects the program's texts from its sources.
//
//     collect_originals ORIGINALS.json TABLE.cpp SOURCE...
//
// The first file is for translators, the second puts the same texts into the program. That one leaves out
// where they are used, so that it changes only when a text does.

#include "core/localisation/original_provider.h"
#include "core/localisation/own_originals.h"
#include "core/text/ascii_json.h"

#include <QFile>
#include <QSaveFile>

#include <cstdio>

namespace {

// A changed text has another id, so there is no later revision of one.
constexpr qint64 revision = 1;

int fail(const QString &reason)
{
    std::fprintf(stderr, "collect_originals: %s\n", qPrintable(reason));
    return 1;
}

// One line for each original, since people read it.
QByteArray originals_json(const TNakedOriginalProvider &originals, bool with_references)
{
    QByteArrayList lines;
    for (TOriginalItem item : originals.original_items()) {
        if (!with_references)
            item.references.clear();
        lines += ascii_json(item.build_json(true));
    }
    return R"({"zem_type":"translation_originals","software_name":")" + software_name.toUtf8() +
           R"(","revision":)" + QByteArray::number(revision) + ",\"originals\":[\n" + lines.join(",\n") +
           "\n]}\n";
}

bool write_if_changed(const QString &path, const QByteArray &content)
{
    if (QFile old(path); old.open(QIODevice::ReadOnly) && old.readAll() == content)
        return true;
    QSaveFile file(path);
    return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commit();
}

} // namespace

int main(int argc, char **argv)
{
    using namespace Qt::StringLiterals;
    if (argc < 3)
        return fail(u"give the two files to write, then the sources"_s);

    TNakedOriginalProvider originals;
    for (int index = 3; index < argc; ++index) {
        QFile source(QFile::decodeName(argv[index]));
        if (!source.open(QIODevice::ReadOnly))
            return fail(source.fileName() + u": "_s + source.errorString());
        for (const TCapturedEntity &text : scan_source(source.readAll()))
            if (const auto error = originals.add_source_original(text, source.fileName(), revision))
                return fail(*error);
    }

    const QByteArray table = "extern const char own_originals_json[] = R\"originals(" +
                             originals_json(originals, false) + ")originals\";\n";
    if (!write_if_changed(QFile::decodeName(argv[1]), originals_json(originals, true)) ||
        !write_if_changed(QFile::decodeName(argv[2]), table))
        return fail(u"the files can't be written"_s);
    return 0;
}

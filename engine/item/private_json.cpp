/*
 * Keeps JSON documents of a download on disk, as plain text or sealed as a whole, and takes
 * secrets out of such documents in memory. A sealed file is itself a JSON object whose one member
 * holds the enciphered text, so the reader needs no flag: it parses the outer object and opens the
 * inner one where that member is there. The functions that remove or encipher members are separate
 * steps, which neither writing nor reading takes by itself.
 */
#include "engine/item/private_json.h"

#include "core/files/file_content.h"
#include "core/files/file_operations.h"
#include "core/files/replacement.h"
#include "core/log/log.h"
#include "core/text/ascii_json.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

constexpr auto sealed_member = "sealed"_L1;
// is_sealed compares these bytes with the beginning of a file, so they have to agree with what
// ascii_json writes for sealed_member, down to the missing space.
constexpr QByteArrayView sealed_start = R"({"sealed":)";
constexpr mode_t private_file = 0600;
constexpr qint64 largest_document = 512 << 20;

} // namespace

bool write_private_json(const QString &path, const QJsonObject &json, const TextCipher *seal)
{
    QByteArray text = ascii_json(json);
    // No pointer means plain text. A pointer to an empty cipher means that sealing is wanted but
    // can't be done, and then nothing is written, rather than the plain text.
    if (seal) {
        const std::optional<QString> sealed = *seal ? (*seal)(QString::fromLatin1(text)) : std::nullopt;
        if (!sealed)
            return false;
        text = ascii_json({{sealed_member, *sealed}});
    }
    // Without waiting for the disk: a crash of ours leaves the old file or the new one.
    Replacement file(path, private_file);
    file.write(text);
    return file.commit(Replacement::Until::Renamed) == 0;
}

QJsonObject read_private_json(const QString &path, const TextCipher &open)
{
    const std::optional<QByteArray> text = TFile::ReadBytes(path, largest_document);
    if (!text)
        return {};
    const QJsonDocument document = QJsonDocument::fromJson(*text);
    // What begins like an object but can't be parsed is moved away, so that the next write doesn't
    // replace it. The caller gets an empty object.
    if (!document.isObject() && text->startsWith('{')) { // else it is somebody else's
        const QString kept_as = path + ".damaged"_L1;
        log_event(LK_WARNING, u"Can't read \"%s\". Kept as \"%s\"."_s, path, kept_as);
        TFile::Rename(path, kept_as);
    }
    // Where the cipher is missing or refuses, the result is empty too, but the file keeps its
    // name, as the outer object was sound.
    if (const QString sealed = document[sealed_member].toString(); !sealed.isEmpty()) {
        const QString opened = open ? open(sealed).value_or(QString()) : QString();
        return QJsonDocument::fromJson(opened.toUtf8()).object();
    }
    return document.object();
}

bool is_sealed(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.peek(sealed_start.size()) == sealed_start;
}

void remove_secrets(QJsonObject &json, const QStringList &more_headers)
{
    json.remove("cookies"_L1);
    QJsonObject headers = json.value("http_headers"_L1).toObject();
    if (!headers.isEmpty()) {
        // keys() returns a list of its own, so headers can be removed while it is walked.
        for (const QString &name : headers.keys())
            if (name.compare("cookie"_L1, Qt::CaseInsensitive) == 0 ||
                name.compare("authorization"_L1, Qt::CaseInsensitive) == 0 ||
                more_headers.contains(name, Qt::CaseInsensitive))
                headers.remove(name);
        json["http_headers"_L1] = headers;
    }
    // Entries have formats, and those have headers of their own, so each element goes through the
    // same removal. Elements are copies and have to be put back.
    for (const auto &member :
         {"formats"_L1, "entries"_L1, "requested_formats"_L1, "requested_downloads"_L1}) {
        QJsonArray elements = json.value(member).toArray();
        for (qsizetype index = 0; index < elements.size(); ++index) {
            if (!elements.at(index).isObject())
                continue;
            QJsonObject element = elements.at(index).toObject();
            remove_secrets(element, more_headers);
            elements[index] = element;
        }
        if (!elements.isEmpty())
            json[member] = elements;
    }
}

void encipher_names(QJsonObject &json, const TextCipher &cipher, bool keep_others)
{
    // A name that can't be enciphered is blanked, unless keep_others lets it stay as it is.
    for (const auto &member : {"username"_L1, "ap_username"_L1})
        if (const QString name = json.value(member).toString(); !name.isEmpty())
            json[member] = cipher(name).value_or(keep_others ? name : QString());
}

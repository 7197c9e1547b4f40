#include "core/os/machine/exe_version.h"

#include "core/crypto/sha1.h"
#include "core/files/file_content.h"
#include "core/os/machine/binary.h"
#include "core/paths/environment.h"
#include "core/text/ascii_json.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

static constexpr auto version_file = ".version_info.json"_L1;

const TExeVersion &get_exe_version()
{
    static const TExeVersion program = [] {
        QFile file(u"/proc/self/exe"_s); // what runs, even if an update has replaced it
        TExeVersion version;
        version.product_id = fetchora_product_id;
        version.path = QCoreApplication::applicationFilePath();
        version.version = QStringLiteral(FETCHORA_VERSION);
        if (file.open(QIODevice::ReadOnly))
            version.hash_bytes = sha1_file_digest(file).value_or(QByteArray());
        return version;
    }();
    return program;
}

std::optional<TExeVersion> get_exe_version(int product_id, const QString &path, ETargetPlatform target)
{
    QFile file(path);
    const auto digest = file.open(QIODevice::ReadOnly) ? sha1_file_digest(file) : std::nullopt;
    if (!digest)
        return std::nullopt;
    TExeVersion program;
    program.product_id = product_id;
    program.path = QFileInfo(path).absoluteFilePath();
    program.version = date_version(path);
    program.hash_bytes = *digest;
    program.target = target;
    return program;
}

bool SaveExeVersionInfoToFile(const TExeVersion &program, const QString &file_path)
{
    const QJsonObject json{
        {u"this_exe"_s, program.path == QCoreApplication::applicationFilePath()},
        {u"product_id"_s, program.product_id},
        {u"path"_s, program.path},
        {u"version"_s, program.version},
        {u"file_size"_s, program.file_size},
        {u"hash_bytes"_s, QString::fromLatin1(program.hash_bytes.toHex())},
        {u"vendor"_s, program.vendor},
        {u"affiliate_id"_s, program.affiliate_id},
        {u"affiliate_ts"_s, qint64(program.affiliate_ts)},
        {u"target"_s, ETargetPlatformHelper::ToString(program.target)},
        {u"fileset"_s, QJsonArray::fromStringList(program.fileset)},
    };
    return TFile::WriteBytes(file_path.isEmpty() ? program.path + version_file
                                                 : TPath::ResolveEnvVarReferences(file_path, true),
                             ascii_json(json));
}

std::optional<TExeVersion> LoadExeVersionInfoFromFile(const QString &file_path)
{
    QString path = QFile::exists(file_path) ? file_path : TPath::ResolveEnvVarReferences(file_path, true);
    if (QFile::exists(path + version_file))
        path += version_file;
    const QByteArray content = TFile::ReadRawByteStringFile(path).value_or(QByteArray());
    const QJsonDocument json = QJsonDocument::fromJson(content);
    if (!json.isObject())
        return std::nullopt;
    TExeVersion program;
    program.product_id = json["product_id"_L1].toInt();
    program.path = json["path"_L1].toString();
    program.version = json["version"_L1].toString();
    program.file_size = json["file_size"_L1].toInteger();
    program.hash_bytes = QByteArray::fromHex(json["hash_bytes"_L1].toString().toLatin1());
    program.vendor = json["vendor"_L1].toString();
    program.affiliate_id = json["affiliate_id"_L1].toString();
    program.affiliate_ts = quint32(json["affiliate_ts"_L1].toInteger());
    program.target = ETargetPlatformHelper::FromString(json["target"_L1].toString());
    program.fileset = json["fileset"_L1].toVariant().toStringList();
    return program;
}

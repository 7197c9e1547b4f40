/*
 * Describes a program file by its path, version and SHA-1 digest, and keeps such descriptions as
 * JSON. The running program is described once, while another one is read anew at each call. Saving
 * and loading mirror each other: the members listed for BOOST_DESCRIBE_STRUCT pass through the
 * generic helpers, but the digest and the target are converted by hand, so a change to either form
 * has to be made in both functions.
 */
#include "core/os/machine/exe_version.h"

#include "core/crypto/sha1.h"
#include "core/files/file_content.h"
#include "core/os/machine/binary.h"
#include "core/paths/environment.h"
#include "core/text/ascii_json.h"
#include "core/types/plain_json.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

static constexpr auto version_file = ".version_info.json"_L1;

const TExeVersion &get_exe_version()
{
    // The first call hashes the file and later ones return the same object. If the file can't be
    // read, only hash_bytes stays empty.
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
    QJsonObject json = fields_as_json(program);
    // Not a member of TExeVersion, so loading does not bring it back.
    json["this_exe"_L1] = program.path == QCoreApplication::applicationFilePath();
    json["hash_bytes"_L1] = QString::fromLatin1(program.hash_bytes.toHex());
    json["target"_L1] = ETargetPlatformHelper::ToString(program.target);
    return TFile::WriteBytes(file_path.isEmpty() ? program.path + version_file
                                                 : TPath::ResolveEnvVarReferences(file_path, true),
                             ascii_json(json));
}

std::optional<TExeVersion> LoadExeVersionInfoFromFile(const QString &file_path)
{
    // A path that exists as it stands is not expanded, so a real name may contain "%" or "~".
    QString path = QFile::exists(file_path) ? file_path : TPath::ResolveEnvVarReferences(file_path, true);
    // For "/opt/tool" this picks "/opt/tool.version_info.json" if there is one; otherwise the path
    // itself is read as the version file.
    if (QFile::exists(path + version_file))
        path += version_file;
    const QByteArray content = TFile::ReadRawByteStringFile(path).value_or(QByteArray());
    // An unreadable file counts as empty content, which is no JSON object, so it ends as nothing,
    // just like a malformed one.
    const QJsonDocument json = QJsonDocument::fromJson(content);
    if (!json.isObject())
        return std::nullopt;
    TExeVersion program;
    read_fields(json.object(), program);
    program.hash_bytes = QByteArray::fromHex(json["hash_bytes"_L1].toString().toLatin1());
    // Without a "target" entry this gives unknown, not the Current that a new TExeVersion starts
    // with.
    program.target = ETargetPlatformHelper::FromString(json["target"_L1].toString());
    return program;
}

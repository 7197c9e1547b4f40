/*
 * Turns a stored request into one that yt-dlp can be started with: secrets are deciphered, written
 * to files in memory, and handed over as paths. private_request goes in a fixed order: credential,
 * server login, cookies, and the private config last, since that is made from the request as the
 * earlier steps have left it. The paths hold only while the result's list of files keeps their
 * owners alive. Where a file can't be made, there is no request at all, rather than one that lacks
 * a part.
 */
#include "engine/item/private_request.h"

#include "core/files/file_content.h"
#include "core/log/log.h"
#include "engine/cookies/browsers.h"
#include "engine/cookies/netscape_cookies.h"
#include "engine/cookies/request_cookies.h"
#include "engine/item/login_plugin.h"
#include "engine/model/credential.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include <sys/mman.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

// A secret that can't be deciphered becomes empty, so that its stored form isn't sent to a site as
// a password. The request goes on without it.
void decipher(TCredential &credential, const TextCipher &decrypt)
{
    for (const auto secret : credential_secrets) {
        QString &text = credential.*secret;
        if (text.isEmpty())
            continue;
        const std::optional<QString> plain = decrypt(text);
        if (!plain)
            log_event(LK_ERROR, u"A password of the credential \"%s\" can't be deciphered."_s,
                      credential.friendly_name);
        text = plain.value_or(QString());
    }
}

bool uses_cookies(const TCredential &credential)
{
    return credential.credential_type == ECredentialType::ct_cookies_from_browser ||
           credential.credential_type == ECredentialType::ct_cookies_from_file;
}

// The path of the new file, or an empty text.
QString add_file(PrivateFiles &files, const QByteArray &content)
{
    const std::shared_ptr<PrivateFile> file = PrivateFile::make(content);
    if (!file)
        return {};
    // The path names an open descriptor, which closes with the file's last owner, so the list has
    // to hold the file before the path is of use.
    files += file;
    return file->path();
}

// The file has the header in its first line and a server in each further one: the header H for the
// servers a and b gives "H", "a", "b". The environment tells its path, so the secret itself is in
// neither the arguments nor the environment.
bool add_login(PrivateRequest &request, const EngineAbilities &abilities)
{
    const ServerLogin &login = request.ydl.server_login;
    const QString file = add_file(request.files, login.header + '\n' + login.servers.join(u'\n').toLatin1());
    request.environment[u"FETCHORA_LOGIN"_s] = file;
    return !file.isEmpty() && add_plugin(request, u"server_login"_s, login_plugin, abilities);
}

} // namespace

// The file has no name in any folder and is gone with its descriptor. A write that takes fewer
// bytes than asked counts as a failure.
std::shared_ptr<PrivateFile> PrivateFile::make(const QByteArray &content)
{
    const auto made = std::make_shared<PrivateFile>();
    made->file_ = Descriptor(::memfd_create("fetchora", MFD_CLOEXEC));
    const int file = made->file_.get();
    const bool is_written = made->file_ && ::fchmod(file, 0600) == 0 &&
                            ::write(file, content.data(), size_t(content.size())) == content.size();
    return is_written ? made : nullptr;
}

QString PrivateFile::path() const
{
    // /proc/self would mean yt-dlp once yt-dlp opens it, so the link is resolved here to our own
    // process: with the process 4711 and the descriptor 12 the path is /proc/4711/fd/12.
    return u"%1/fd/%2"_s.arg(QFileInfo(u"/proc/self"_s).canonicalFilePath()).arg(file_.get());
}

QByteArray PrivateFile::content() const
{
    // Opening the path anew starts at the first byte, while the descriptor itself stands behind
    // the last one written.
    QFile file(path());
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// All plugins of a request share one temporary folder. The first one announces it to yt-dlp, and
// later ones just add their file.
bool add_plugin(PrivateRequest &request, const QString &name, const char *code,
                const EngineAbilities &abilities)
{
    const bool is_first = !request.plugins;
    if (is_first)
        request.plugins = std::make_shared<QTemporaryDir>();
    const QString folder = request.plugins->filePath(u"fetchora"_s);
    if (!TFile::WriteBytes(folder + "/yt_dlp_plugins/extractor/"_L1 + name + ".py"_L1, code))
        return false;
    if (!is_first)
        return true;
    request.files += request.plugins;
    // The option takes the folder above the package, while PYTHONPATH takes the package folder
    // itself. Both ways keep the user's own plugins: "default" stands for the usual places, and an
    // existing PYTHONPATH is appended to ours.
    if (abilities.ydl_knows(u"--plugin-dirs"_s)) {
        request.ydl.extra_params << u"--plugin-dirs=default"_s
                                 << u"--plugin-dirs="_s + request.plugins->path();
    } else {
        const QString others = qEnvironmentVariable("PYTHONPATH");
        request.environment[u"PYTHONPATH"_s] = others.isEmpty() ? folder : folder + u':' + others;
    }
    return true;
}

std::optional<PrivateRequest> private_request(YdlRequest ydl, const QByteArray &cookies,
                                              const TextCipher &decrypt, const EngineAbilities &abilities)
{
    PrivateRequest result{std::move(ydl)};
    TCredential &credential = result.ydl.request.credential;
    decipher(credential, decrypt);
    if (!result.ydl.server_login.header.isEmpty()) {
        credential = {}; // or it would be told to each site that the page embeds
        if (!add_login(result, abilities))
            return std::nullopt;
    }

    // The path counts only for a credential that is about cookies. Cookies that the caller hands
    // in take the place of that file, which is then not read.
    const QString users_own = uses_cookies(credential) ? credential.cookies_file : QString();
    QByteArray text =
        cookies.isEmpty() ? TFile::ReadRawByteStringFile(users_own).value_or(QByteArray()) : cookies;
    if (text.isEmpty() && !users_own.isEmpty())
        log_event(LK_WARNING, u"There are no cookies in \"%s\"."_s, users_own);
    // Cookies from the request's headers join the others. The line break comes before each one, as
    // the text so far may end without it. Only a text that is still empty gets the heading that
    // the format asks for.
    for (const TcookieRec &cookie : cookies_of_headers(result.ydl.request))
        text += (text.isEmpty() ? "# Netscape HTTP Cookie File\n" : "\n") + netscape_line(cookie);
    // From here on the credential names our copy. yt-dlp writes its cookies back to the file that
    // it is given, so the user's own stays as it was.
    credential.cookies_file = text.isEmpty() ? QString() : add_file(result.files, text);
    if (!text.isEmpty() && credential.cookies_file.isEmpty())
        return std::nullopt;
    // yt-dlp would end for want of the browser, even where no cookies are needed.
    if (credential.browser_data_dir.isEmpty() && !browser_find(credential.cookies_browser))
        credential.cookies_browser.clear();

    if (const QByteArray config = private_config(result.ydl, abilities); !config.isEmpty()) {
        result.ydl.private_config = add_file(result.files, config);
        if (result.ydl.private_config.isEmpty())
            return std::nullopt;
    }
    return result;
}

// A second file with the same cookies, so that writing to one leaves the other alone. Where there
// are none to read, it has just the heading.
std::shared_ptr<PrivateFile> make_cookie_jar(const PrivateRequest &request)
{
    return PrivateFile::make(TFile::ReadRawByteStringFile(request.ydl.request.credential.cookies_file)
                                 .value_or("# Netscape HTTP Cookie File\n"));
}

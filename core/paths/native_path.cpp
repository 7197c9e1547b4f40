/*
 * Carries paths between texts and the bytes that system calls take. Outward, a text is expanded to
 * its absolute form, encoded, then checked for length and zero characters; inward, the bytes are
 * decoded. Bytes that aren't UTF-8 travel as lone low surrogates, so the encoder and the decoder
 * must agree on that range.
 */
#include "core/paths/native_path.h"

#include "core/paths/known_folders.h"
#include "core/paths/path_exception.h"
#include "core/paths/path_join.h"
#include "core/paths/path_rules.h"
#include "core/paths/user_infos.h"

#include <QDir>
#include <QStringDecoder>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

// A byte that isn't UTF-8 stands in a text as one of the 128 code units from here on. A lone low surrogate
// is no character, so no text in order holds them.
constexpr char16_t foreign_bytes = 0xDC00;

QByteArray text_bytes(QStringView text)
{
    if (text.isValidUtf16())
        return text.toUtf8();
    QByteArray bytes;
    qsizetype copied = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const char16_t unit = text[i].unicode();
        const bool is_foreign = unit >= foreign_bytes + 0x80 && unit <= foreign_bytes + 0xFF;
        // After a high surrogate this unit is the second half of a real character and must stay
        // with it for toUtf8().
        if (!is_foreign || (i > 0 && text[i - 1].isHighSurrogate()))
            continue;
        bytes += text.sliced(copied, i - copied).toUtf8() + char(unit & 0xFF);
        copied = i + 1;
    }
    return bytes + text.sliced(copied).toUtf8();
}

QString home_of(QStringView user)
{
    if (user.isEmpty())
        return TPath::GetSpecialFolderName(Tknown_folder::KF_USER_ROOT);
    if (const auto infos = get_user_infos(user.toString()))
        return infos->home_dir;
    throw EPathException(u"Unknown username \"%1\""_s.arg(user), ENOENT);
}

} // namespace

QString TPath::Expand(QStringView path)
{
    // An empty text must stay empty: Combine() would turn it into the current folder.
    if (path.isEmpty() || path.startsWith(u"smb://"))
        return path.toString();
    if (path.startsWith(u'/'))
        return RemoveDirReferences(path);
    if (!path.startsWith(u'~'))
        return RemoveDirReferences(Combine(QDir::currentPath(), path));

    const qsizetype separator = path.indexOf(u'/');
    const QStringView user = path.first(separator < 0 ? path.size() : separator).sliced(1);
    // For "~bob/x" the user is "bob", and the rest from index 4, "/x", goes behind the home
    // folder.
    return RemoveDirReferences(home_of(user).append(path.sliced(user.size() + 1)));
}

QByteArray TPath::native_path(QStringView path)
{
    QByteArray bytes = text_bytes(Expand(path));
    if (bytes.size() >= longest_path)
        throw EPathTooLongException(u"Passed path is too long (must be < %1)."_s.arg(longest_path),
                                    ENAMETOOLONG);
    if (bytes.contains('\0'))
        throw EPathException(u"A path can't hold a zero character."_s, EINVAL);
    return bytes;
}

QByteArray TPath::native_path_or_none(QStringView path)
{
    try {
        return native_path(path);
    } catch (const EPathException &) {
        return {};
    }
}

QString TPath::path_text(QByteArrayView native)
{
    using Flag = QStringDecoder::Flag;
    // Stateless makes a character cut off at the end an error, and ConvertInitialBom keeps a
    // leading byte order mark that would otherwise vanish from the name.
    QStringDecoder decode(QStringDecoder::Utf8, Flag::Stateless | Flag::ConvertInitialBom);
    QString text = decode(native);
    if (!decode.hasError())
        return text;

    text.clear();
    while (!native.isEmpty()) {
        qsizetype valid = qMin(native.size(), 4); // the longest character
        // The longest valid piece is tried first: of "a" and 0xE9, one byte fits, then 0xE9 fits
        // nowhere and becomes U+DCE9.
        while (valid > 0 && !native.first(valid).isValidUtf8())
            --valid;
        text += valid > 0 ? path_text(native.first(valid)) : QString(QChar(foreign_bytes + uchar(native[0])));
        native = native.sliced(qMax(valid, 1));
    }
    return text;
}

#include "core/os/process/install_package.h"

#include <QFileInfo>

#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// Only root can change the copy, and root removes nothing in a user's folder. pkexec wants to end the script
// with its parent, hence the first line.
constexpr char16_t run_copy[] = uR"sh(
trap "" TERM
set -e
file=$1 sha1=$2 process=$3 user=$4 name=$5
shift 5
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
copy=$folder/$name
cp -- "$file" "$copy"
[ "$(sha1sum < "$copy")" = "$sha1  -" ]
[ "$process" -le 0 ] || tail --pid="$process" -f /dev/null
for word; do
    shift
    case $word in *"$file"*) word=${word%%"$file"*}$copy${word#*"$file"} ;; esac
    set -- "$@" "$word"
done
"$@"
setpriv --reuid="$user" rm -f -- "$file" || true
)sh";

TRunWait *run(const QStringList &args, const QString &folder, const QString &file, const QString &copy_name,
              const QString &sha1, int wait_for_end_of)
{
    const QStringList script{u"/bin/sh"_s, u"-c"_s, QString::fromUtf16(run_copy), u"sh"_s};
    const QStringList facts{file, sha1.toLower(), QString::number(wait_for_end_of),
                            QString::number(::getuid()), copy_name};
    return run_args_detached(script + facts + args, folder, true);
}

} // namespace

TRunWait *run_checked_as_admin(const QStringList &args, const QString &folder, const QString &file,
                               const QString &sha1, int wait_for_end_of)
{
    return run(args, folder, file, QFileInfo(file).fileName(), sha1, wait_for_end_of);
}

TRunWait *install_pkg_as_admin(const QString &package, const QString &sha1, int wait_for_end_of)
{
    // apt-get knows a file by its ending.
    return run({u"apt-get"_s, u"install"_s, u"--yes"_s, package}, {}, package, u"package.deb"_s, sha1,
               wait_for_end_of);
}

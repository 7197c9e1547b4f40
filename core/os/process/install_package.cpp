#include "core/os/process/install_package.h"

#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// Only root can change the copy, and root removes nothing in a user's folder. pkexec wants to end the script
// with its parent, hence the first line.
constexpr char16_t install[] = uR"sh(
trap "" TERM
set -e
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
cp -- "$1" "$folder/package.deb"
[ "$(sha1sum < "$folder/package.deb")" = "$2  -" ]
[ "$3" -le 0 ] || tail --pid="$3" -f /dev/null
apt-get install --yes "$folder/package.deb"
setpriv --reuid="$4" rm -f -- "$1" || true
)sh";

} // namespace

TRunWait *install_pkg_as_admin(const QString &package, const QString &sha1, int wait_for_end_of)
{
    return run_args_detached({u"/bin/sh"_s, u"-c"_s, QString::fromUtf16(install), u"sh"_s, package,
                              sha1.toLower(), QString::number(wait_for_end_of), QString::number(::getuid())},
                             {}, true);
}

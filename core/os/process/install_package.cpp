#include "core/os/process/install_package.h"

using namespace Qt::StringLiterals;

namespace {

// Only root can change the copy. pkexec wants to end the script with its parent, hence the first line.
constexpr char16_t install[] = uR"(
trap "" TERM
set -e
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
cp -- "$1" "$folder/package.deb"
echo "$2  $folder/package.deb" | sha256sum --check --quiet
tail --pid="$3" -f /dev/null
apt-get install --yes "$folder/package.deb"
)";

} // namespace

TRunWait *install_pkg_as_admin(const QString &package, const QString &sha256, int wait_for_end_of)
{
    return run_args_detached({u"/bin/sh"_s, u"-c"_s, QString::fromUtf16(install), u"sh"_s, package, sha256,
                              QString::number(wait_for_end_of)},
                             {}, true);
}

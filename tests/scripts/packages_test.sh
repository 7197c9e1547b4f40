#!/usr/bin/env bash
# Runs the scripts on a machine that Debian's first disc has set up and that another maker's source serves, too.
# The disc is gone, and there is one package on the net.
set -euo pipefail
unshare --map-root-user true 2>/dev/null || exit 77
scripts=$(realpath "$(dirname "$0")/../../scripts")
machine=$(mktemp -d)
trap 'rm -rf "$machine"' EXIT
cd "$machine"
release=$(. /etc/os-release && echo "$VERSION_CODENAME")

mkdir -p etc/apt/apt.conf.d var/{log/apt,cache/apt/archives/partial,lib/{dpkg,apt/lists/partial}} \
    net/tool/{DEBIAN,bin} project programs
touch var/lib/dpkg/status net/tool/bin/tool
printf '%s\n' 'Package: tool' 'Version: 1' 'Architecture: all' 'Maintainer: Ann <ann@localhost>' 'Description: tool' |
    tee net/tool/DEBIAN/control >net/Packages
dpkg-deb --root-owner-group --build net/tool net/tool.deb >/dev/null
printf '%s\n' 'Filename: tool.deb' "Size: $(stat -c %s net/tool.deb)" \
    "SHA256: $(sha256sum net/tool.deb | cut -d ' ' -f 1)" >>net/Packages
cat >etc/apt/sources.list <<END_OF_LIST
deb cdrom:[Debian GNU/Linux - Official amd64 DVD Binary-1 with firmware 20240210-11:28]/ $release main
deb http://127.0.0.1:1/maker $release main
deb http://127.0.0.1:1/debian $release main
deb [trusted=yes] file:$machine/net ./
END_OF_LIST
for origin in Maker Debian; do
    lists=var/lib/apt/lists/127.0.0.1:1_${origin,}_dists_$release
    printf '%s\n' "Origin: $origin" "Codename: $release" >"${lists}_Release"
    touch "${lists}_main_binary-amd64_Packages"
done
cat >apt.conf <<END_OF_CONF
Dir "$machine";
Dir::State::status "$machine/var/lib/dpkg/status";
APT::Sandbox::User "root";
Acquire::Retries "0";
DPkg::Options { "--root=$machine"; "--log=/dev/null"; };
END_OF_CONF

cp -r "$scripts" project
echo tool >project/scripts/packages
ln -s /bin/true programs/cmake
export APT_CONFIG=$machine/apt.conf DPKG_ADMINDIR=$machine/var/lib/dpkg PATH=$machine/programs:$PATH
set -x
project/scripts/current-yt-dlp
grep http://127.0.0.1:1/debian project/build/yt-dlp/failure.log
unshare --map-root-user project/scripts/build debug
[[ -e bin/tool ]]

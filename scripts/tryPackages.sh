#!/bin/bash
# Worth a run before a release, as root, with debootstrap and a few minutes: installs the packages of out/
# on a new Debian, starts each as an ordinary user, and removes them. Leaves a picture of each window in
# out/, and fails when one doesn't come or when something stays behind.
set -euo pipefail
cd "$(dirname "$0")/../out"

new_debian() {
  local mirror
  mirror=$(apt-get indextargets --format '$(SITE)' 'Created-By: Packages' | head -n 1)
  debootstrap --variant=minbase "$(. /etc/os-release; echo "$VERSION_CODENAME")" "$1" "$mirror" >"$1.log" ||
    { tail "$1.log"; exit 1; }
  printf '#!/bin/sh\nexit 101\n' >"$1/usr/sbin/policy-rc.d" # no services
  chmod +x "$1/usr/sbin/policy-rc.d"
  echo force-unsafe-io >"$1/etc/dpkg/dpkg.cfg.d/fast"
}

# A real root of the file system, not a chroot: the browser's sandbox works in no chroot.
enter() {
  mount --bind "$1" "$1"
  cd "$1"
  mount --bind /dev dev
  mount -t tmpfs tmpfs dev/shm
  mkdir before
  pivot_root . before
  mount -t proc proc proc
  umount -l before
  rmdir before
}

try() {
  export PATH=/usr/sbin:/usr/bin:/sbin:/bin LANG=C.UTF-8 DEBIAN_FRONTEND=noninteractive
  install() { apt-get install -y "$@" >/log 2>&1 || { tail /log; exit 1; }; }
  install xvfb openbox scrot x11-utils procps
  install /packages/*.deb
  useradd --create-home ada
  as_user() { setpriv --reuid ada --regid ada --init-groups env HOME=/home/ada "$@"; }
  Xvfb -displayfd 3 -screen 0 1440x900x24 -nolisten tcp 3>/display 2>/dev/null &
  until [ -s /display ]; do sleep 0.2; done
  DISPLAY=:$(cat /display)
  export DISPLAY
  openbox &
  for name in orbelo orbelo-legal; do
    as_user "$name" &
    for _ in {1..60}; do
      xwininfo -root -tree | grep -qi "\"${name/-/ }\"" && break
      sleep 1
    done
    xwininfo -root -tree | grep -qi "\"${name/-/ }\"" || { echo "no window of $name"; exit 1; }
    sleep 5
    scrot "/packages/$name.png"
  done
  apt-get purge -y orbelo orbelo-legal >/log 2>&1 || { tail /log; exit 1; }
  ! find / -xdev -iname '*orbelo*' -not -path '/home/*' -not -path '/packages/*' | grep . &&
    ! grep -rl orbelo /usr/share/applications /usr/share/mime /usr/share/icons &&
    ! pgrep --list-full 'node|chromium'
}

root=$(mktemp -d /var/tmp/orbelo-try.XXXXXX)
trap 'rm -rf --one-file-system "$root" "$root.log"' EXIT
chmod 755 "$root"
new_debian "$root"
mkdir "$root/packages"
cp ./*.deb legal/*.deb "$root/packages"
unshare --mount --pid --fork --kill-child bash -euc "$(declare -f enter try); enter $root; try"
cp "$root"/packages/*.png .
echo "Installed, started and removed. Look at out/orbelo.png and out/orbelo-legal.png."

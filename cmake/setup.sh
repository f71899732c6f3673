# What ./run and ./test share. Sourced, with the project's folder as the current one.
set -euo pipefail

# install_missing [tests [PACKAGE...]]: the packages of packages.txt and these, through apt, as root or with sudo.
install_missing() {
  local wanted missing=() package root=()
  if [ "${1:-}" = tests ]; then
    wanted=$(cat packages.txt && printf '%s\n' "${@:2}")
  else
    wanted=$(sed '/^# tests/,$d' packages.txt)
  fi
  for package in $(grep -v '^#' <<<"$wanted"); do
    [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return
  echo "Installing ${missing[*]}"
  if [ "$(id -u)" != 0 ]; then
    command -v sudo >/dev/null || { echo "Please install these packages, or sudo: ${missing[*]}" >&2; exit 1; }
    root=(sudo)
  fi
  # Of many sources one may be gone, like the installer's DVD. And the desktop may be updating itself: wait for that.
  "${root[@]}" apt-get update -q || echo "Going on with the lists of packages that are there." >&2
  "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -q -y --no-install-recommends \
    -o DPkg::Lock::Timeout=900 "${missing[@]}"
}

# become_caller COMMAND...: with sudo, the rest is done by the user who called it, who starts the script anew.
# A program of root's would keep a book of its own.
become_caller() {
  if [ "$(id -u)" != 0 ] || [ "${SUDO_UID:-0}" = 0 ]; then return; fi
  if [ -e build ]; then chown -R "$SUDO_UID:$SUDO_GID" build; fi
  exec sudo -H -u "#$SUDO_UID" --preserve-env=DISPLAY,WAYLAND_DISPLAY,XAUTHORITY,QT_QPA_PLATFORM \
    XDG_RUNTIME_DIR="/run/user/$SUDO_UID" "$@"
}

# build PRESET [ninja arguments]: quiet unless something is wrong.
build() {
  local preset=$1 cache; shift
  mkdir -p build
  for cache in build/*/CMakeCache.txt; do  # CMake refuses one from before the project's folder was moved
    grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" "$cache" || rm -f "$cache"
  done
  cmake --preset "$preset" >build/configure.log 2>&1 || { cat build/configure.log >&2; exit 1; }
  cmake --build --preset "$preset" -- "$@"
}

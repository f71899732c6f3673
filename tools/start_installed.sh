#!/usr/bin/env bash
# Installs and starts the program for a new user on a virtual display; succeeds when its main window stands there.
# With a file's name, leaves a picture of the screen in it (PNG; needs ImageMagick).
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")/.."
account=$(mktemp -d)
export HOME=$account XDG_DATA_HOME=$account/share XDG_RUNTIME_DIR=$account/run QT_QPA_PLATFORM=xcb
mkdir -m 700 "$XDG_RUNTIME_DIR"
Xvfb -displayfd 3 -screen 0 1280x800x24 3>"$account/display" >/dev/null 2>&1 & server=$!
program=
trap 'kill $program $server 2>/dev/null || true; rm -rf "$account"' EXIT
for _ in {1..50}; do [ -s "$account/display" ] && break; sleep 0.1; done
DISPLAY=:$(cat "$account/display"); export DISPLAY

./run >"$account/output" 2>&1 & program=$!
for _ in {1..600}; do
  if xwininfo -root -tree 2>/dev/null | grep -q '"Paddora": ("paddora"'; then
    sleep 1
    kill -0 $program || { echo "The program ended at once:" >&2; cat "$account/output" >&2; exit 1; }
    [ -z "${1:-}" ] || import -window root "$1"
    echo "The main window is there."
    exit 0
  fi
  kill -0 $program 2>/dev/null || break
  sleep 0.1
done
echo "No main window came:" >&2
cat "$account/output" >&2
exit 1

#!/usr/bin/env bash
# The program itself under the real events of an X server: a new account, a menu under the mouse, a horse written with a
# dead key, the book on the disk. Usage: app/desktop.sh build/release/paddora [window manager]
set -uo pipefail
home=$(mktemp -d)
export HOME=$home QT_QPA_PLATFORM=xcb XDG_RUNTIME_DIR=$home/run LC_ALL=C.UTF-8
mkdir -m 700 "$home/run" "$home/paddora"
cp "$1" "$home/paddora"
Xvfb -displayfd 3 -screen 0 1280x800x24 3>"$home/display" >/dev/null 2>&1 & server=$!
program= manager=
trap 'kill $program $manager $server 2>/dev/null; rm -rf "$home"' EXIT

within() {  # 30 seconds; says what is missing then
  local what=$1 i; shift
  for ((i = 0; i < 300; ++i)); do "$@" >/dev/null 2>&1 && { echo "ok    $what"; return; }; sleep 0.1; done
  echo "FAILED $what"; exit 1
}
within "a display" test -s "$home/display"
DISPLAY=:$(cat "$home/display"); export DISPLAY
[ -z "${2:-}" ] || { $2 >/dev/null 2>&1 & manager=$!; sleep 1; }
setxkbmap us -variant intl

shown() { xwininfo -root -tree | grep -q "$@"; }
gone() { ! shown "$@"; }
"$home/paddora/paddora" & program=$!
within "the main window" shown '"Paddora": ("paddora".*[0-9]\{3\}x'
sleep 1
read -r X Y < <(xwininfo -id "$(xdotool search --onlyvisible --name '^Paddora$' | tail -1)" |
  awk '/Absolute/ { printf "%s ", $NF }')
at() { xdotool mousemove $((X + $1)) $((Y + $2)); }

at 450 18;                           within "the menu opens under the mouse" shown ' 1[0-9]*x3[0-9]*+4'
at 500 120; xdotool click 1;         within "its entry opens the horses" shown ' 350x470+'
sleep 1; xdotool key alt+n; sleep 0.5; xdotool type Lun; xdotool key dead_acute a; xdotool key Return
within "the horse is on the disk" env LC_ALL=C grep -rqaP 'Lun\xE1' "$home/paddora"
xdotool key Escape;                  within "the list closes" gone ' 350x470+'
at 596 18; xdotool click 1;          within "the program ends" eval '! kill -0 $program'
wait $program || { echo "FAILED it ended with $?"; exit 1; }

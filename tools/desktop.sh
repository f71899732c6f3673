#!/usr/bin/env bash
# The program itself under the real events of an X server: a new account, a menu under the mouse, a horse written with a
# dead key, the book on the disk. Usage: tools/desktop.sh build/release/paddora [window manager]
set -uo pipefail
home=$(mktemp -d)
export HOME=$home QT_QPA_PLATFORM=xcb XDG_RUNTIME_DIR=$home/run LC_ALL=C.UTF-8
mkdir -m 700 "$home/run" "$home/paddora"
cp "$1" "$home/paddora"
Xvfb -noreset -displayfd 3 -screen 0 1280x800x24 3>"$home/display" >/dev/null 2>&1 & server=$!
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
typing() { xdotool getwindowfocus getwindowgeometry | grep -q "Geometry: $1"; }  # what one types goes to that window
ended() { ! kill -0 $program; }
"$home/paddora/paddora" & program=$!
within "the main window" shown '"Paddora": ("paddora".*[0-9]\{3\}x'
splash_gone() { ! shown ' 311x311+' && typing 1280x; }  # it keeps the keys away
within "the splash goes by itself" splash_gone
read -r X Y < <(timeout 5 xwininfo -id "$(xdotool getwindowfocus)" | awk '/Absolute/ { printf "%s ", $NF }')
at() { xdotool mousemove $((X + $1)) $((Y + $2)); }

at 450 18;                           within "the menu opens under the mouse" shown ' 1[0-9]*x3[0-9]*+4'
at 500 120; xdotool click 1;         within "its entry opens the horses" typing 350x470
xdotool key alt+n; sleep 0.5; xdotool type Lun; xdotool key 48 a Return  # the dead accent
within "the horse is on the disk" env LC_ALL=C grep -rqaP 'Lun\xE1' "$home/paddora"
xdotool key Escape;                  within "the list closes" typing 1280x
xdotool key alt+h; sleep 0.5; xdotool key a;   within "keys open the About box" typing 311x311
xdotool key Escape;                  within "another one closes it" typing 1280x
xdotool key alt+t; sleep 0.5; xdotool key r;   within "a question comes before the repair" typing 326x181
xdotool key y; sleep 2; xdotool key Return;    within "Yes repairs, and Enter confirms it" typing 1280x
at 596 18; xdotool click 1;          within "the program ends" ended
wait $program || { echo "FAILED it ended with $?"; exit 1; }

"$home/paddora/paddora" & program=$!
within "it starts again" typing 1280x
kill -9 $program; wait $program 2>/dev/null
"$home/paddora/paddora" & program=$!
within "also after it was killed" typing 1280x
ended_by_key() { xdotool key alt+x; sleep 0.5; ended; }  # none counts while the splash is there
                                     within "a key ends it" ended_by_key
wait $program || { echo "FAILED it ended with $?"; exit 1; }

#!/bin/bash
# Real events of a real X server reach the right places. Usage: proof/desktop.sh build/demo [window manager]
set -u
demo=$1 manager=${2:-}
export QT_QPA_PLATFORM=xcb XDG_RUNTIME_DIR=${XDG_RUNTIME_DIR:-$(mktemp -d)} LC_ALL=C.UTF-8
number=$(mktemp)
Xvfb -displayfd 3 -screen 0 1280x800x24 3>"$number" >/dev/null 2>&1 & server=$!
for _ in {1..50}; do [ -s "$number" ] && break; sleep 0.1; done
DISPLAY=:$(cat "$number"); export DISPLAY; rm -f "$number"
window_manager= ; [ -n "$manager" ] && { $manager >/dev/null 2>&1 & window_manager=$!; sleep 1; }
setxkbmap us -variant intl
log=$(mktemp); $demo >"$log" 2>/dev/null & program=$!
trap 'kill $program $window_manager $server 2>/dev/null; rm -f "$log"' EXIT
sleep 1.5
failed=0
expect() {  # what, then the lines that must have come since the last time
  sleep 0.5
  local got; got=$(tail -n +$((seen + 1)) "$log" | iconv -f cp1252 -t utf-8 | paste -sd, -); seen=$(wc -l <"$log")
  if [ "$got" = "$2" ]; then echo "ok    $1"; else echo "FAILED $1: \"$got\" instead of \"$2\""; failed=1; fi
}
seen=0
xdotool mousemove 490 78;                    expect "hover opens the menu" "hover UtilityButton,menu shown"
xdotool mousemove 500 150 click 1;           expect "a click in it closes it and opens a dialog" "menu hidden,dialog open"
xdotool type Luna; xdotool key Return;       expect "keys reach the dialog at once" "dialog 1 Luna"
xdotool mousemove 490 78;                    expect "again" "hover UtilityButton,menu shown"
xdotool mousemove 640 78;                    expect "the bar keeps its hover" "menu hidden,hover ExitButton"
xdotool mousemove 160 78 click 1;            expect "the book opens and has the focus" "hover JournalButton,enter"
xdotool key End dead_acute e;                expect "a dead key arrives as one character" "text Rode Star in the rain.é"
xdotool mousemove 319 212 click 1;           expect "a click beside the book's corner reaches the window below" "main clicked"
xdotool mousemove 700 400 mousedown 1; sleep .1; xdotool mousemove 690 395 mousemove 600 380; sleep .1; xdotool mouseup 1
xdotool mousemove 844 592 click 1;           expect "dragged by its picture, its button moved along" "exit,journal exit"
exit $failed

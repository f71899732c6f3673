# What the tests with a real X server share. A script that is called with the program, and perhaps a window manager,
# begins with:  . "$(dirname "$0")/desktop_steps.sh" "$@"
# It has a display then, and a new account whose copy of the program is in $home/paddora.
set -uo pipefail
home=$(mktemp -d)
export HOME=$home QT_QPA_PLATFORM=xcb XDG_RUNTIME_DIR=$home/run LC_ALL=C.UTF-8
mkdir -m 700 "$home/run" "$home/paddora"
cp "$1" "$home/paddora/paddora"
Xvfb -noreset -displayfd 3 -screen 0 1280x800x24 3>"$home/display" >/dev/null 2>&1 & server=$!
program= manager=
trap 'kill -9 $program 2>/dev/null; kill $manager $server 2>/dev/null; rm -rf "$home"' EXIT

within() {  # 30 seconds; says what is missing then
  local what=$1 i; shift
  for ((i = 0; i < 300; ++i)); do "$@" >/dev/null 2>&1 && { echo "ok    $what"; return; }; sleep 0.1; done
  [ -z "${PICTURES:-}" ] || import -window root "$PICTURES/failed.png"
  echo "FAILED $what"; exit 1
}
shown() { xwininfo -root -tree | grep "$@" >/dev/null; }  # reads to the end: xwininfo would fail, and the pipe with it
typing() { xdotool getwindowfocus getwindowgeometry | grep -q "Geometry: $1"; }  # what one types goes to that window
ended() { ! kill -0 $program; }
ended_well() { wait $program || { echo "FAILED it ended with $?"; exit 1; }; }
splash_gone() { ! shown ' 311x311+' && typing 1280x; }  # it keeps the keys away
at() { xdotool mousemove $((X + $1)) $((Y + $2)); }     # in the main window

without_greeting() {  # neither tips nor the wizard
  mkdir -p -m 700 "$home/paddora/Data"
  printf '[Tips]\r\nShowTips=0\r\n[Wizard]\r\nWizardRan=1\r\n' >"$home/paddora/Data/Paddora.INI"
}

start() {
  "$home/paddora/paddora" & program=$!
  within "the main window" shown '"Paddora": ("paddora".*[0-9]\{3\}x'
  within "the splash goes by itself" splash_gone
  read -r X Y < <(timeout 5 xwininfo -id "$(xdotool getwindowfocus)" | awk '/Absolute/ { printf "%s ", $NF }')
}

open_horses() {
  at 450 18;                   within "the menu opens under the mouse" shown ' 1[0-9]*x3[0-9]*+4'
  at 500 120; xdotool click 1; within "its entry opens the horses" typing 350x470
}

within "a display" test -s "$home/display"
DISPLAY=:$(cat "$home/display"); export DISPLAY
[ -z "${2:-}" ] || { $2 >/dev/null 2>&1 & manager=$!; sleep 1; }

#!/usr/bin/env bash
# Every printable character of the keyboards us, de and fr, typed into the middle of a horse's name on a real X server,
# arrives on the disk as it was typed. Then SIGTERM ends the program in order, in the middle of one more name.
# Usage: tools/keyboards.sh build/release/paddora [window manager]
. "$(dirname "$0")/desktop_steps.sh" "$@"
data=$home/paddora/Data
ascii=$(printf "$(printf '\\%03o' {32..126})")
declare -A own=([us]='' [de]='äöüÄÖÜß€§°²³µ' [fr]='éèçàù€£¤§°²µ')

stored() { LC_ALL=C grep -qaF -e "$(printf %s "$1" | iconv -f UTF-8 -t WINDOWS-1252)" "$data/Horses.DAT"; }

# Signs that are dead keys here get a key of their own for as long as they are typed: a busy program must see it in time.
write() {
  local i delay
  for ((i = 0; i < ${#1}; ++i)); do
    case ${1:i:1} in [\^\`~¨´]) delay=600 ;; *) delay=40 ;; esac
    xdotool type --delay $delay -- "${1:i:1}"
  done
}

without_greeting
for layout in us de fr; do
  setxkbmap $layout
  start
  open_horses
  all=$ascii${own[$layout]}
  for ((from = 0; from < ${#all}; from += 24)); do
    part=${all:from:24}
    xdotool key alt+n
    xdotool type "${layout}end"
    xdotool key Left Left Left
    write "$part"
    xdotool key Return
    within "$layout: $part" stored "$layout${part}end"
  done

  xdotool key alt+n; xdotool type Unfinished
  kill -TERM $program; within "SIGTERM ends it" ended
  ended_well
  ! stored Unfinished || { echo "FAILED half a name was stored"; exit 1; }
  within "the book was closed" test "$(stat -c %s "$data/Changes.journal")" -le 4096
  xdotool mousemove 700 700
done

#!/usr/bin/env bash
# The program itself under the real events of an X server: a new account, a menu under the mouse, a horse written with a
# dead key, the book on the disk. Usage: tools/desktop.sh build/release/paddora [window manager]
. "$(dirname "$0")/desktop_steps.sh" "$@"
setxkbmap us -variant intl
without_greeting
start
open_horses
stays_above() { xprop -id "$(xdotool getwindowfocus)" WM_TRANSIENT_FOR | grep -q '#'; }
within "a click beside the list leaves it in front of the book" stays_above
xdotool key alt+n; sleep 0.5; xdotool type Lun; xdotool key 48 a Return  # the dead accent
within "the horse is on the disk" env LC_ALL=C grep -rqaP 'Lun\xE1' "$home/paddora"
xdotool key Escape;                  within "the list closes" typing 1280x
xdotool key alt+h; sleep 0.5; xdotool key a;   within "keys open the About box" typing 311x311
box=$(xdotool getwindowfocus)
xmessage -geometry 222x111 "Another program" & other=$!
within "another program comes" shown ' 222x111+'
xdotool windowfocus --sync "$box"
kill -STOP $program  # it closes the box after the rider has gone elsewhere
xdotool key Escape search --name '^xmessage$' windowfocus
kill -CONT $program
closed() { ! xwininfo -id "$box" | grep IsViewable; }
within "another key closes it" closed
sleep 0.5;                           within "the other program keeps the keys" typing 222x111
open_horses  # a click in a menu brings them back
xdotool key Escape;                  within "the book has them again" typing 1280x
kill $other
xdotool key alt+t; sleep 0.5; xdotool key r;   within "a question comes before the repair" typing 326x181
question=$(xdotool getwindowfocus)
repaired() { typing 326x181 && [ "$(xdotool getwindowfocus)" != "$question" ]; }
xdotool key y;                       within "Yes repairs" repaired
xdotool key Return;                  within "Enter confirms it" typing 1280x
at 596 18; xdotool click 1;          within "the program ends" ended
ended_well

env -u QT_QPA_PLATFORM WAYLAND_DISPLAY=none "$home/paddora/paddora" 2>"$home/said" & program=$!
within "it starts again" shown '"Paddora": ("paddora"'
grep -i wayland "$home/said" && { echo "FAILED X11 is there, and it tried another way first"; exit 1; }
kill -9 $program; wait $program 2>/dev/null
# Two monitors now, one above the other: the lower one shows everything larger.
xrandr --setmonitor upper 1280/339x500/132+0+0 screen >/dev/null
xrandr --setmonitor lower 1280/339x300/79+0+500 none >/dev/null
export QT_SCREEN_SCALE_FACTORS="1;1.5"
start  # also after it was killed
about_by_key() { xdotool key alt+h; sleep 0.5; xdotool key a; sleep 0.5; typing 311x311; }
                                     within "the About box opens again" about_by_key
xdotool getwindowfocus windowmove 400 520;     within "the lower monitor shows all of it" typing 46[67]x46
xrandr --delmonitor lower;           within "it stays when that monitor is taken away" typing 311x311
xdotool key Escape;                  within "it closes there" typing 1280x
ended_by_key() { xdotool key alt+x; sleep 0.5; ended; }  # none counts while the splash is there
                                     within "a key ends it" ended_by_key
ended_well

#!/usr/bin/env bash
# A new rider's first day, with the real events of an X server: wizard, a visit, its points on paper, journal and album;
# then the program is killed, and everything is still there. Usage: tools/first_day.sh build/release/paddora
# With watched_paddora in its place, as ./test runs it, the day also ends where a window was not painted again.
# With PICTURES=FOLDER it leaves a picture of the screen at every step (needs ImageMagick).
resources=$(dirname "$(readlink -f "$0")")/../resources
. "$(dirname "$0")/desktop_steps.sh" "$@"
cp "$resources/English.DCT" "$home/paddora"
cp "$resources/pictures/sample.png" "$home/Star at the fair.png"

step=100
picture() { [ -z "${PICTURES:-}" ] || { sleep 1; import -window root "$PICTURES/$((++step)) $1.png"; }; }
window() { within "$1" typing "$2"; picture "$1"; }  # of that size
named() { xdotool getwindowfocus getwindowname | grep -q "$1"; }
stored() { LC_ALL=C grep -qaF "$2" "$home/paddora/Data/$1"; }
keys() { sleep 0.1; xdotool key --delay 60 "$@"; }  # two presses of Enter at once would count as one
write() { xdotool type --delay 25 "$1"; }
open_album() {  # with the mouse, which then goes out of the way
  read -r X Y < <(xwininfo -id "$(xdotool getwindowfocus)" | awk '/Absolute/ { printf "%s ", $NF }')
  at 225 18; xdotool click 1; at 20 400
}
main=1280x wizard=412x256 list=350x470 visit=902x

"$home/paddora/paddora" & program=$!
within "the tip of the day" named Tip; picture tip; keys Return
window "the wizard" $wizard; keys alt+n; picture options; keys alt+n alt+d
window "it asks for a name" 259x150; write Anna; keys Return
for name in "Dun & Dusted" "Open 100% Pony" "Spring Fair"; do
  within "the wizard goes on" typing $wizard; keys alt+n alt+d
  within "a list" typing $list; keys alt+n; write "$name"; keys Return Escape
done
within "the wizard goes on" typing $wizard; keys alt+n alt+n; picture finished; keys Return
within "her book is open" named "Anna's Paddora"

keys alt+r; picture "no shows"; keys alt+n
window "the date of a visit" 269x178; write 6/14/2025; keys Return
window "its show" 340x372; keys Return
for points in 6 4.5; do
  within "the visit" typing $visit; keys alt+a
  within "a class" typing 528x; write "Open"$'\t'"Dun"$'\t1\t8\t25\t12.50\t'$points; picture class; keys Return
done
window "the visit" $visit; keys alt+s
window "it is in the book" $main; keys alt+o
window "the year's points" $list; keys alt+p
window "where to print" 360x; keys Home Return
within "the name of the file" named PDF; picture file; write "$home/points.pdf"; keys Return
printed() { pdftotext -layout "$home/points.pdf" - | grep -i total | grep -q '10\.50\?'; }
within "the paper has the total" printed
within "back at the points" typing $list; keys Escape

within "the main window" typing $main; keys alt+j; picture "no entries"; keys alt+n
window "the date of an entry" 269x178; write 6/14/2025; keys Return
within "the page" typing $main
write "We came home with "; keys ctrl+b; write blue; keys ctrl+b; write "! I washed my hrose."; keys alt+p
window "the spell check" 616x234; keys Down Return
window "it is through" $main; keys alt+s
within "the entry is on the disk" stored Journal.BLB "my horse."

keys alt+p
window "the journal can be printed" 500x; keys Escape
within "the main window" typing $main; open_album; picture "no photos"; keys alt+n alt+p
within "which photo" named "Open\|Picture"; write "$home/Star at the fair.png"
keys Return; write "Star & me"; keys alt+s  # she writes on without a look
within "the album" typing $main; picture album
within "the photo is on the disk" stored Photos.DAT "Star & me"

kill -9 $program; wait $program 2>/dev/null
"$home/paddora/paddora" & program=$!
within "a tip again" named Tip; keys Return
within "her book opens by itself" named "Anna's Paddora"
within "the photo's copy" cmp "$home/Star at the fair.png" "$home/paddora/BitMaps/Star at the fair.png"
print_from() {  # the window's current page, into that file
  keys alt+p
  within "what to print" typing 500x; keys $2 Return
  within "where to print" typing 360x; keys Home Return
  within "the name of the file" named PDF; write "$home/$1"; keys Return
  within "it is printed" test -s "$home/$1"
  within "the main window" typing $main
}
rm "$home/points.pdf"; keys alt+r; print_from points.pdf "Down Down"
within "the points are all there" printed
keys alt+j; print_from journal.pdf ""
within "and so are the words" grep -q "home with blue! I washed my horse." <(pdftotext "$home/journal.pdf" -)
bold() { pdftohtml -stdout -i "$home/journal.pdf" | grep -q "<b>blue"; }
within "with the bold one" bold
open_album; picture "album again"
within "the description" stored Photos.DAT "Star & me"
keys alt+x; within "the program ends" ended
ended_well
[ ! -e "$home/paddora/Data/Failures.LOG" ] || { cat "$home/paddora/Data/Failures.LOG"; exit 1; }

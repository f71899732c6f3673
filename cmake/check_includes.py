#!/usr/bin/env python3
"""The rooms of the house include only what stands above them, and only platform/ knows the toolkit and the system."""
import pathlib
import re
import sys

# Top to bottom: each room may include itself and the rooms before it. Rooms on one line may include each other.
ROOMS = """
platform/core
platform/data
db/storage
db/engine
db/cursor
db/sql
db/session
app/book
platform/ui
platform/report
imaging
controls/chrome
controls/graphic
controls/grid controls/edit
controls/richedit
controls/themed
controls/dialogs
spell
updater
errorreport
app
proof
bench
""".split("\n")[1:-1]
ORDER = {room: place for place, line in enumerate(ROOMS) for room in line.split()}

# Headers of the toolkit and of the operating system. platform/core and the file layer wrap the system for the others.
TOOLKIT = re.compile(r"<(Qt|Q[A-Z]|X11/|xcb/)")
SYSTEM = re.compile(r"<(sys/|fcntl|unistd|dirent|dlfcn|poll|pthread|netdb|netinet/|arpa/|linux/|termios|pwd|signal\.h)")
MAY_USE_SYSTEM = ("platform/", "bench/")


def room_of(path):
    return next((room for room in ORDER if path.startswith(room + "/")), None)


faults = []
root = pathlib.Path(__file__).resolve().parent.parent
for file in sorted(root.glob("**/*.[ch]*")):
    name = file.relative_to(root).as_posix()
    if name.startswith("build") or file.suffix not in (".h", ".cpp"):
        continue
    room = room_of(name)
    if room is None:
        faults.append(f"{name}: stands in no room of the house")
        continue
    test = re.search(r"_(test|testing|bench)\.(cpp|h)$", name)
    for number, line in enumerate(file.read_text(encoding="latin-1").splitlines(), 1):
        included = re.match(r'\s*#\s*include\s*([<"][^>"]*)', line)
        if not included:
            continue
        header = included[1]
        where = f"{name}:{number}: "
        if header[0] == '"':
            target = room_of(header[1:])
            if target is None:
                faults.append(where + f"{header[1:]} is not named from the project's folder")
            elif ORDER[target] > ORDER[room]:
                faults.append(where + f"{room} must not know {target}")
        elif TOOLKIT.match(header) and not re.match(r"platform/(ui|report)/qt_", name):
            faults.append(where + "only the qt_ files of platform/ui and platform/report know the toolkit")
        elif SYSTEM.match(header) and not test and not name.startswith(MAY_USE_SYSTEM):
            faults.append(where + "the operating system stays behind platform/core and the file layer")
print("\n".join(faults) or "includes: in order")
sys.exit(bool(faults))

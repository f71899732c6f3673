#!/usr/bin/env python3
"""The rooms of the house include only what stands above them, and only platform/ knows the toolkit and the system."""
import pathlib
import re
import sys

root = pathlib.Path(__file__).resolve().parent.parent

# Top to bottom: each room may include itself and the rooms before it, its tests also those of TESTS_USE.
ROOMS = re.findall(r"^room\((\w+) ([\w/]+)(?:.*TESTS_USE (\w+))?", (root / "CMakeLists.txt").read_text(), re.M)
ORDER = {folder: place for place, folder in enumerate([room[1] for room in ROOMS] + ["tools", "bench"])}
PLACES = {name: ORDER[folder] for name, folder, _ in ROOMS}
TESTS_REACH = {folder: max(ORDER[folder], PLACES.get(later, 0)) for _, folder, later in ROOMS}

# Headers of the toolkit and of the operating system. platform/core and the file layer wrap the system for the others.
TOOLKIT = re.compile(r"<(Qt|Q[A-Z]|X11/|xcb/)")
SYSTEM = re.compile(r"<(sys/|fcntl|unistd|dirent|dlfcn|poll|pthread|netdb|netinet/|arpa/|linux/|termios|pwd|signal\.h)")
MAY_USE_SYSTEM = ("platform/", "tools/", "bench/")


def room_of(path):
    folder = path.rpartition("/")[0]
    return folder if folder in ORDER else None


faults = []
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
            elif ORDER[target] > (TESTS_REACH if test else ORDER).get(room, len(ORDER)):
                faults.append(where + f"{room} must not know {target}")
        elif TOOLKIT.match(header) and not re.match(r"platform/(graphics|ui|widgets|report)/qt_", name):
            faults.append(where + "only the qt_ files of platform/ know the toolkit")
        elif SYSTEM.match(header) and not test and not name.startswith(MAY_USE_SYSTEM):
            faults.append(where + "the operating system stays behind platform/core and the file layer")
print("\n".join(faults) or "includes: in order")
sys.exit(bool(faults))

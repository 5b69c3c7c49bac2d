#!/usr/bin/env python3
"""folders.py SOURCE: no folder may include a file of one that stands above it (see docs/architecture.md)."""
import re
import subprocess
import sys

# From the system upwards. Folders in one line are one library and may include each other.
LAYERS = [
    "platform",
    "platform/ui",
    "platform/browser",
    "controls",
    "core/common core/db core/lang core/localstore core/system",
    "core/ui",
    "comm",
    "data",
    "app production scheduling fields consumption quality graphics inspections config messages",
]
# The console stands on the same ground as the main program, and neither knows the other.
CONSOLE = "console"
# Their folders without windows stand below all windows.
WINDOWLESS = ["platform", "core/common core/db core/lang core/localstore core/system", "comm", "data"]


def layer_of(path, layers):
    found = [(len(folder), level) for level, line in enumerate(layers) for folder in line.split()
             if path.startswith(folder + "/")]
    return max(found)[1] if found else None


source = sys.argv[1]
files = subprocess.run(["find", ".", "-name", "build", "-prune", "-o", "-name", "*.h", "-print", "-o",
                        "-name", "*.cpp", "-print"], cwd=source, capture_output=True, text=True, check=True)
faults = []
for path in sorted(name[2:] for name in files.stdout.split()):
    own = layer_of(path, LAYERS)
    if path.startswith(CONSOLE + "/"):
        own = len(LAYERS) - 2
    if own is None:
        continue
    below = layer_of(path, WINDOWLESS)
    for number, line in enumerate(open(f"{source}/{path}", encoding="utf8"), 1):
        included = re.match(r'#include "([^"]+/[^"]+)"', line)
        if not included:
            continue
        other = layer_of(included[1], LAYERS)
        if included[1].startswith(CONSOLE + "/") and not path.startswith(CONSOLE + "/"):
            other = len(LAYERS)
        if other is None:
            continue
        windows = below is not None and layer_of(included[1], WINDOWLESS) is None
        if other > own or windows:
            faults.append(f"{path}:{number} includes {included[1]}, which stands above it")
print("\n".join(faults))
sys.exit(bool(faults))

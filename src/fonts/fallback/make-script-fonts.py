#!/usr/bin/python3
"""Writes ScriptFonts.inc: for each block of a script of its own, the installed Noto font that has most of it.

Needs Debian's python3-fonttools, fontconfig and fonts-noto-core. Names in FallbackLists.inc that belong to no
installed font are reported.
"""
import os
import re
import subprocess
from collections import Counter

from fontTools import unicodedata

FOLDER = os.path.dirname(os.path.abspath(__file__))
FIRST = 0x700  # the scripts before it stand in FallbackLists.inc
SHARED = {"Zyyy", "Zinh", "Zzzz", "Latn", "Grek", "Cyrl", "Hani", "Hang", "Hira", "Kana", "Bopo"}


def installed_fonts():
    """PostScript name to characters."""
    fonts = {}
    listing = subprocess.check_output(["fc-list", "-f", "%{postscriptname}|%{charset}\n"], text=True)
    for line in listing.splitlines():
        name, ranges = line.split("|")
        ends = ((int(r.split("-")[0], 16), int(r.split("-")[-1], 16)) for r in ranges.split())
        fonts[name] = {c for first, last in ends for c in range(first, last + 1)}
    return fonts


def script_blocks():
    """Blocks of Unicode, each with its assigned characters, that belong to a script with fonts of its own."""
    blocks = {}
    for character in range(FIRST, 0x20000):
        if unicodedata.category(chr(character)) not in ("Cn", "Co", "Cs"):
            blocks.setdefault(unicodedata.block(chr(character)), set()).add(character)
    for characters in blocks.values():
        scripts = Counter(unicodedata.script(chr(c)) for c in characters)
        if scripts.most_common(1)[0][0] not in SHARED:
            yield characters


def block_end(character):
    block = unicodedata.block(chr(character))
    while unicodedata.block(chr(character + 1)) == block:
        character += 1
    return character


def best_font(characters, fonts):
    """Sans serif before serif, and the plainest of several that have as much."""
    for style in ("Sans", "Serif"):
        names = [n for n in fonts if re.fullmatch(f"Noto{style}(?!Mono|CJK|Display).+-Regular", n)]
        name = min(names, key=lambda n: (-len(characters & fonts[n]), len(n)), default=None)
        if name and characters & fonts[name]:
            return name
    return None


def main():
    fonts = installed_fonts()
    rows = []
    for characters in script_blocks():
        name = best_font(characters, fonts)
        if not name:
            continue
        first, last = min(characters) & ~0xF, block_end(max(characters))
        if rows and rows[-1][2] == name and rows[-1][1] + 1 == first:
            rows[-1][1] = last
        else:
            rows.append([first, last, name])
    with open(os.path.join(FOLDER, "ScriptFonts.inc"), "w") as file:
        file.write("// Made by make-script-fonts.py from the installed fonts.\n")
        for first, last, name in rows:
            file.write(f'{{0x{first:04X}, 0x{last:04X}, PLString(u"{name}")}},\n')

    with open(os.path.join(FOLDER, "FallbackLists.inc")) as file:
        for name in sorted(set(re.findall(r'u"((?:Noto|DejaVu)[\w-]+)"', file.read())) - fonts.keys()):
            print(f"No installed font is called {name}.")


if __name__ == "__main__":
    main()

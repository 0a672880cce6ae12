#!/usr/bin/python3
"""Writes the font of last resort, one box for every character, and Tailguard.inc with its bytes.

Needs Debian's python3-fonttools.
"""
import io
import os
import struct

from fontTools.fontBuilder import FontBuilder
from fontTools.pens.t2CharStringPen import T2CharStringPen
from fontTools.ttLib.tables.DefaultTable import DefaultTable

WIDTH = 600


def rectangle(pen, left, bottom, right, top, clockwise):
    corners = [(left, bottom), (left, top), (right, top), (right, bottom)]
    pen.moveTo(corners[0])
    for corner in corners[1:] if clockwise else corners[:0:-1]:
        pen.lineTo(corner)
    pen.closePath()


def box():
    pen = T2CharStringPen(WIDTH, None)
    rectangle(pen, 50, 0, 550, 700, clockwise=False)
    rectangle(pen, 100, 50, 500, 650, clockwise=True)
    return pen.getCharString()


def map_of_everything(glyph):
    """Format 13, which gives one glyph to a whole group of characters."""
    groups = struct.pack(">HHIII III", 13, 0, 28, 0, 1, 0, 0x10FFFF, glyph)
    table = DefaultTable("cmap")
    table.data = struct.pack(">HH HHI HHI", 0, 2, 0, 6, 20, 3, 10, 20) + groups
    return table


def make_font():
    builder = FontBuilder(1000, isTTF=False)
    builder.setupGlyphOrder([".notdef", "box"])
    builder.setupCharacterMap({})  # in the place of the one below, which other tables can't be made from
    builder.setupCFF("Tailguard", {}, {".notdef": box(), "box": box()}, {})
    builder.setupHorizontalMetrics({".notdef": (WIDTH, 50), "box": (WIDTH, 50)})
    builder.setupHorizontalHeader(ascent=800, descent=-200)
    builder.setupNameTable(dict(familyName="Tailguard", styleName="Regular", fullName="Tailguard",
                                psName="Tailguard"), mac=False)
    builder.setupOS2(sTypoAscender=800, sTypoDescender=-200, usWinAscent=800, usWinDescent=200, sxHeight=500,
                     sCapHeight=700)
    builder.setupPost(underlinePosition=-100, underlineThickness=50)
    builder.font["cmap"] = map_of_everything(glyph=1)
    builder.font["head"].created = builder.font["head"].modified = 0
    builder.font.recalcTimestamp = False
    return builder.font


def main():
    stream = io.BytesIO()
    make_font().save(stream)
    data = stream.getvalue()
    folder = os.path.dirname(os.path.abspath(__file__))
    with open(os.path.join(folder, "../../resources/Tailguard.otf"), "wb") as file:
        file.write(data)
    with open(os.path.join(folder, "Tailguard.inc"), "w") as file:
        file.write("// The font of last resort, made by make-tailguard.py.\n")
        for at in range(0, len(data), 20):
            file.write(" ".join(f"0x{byte:02x}," for byte in data[at:at + 20]) + "\n")


if __name__ == "__main__":
    main()

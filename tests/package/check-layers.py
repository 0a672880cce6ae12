"""Fails when a file of the library includes a header of a higher layer. docs/architecture.md draws the order."""
import pathlib
import re
import sys

LAYERS = [  # from the ground
    'platform',
    'core',
    'faces',
    'discovery',
    'fonts',
    'uifonts',
    'text',
    'vxt',
    'shaping',
    'positioning',
    'layout',
    'conversion',
    'frames',
]

# Small headers that name a call upwards.
CALLS_UP = {
    'conversion/MorxConversion.h',
    'discovery/StandInFont.h',
    'fonts/fallback/TFontFallbacks.h',
    'frames/LineTruncation.h',
    'frames/runs/SpecialRuns.h',
    'layout/typesetting/AttributesCache.h',
    'shaping/FontEngineData.h',
    'shaping/ShapingGlyphs.h',
    'shaping/TLayoutTables.h',
    'shaping/otl/TGlyphIterator.h',
}


def layer(path):
    return LAYERS.index(path.split('/')[0])


root = pathlib.Path(sys.argv[1])
faults, used = [], set()
for file in sorted(root.rglob('*')):
    if file.suffix not in ('.h', '.cpp', '.inc'):
        continue
    name = file.relative_to(root).as_posix()
    for header in re.findall(r'^#include "(.+)"', file.read_text(encoding='utf-8'), re.M):
        if layer(header) > layer(name):
            used.add(header)
            if header not in CALLS_UP:
                faults.append(f'{name} includes {header}, which lies above it')
faults += [f'{header} is no longer included from below' for header in sorted(CALLS_UP - used)]
sys.exit('\n'.join(faults) or None)

#!/usr/bin/python3
"""Makes the fonts beside this script: small ones, each with what some tests need.

Needs Debian's python3-fonttools. The same script always gives the same bytes.
"""
import os

from fontTools.cffLib import FDArrayIndex, FDSelect, FontDict
from fontTools.designspaceLib import AxisDescriptor, DesignSpaceDocument, InstanceDescriptor, SourceDescriptor
from fontTools.feaLib.builder import addOpenTypeFeaturesFromString
from fontTools.fontBuilder import FontBuilder
from fontTools.otlLib.builder import ChainContextualBuilder
from fontTools.pens.t2CharStringPen import T2CharStringPen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTCollection, TTFont, newTable
from fontTools.ttLib.tables import otTables
from fontTools.ttLib.tables._c_m_a_p import CmapSubtable
from fontTools.varLib import build as build_variable

FOLDER = os.path.dirname(os.path.abspath(__file__))
UNITS_PER_EM = 1000


def box(pen, left, bottom, right, top):
    pen.moveTo((left, bottom))
    pen.lineTo((left, top))
    pen.lineTo((right, top))
    pen.lineTo((right, bottom))
    pen.closePath()


def bowl(pen, width, height):
    """A shape that bulges past its points, so that its box is not theirs."""
    pen.moveTo((0, 0))
    if isinstance(pen, TTGlyphPen):
        pen.qCurveTo((width // 2, height), (width, 0))
    else:
        pen.curveTo((0, height), (width, height), (width, 0))
    pen.closePath()


def drawn(pen_of, draw):
    pen = pen_of()
    draw(pen)
    return pen.glyph() if isinstance(pen, TTGlyphPen) else pen.getCharString()


def left_of(glyph):
    """The bearing that leaves a TrueType outline where it was drawn."""
    return min((x for x, _ in getattr(glyph, "coordinates", [])), default=0)


def start(names, cmap, advances, draws, cff=False, upem=UNITS_PER_EM):
    """A font whose glyphs are given as name: function that draws it with a pen."""
    order = [".notdef"] + [name for name in draws if name != ".notdef"]
    builder = FontBuilder(upem, isTTF=not cff)
    builder.setupGlyphOrder(order)
    builder.setupCharacterMap(cmap)
    if cff:
        glyphs = {n: drawn(lambda: T2CharStringPen(advances[n], None), draws[n]) for n in order}
        builder.setupCFF(names["psName"], {"FullName": names["fullName"]}, glyphs, {})
    else:
        glyphs = {n: drawn(lambda: TTGlyphPen(None), draws[n]) for n in order}
        builder.setupGlyf(glyphs)
    builder.setupHorizontalMetrics({n: (advances[n], 0 if cff else left_of(glyphs[n])) for n in order})
    builder.setupHorizontalHeader(ascent=800, descent=-200, lineGap=90)
    builder.setupNameTable(names)
    builder.setupOS2(version=4, sTypoAscender=750, sTypoDescender=-250, sTypoLineGap=100, usWinAscent=900,
                     usWinDescent=300, sxHeight=500, sCapHeight=700, yStrikeoutSize=50, yStrikeoutPosition=300,
                     ulUnicodeRange1=1, ulCodePageRange1=1)
    builder.setupPost(underlinePosition=-100, underlineThickness=50, italicAngle=0)
    builder.font["head"].created = builder.font["head"].modified = 0
    builder.font.recalcTimestamp = False
    return builder


def save(font, name):
    font.save(os.path.join(FOLDER, name))


LATIN = {
    ".notdef": lambda pen: box(pen, 50, 0, 450, 700),
    "space": lambda pen: None,
    "A": lambda pen: box(pen, 20, 0, 580, 700),
    "B": lambda pen: bowl(pen, 600, 700),
    "x": lambda pen: box(pen, 30, 0, 470, 500),
    "smile": lambda pen: box(pen, 0, -100, 1000, 900),
}
LATIN_ADVANCES = {".notdef": 500, "space": 250, "A": 600, "B": 650, "x": 500, "smile": 1000}
LATIN_CMAP = {0x20: "space", 0x41: "A", 0x42: "B", 0x78: "x", 0x391: "A", 0x1F600: "smile"}


def names(family, style="Regular", **more):
    ps_name = family.replace(" ", "") + "-" + style.replace(" ", "")
    return dict(familyName=family, styleName=style, uniqueFontIdentifier=ps_name, fullName=f"{family} {style}",
                version="Version 1.0", psName=ps_name, **more)


def plain(style="Regular"):
    """TrueType outlines, one of them made of others, and names in three languages."""
    font = start(names("Plain", style), LATIN_CMAP, LATIN_ADVANCES, LATIN).font
    pen = TTGlyphPen(font["glyf"])
    pen.addComponent("A", (1, 0, 0, 1, 0, 0))
    pen.addComponent("x", (0.5, 0, 0, 0.5, 100, 700))
    font["glyf"]["smile"] = pen.glyph()
    font["hmtx"]["smile"] = (LATIN_ADVANCES["smile"], left_of(font["glyf"]["A"]))
    if style == "Bold":
        font["OS/2"].usWeightClass = 700
    font["name"].setName("プレーン", 1, 3, 1, 0x411)
    font["name"].setName("簡明", 1, 3, 1, 0x404)
    font["name"].setName("Schlicht", 1, 1, 0, 2)
    return font


def upright():
    """CFF outlines, and all that vertical text asks for."""
    builder = start(names("Upright"), LATIN_CMAP, LATIN_ADVANCES, LATIN, cff=True)
    builder.setupVerticalHeader(ascent=500, descent=-500, lineGap=20)
    heights = {"A": 900, "B": 1100}
    builder.setupVerticalMetrics({n: (heights.get(n, 1000), 80) for n in LATIN})
    builder.setupVerticalOrigins({"A": 850}, defaultVerticalOrigin=880)
    return builder.font


def variants():
    """Variation selectors: one variant with a glyph of its own, one that is the usual glyph."""
    font = start(names("Variants"), {**LATIN_CMAP, 0xFE0F: "x"}, LATIN_ADVANCES, LATIN).font
    table = CmapSubtable.newSubtable(14)
    table.platformID, table.platEncID, table.language, table.cmap = 0, 5, 0xFF, {}
    table.uvsDict = {0xFE00: [(0x41, "B")], 0xFE01: [(0x41, None), (0x42, None)], 0xE0100: [(0x1F600, "A")]}
    font["cmap"].tables.append(table)
    return font


def colored():
    """Two layers with palettes, and an SVG document that takes a colour from them."""
    half = {"lower": lambda pen: box(pen, 100, 0, 900, 350), "upper": lambda pen: box(pen, 100, 350, 900, 700)}
    whole = lambda pen: box(pen, 100, 0, 900, 700)
    draws = {".notdef": whole, "space": lambda pen: None, "A": whole, **half, "P": whole, "S": whole}
    advances = dict.fromkeys(draws, 1000)
    builder = start(names("Colored"), {0x20: "space", 0x41: "A", 0x50: "P", 0x53: "S"}, advances, draws)
    red, green, blue, white = (1, 0, 0, 1), (0, 1, 0, 1), (0, 0, 1, 1), (1, 1, 1, 1)
    builder.setupCPAL([[red, green], [blue, white]], paletteTypes=[1, 2])
    builder.setupCOLR({"A": [("lower", 0), ("upper", 0xFFFF)]}, version=0)
    index = builder.font.getGlyphID("S")
    document = (f'<svg xmlns="http://www.w3.org/2000/svg"><g id="glyph{index}"><rect x="100" y="-700" width="800"'
                f' height="350" fill="var(--color1,red)"/><rect x="100" y="-350" width="800" height="350"'
                f' fill="var(--color7,red)"/></g></svg>')
    table = builder.font["SVG "] = newTable("SVG ")
    table.docList = [(document, index, index)]
    return builder.font


def formats():
    """The rarer formats of character maps, each under an encoding where it is the only one."""
    font = start(names("Formats"), LATIN_CMAP, LATIN_ADVANCES, LATIN).font
    table = CmapSubtable.newSubtable(6)
    table.platformID, table.platEncID, table.language = 1, 0, 0
    table.cmap = {0x41: "A", 0x42: "B", 0x8A: "x"}  # 0x8A is "ä" there
    font["cmap"].tables = [table]
    return font


def variable():
    """Weight 100 to 900 and slant -12 to 0, with instances that have a name, lack one, or lean."""
    space = DesignSpaceDocument()
    weight = AxisDescriptor(name="Weight", tag="wght", minimum=100, default=400, maximum=900,
                            map=[(100, 100), (400, 400), (600, 800), (900, 900)])
    slant = AxisDescriptor(name="Slant", tag="slnt", minimum=-12, default=0, maximum=0)
    space.axes = [weight, slant]

    def master(location, wider, lean):
        draws = {
            ".notdef": LATIN[".notdef"], "space": LATIN["space"],
            "A": lambda pen: box(pen, 20, 0, 580 + wider, 700),
            "B": lambda pen: bowl(pen, 600 + wider - lean, 700),
            "x": lambda pen: box(pen, 30 + lean, 0, 470 + lean, 500 + wider // 10),
        }
        advances = {n: LATIN_ADVANCES[n] + (wider if n in "AB" else 0) for n in draws}
        cmap = {c: n for c, n in LATIN_CMAP.items() if n in draws}
        font = start(names("Variable"), cmap, advances, draws).font
        font["OS/2"].sxHeight += wider // 10
        font["post"].underlineThickness += wider // 10
        space.addSource(SourceDescriptor(font=font, location=location, familyName="Variable"))

    master({"Weight": 400, "Slant": 0}, 0, 0)
    master({"Weight": 900, "Slant": 0}, 300, 0)
    master({"Weight": 100, "Slant": 0}, -100, 0)
    master({"Weight": 400, "Slant": -12}, 0, 60)

    def instance(style, wght, slnt, ps_name=None):
        space.addInstance(InstanceDescriptor(styleName=style, familyName="Variable", postScriptFontName=ps_name,
                                             location={"Weight": wght, "Slant": slnt}))

    instance("Regular", 400, 0, "Variable-Regular")
    instance("Bold", 800, 0, "Variable-Bold")
    instance("Light Slanted", 100, -12, "Variable-LightSlanted")
    font = build_variable(space)[0]
    font.recalcTimestamp = False
    return font


def optical():
    """Weight and a hidden optical size, and a range of sizes for the whole face."""
    space = DesignSpaceDocument()
    weight = AxisDescriptor(name="Weight", tag="wght", minimum=100, default=400, maximum=900,
                            labelNames={"en": "Weight", "de": "Stärke"})
    size = AxisDescriptor(name="Optical Size", tag="opsz", minimum=8, default=12, maximum=24, hidden=True)
    space.axes = [weight, size]

    def master(location, wider):
        draws = {**LATIN, "A": lambda pen: box(pen, 20, 0, 580 + wider, 700)}
        font = start(names("Optical"), LATIN_CMAP, {**LATIN_ADVANCES, "A": 600 + wider}, draws).font
        os2 = font["OS/2"]
        os2.version, os2.usLowerOpticalPointSize, os2.usUpperOpticalPointSize = 5, 8, 24
        space.addSource(SourceDescriptor(font=font, location=location, familyName="Optical"))

    master({"Weight": 400, "Optical Size": 12}, 0)
    master({"Weight": 900, "Optical Size": 12}, 300)
    master({"Weight": 400, "Optical Size": 24}, -200)
    for style, wght in (("Regular", 400), ("Bold", 700)):
        space.addInstance(InstanceDescriptor(
            styleName=style, familyName="Optical", postScriptFontName="Optical-" + style,
            location={"Weight": wght, "Optical Size": 12}))
    font = build_variable(space)[0]
    font.recalcTimestamp = False
    return font


def sized(style, lower, upper):
    """One of a family's fonts that look alike at their sizes."""
    draws = {name: LATIN[name] for name in (".notdef", "A")}
    font = start(names("Sized", style), {0x41: "A"}, LATIN_ADVANCES, draws).font
    os2 = font["OS/2"]
    os2.version, os2.usLowerOpticalPointSize, os2.usUpperOpticalPointSize = 5, lower, upper
    return font


def identified():
    """Glyphs that are known by their CIDs in the Japanese character collection."""
    cids = {"cid00001": "space", "cid00034": "A", "cid00035": "B"}
    draws = {".notdef": LATIN[".notdef"], **{cid: LATIN[name] for cid, name in cids.items()}}
    advances = {".notdef": 500, **{cid: LATIN_ADVANCES[name] for cid, name in cids.items()}}
    cmap = {0x20: "cid00001", 0x41: "cid00034", 0x42: "cid00035"}
    font = start(names("Identified"), cmap, advances, draws, cff=True).font
    top = font["CFF "].cff.topDictIndex[0]
    top.ROS, top.CIDCount = ("Adobe", "Japan1", 0), 36
    part = FontDict()
    part.Private = top.Private
    top.FDArray, top.FDSelect = FDArrayIndex(), FDSelect(format=3)
    top.FDArray.append(part)
    top.FDSelect.gidArray = [0] * len(draws)
    top.CharStrings.fdArray, top.CharStrings.fdSelect = top.FDArray, top.FDSelect
    del top.Private
    return font


def unnamed(font):
    """The same without PostScript names for its instances, and without widths of their own."""
    for instance in font["fvar"].instances:
        instance.postscriptNameID = 0xFFFF
    for record in font["name"].names:
        if record.nameID in (1, 4, 6):
            record.string = str(record).replace("Variable", "Unnamed")
    del font["HVAR"]
    return font


SUBSTITUTIONS = """
table GDEF {
  GlyphClassDef [a-z], [A-Z], [one two three],;
} GDEF;

lookup NEXT { sub [a b c] by [b c d]; } NEXT;
lookup SPLIT { sub m by r n; sub z by NULL; } SPLIT;
lookup JOIN { lookupflag IgnoreMarks; sub a e by E; } JOIN;

feature delt { lookup NEXT; } delt;
feature sngl { sub a by x; sub b by a; sub x by x; sub one by two; sub two by a; } sngl;
feature mult { lookup SPLIT; } mult;
feature grow { sub w by w w w w w w w w w w; } grow;
feature altn { sub a from [x y z]; } altn;
feature liga { lookupflag IgnoreMarks; sub f f i by F; sub f f by G; sub f i by H; sub F i by I; } liga;
feature mark { sub one two by three; sub a one by b; } mark;

feature flgb { lookupflag IgnoreBaseGlyphs; sub one two by three; } flgb;
feature flgl { lookupflag IgnoreLigatures; sub a b by c; } flgl;
feature flga { lookupflag MarkAttachmentType [one]; sub a b by C; } flga;
feature flgf { lookupflag UseMarkFilteringSet [one]; sub a b by C; } flgf;

feature rule {
  sub m' lookup SPLIT a' lookup NEXT;
  sub a' lookup JOIN e' b' lookup NEXT c';
  sub a' lookup NEXT b' lookup NEXT;
  sub z' lookup SPLIT a' lookup NEXT b';
  ignore sub p' q';
  sub p' lookup NEXT;
} rule;
feature chan {
  sub x y a' lookup NEXT b' lookup NEXT x;
  sub x a' lookup NEXT;
  sub q d' lookup JOIN a' e';
} chan;
feature skip {
  lookupflag IgnoreMarks;
  sub x a' lookup NEXT b' lookup NEXT y;
  sub x y a' lookup NEXT c d;
} skip;
feature back { rsub x a' [b c] by b; rsub a' [b c] by c; } back;

conditionset BOLD { wght 700 900; } BOLD;
feature rvrn { sub x by y; } rvrn;
variation rvrn BOLD { sub y by z; } rvrn;  # on top of the others
"""


def substitutions(context_format):
    """A letter for each glyph, and a feature for each kind of substitution.

    Small letters are bases, capitals ligatures and figures marks. All contextual lookups have one format.
    """
    names_of = {ord(c): c for c in "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ"}
    names_of.update({0x31: "one", 0x32: "two", 0x33: "three"})
    draws = {name: lambda pen: None for name in [".notdef", *names_of.values()]}
    advances = {name: 10 * index for index, name in enumerate(draws)}
    builder = start(names(f"Substitutions {context_format}"), names_of, advances, draws)
    builder.setupFvar([("wght", 400, 400, 900, "Weight")], [])
    font = builder.font
    size_of = ChainContextualBuilder.getCompiledSize_
    ChainContextualBuilder.getCompiledSize_ = lambda _, tables: tables[0].Format != context_format
    addOpenTypeFeaturesFromString(font, SUBSTITUTIONS)
    ChainContextualBuilder.getCompiledSize_ = size_of
    return font


POSITIONS = """
table GDEF {
  GlyphClassDef [a-z], [A-Z], [one two three],;
} GDEF;

markClass [one two] <anchor 100 0> @TOP;
markClass three <anchor 50 -10> @BOTTOM;

lookup WIDEN { pos [a b] 40; } WIDEN;
lookup RAISE { pos a <10 20 30 0>; pos b <0 5 0 0>; } RAISE;

feature sngl { lookup RAISE; } sngl;
feature pair { pos a <1 2 -30 0> b <0 0 7 0>; pos a c -50; } pair;
feature kern { pos a b -50; pos b c -60; pos b a <5 0 -20 0>; pos [a b x] [c d] -80; } kern;
feature curs {
  lookupflag RightToLeft;
  pos cursive p <anchor 500 200> <anchor 0 100>;
  pos cursive q <anchor 480 60> <anchor 10 50>;
} curs;
feature curl {
  pos cursive p <anchor 0 100> <anchor 500 200>;
  pos cursive q <anchor 10 50> <anchor 480 60>;
} curl;
feature join {
  lookup BACK {
    lookupflag RightToLeft;
    pos cursive s <anchor NULL> <anchor 500 100>;
    pos cursive t <anchor 0 0> <anchor NULL>;
  } BACK;
  lookup ON {
    pos cursive r <anchor NULL> <anchor 500 50>;
    pos cursive s <anchor 0 0> <anchor NULL>;
  } ON;
} join;
feature mark {
  pos base a <anchor 250 700> mark @TOP <anchor 250 -20> mark @BOTTOM;
  pos base z <anchor (wght=400:250 wght=900:350) (wght=400:700 wght=900:760)> mark @TOP;
  pos ligature F <anchor 100 800> mark @TOP <anchor 90 0> mark @BOTTOM
    ligComponent <anchor 400 800> mark @TOP <anchor 390 0> mark @BOTTOM;
} mark;
feature mkmk { pos mark one <anchor 100 150> mark @TOP; } mkmk;
feature mkcl { lookupflag MarkAttachmentType [one two]; pos mark one <anchor 100 150> mark @TOP; } mkcl;
lookup ASIDE { pos base a <anchor 400 700> mark @TOP; } ASIDE;
feature side { pos a one two' lookup ASIDE; } side;
feature dist { lookupflag IgnoreMarks; pos a c <-30 0 -40 0>; } dist;
feature ctxt { pos x a' lookup WIDEN b' lookup RAISE y; } ctxt;
feature vari { pos y <0 0 (wght=400:-100 wght=900:-300) 0>; } vari;
"""


def positions():
    """A letter for each glyph, 500 wide, and a feature for each kind of positioning. Figures are marks."""
    names_of = {ord(c): c for c in "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ"}
    names_of.update({0x31: "one", 0x32: "two", 0x33: "three"})
    draws = {name: lambda pen: None for name in [".notdef", *names_of.values()]}
    advances = {name: 200 if name in ("one", "two", "three") else 500 for name in draws}
    builder = start(names("Positions"), names_of, advances, draws)
    builder.setupFvar([("wght", 400, 400, 900, "Weight")], [])
    addOpenTypeFeaturesFromString(builder.font, POSITIONS)
    return builder.font


OLD_INDIC = """
languagesystem beng dflt;
languagesystem deva dflt;
languagesystem knda dflt;
languagesystem mlym dflt;

feature rphf { sub ra virama by ra.reph; } rphf;
feature blwf { sub ra virama by ra.below; } blwf;
feature half { sub ka virama by ka.half; sub ra virama by ra.half; } half;
lookup BEFORE { sub ka virama by ka.half; } BEFORE;
feature pref { sub aa ka' lookup BEFORE virama'; } pref;
feature pstf { sub ya virama by ya.after; } pstf;
feature vatu { sub ga virama by ga.below; } vatu;
feature pres { sub e ka by e.ka; sub ka uu by ka.uu; } pres;
"""


def old_indic():
    """Letters of four Indic scripts that share their glyphs, with rules for the oldest script tags only."""
    characters = {
        "ka": "\u0915\u0995\u0C95\u0D15", "ra": "\u0930\u09B0\u0CB0\u0D30", "ya": "\u09AF",
        "virama": "\u094D\u09CD\u0CCD\u0D4D", "i": "\u093F\u09BF", "aa": "\u093E\u09BE", "e": "\u0CC6\u0D46",
        "uu": "\u0CC2", "oo": "\u0CCB", "length": "\u0CD5", "joiner": "\u200D", "non.joiner": "\u200C", "circle": "\u25CC",
        "ga": "\u0917", "nukta": "\u093C", "qa": "\u0958",
    }
    forms = ["ra.reph", "ra.below", "ka.half", "ra.half", "ya.after", "ga.below", "e.ka", "ka.uu"]
    draws = {name: lambda pen: None for name in [".notdef", *characters, *forms]}
    cmap = {ord(c): name for name, text in characters.items() for c in text}
    builder = start(names("Old Indic"), cmap, dict.fromkeys(draws, 500), draws)
    addOpenTypeFeaturesFromString(builder.font, OLD_INDIC)
    return builder.font


def extended(font):
    """The same with all lookups behind extensions."""
    for lookup in font["GSUB"].table.LookupList.Lookup:
        for i, subtable in enumerate(lookup.SubTable):
            extension = otTables.ExtensionSubst()
            extension.Format, extension.ExtensionLookupType = 1, lookup.LookupType
            extension.ExtSubTable = subtable
            lookup.SubTable[i] = extension
        lookup.LookupType = 7
    return font


def main():
    save(plain(), "Plain.ttf")
    save(upright(), "Upright.otf")
    save(variants(), "Variants.ttf")
    save(formats(), "Formats.ttf")
    save(colored(), "Colored.ttf")
    save(variable(), "Variable.ttf")
    save(unnamed(variable()), "Unnamed.ttf")
    save(optical(), "Optical.ttf")
    save(identified(), "Identified.otf")
    save(substitutions(1), "Substitutions1.ttf")
    save(substitutions(2), "Substitutions2.ttf")
    save(extended(substitutions(3)), "Substitutions3.ttf")
    save(positions(), "Positions.ttf")
    save(old_indic(), "OldIndic.ttf")
    for name, fonts in (("Collection.ttc", [plain(), plain("Bold")]),
                        ("Sized.ttc", [sized("Text", 8, 20), sized("Display", 20, 72)])):
        collection = TTCollection()
        collection.fonts = fonts
        save(collection, name)


if __name__ == "__main__":
    main()

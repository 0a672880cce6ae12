#!/usr/bin/python3
"""Writes UniversalClasses.inc: what each character is to the universal shaping engine.

    make-universal-classes.py FOLDER    (with the text files of the Unicode Character Database, version 16.0)

The classes follow from Unicode's properties, and from the lists by which the published model of the Universal
Shaping Engine departs from them.
"""
import os
import sys
import textwrap

# In the order in which they are searched: an OpenType script tag (**** for characters that many scripts use),
# the characters that have a class here, how many more belong to the script, and J when its letters join.
BLOCKS = """
**** 002D-007D +2, **** 00A0-00D7 +40, thaa 0780-07B1, nko 07C0-07FD +2 J, mand 0840-085B +3 J,
deva 0900-097F, beng 0980-09FE, guru 0A01-0A75 +1, gujr 0A81-0AFF, orya 0B01-0B71 +6, taml 0B82-0BEF +11,
telu 0C00-0C6F +16, knda 0C80-0CF3, mlym 0D00-0D7F, sinh 0D81-0DF3 +1, tibt 0F00-0FC6 +20, tglg 1700-171F,
hano 1720-1734 +2, buhd 1740-1753, tagb 1760-1773, mong 1800-18AA J, limb 1900-194F, tale 1950-1974,
talu 1980-19DA +5, bugi 1A00-1A1B +4, lana 1A20-1A99 +20, bali 1B00-1B73 +12, sund 1B80-1BBF,
batk 1BC0-1BF3 +12, lepc 1C00-1C4F, **** 1CD0-1CFA, **** 1DFB-1DFB +4, **** 200C-2022 +77, **** 2074-2084 +24,
**** 20F0-20F0, **** 25CC-25FE +1, **** 27E6-27E9 +6, tfng 2D30-2D7F, **** 2E22-2E25 +56, sylo A800-A82C,
phag A840-A873 +4 J, saur A880-A8D9, deva A8E0-A8FF, kali A900-A92D +2, rjng A930-A953 +12, java A980-A9D9 +6,
cham AA00-AA59 +6, tavt AA80-AAC2 +29, mtei ABC0-ABF9, mtei AAE0-AAF6, vith 10570-105BC, todr 105C0-105F3,
khar 10A00-10A48 +16, mani 10AC0-10AEF +7 J, phlp 10B80-10BAE +1 J, rohg 10D00-10D39 J, gara 10D40-10D85 +10,
yezi 10E80-10EB1, sogd 10F30-10F54 +5 J, ougr 10F70-10F85 +4 J, chrs 10FB0-10FCB J, elym 10FE0-10FF6,
brah 11000-1107F, kthi 11080-110C2 +11, cakm 11100-11147, mahj 11150-11173 +3, shrd 11180-111DA +5,
sinh 111E1-111F4, khoj 11200-11241, mult 11280-112A8 +1, sind 112B0-112F9, gran 11300-11374, tutg 11380-113E2,
newa 11400-11461, tirh 11480-114D9, sidd 11580-115DD, modi 11600-11659, takr 11680-116C9, ahom 11700-11746,
dogr 11800-1183A +1, diak 11900-11959, nand 119A0-119E4, zanb 11A00-11A47, soyo 11A50-11A9D +5,
sunu 11BC0-11BF9, bhks 11C00-11C6C, marc 11C70-11CB6, gonm 11D00-11D59, gong 11D60-11DA9, maka 11EE0-11EF6 +2,
kawi 11F00-11F5A, egyp 13430-13455, gukh 16100-16139, tnsa 16A70-16AC9, hmng 16B00-16B36 +89,
krai 16D40-16D79, plrd 16F00-16F92 +13, **** 16FE4-16FE4 +13, kits 18B00-18CFF, dupl 1BC00-1BC9E +1,
hmnp 1E100-1E14F, toto 1E290-1E2AE, wcho 1E2C0-1E2F9 +6, nagm 1E4D0-1E4F9, onao 1E5D0-1E5FA +5,
adlm 1E900-1E959 +6 J
"""

# Characters that the model puts into another category than Unicode does.
SYLLABIC_CATEGORIES = """
Hieroglyph_Segment_Begin: 005B 007B 27E6 27E8 2E22 2E24 13437
Hieroglyph_Segment_End: 005D 007D 27E7 27E9 2E23 2E25 13438
Tone_Mark: 07EB-07F3 07FD 0F86-0F87 193A 1A7B-1A7C 1A7F AA29 10A0D 10D24-10D26 10F46-10F50 113CE 16B30-16B36
  16F8F-16F92 1E130-1E136 1E2AE 1E2EC-1E2EF
Nukta: 0859-085B 0F71 1885-1886 18A9 1B6B-1B73 1BF2-1BF3 10AE5-10AE6 10D27 10F82-10F85 11134 113CF 16F4F
  1BC9D-1BC9E 1E944-1E94A
Consonant: 0F00-0F01 0F04-0F06 1800 1807 180A 25CC 2D30-2D67 2D6F 10570-1057A 1057C-1058A 1058C-10592
  10594-10595 10597-105A1 105A3-105B1 105B3-105B9 105BB-105BC 10AC6 10ACB-10ACC 10AE2-10AE3 10D4A-10D65
  10D6F-10D85 10E80-10EA9 10EB0-10EB1 10F45 11003-11004 111DA 16B00-16B2F 16F00-16F4A 16FE4 18B00-18CD5
  18CFF 1BC00-1BC6A 1BC70-1BC7C 1BC80-1BC88 1BC90-1BC99 1E100-1E12C 1E137-1E13D 1E14E-1E14F 1E290-1E2AD
  1E2C0-1E2EB 1E4D0-1E4EB 1E5D0-1E5ED 1E5F0 1E94B
Consonant_Dead: 0F7F 16F50
Consonant_Placeholder: 1880-1884 2015 2022 25FB-25FE
Invisible_Stacker: 2D7F
Number: 07C0-07C9 10D30-10D39 16AC0-16AC9 1E140-1E149 1E2F0-1E2F9 1E4F0-1E4F9 1E5F1-1E5FA 1E950-1E959
Vowel_Dependent: 10D69-10D6D 10EAB-10EAC 16F51-16F87 1E4EC-1E4EF 1E5EE-1E5EF
Consonant_With_Stacker: 11A3A
Consonant_Subjoined: 11A3B-11A3E
Hieroglyph_Joiner: 13430-13436 13439-1343B
Hieroglyph: 1343C-1343F 13441-13446
Hieroglyph_Mirror: 13440
Hieroglyph_Modifier: 13447-13455
"""
POSITIONAL_CATEGORIES = """
Top: 07EB-07F3 07FD 0F74 1885-1886 1A18 1B6C 1CF8-1CF9 AA35 10D24-10D27 10D69-10D6D 10EAB-10EAC 1112A-1112B
  11131-11132 16B30-16B36 1E130-1E136 1E2AE 1E2EC-1E2EF 1E4EC-1E4EF 1E944-1E94A
Bottom: 0859-085B 0F72 0F7A-0F7D 0F80 18A9 1BF2-1BF3 A9BF 10A38 10AE5-10AE6 10F46-10F50 10F82-10F85
  11127-11129 1112D 11130 113CF 16F4F 16F51-16F87 16F8F-16F92 1BC9D-1BC9E 1E5EE-1E5EF
Left: 1C29
Right: A9BE 10A0C 11942
"""

POSITIONS = {"Right": 0x100, "Top": 0x200, "Bottom": 0x400, "Overstruck": 0x400, "Left": 0x800}
SPLITS = 0x1000
BASE, INDEPENDENT, OTHER, SYMBOL, VOWEL = 1, 2, 14, 16, 18

# By syllabic category, in the numbers of UniversalClassTable.h.
CLASSES = {category: value for value, categories in {
    BASE: "Number Consonant Consonant_Head_Letter Tone_Letter Vowel_Independent",
    INDEPENDENT: "Consonant_Dead Modifying_Letter",
    3: "Brahmi_Joining_Number",
    4: "Consonant_Placeholder",
    5: "Consonant_Final Consonant_Succeeding_Repha",
    6: "Syllable_Modifier Consonant_Final_Modifier",
    7: "Consonant_Medial Consonant_Initial_Postfixed",
    8: "Nukta Gemination_Mark Consonant_Killer Symbol_Modifier",
    9: "Consonant_Subjoined",
    10: "Virama Invisible_Stacker",
    11: "Number_Joiner",
    12: "Non_Joiner",
    13: "Joiner",
    15: "Consonant_Preceding_Repha Consonant_Prefixed",
    VOWEL: "Vowel Vowel_Dependent Pure_Killer Reordering_Killer",
    19: "Bindu Visarga Tone_Mark Cantillation_Mark Register_Shifter",
    20: "Consonant_With_Stacker",
    23: "Hieroglyph",
    24: "Hieroglyph_Joiner",
    25: "Hieroglyph_Segment_Begin Hieroglyph_Mark_Begin",
    26: "Hieroglyph_Segment_End Hieroglyph_Mark_End",
    27: "Hieroglyph_Modifier",
    28: "Hieroglyph_Mirror",
}.items() for category in categories.split()}
WITH_POSITION = {5, 7, 8, VOWEL, 19}
# Bases when they are letters by themselves.
LETTERS = set("Avagraha Bindu Consonant_Final Consonant_Medial Consonant_Subjoined Vowel Vowel_Dependent".split())

# The hyphen is no part of a word, and one vowel sign has a part at the right that its position does not tell.
EXCEPTIONS = {0x2D: INDEPENDENT, 0xB48: SPLITS | VOWEL | 0xB00}


def read(folder, name):
    with open(os.path.join(folder, name), encoding="utf-8") as file:
        for line in file:
            fields = [field.strip() for field in line.partition("#")[0].split(";")]
            if len(fields) > 1:
                yield fields


def characters(span):
    first, _, last = span.replace("..", "-").partition("-")
    return range(int(first, 16), int(last or first, 16) + 1)


def read_property(folder, name):
    return {c: fields[1] for fields in read(folder, name) for c in characters(fields[0])}


def override(values, text):
    for line in text.replace("\n  ", " ").split("\n"):
        value, _, spans = line.partition(":")
        values.update((c, value) for span in spans.split() for c in characters(span))


class Database:
    def __init__(self, folder):
        self.syllabic = read_property(folder, "IndicSyllabicCategory.txt")
        self.positional = read_property(folder, "IndicPositionalCategory.txt")
        self.joining = read_property(folder, "extracted/DerivedJoiningType.txt")
        data = {int(fields[0], 16): fields for fields in read(folder, "UnicodeData.txt")}
        self.general = {c: fields[2] for c, fields in data.items()}
        self.decomposed = {c for c, fields in data.items() if fields[5] and "<" not in fields[5]}
        override(self.syllabic, SYLLABIC_CATEGORIES)
        override(self.positional, POSITIONAL_CATEGORIES)

    def class_of(self, c):
        if c not in self.general:
            return 0
        if c in EXCEPTIONS:
            return EXCEPTIONS[c]
        syllabic, general = self.syllabic.get(c), self.general[c]
        if general == "Lo" and syllabic in LETTERS:
            return BASE
        if syllabic in CLASSES:
            return self.with_position(c, CLASSES[syllabic])
        if general == "Po":
            return INDEPENDENT
        if general in ("Sc", "So"):
            return SYMBOL
        # The letters of scripts that join them have no syllabic category.
        return BASE if self.joining.get(c) in ("C", "D", "L", "R") else OTHER

    def with_position(self, c, value):
        if value not in WITH_POSITION:
            return value
        if value == VOWEL and c in self.decomposed:
            value |= SPLITS
        return value | sum(POSITIONS.get(part, 0) for part in self.positional.get(c, "").split("_"))


HEAD = """\
// What each character is to the universal shaping engine. Made by make-universal-classes.py from
// - the Unicode Character Database 16.0, (c) 1991-2024 Unicode, Inc., under the Unicode License v3;
// - the changes to it in the published model of the Universal Shaping Engine, (c) Microsoft Corporation,
//   under the MIT License.
"""


def main():
    database = Database(sys.argv[1])
    rows, classes, count = [], [], 0
    for block in BLOCKS.replace("\n", " ").split(","):
        tag, span, *more = block.split()
        block = characters(span)
        extra = next((int(word) for word in more if word[0] == "+"), 0)
        joins = str("J" in more).lower()
        rows.append(f'{{Tag("{tag:4}"), 0x{block[0]:04X}, {len(block)}, {extra}, {count}, {joins}}},')
        values = " ".join(f"0x{value:X}," if value > 0xFF else f"{value}," for value in
                          map(database.class_of, block))
        classes += [f"// {tag} {span}", *textwrap.wrap(values, 110)]
        count += len(block)
    folder = os.path.dirname(os.path.abspath(__file__))
    with open(os.path.join(folder, "UniversalClasses.inc"), "w") as file:
        file.write(HEAD)
        file.write("constexpr ClassBlock kClassDataDirectory[] = {\n" + "\n".join(rows) + "\n};\n")
        file.write("constexpr uint16_t kClassDataTable[] = {\n" + "\n".join(classes) + "\n};\n")


if __name__ == "__main__":
    main()

// Syllables whose glyphs shaping has left in several runs.
#pragma once

class TLine;

// The parts of a split vowel stand on both sides of their consonant. Where attributes change between them,
// two runs have glyphs of one character, and a line that is cut there would lose one. The first run takes all
// glyphs of such a syllable, so that each character belongs to one run again. Answers whether any glyph
// moved.
bool GatherSplitSyllables(TLine& line);

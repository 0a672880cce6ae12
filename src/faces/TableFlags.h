// What a face remembers of its tables: which it lacks, and which were converted for it.
#pragma once

#include <cstdint>

enum TableFlags : uint32_t {
  kNoKern = 0x1,
  kNoMERG = 0x2,
  kNoMorx = 0x4,
  kNoTrak = 0x8,
  kNoFeat = 0x10,
  kNoCOLR = 0x20,
  kNoGSUB = 0x40,
  kNoGPOS = 0x80,
  kNoGDEF = 0x100,
  kNoJust = 0x200,
  kNoSVG = 0x400,
  kNoProp = 0x800,
  kNoLcar = 0x1000,
  kNoSbix = 0x2000,
  kNoKerx = 0x4000,
  kNoBsln = 0x8000,
  kNoBASE = 0x10000,
  kNoAnkr = 0x20000,
  kNoOpbd = 0x40000,
  kNoHead = 0x80000,
  kNoOS2 = 0x100000,
  kNoSTAT = 0x200000,
  kNoLtag = 0x400000,
  kNoTableMask = 0x7FFFFF,

  kAnnexTablesDone = 0x2000000,      // converted tables were looked for
  kMorxConversionTried = 0x4000000,  // or there was no need to
  kLtagIsAnnex = 0x10000000,         // the table kept is not the font's own
  kMorxIsAnnex = 0x20000000,
  kFormatKnown = 0x80000000,
};

// The flag that tells that a face lacks the table; 0 for tables whose absence is not remembered.
uint32_t TableFlagForIdentifier(uint32_t tag);

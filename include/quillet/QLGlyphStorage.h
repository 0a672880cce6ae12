// Glyphs that a client keeps in its own arrays, and runs over them.
//
// A client derives from QLGlyphStorageInterface, points the fields at its arrays and makes a storage over
// the object. Layout reads the arrays in place and tells the client of each change it wants, which the
// client makes itself. When the arrays move or grow in any other way, QLGlyphStorageSyncWithInterface says
// so.
#pragma once

#include <plinth/PLBase.h>
#include <tracery/DRGeometry.h>

using QLGlyphStorageRef = struct _QLGlyphStorage*;

constexpr uint16_t kQLDeletedGlyph = 0xFFFF;

// Bits in the property word of a glyph. All other bits are the library's: a client starts them at 0 and keeps
// what it is told.
enum QLGlyphProperties : uint32_t {
  kQLGlyphIsWhitespace = 0x1,
  kQLGlyphBreaksLine = 0x2,  // a line or paragraph separator
  kQLGlyphIsTab = 0x4,
  kQLGlyphIsDeleted = 0x20,
  kQLGlyphIsCombiningMark = 0x40,
};

class QLGlyphStorageInterface {
 public:
  PLIndex _glyphCount = 0;
  uint16_t* _glyphs = nullptr;  // may hold kQLDeletedGlyph
  DRSize* _advances = nullptr;
  uint32_t* _props = nullptr;  // QLGlyphProperties
  PLIndex* _stringIndexes = nullptr;
  PLIndex* _absorbedCounts = nullptr;  // null: no glyph stands for more than one character
  DRPoint* _origins = nullptr;         // read only of a client that takes origins; null: none has one

  virtual ~QLGlyphStorageInterface() = default;

  // A storage of the glyphs in the range, for a line that is to change them by itself. Without one the lines
  // share their glyphs. The caller owns it; what it was made over must live as long.
  virtual QLGlyphStorageRef createCopy(PLRange) { return nullptr; }

  virtual void setGlyphID(uint16_t /*glyph*/, PLIndex /*index*/) {}
  virtual void setAdvance(DRSize /*advance*/, PLIndex /*index*/) {}
  virtual void setProps(uint32_t /*props*/, PLIndex /*index*/) {}
  virtual void setAbsorbedCount(PLIndex /*count*/, PLIndex /*index*/) {}
  virtual void setStringIndex(PLIndex /*stringIndex*/, PLIndex /*index*/) {}
  virtual void swapGlyph(PLIndex /*index*/, PLIndex /*other*/) {}
  virtual void moveGlyphsTo(PLIndex /*index*/, PLRange /*from*/) {}
  virtual void insertGlyphs(PLRange) {}  // the location is that of the glyph before them
  virtual void initGlyphStack(PLIndex /*capacity*/) {}
  virtual void pushGlyph(PLIndex /*index*/) {}
  virtual void popGlyph(PLIndex /*index*/) {}
  virtual void disposeGlyphStack() {}

  // Asked when the storage was made with kQLGlyphStorageCustomAdvances.
  virtual void getCustomAdvance(DRSize* /*advance*/, PLIndex /*index*/) {}

  // Optional: each is called only when the `implements` function before it answers true.
  virtual bool implementsCustomAdvancesForIndexes() const { return false; }
  virtual void getCustomAdvances(DRSize* /*advances*/, const PLIndex* /*indexes*/, PLIndex /*count*/) {}
  virtual bool implementsOrigins() const { return false; }
  virtual void setOrigin(DRPoint /*origin*/, PLIndex /*index*/) {}
};

// The one option of QLGlyphStorageCreateMutableWithInterface.
constexpr uint32_t kQLGlyphStorageCustomAdvances = 0x1;

// What the client knows of the glyphs of a run.
enum QLMutableRunOptions : uint32_t {
  kQLRunReordersGlyphs = 0x1,  // by the bidi levels of the characters
  kQLRunHasCombiningMarks = 0x2,
  kQLRunRightToLeft = 0x4,  // the paragraph
  kQLRunWithoutFontKerning = 0x8,
  kQLRunHasTabs = 0x10,
  kQLRunRepeatsCharacters = 0x20,      // a glyph may stand for the same character as the one before
  kQLRunAllowsUnboundedLayout = 0x40,  // also beyond the limit that typesetters have
};

// The characters that a range of glyphs stands for. The library releases the string.
using QLRunCopyCharactersCallback = PLStringRef (*)(PLIndex start, PLIndex length, void* refCon);
// A bidi level for each of the characters; null: all are 0.
using QLRunBidiLevelsCallback = const uint8_t* (*)(PLIndex start, PLIndex length, void* refCon);

extern "C" {
// The storage does not keep the client object alive.
PL_EXPORT QLGlyphStorageRef QLGlyphStorageCreateMutableWithInterface(uint32_t options,
                                                                     QLGlyphStorageInterface* client);
PL_EXPORT QLGlyphStorageInterface* QLGlyphStorageGetInterface(
    QLGlyphStorageRef storage);  // null: the library's own
PL_EXPORT QLGlyphStorageInterface* QLGlyphStorageGetRefCon(QLGlyphStorageRef storage);  // the same
PL_EXPORT void QLGlyphStorageSyncWithInterface(QLGlyphStorageRef storage);

// A run, or an array of them, over glyphs of a client's storage. A length of 0 means all glyphs from the
// location on. Null when the range does not lie in the storage, and without attributes or characters.
// Options are bits of QLMutableRunOptions.
PL_EXPORT PLTypeRef QLRunCreateMutableRunsWithStorageAndOptions(QLGlyphStorageRef storage, PLRange glyphs,
                                                                PLDictionaryRef attributes, uint32_t options,
                                                                QLRunCopyCharactersCallback copyCharacters,
                                                                QLRunBidiLevelsCallback bidiLevels,
                                                                void* refCon);
}

// Glyphs that are SVG documents, from a font's 'SVG ' table.
#pragma once

#include <functional>
#include <mutex>

#include "platform/facereader/TableView.h"
#include "platform/plinth/PLArray.h"
#include "platform/tracery/DRContext.h"

// What a glyph looks like, to be drawn as often as one likes.
class VecglyphRecording {
 public:
  VecglyphRecording(CairoSurface drawing, double scale) : fDrawing(std::move(drawing)), fScale(scale) {}

  void play(DRContext* context) const;  // at the origin
  DRRect bounds() const;                // around the ink, in points

 private:
  CairoSurface fDrawing;  // in font units, y down
  double fScale;
};

// Any thread may use it.
struct VecglyphTable final : PLTyped<VecglyphTable> {
  static constexpr PLType kType{"VecglyphTable"};

  // The colours are those that documents refer to by number.
  VecglyphTable(TPLRef<const PLData> table, TPLRef<const PLArray> colors, uint32_t unitsPerEm,
                double pointSize);
  ~VecglyphTable();

  // Null when the glyph has no document, or none that can be read.
  std::unique_ptr<VecglyphRecording> createRecording(uint16_t glyph) const;
  void forEachGlyphRange(const std::function<void(uint16_t first, uint16_t last)>& visit) const;

 private:
  struct Entry {
    BE16 firstGlyph;
    BE16 lastGlyph;
    BE32 offset;
    BE32 length;
  };
  static_assert(sizeof(Entry) == 12);
  struct Document;

  const Entry* entryForGlyph(uint16_t glyph) const;

  const TPLRef<const PLData> fData;
  const TPLRef<const PLArray> fColors;
  TableView fList;        // of documents
  Array<Entry> fEntries;  // by glyph
  const uint32_t fUnitsPerEm;
  const double fPointSize;

  // Many glyphs share a document, so the last one stays.
  mutable std::mutex fLock;
  mutable std::unique_ptr<Document> fLastDocument;
};

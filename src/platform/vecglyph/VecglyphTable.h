// Glyphs that are SVG documents, from a font's 'SVG ' table.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <mutex>

#include "platform/facereader/TableView.h"
#include "platform/plinth/PLArray.h"
#include "platform/tracery/DRContext.h"

class DocumentElements;
struct VecglyphDocument;

// What a glyph looks like, to be drawn as often as one likes.
class VecglyphRecording {
 public:
  // Null when the document has no such glyph, or can't draw it. The scale makes points of font units.
  static std::unique_ptr<VecglyphRecording> Make(std::shared_ptr<VecglyphDocument> document, uint16_t glyph,
                                                 double scale);

  void play(DRContext* context) const;  // at the origin
  DRRect bounds() const;                // in points

 private:
  void drawPage(cairo_t* cr) const;
  void drawTurnedPage(const DRPainting& cr, const DRAffineTransform& toPixels) const;

  std::shared_ptr<VecglyphDocument> fDocument;
  std::string fName;
  double fScale;
  DRRect fInk;  // on the page of the document
};

// Any thread may use it.
struct VecglyphTable final : PLTyped<VecglyphTable> {
  static constexpr PLType kType{"VecglyphTable"};

  // The colours are those that documents refer to by number.
  VecglyphTable(TPLRef<const PLData> table, TPLRef<const PLArray> colors, uint32_t unitsPerEm,
                double pointSize);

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

  const Entry* entryForGlyph(uint16_t glyph) const;
  const DocumentElements& elementsAt(const Entry& entry) const;
  std::shared_ptr<VecglyphDocument> documentOf(uint16_t glyph, const Entry& entry) const;

  const TPLRef<const PLData> fData;
  const TPLRef<const PLArray> fColors;
  TableView fList;        // of documents
  Array<Entry> fEntries;  // by glyph
  const uint32_t fUnitsPerEm;
  const double fPointSize;

  // Text comes back to the same glyphs, which have their places by their numbers.
  struct KeptDocument {
    uint16_t glyph = 0;
    std::shared_ptr<VecglyphDocument> document;
  };
  struct KeptElements {
    uint32_t offset;
    std::shared_ptr<const DocumentElements> elements;
  };
  static constexpr size_t kMostKept = 4;
  mutable std::mutex fLock;
  mutable std::array<KeptDocument, 64> fKeptDocuments;
  mutable std::vector<KeptElements> fKeptElements;  // the latest last
};

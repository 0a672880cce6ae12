// Queries of a font that its face answers whatever the size: its kind and its tables.
#include <quillet/QLFont.h>

#include "conversion/MorxConversion.h"
#include "fonts/TFont.h"

DRFontRef QLFontCopyGraphicsFont(QLFontRef font, QLFontDescriptorRef* attributes) {
  // Cleared before anything can fail, so the caller finds null there in every case.
  if (attributes) *attributes = nullptr;
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CopyGraphicsFont().detach() : nullptr;
}

QLFontRef QLFontCopyPhysicalFont(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return nullptr;
  // Only the size is carried over to the new font: it gets neither the matrix nor a request.
  const double size = font->object.GetSize();
  const auto descriptor = face->CopyPhysicalFontDescriptor(size);
  return descriptor ? TPLBase_NEW<QLFont>(descriptor.get(), size, nullptr, nullptr).detach() : nullptr;
}

bool QLFontIsTailguard(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face && face->IsTailguard();
}

bool QLFontIsKestrelColorEmoji(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face && face->IsKestrelColorEmoji();
}

uint32_t _QLFontGetBaseFontType(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->GetType() : 0;
}

// The last parameter has no effect. As with the other copying functions here, detach hands the
// reference to the caller, who has to release it.
PLDataRef QLFontCopyTable(QLFontRef font, uint32_t tag, uint32_t) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CopyTable(tag).detach() : nullptr;
}

bool QLFontHasTable(QLFontRef font, uint32_t tag) {
  const TBaseFont* face = BaseFontOf(font);
  return face && face->HasTable(tag);
}

PLArrayRef QLFontCopyAvailableTables(QLFontRef font, uint32_t) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CopyAvailableTables().detach() : nullptr;
}

// Null means that there is no face. A face without a 'GSUB' table, or with one that yields
// nothing, gives an empty dictionary instead.
PLDictionaryRef QLFontCopyConvertedTables(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return nullptr;
  auto tables = PLMake<PLMutableDictionary>();
  const auto gsub = face->CopyTable(Tag("GSUB"));
  TPLRef<PLData> ltag;
  // The conversion fills in ltag only if it needs one, so that table is added just when it is
  // there, and never without the converted one.
  if (const auto morx = gsub ? CopyConvertedMorxFromGSUB(*face, gsub, &ltag) : nullptr) {
    tables->set(PLSTR("amor"), morx.get());
    if (ltag) tables->set(PLSTR("ltag"), ltag.get());
  }
  return tables.detach();
}

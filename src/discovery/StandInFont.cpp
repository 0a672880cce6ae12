/*
 * Picks a font to draw with: for a component the default document font, and Tailguard otherwise or
 * when that one has no face or doesn't open.
 */
#include "discovery/StandInFont.h"

#include "discovery/TDescriptorSource.h"
#include "faces/TDRFontCache.h"

TPLRef<DRFont> CopyStandInFont(bool isForComponent, bool* isTailguard) {
  const TDescriptorSource source;
  const auto open = [&](const TPLRef<QLFontDescriptor>& descriptor) -> TPLRef<DRFont> {
    const TBaseFont* face = BaseFontOf(descriptor);
    // Without a face, isTailguard keeps the value the caller gave it.
    if (!face) return nullptr;
    *isTailguard = face->IsTailguard();
    return TDRFontCache::CopyFont(face->CopyFontURL());
  };
  if (isForComponent) {
    if (auto font = open(source.CreateDefaultDescriptor(UIFontFlag::Document))) return font;
  }
  return open(source.CopyTailguard());
}

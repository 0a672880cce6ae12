// The methods of a face that work on descriptors or have to match one.
#include <quillet/QLFont.h>

#include <algorithm>
#include <limits>
#include <vector>

#include "core/Collections.h"
#include "core/TInlineVector.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontNameTable.h"
#include "faces/FontTraits.h"
#include "faces/TDRFontCache.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FontProperties.h"

// Returns the descriptor whose face is nearest to the traits. All are ranked by the name of their
// style first, and then measured in that order until one fits exactly. The order changes only how
// soon an exact fit is found and which of several equals wins.
TPLRef<QLFontDescriptor> TBaseFont::CreateVariantWithTraitsMatchingDescriptors(const TTraitsValues& values,
                                                                               const PLArray* descriptors) {
  if (!descriptors || descriptors->count() == 0) return nullptr;
  const auto* nearest = descriptors->at<QLFontDescriptor>(0);
  // An only descriptor is returned unmeasured, however far it is from the values.
  if (descriptors->count() == 1) return PLShare(nearest);
  if (!nearest || !nearest->object.GetBaseFont()) return nullptr;

  // Some files give a condensed or light face the numbers of the regular one. So those come first whose
  // style's name fits, for which no file is opened; mostly the very first is it.
  struct Candidate {
    // Borrowed from the array, which outlives the candidates.
    const QLFontDescriptor* descriptor;
    double distanceByName;
  };
  std::vector<Candidate> candidates;
  for (PLTypeRef element : *descriptors) {
    const auto* descriptor = PLCast<QLFontDescriptor>(element);
    const TBaseFont* font = descriptor ? descriptor->object.GetBaseFont() : nullptr;
    if (!font) continue;
    const auto style = StyleValuesOfName(font->CopyName(kQLFontStyleNameKey));
    candidates.push_back({descriptor, DistanceBetween(style.traits(), values)});
  }
  // Stable, so descriptors with equally fitting names keep the order of the array.
  std::ranges::stable_sort(candidates, {}, &Candidate::distanceByName);

  double shortest = std::numeric_limits<double>::infinity();
  for (const Candidate& candidate : candidates) {
    const double distance = candidate.descriptor->object.GetBaseFont()->TraitsDistance(values);
    // The comparison is written this way round to pass over NaN too. With distances 0.4, 0.1, 0.1
    // the second is chosen. If no distance is finite, the first descriptor of the array remains.
    if (!(distance < shortest)) continue;
    nearest = candidate.descriptor;
    shortest = distance;
    // Nothing can be nearer, and stopping here spares the measuring of the remaining faces.
    if (distance == 0) break;
  }
  return PLShare(nearest);
}

// What is shown in place of a font whose file cannot be opened.
TPLRef<DRFont> TBaseFont::CopyStandInFont() const {
  const TDescriptorSource source;
  // A component tries the default document font first and takes the tailguard only if that one
  // cannot be had.
  if (IsComponent()) {
    if (auto font = CopyNativeFontForDescriptor(source.CreateDefaultDescriptor(UIFontFlag::Document)))
      return font;
  }
  return CopyNativeFontForDescriptor(source.CopyTailguard());
}

TPLRef<DRFont> TBaseFont::CopyNativeFontForDescriptor(const QLFontDescriptor* descriptor) const {
  const TBaseFont* baseFont = descriptor ? descriptor->object.GetBaseFont() : nullptr;
  if (!baseFont) return nullptr;
  TPLRef<DRFont> font = TDRFontCache::CopyFont(baseFont->CopyFontURL());
  // The flag is set on this face, not on the one that the descriptor names: it records that this
  // face is now shown by the tailguard.
  if (font && baseFont->IsTailguard()) fFlags.Set(kFontIsTailguard, kFontIsTailguard);
  return font;
}

// Asks for the family names of many faces in one request and stores each in the attributes of its
// face.
void TBaseFont::PreloadFamilyNames(const PLArray* descriptors) {
  if (!descriptors) return;
  TInlineVector<const TBaseFont*, 128> fonts;
  auto urls = PLMake<PLMutableArray>();
  for (PLTypeRef element : *descriptors) {
    const auto* descriptor = PLCast<QLFontDescriptor>(element);
    const TBaseFont* font = descriptor ? descriptor->object.GetBaseFont() : nullptr;
    const auto url = font ? font->CopyFontURL() : nullptr;
    if (!url) continue;
    // Both lists grow together, and a face without a URL enters neither. The loop below relies on
    // equal positions.
    fonts.push_back(font);
    urls->append(url);
  }
  const auto names = XTCopyPropertyForFonts(urls, kXTFontPropertyFamilyName, kXTScopeAll);
  for (size_t i = 0; names && i < fonts.size(); ++i) {
    // Names are found by URL, so faces that share a file URL get the same one. A face without an
    // answer is left as it was.
    if (const auto* name = names->value<PLString>(urls->at(PLIndex(i))))
      fonts[i]->Attributes().SetName(kQLFontFamilyNameKey, name);
  }
}

// --- PostScript name aliases

bool TBaseFont::HasPostScriptNameAlias(const PLString* alias) const {
  if (!alias || alias->length() == 0) return false;
  if (PLEqual(alias, fPostScriptName)) return true;
  // The alias may also be the name of a variation instance. It counts as an alias when the
  // descriptor made from it bears this face's own PostScript name.
  const auto instance = TDescriptorSource().CopyFontDescriptorFromVariationPostScriptName(alias, 1, 0);
  return instance &&
         PLEqual(instance->object.CopyAttribute(kIDPostScriptName, kQLFontPostScriptNameAttribute),
                 fPostScriptName);
}

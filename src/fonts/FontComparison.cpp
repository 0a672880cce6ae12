// Font equality, and whether text in two fonts may be shaped together.
#include <quillet/QLFont.h>

#include <algorithm>

#include "core/Algorithms.h"
#include "core/TPerThreadLRUCache.h"
#include "faces/FontAttributes.h"
#include "faces/tables/FeatureVariations.h"
#include "faces/tables/GDEF.h"
#include "fonts/TFont.h"
#include "platform/plinth/PLPerThread.h"

namespace {

DRAffineTransform MatrixOf(const TFont& font) {
  return font.GetMatrix() ? *font.GetMatrix() : DRAffineTransformIdentity;
}

// The order of feature settings does not count, so they are compared for themselves. Null when nothing else
// is there.
TPLRef<PLDictionary> ExtrasWithoutFeatures(const TFont& font) {
  const PLDictionary* extras = font.GetExtras();
  const bool hasFeatures = extras && extras->contains(kQLFontFeatureSettingsAttribute);
  if (!extras || extras->count() == PLIndex(hasFeatures)) return nullptr;
  if (!hasFeatures) return PLShare(extras);
  auto others = PLMake<PLMutableDictionary>(extras);
  others->remove(kQLFontFeatureSettingsAttribute);
  return others;
}

TPLRef<PLSet> FeatureSettingsOf(const TFont& font) {
  const PLDictionary* extras = font.GetExtras();
  const auto* settings = extras ? extras->value<PLArray>(kQLFontFeatureSettingsAttribute) : nullptr;
  if (!settings) return nullptr;
  auto set = PLMake<PLMutableSet>();
  for (PLTypeRef setting : *settings) set->add(setting);
  return set;
}

}  // namespace

TFont::Likeness TFont::CompareExtras(const TFont& other) const {
  if (PLEqual(fExtras, other.fExtras)) return kSame;
  if (!PLEqual(ExtrasWithoutFeatures(*this), ExtrasWithoutFeatures(other))) return kDifferent;
  return PLEqual(FeatureSettingsOf(*this), FeatureSettingsOf(other)) ? kSame : kSameButForFeatures;
}

bool TFont::operator==(const TFont& other) const {
  if (this == &other) return true;
  return fSize == other.fSize && fFlags == other.fFlags && CompareExtras(other) == kSame &&
         PLEqual(fDescriptor, other.fDescriptor) && MatrixOf(*this) == MatrixOf(other);
}

uint64_t TFont::Hash() const {
  const DRAffineTransform matrix = MatrixOf(*this);
  const bool hasMatrix = matrix != DRAffineTransformIdentity;
  return STL::hash_val(fSize, fFlags, PLHash(fDescriptor),
                       hasMatrix ? STL::hash_val(matrix.a, matrix.b, matrix.c, matrix.d) : 0,
                       PLHash(ExtrasWithoutFeatures(*this)));
}

namespace {

bool HaveSameFamily(const TBaseFont& a, const TBaseFont& b) {
  const auto isSameName = [&](const PLString* key) { return PLEqual(a.CopyName(key), b.CopyName(key)); };
  return PLEqual(a.GetPostScriptName(), b.GetPostScriptName()) || isSameName(kQLFontFamilyNameKey);
}

bool HaveSameTable(const TBaseFont& a, const TBaseFont& b, uint32_t tag) {
  return PLEqual(a.GetCommonTable(tag), b.GetCommonTable(tag));
}

// With the glyph classes that its lookups skip by. Styled text asks about the same few pairs at every change
// of font, so each thread remembers the last answers, by the tokens of the graphics fonts.
bool HaveSameGSUB(const TBaseFont& a, const TBaseFont& b) {
  const auto compare = [&] {
    return HaveSameTable(a, b, Tag("GSUB")) && OTL::GDEF(a.GetCommonTable(Tag("GDEF"))).GlyphClasses() ==
                                                   OTL::GDEF(b.GetCommonTable(Tag("GDEF"))).GlyphClasses();
  };
  const DRFont *const fontA = a.GetGraphicsFont(), *const fontB = b.GetGraphicsFont();
  if (!fontA || !fontB) return compare();
  struct Answer {
    std::pair<uint64_t, uint64_t> tokens;
    bool isSame;
  };
  auto& answers = PLPerThread<TLRUCacheImp<Answer, 32>>();
  const std::pair<uint64_t, uint64_t> tokens = std::minmax(fontA->token, fontB->token);
  if (const Answer* known = answers.Find([&](const Answer& answer) { return answer.tokens == tokens; }))
    return known->isSame;
  const bool isSame = compare();
  answers.Add({tokens, isSame});
  return isSame;
}

OTL::FeatureSubstitutions SubstitutionsOf(const TFont& font) {
  size_t count;
  const int16_t* values = font.GetVariationValues(&count);
  return OTL::FeatureTableSubstitutionsForFont(font.GetBaseFont()->GetCommonTable(Tag("GSUB")),
                                               {values, count});
}

// Whether two fonts of one 'GSUB' table have the same feature variations at their coordinates.
bool HaveSameFeatureSubstitutions(const TFont& a, const TFont& b) {
  if (!OTL::GetFeatureVariationsTable(a.GetBaseFont()->GetCommonTable(Tag("GSUB")))) return true;
  const auto ofA = SubstitutionsOf(a), ofB = SubstitutionsOf(b);
  return ofA.size() == ofB.size() && std::ranges::all_of(ofA, [&](const auto& entry) {
           const auto found = ofB.find(entry.first);
           return found != ofB.end() && std::ranges::equal(
                                            entry.second.LookupIndices(), found->second.LookupIndices(), {},
                                            [](const BE16& index) { return uint16_t(index); },
                                            [](const BE16& index) { return uint16_t(index); });
         });
}

bool AreShapedAlike(const TFont& a, const TFont& b) {
  const TBaseFont &faceA = *a.GetBaseFont(), &faceB = *b.GetBaseFont();
  const ShapingType type = faceA.GetShapingType();
  if (type != faceB.GetShapingType()) return false;
  switch (type) {
    case ShapingType::None:
      return false;
    case ShapingType::Morph:
      return HaveSameTable(faceA, faceB, Tag("alta")) && HaveSameTable(faceA, faceB, Tag("amor"));
    default:
      return HaveSameGSUB(faceA, faceB) && HaveSameFeatureSubstitutions(a, b);
  }
}

}  // namespace

TFont::Likeness TFont::Compare(const TFont& other, bool allowDifferentDescriptors) const {
  if (this == &other) return kSame;
  if (fSize != other.fSize || IsVertical() != other.IsVertical() || MatrixOf(*this) != MatrixOf(other))
    return kDifferent;
  if (!PLEqual(fDescriptor, other.fDescriptor)) {
    if (!allowDifferentDescriptors || !fBaseFont || !other.fBaseFont) return kDifferent;
    // Names are looked up each time, and the likeness of tables is remembered.
    if (!AreShapedAlike(*this, other) || !HaveSameFamily(*fBaseFont, *other.fBaseFont)) return kDifferent;
  }
  return CompareExtras(other);
}

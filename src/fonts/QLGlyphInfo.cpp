/*
 * Answers which glyph should stand in for a piece of text, and creates the objects that hold such
 * an override. An override is one of three kinds: a glyph of a font, a glyph name already resolved
 * in a font, or a CID of a character collection. The create functions check their arguments and
 * return null for bad ones, so the methods can rely on a base string and, for the first two kinds,
 * a font. GetGlyphForFont brings it together: it compares the text, then either maps the CID
 * through the given font or checks that the font is the one the glyph came from.
 */
#include "fonts/QLGlyphInfo.h"

namespace {

// CID-keyed fonts of a public character collection say so by this registry and the ordering.
const PLString* CollectionRegistry() { return PLSTR("Adobe"); }

const PLString* OrderingOf(QLCharacterCollection collection) {
  switch (collection) {
    case QLCharacterCollection::CNS1:
      return PLSTR("CNS1");
    case QLCharacterCollection::GB1:
      return PLSTR("GB1");
    case QLCharacterCollection::Japan1:
      return PLSTR("Japan1");
    case QLCharacterCollection::Japan2:
      return PLSTR("Japan2");
    case QLCharacterCollection::Korea1:
      return PLSTR("Korea1");
    default:
      return nullptr;
  }
}

// With the identity mapping the CID is itself the glyph ID and needs just a bounds check: in a
// font of 500 glyphs 499 passes and 500 gives none. For the other collections both registry and
// ordering must match, since one CID means different characters in different collections.
std::optional<uint16_t> GlyphForCID(const TFont& font, uint16_t cid, QLCharacterCollection collection) {
  if (collection == QLCharacterCollection::IdentityMapping)
    return cid < font.GetGlyphCount() ? std::optional(cid) : std::nullopt;
  const auto graphicsFont = font.GetBaseFont()->CopyGraphicsFont();
  const auto ofFont = DRFontGetCharacterCollection(graphicsFont);
  const bool matches = ofFont && PLEqual(ofFont->registry, CollectionRegistry()) &&
                       PLEqual(ofFont->ordering, OrderingOf(collection));
  return matches ? DRFontGetGlyphForCID(graphicsFont, cid) : std::nullopt;
}

}  // namespace

bool TNativeGlyphInfo::IdentityGlyphInfo::operator==(const IdentityGlyphInfo& other) const {
  return glyph == other.glyph && PLEqual(font, other.font);
}

bool TNativeGlyphInfo::NamedGlyphInfo::operator==(const NamedGlyphInfo& other) const {
  return PLEqual(glyphName, other.glyphName) && resolved == other.resolved;
}

// The kind counts as well: a named glyph and a plain one are unequal even when both lead to the
// same glyph of the same font.
bool TNativeGlyphInfo::operator==(const TNativeGlyphInfo& other) const {
  return PLEqual(fBaseString, other.fBaseString) && fInfo == other.fInfo;
}

// Null for a CID, which has no glyph until a font is given.
const TNativeGlyphInfo::IdentityGlyphInfo* TNativeGlyphInfo::GetResolvedGlyph() const {
  const auto* named = std::get_if<NamedGlyphInfo>(&fInfo);
  return named ? &named->resolved : std::get_if<IdentityGlyphInfo>(&fInfo);
}

uint16_t TNativeGlyphInfo::GetGlyph() const {
  const auto* identity = std::get_if<IdentityGlyphInfo>(&fInfo);
  return identity ? identity->glyph : 0;
}

const QLFont* TNativeGlyphInfo::GetFont() const {
  const IdentityGlyphInfo* resolved = GetResolvedGlyph();
  return resolved ? resolved->font.get() : nullptr;
}

const PLString* TNativeGlyphInfo::GetGlyphName() const {
  const auto* named = std::get_if<NamedGlyphInfo>(&fInfo);
  return named ? named->glyphName.get() : nullptr;
}

// 0 is also the answer for the other kinds, so it doesn't prove that this holds a CID.
uint16_t TNativeGlyphInfo::GetCID() const {
  const auto* character = std::get_if<CIDGlyphInfo>(&fInfo);
  return character ? character->cid : 0;
}

QLCharacterCollection TNativeGlyphInfo::GetCollection() const {
  const auto* character = std::get_if<CIDGlyphInfo>(&fInfo);
  return character ? character->collection : QLCharacterCollection::IdentityMapping;
}

std::optional<uint16_t> TNativeGlyphInfo::GetGlyphForFont(const TFont& font, const PLString* text) const {
  // The whole text must equal the base string; an override for "ab" does nothing for "a".
  if (!PLEqual(fBaseString, text)) return {};
  if (const auto* character = std::get_if<CIDGlyphInfo>(&fInfo))
    return GlyphForCID(font, character->cid, character->collection);
  // The CID case has returned above, and both other kinds have a resolved glyph, so the pointer
  // can't be null.
  const IdentityGlyphInfo& resolved = *GetResolvedGlyph();
  // Compare returns a Likeness, and kSameButForFeatures is nonzero, so a font that differs just in
  // its feature settings still gets the glyph.
  return resolved.font->object.Compare(font, true) ? std::optional(resolved.glyph) : std::nullopt;
}

// --- Public functions

PLTypeID QLGlyphInfoGetTypeID() { return QLGlyphInfo::kType.identifier(); }

QLGlyphInfoRef QLGlyphInfoCreateWithGlyphName(PLStringRef glyphName, QLFontRef font, PLStringRef baseString) {
  const uint16_t glyph =
      glyphName && font && baseString ? font->object.GetGlyphWithName(glyphName) : uint16_t(0);
  // One test covers a null argument and a name the font lacks, as glyph 0 is the missing glyph.
  if (glyph == 0) return nullptr;
  using Named = TNativeGlyphInfo::NamedGlyphInfo;
  return TPLBase_NEW<QLGlyphInfo>(baseString, Named{PLShare(glyphName), {glyph, PLShare(font)}}).detach();
}

QLGlyphInfoRef QLGlyphInfoCreateWithGlyph(uint16_t glyph, QLFontRef font, PLStringRef baseString) {
  // Unlike the function above, this one accepts glyph 0. The bound is exclusive, because glyph IDs
  // count from 0.
  if (!font || !baseString || glyph >= font->object.GetGlyphCount()) return nullptr;
  using Identity = TNativeGlyphInfo::IdentityGlyphInfo;
  return TPLBase_NEW<QLGlyphInfo>(baseString, Identity{glyph, PLShare(font)}).detach();
}

QLGlyphInfoRef QLGlyphInfoCreateWithCharacterIdentifier(uint16_t cid, QLCharacterCollection collection,
                                                        PLStringRef baseString) {
  // 0xFFFF is refused because QLGlyphInfoGetCharacterIdentifier returns it for a null info. The
  // CID can't be checked further until GetGlyphForFont has a font.
  if (!baseString || cid == 0xFFFF || collection > QLCharacterCollection::Korea1) return nullptr;
  return TPLBase_NEW<QLGlyphInfo>(baseString, TNativeGlyphInfo::CIDGlyphInfo{cid, collection}).detach();
}

// The string is not retained for the caller, so it must be retained to outlive the info.
PLStringRef QLGlyphInfoGetGlyphName(QLGlyphInfoRef info) {
  return info ? info->object.GetGlyphName() : nullptr;
}
uint16_t QLGlyphInfoGetGlyph(QLGlyphInfoRef info) { return info ? info->object.GetGlyph() : uint16_t(0); }
uint16_t QLGlyphInfoGetCharacterIdentifier(QLGlyphInfoRef info) {
  return info ? info->object.GetCID() : uint16_t(0xFFFF);
}
QLCharacterCollection QLGlyphInfoGetCharacterCollection(QLGlyphInfoRef info) {
  return info ? info->object.GetCollection() : QLCharacterCollection::IdentityMapping;
}
uint16_t _QLGlyphInfoGetGlyph(QLGlyphInfoRef info) { return QLGlyphInfoGetGlyph(info); }
PLStringRef _QLGlyphInfoGetBaseString(QLGlyphInfoRef info) {
  return info ? info->object.GetBaseString() : nullptr;
}
QLFontRef _QLGlyphInfoGetFont(QLGlyphInfoRef info) { return info ? info->object.GetFont() : nullptr; }

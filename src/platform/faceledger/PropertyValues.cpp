/*
 * Computes a single property of a known face from the registry's state and the face's record.
 * PropertyOf finds the key in a fixed table and calls the function listed there, which returns a
 * new value or null when it has nothing to tell. Queries leave such nulls out, so a definite
 * "there is none" has to be given as the null object instead.
 */
#include "platform/faceledger/PropertyValues.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <iterator>

#include "platform/assetlane/ALAsset.h"
#include "platform/faceledger/FontProperties.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLNumber.h"
#include "platform/tracery/DRFont.h"

namespace {

using Value = TPLRef<const PLObject>;

// The kind is a template parameter so that each instantiation is a plain function that fits the
// pointer in Property. An empty name counts as no value.
template <Face::NameKind kind>
Value NameOf(const KnownFace& known) {
  const std::string_view name = known.face->name(kind);
  return name.empty() ? nullptr : Value(PLString::MakeUTF8(name));
}

Value BooleanOf(bool value) { return Value(PLObjectOf(PLBooleanOf(value))); }

// A font in several scopes counts to the nearest one.
Value ScopeOf(const KnownFace& known) {
  // The order of this list decides. A font registered for both the process and the user is
  // reported with the process scope.
  for (int32_t scope : {kXTScopeProcess, kXTScopeSession, kXTScopeUser}) {
    if (known.scopes & uint32_t(scope)) return PLNumber::Make(scope);
  }
  return nullptr;
}

bool IsOfAsset(const KnownFace& known) {
  // The cheap flag comes first, so the asset lookup is spared for fonts the user did not install.
  return known.isUserInstalled && ALAsset::HoldsFile(known.face->file());
}

Value FlagsOf(const KnownFace& known) {
  // The bits are independent and add up: a disabled and hidden face gives 0x1 | 0x40 = 0x41.
  uint32_t flags = 0;
  if (!known.isEnabled) flags |= kXTFontDisabled;
  if (known.face->substitute() || DRFontIsEmojiAlias(known.face->postScriptName())) flags |= kXTFontFromMaker;
  if (known.face->isHidden()) flags |= kXTFontHidden;
  if (known.face->isLastResort()) flags |= kXTFontLastResort;
  // A font file held by an asset is already here, so both bits are set together.
  if (IsOfAsset(known)) flags |= kXTFontDownloadable | kXTFontDownloaded;
  return PLNumber::Make(int32_t(flags));
}

Value CharacterSetOf(const KnownFace& known) {
  const FcCharSet* const characters = known.face->characters();
  auto set = PLMake<PLMutableCharacterSet>();
  FcChar32 map[FC_CHARSET_MAP_SIZE], next;
  // Fontconfig hands out the set in pages of 256 characters, with one bit per character in words
  // of 32 bits.
  for (FcChar32 page = FcCharSetFirstPage(characters, map, &next); page != FC_CHARSET_DONE;
       page = FcCharSetNextPage(characters, map, &next)) {
    // The bits are a copy that the inner loop uses up, and base is the character of bit 0 in the
    // current word. A run that crosses into the next word is added as two ranges.
    for (FcChar32 base = page; FcChar32 bits : map) {
      while (bits) {
        // Takes the lowest run of set bits. For 0b1101110 first is 1 and length is 3, which adds
        // base + 1 to base + 3.
        const auto first = FcChar32(std::countr_zero(bits));
        const auto length = FcChar32(std::countr_one(bits >> first));
        set->addRange(base + first, base + first + length - 1);
        // Adding the lowest set bit carries through the run, and the mask drops the carry:
        // 0b1101110 + 0b10 = 0b1110000, and with the old bits 0b1100000 is left. For a full word
        // the sum wraps to 0, which ends the loop.
        bits &= bits + (1u << first);  // without that range
      }
      base += 32;
    }
  }
  return PLCharacterSetImmutableCopy(set);
}

// A face that stands for another has the style of that one's name, whatever its file says.
Value TraitsOf(const KnownFace& known) {
  const auto& font = known.face->substitute();
  // For other faces the registry has no traits to offer, and the null leaves the property out.
  if (!font) return nullptr;
  constexpr int kSemibold = 6;
  const SubstituteFamily& family = *font->family;
  uint32_t symbolic = family.kind == SubstituteFamily::Kind::Serif        ? kQLTraitClassTransitionalSerif
                      : family.kind == SubstituteFamily::Kind::Monospaced ? kQLTraitMonospaced
                                                                          : kQLTraitClassSansSerif;
  if (font->isItalic) symbolic |= kQLTraitItalic;
  // From semibold up a weight counts as bold, so 5 does not and 6 does.
  if (font->weight >= kSemibold) symbolic |= kQLTraitBold;
  if (family.width != 0) symbolic |= family.width < 0 ? kQLTraitCondensed : kQLTraitExpanded;
  return PLDictionary::Make(
      {{kXTSymbolicTrait, PLNumber::Make(symbolic)},
       {kXTWeightTrait, PLNumber::Make(kQLFontDefaultWeights[font->weight - 1])},
       {kXTWidthTrait, PLNumber::Make(double(family.width))},
       {kXTSlantTrait, PLNumber::Make(font->isItalic ? kItalicAngleOfInterface / 180 : 0.0)}});
}

Value ListedStyleOf(const KnownFace& known) {
  // In the order of the width classes, so that a position plus 1 is the class: FC_WIDTH_NORMAL at
  // position 4 becomes class 5.
  static constexpr double kWidthOfClass[] = {
      FC_WIDTH_ULTRACONDENSED, FC_WIDTH_EXTRACONDENSED, FC_WIDTH_CONDENSED,
      FC_WIDTH_SEMICONDENSED,  FC_WIDTH_NORMAL,         FC_WIDTH_SEMIEXPANDED,
      FC_WIDTH_EXPANDED,       FC_WIDTH_EXTRAEXPANDED,  FC_WIDTH_ULTRAEXPANDED};
  const Face& face = *known.face;
  // Fontconfig converts integers here, so the spacing can be read this way too. A missing property
  // or a range gives nothing.
  const auto numberOf = [&](const char* property) {
    double value;
    return FcPatternGetDouble(face.record(), property, 0, &value) == FcResultMatch ? std::optional(value)
                                                                                   : std::nullopt;
  };
  // A width that is missing or lies between the nine values is not found. The style is then
  // withheld rather than rounded to a class.
  const double* const width = std::ranges::find(kWidthOfClass, numberOf(FC_WIDTH));
  if (face.isVariable() || face.substitute() || width == std::end(kWidthOfClass)) return nullptr;
  uint32_t symbolic = 0;
  if (face.isItalic()) symbolic |= kQLTraitItalic;
  if (face.isColored()) symbolic |= kQLTraitColorGlyphs;
  // A record without spacing counts as proportional. Any other spacing, dual width included, is
  // told as monospaced.
  if (numberOf(FC_SPACING).value_or(FC_PROPORTIONAL) != FC_PROPORTIONAL) symbolic |= kQLTraitMonospaced;
  return PLDictionary::Make({{kXTSymbolicTrait, PLNumber::Make(symbolic)},
                             {kXTWeightClass, PLNumber::Make(int32_t(face.cssWeight()))},
                             {kXTWidthClass, PLNumber::Make(int32_t(width - kWidthOfClass + 1))}});
}

// For properties where null would read as "not known" although the answer is that there is none.
Value OrNull(Value value) { return value ? value : Value(PLObjectOf(kPLNull)); }

struct Property {
  PLStringRef key;
  Value (*value)(const KnownFace&);
};

const Property* FindProperty(const PLString* key) {
  // The lambdas capture nothing, which lets them convert to plain function pointers. Keys that are
  // not listed, such as kXTFontPropertyPriority, have no value for any face.
  static const Property kProperties[] = {
      {kXTFontPropertyName,
       [](const KnownFace& known) { return Value(PLString::MakeUTF8(known.face->postScriptName())); }},
      {kXTFontPropertyFamilyName, NameOf<Face::NameKind::Family>},
      {kXTFontPropertySubfamilyName, NameOf<Face::NameKind::Style>},
      {kXTFontPropertyFullName, NameOf<Face::NameKind::Full>},
      {kXTFontPropertyURL, [](const KnownFace& known) { return Value(known.face->url()); }},
      {kXTFontPropertyFlags, FlagsOf},
      {kXTFontPropertyScope, ScopeOf},
      {kXTFontPropertyEnabled, [](const KnownFace& known) { return BooleanOf(known.isEnabled); }},
      {kXTFontPropertyUserInstalled, [](const KnownFace& known) { return BooleanOf(known.isUserInstalled); }},
      {kXTFontPropertyFormat,
       [](const KnownFace& known) { return Value(PLNumber::Make(known.face->format())); }},
      {kXTFontPropertyTraits, TraitsOf},
      {kXTFontPropertyListedStyle, ListedStyleOf},
      {kXTFontPropertyCharacterSet, CharacterSetOf},
      // The null object tells that the face stands on no axes, and need not be opened to see it.
      {kXTFontPropertyVariationAxes,
       [](const KnownFace& known) { return OrNull(known.face->variationAxes()); }},
      {kXTFontPropertyVariations, [](const KnownFace& known) { return OrNull(known.face->variations()); }},
      {kXTFontPropertyDownloadable, [](const KnownFace& known) { return BooleanOf(IsOfAsset(known)); }},
      {kXTFontPropertyDownloaded, [](const KnownFace& known) { return BooleanOf(IsOfAsset(known)); }},
      {kXTFontPropertyDownloadableStub, [](const KnownFace&) { return BooleanOf(false); }},
  };
  for (const Property& property : kProperties) {
    if (PLEqual(property.key, key)) return &property;
  }
  return nullptr;
}

}  // namespace

// The result is null both for an unlisted key and for a listed property that this face lacks;
// callers cannot tell the two apart.
TPLRef<const PLObject> PropertyOf(const KnownFace& known, const PLString* key) {
  const Property* property = FindProperty(key);
  return property ? property->value(known) : nullptr;
}

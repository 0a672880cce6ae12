// CSS font matching: by a name, a weight from 1 to 1000 and italic or not.
#include <quillet/QLFont.h>

#include <cmath>
#include <limits>

#include "discovery/MatchingRequest.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "fonts/TFont.h"

namespace {

// Bold is left out because weights are compared as numbers.
constexpr uint32_t kStyleTraits = kQLTraitItalic | kQLTraitExpanded | kQLTraitCondensed;

// The descriptor is borrowed from the family's array, which must outlive the choice.
struct Face {
  const QLFontDescriptor* descriptor;
  double weight;
};

// The faces of a family from which one for a weight is chosen.
struct StyleSheetChoice {
  explicit StyleSheetChoice(double weight) : wanted(weight) {}

  const double wanted;
  const QLFontDescriptor* exact = nullptr;
  std::vector<Face> sameStyle;                       // but for their weights
  std::optional<Face> heavier, lighter, otherStyle;  // the nearest ones

  void add(const Face& face, bool hasStyle);
  const QLFontDescriptor* choose() const;
};

// Sorts each face into one group: right style and weight, right style but another weight, or
// another style. On equal distances the earlier face stays, so the order of the family matters.
void StyleSheetChoice::add(const Face& face, bool hasStyle) {
  // Faces this far off don't count as the nearest heavier or lighter one. For 400, a face of 900
  // is exactly 500 away and goes into sameStyle alone.
  constexpr double kFarthest = 500;
  const double distance = face.weight - wanted;
  const auto isNearer = [&](const std::optional<Face>& best, double otherwise) {
    return std::abs(distance) < (best ? std::abs(best->weight - wanted) : otherwise);
  };
  if (!hasStyle) {
    // Once a face of the right style is known, choose() won't look at the others, so they are no
    // longer collected.
    const bool isNeeded = !exact && sameStyle.empty();
    if (isNeeded && isNearer(otherStyle, std::numeric_limits<double>::infinity())) otherStyle = face;
  } else if (std::abs(distance) < kSameTrait) {
    if (!exact) exact = face.descriptor;
  } else {
    sameStyle.push_back(face);
    std::optional<Face>& nearest = distance > 0 ? heavier : lighter;
    if (isNearer(nearest, kFarthest)) nearest = face;
  }
}

// Regular and medium fall back to each other; otherwise light text rather gets lighter, and bold text bolder.
const QLFontDescriptor* StyleSheetChoice::choose() const {
  if (exact) return exact;
  if (sameStyle.empty()) return otherStyle ? otherStyle->descriptor : nullptr;
  // 900 - 400 is 500 and 900 - 500 is 400, so each of the two weights looks for the other before
  // anything nearer.
  if (wanted == 400 || wanted == 500) {
    for (const Face& face : sameStyle) {
      if (std::abs(face.weight - (900 - wanted)) < kSameTrait) return face.descriptor;
    }
  }
  // With faces of 200 and 400, a wanted 300 gives 200; with 500 and 700, a wanted 600 gives 700.
  // The other direction is tried when the preferred one has nothing.
  const auto& [first, second] = wanted <= 500 ? std::tie(lighter, heavier) : std::tie(heavier, lighter);
  // The last resort is reached when all faces of the style are 500 or more away.
  return first ? first->descriptor : second ? second->descriptor : sameStyle.front().descriptor;
}

uint16_t WeightOf(uint32_t traits) { return traits & kQLTraitBold ? 700 : 400; }

// Passes a null descriptor on as a null font, so callers can hand over the result of a search
// unchecked.
TPLRef<QLFont> CreateFont(const QLFontDescriptor* descriptor, double size) {
  return descriptor ? TPLBase_NEW<QLFont>(descriptor, size, nullptr, nullptr) : nullptr;
}

// The font of the name itself wins unless it is too light for what should be bold.
TPLRef<QLFont> CreateBestFontForCSS(const PLString* postScriptName, const PLArray* family, uint16_t weight,
                                    uint32_t style, double size) {
  if (!family || family->count() == 0) return nullptr;
  // A lone face is taken whatever its weight and style.
  if (family->count() == 1) return CreateFont(family->at<QLFontDescriptor>(0), size);
  StyleSheetChoice choice(weight);
  for (PLTypeRef element : *family) {
    const auto* descriptor = PLCast<QLFontDescriptor>(element);
    const TBaseFont* font = BaseFontOf(descriptor);
    if (!font) continue;
    const uint32_t symbolic = font->GetSymbolicTraitsInternal();
    const bool isNamed = postScriptName && PLEqual(font->GetPostScriptName(), postScriptName);
    // At weight 400 the named face is returned at once. At 700 a named face that isn't bold merely
    // joins the candidates, so a bolder relative can win.
    if (isNamed && (weight < 600 || symbolic & kQLTraitBold)) return CreateFont(descriptor, size);
    // A face that tells no weight counts as 400. All three style bits must agree, so a condensed
    // italic is no match for a plain italic.
    choice.add({descriptor, PLDoubleOf(font->CopyCSSWeight()).value_or(400)},
               (symbolic & kStyleTraits) == style);
  }
  return CreateFont(choice.choose(), size);
}

// A name that no font has may be that of a family.
TPLRef<QLFont> CreateFontOfFamily(const PLString* name, uint32_t options, uint32_t traits, double size) {
  const TDescriptorSource source;
  const auto family = source.CopyMatchingDescriptorsForFamily(name, options, nullptr);
  if (!family) return nullptr;
  // Interface families are matched by traits instead of by CSS weight.
  if (options & kQLMatchSystemUI) {
    const auto wanted = CreateTraitsWithSymbolicTraits(nullptr, traits, traits);
    return CreateFont(source.CreateVariantWithTraitsMatchingDescriptors(family, wanted), size);
  }
  return CreateBestFontForCSS(nullptr, family, WeightOf(traits), traits & kQLTraitItalic, size);
}

// The bold or italic font of the family that the descriptor belongs to; null when the family is not known,
// and for variable fonts.
TPLRef<QLFont> CreateFontOfSameFamily(TPLRef<QLFontDescriptor> descriptor, uint32_t options, uint32_t traits,
                                      double size) {
  const TBaseFont* font = descriptor->object.GetBaseFont();
  if (!font || font->CopyVariationAxes()) return nullptr;
  const auto name = descriptor->object.CopyAttribute(kIDFamilyName, kQLFontFamilyNameAttribute);
  const auto family =
      TDescriptorSource().CopyMatchingDescriptorsForFamily(PLCast<PLString>(name), options, nullptr);
  if (!family || family->count() == 0) return nullptr;
  const uint32_t ownStyle = font->GetSymbolicTraitsInternal() & kStyleTraits;
  // The font's own style is kept and italic added: from a condensed font, asking for italic looks
  // for a condensed italic.
  const uint32_t style = ownStyle | (traits & kQLTraitItalic);
  if (style != ownStyle) {
    auto styled = TDescriptor::CreateCopyWithSymbolicTraits(*descriptor, style, kStyleTraits);
    // If there is no such font, the original descriptor stays and its name is the one preferred
    // below.
    if (styled) descriptor = std::move(styled);
  }
  // Must follow the switch to the styled descriptor, or the upright font's name would be looked
  // for among the italic ones.
  const auto postScriptName =
      descriptor->object.CopyAttribute(kIDPostScriptName, kQLFontPostScriptNameAttribute);
  return CreateBestFontForCSS(PLCast<PLString>(postScriptName), family, WeightOf(traits), style, size);
}

}  // namespace

QLFontRef _QLFontCreateWithNameAndSymbolicTraits(PLStringRef name, uint32_t traits, double size) {
  if (!name) return nullptr;
  const bool forInterface = traits & kQLTraitForInterface;
  const uint32_t options = kQLMatchNames | (forInterface ? kQLMatchSystemUI : 0u);
  // The interface bit picks where to search and is no style, so it must not reach the trait
  // matching.
  const uint32_t wanted = traits & ~kQLTraitForInterface;
  const auto known =
      forInterface ? PLShare(name) : TDescriptorSource::SubstituteFontNameForInvisibleFontName(name);
  const auto descriptor = TDescriptorSource().CopyFontDescriptorPerPostScriptName(known, options);
  if (!descriptor) return CreateFontOfFamily(known, options, wanted, size).detach();
  if (!forInterface && wanted & (kQLTraitBold | kQLTraitItalic)) {
    // Null falls through to the copy by traits below, which is the way variable fonts take.
    if (auto font = CreateFontOfSameFamily(descriptor, options, wanted, size)) return font.detach();
  }
  const auto variant =
      wanted ? TDescriptor::CreateCopyWithSymbolicTraits(*descriptor, wanted, wanted) : nullptr;
  // A font without the wanted traits is preferred to none.
  return CreateFont(variant ? variant : descriptor, size).detach();
}

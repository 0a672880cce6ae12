/*
 * Finds the descriptor for a face with other traits or in another family. For symbolic traits, the
 * masked bits are merged into the current ones, system UI attributes answer first where they can,
 * and otherwise the sorted members of one family are ranked by distance. Outside the system UI
 * font, the nearest member then takes over the face's place on the axes the mask leaves alone, or
 * the face moves along its own weight axis when just bold is in the mask and no member fits.
 * Moving to another family compares trait values instead of symbolic bits.
 */
#include "discovery/FaceVariants.h"

#include <quillet/QLFont.h>

#include <bit>
#include <cmath>
#include <optional>
#include <tuple>

#include "core/Containers.h"
#include "discovery/DescriptorSorting.h"
#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "faces/FontVariation.h"
#include "platform/facereader/FRNameTable.h"

namespace {

// The grade axis changes weight without changing advances. A variant keeps its own.
constinit const PLNumber kGradeAxis(PLNumber::Kind::Int64, int64_t(Tag("GRAD")), PLObject::kConstant);

// A variation may leave out an axis or be missing altogether; the axis' default then stands in.
// The axis may come from another font, since the value is looked up by identifier.
double CurrentValue(const TBaseFont& font, const PLDictionary* axis) {
  const auto variation = font.CopyVariation();
  const auto value =
      variation ? PLDoubleOf(variation->value(axis->value(kQLFontVariationAxisIdentifierKey))) : std::nullopt;
  return value.value_or(AxisNumber(axis, kQLFontVariationAxisDefaultValueKey));
}

// From 0 at the axis' minimum to 1 at its maximum.
double PlaceOnAxis(const TBaseFont& font, const PLDictionary* axis) {
  const double minimum = AxisNumber(axis, kQLFontVariationAxisMinimumValueKey);
  const double range = AxisNumber(axis, kQLFontVariationAxisMaximumValueKey) - minimum;
  // On an axis from 100 to 900, a font at 400 stands at 300 / 800 = 0.375. An axis with equal ends
  // would divide by zero, so it counts as 0.
  return range == 0 ? 0 : (CurrentValue(font, axis) - minimum) / range;
}

double Squared(double value) { return value * value; }

// Calls `visit` with each of the font's axes on which its variants stand where it does itself.
void ForEachKeptAxis(const TBaseFont& font, uint32_t changedTraits, const auto& visit) {
  constexpr uint32_t kWidths = kQLTraitExpanded | kQLTraitCondensed;
  const auto axes = font.CopyVariationAxes();
  for (PLIndex i = 0; axes && i < axes->count(); ++i) {
    const auto* axis = axes->at<PLDictionary>(i);
    const auto* tag = axis ? axis->value<PLNumber>(kQLFontVariationAxisIdentifierKey) : nullptr;
    if (!tag) continue;
    // Here `continue` goes on to the next axis, while `break` leaves just the switch and reaches
    // `visit`. Tags without a case, the grade among them, are visited whatever the mask holds.
    switch (uint32_t(tag->integer())) {
      case Tag("opsz"):  // follows the size
        continue;
      case Tag("wght"):
        if (changedTraits & kQLTraitBold) continue;
        break;
      case Tag("wdth"):
        if (changedTraits & kWidths) continue;
        break;
      case Tag("slnt"):
      case Tag("ital"):
      case Tag("CRSV"):
        if (changedTraits & kQLTraitItalic) continue;
        break;
    }
    visit(*axis, *tag);
  }
}

// The member of a family that a variant is looked for as.
struct WantedMember {
  // What no member has on its own account.
  static constexpr uint32_t kIgnoredTraits = kQLTraitMonospaced | kQLTraitComposite | kQLTraitClassMask;

  const TBaseFont& font;
  uint32_t symbolicTraits, changedTraits;
  double weight;
  const PLDictionary* gradeAxis;  // may be null
  double grade;
  std::optional<double> width;  // none for a font that doesn't tell its own

  int countWrongTraits(const TBaseFont& member) const {
    // XOR leaves the bits in which the two differ: looking for bold and meeting bold italic gives
    // 1.
    return std::popcount((member.GetSymbolicTraitsInternal() ^ symbolicTraits) & ~kIgnoredTraits);
  }
  // How far a member is off: in symbolic traits, then in weight and in width, which families may have more of
  // than such traits can tell, and on the axes that no traits know.
  using Distance = std::tuple<int, double, double, double>;
  Distance distanceOf(const TBaseFont& member) const;
  const QLFontDescriptor* findNearestIn(const PLArray& members) const;  // null when none has a face
};

WantedMember::Distance WantedMember::distanceOf(const TBaseFont& member) const {
  // Held against a squared distance, so it forgives about 0.03 in weight. A member at 0.42 for a
  // wanted 0.40 gives 0.0004, which becomes 0, and width and the other axes then decide.
  constexpr double kNone = 0.001;
  const TTraitsValues* traits = member.CreateTraitsValues();
  double distance = Squared((traits ? traits->weight : 0) - weight);
  // The axis is the wanted font's. A member whose variation doesn't name it is placed at that
  // axis' default.
  if (gradeAxis) distance += Squared(grade - PlaceOnAxis(member, gradeAxis));
  double onOtherAxes = 0;
  ForEachKeptAxis(font, changedTraits, [&](const PLDictionary& axis, const PLNumber&) {
    onOtherAxes += Squared(PlaceOnAxis(font, &axis) - PlaceOnAxis(member, &axis));
  });
  // Tuples compare from the left, so one wrong trait outweighs any difference in weight. Without a
  // wanted width the third part is 0 for all members and decides nothing.
  return {countWrongTraits(member), distance < kNone ? 0 : distance,
          width && traits ? Squared(traits->width - *width) : 0, onOtherAxes};
}

// Designs for several sizes share a typographic family. For old menus each has one of its own: "Text 12".
TPLRef<PLString> FamilyInOldMenus(const TBaseFont& face) {
  const DRFont* const graphicsFont = face.GetInitializedGraphicsFont();
  return graphicsFont && graphicsFont->parserFont ? FRNameTable(graphicsFont->parserFont).name(kFRFamilyName)
                                                  : nullptr;
}

// Members without a face are passed over, so callers can use the face of the result without
// testing it.
const QLFontDescriptor* WantedMember::findNearestIn(const PLArray& members) const {
  const auto isOfSameDesign = [this](const QLFontDescriptor* member) {
    return PLEqual(FamilyInOldMenus(*member->object.GetBaseFont()), FamilyInOldMenus(font));
  };
  const QLFontDescriptor* nearest = nullptr;
  Distance shortest;
  for (PLTypeRef element : members) {
    const auto* member = PLCast<QLFontDescriptor>(element);
    const TBaseFont* face = member ? member->object.GetBaseFont() : nullptr;
    if (!face) continue;
    const auto distance = distanceOf(*face);
    // On a tie the earlier member stays, which keeps the list's sort order, unless the later one
    // shares the font's old-menu family and the earlier one doesn't. For a "Text 12" font, "Text
    // 12" replaces an equally near "Text 24".
    if (nearest && distance == shortest && (isOfSameDesign(nearest) || !isOfSameDesign(member))) continue;
    if (nearest && distance > shortest) continue;
    nearest = member;
    shortest = distance;
  }
  return nearest;
}

// A new design overrides the family the descriptor asks for; a design among the requested traits
// counts only when there is no such family. On null the caller falls back on the face's synthetic
// family name.
TPLRef<PLString> FamilyOfVariant(const QLFontDescriptor& descriptor, const PLDictionary* traits,
                                 const PLString* newDesign) {
  const PLString* design = newDesign;
  if (!design) {
    const auto family = descriptor.object.CopyAttribute(kIDFamilyName, kQLFontFamilyNameAttribute);
    if (const auto* name = PLCast<PLString>(family)) return PLShare(name);
    design = traits ? traits->value<PLString>(kQLFontUIFontDesignTrait) : nullptr;
  }
  return design ? PLShare(GetUIFontFamilyNameForDesign(design)) : nullptr;
}

// The same face, heavier or lighter; null when that changes nothing or is beyond the axis.
TPLRef<QLFontDescriptor> CreateVariantOnWeightAxis(const TBaseFont& font, const PLDictionary* axis,
                                                   double weight, uint32_t options) {
  const double weightClass = ClassOfWeight(weight);
  if (std::abs(CurrentValue(font, axis) - weightClass) < 0.001) return nullptr;
  if (!IsValueInRangeOfAxis(weightClass, axis)) return nullptr;
  // Starting from the font's full variation keeps its place on the other axes.
  const TPLMutableDictionary variation(font.CopyVariation());
  variation->set(&kWeightAxis, PLNumber::Make(weightClass));
  if (font.HasDerivedOpticalSize()) variation->remove(&kOpticalSizeAxis);  // each copy has its own
  return TPLBase_NEW<QLFontDescriptor>(&font, variation, options & kMatchSystemUIRequest);
}

// The member at the font's own place on the axes that the traits leave alone.
TPLRef<QLFontDescriptor> CreateMemberInPlace(const QLFontDescriptor& member, const TBaseFont& font,
                                             uint32_t changedTraits, uint32_t options) {
  const TBaseFont& face = *member.object.GetBaseFont();
  const auto axes = face.CopyVariationAxes();
  const auto current = face.CopyVariation();
  const TPLMutableDictionary variation(current);
  ForEachKeptAxis(font, changedTraits, [&](const PLDictionary& axis, const PLNumber& tag) {
    // The value moves over in the axis' own units, and just for axes the member has too. On the
    // axes that the mask changes, the member keeps the value it was picked for.
    if (FindAxis(axes, &tag)) variation->set(&tag, PLNumber::Make(CurrentValue(font, &axis)));
  });
  // If the moves end at the variation the member already has, the member itself is shared.
  if (!axes || PLEqual(CreateValidVariation(axes, variation), current)) return PLShare(&member);
  return TPLBase_NEW<QLFontDescriptor>(&face, variation, options & kMatchSystemUIRequest);
}

// As the bold trait says when it is asked for, else what the descriptor asks for or the face has.
double WeightOfVariant(const TBaseFont& font, const PLDictionary* requestedTraits, uint32_t traits,
                       uint32_t mask) {
  // The mask opens the bold bit and the traits give its value: with bold in the mask but not in
  // the traits, a semibold face is looked for as regular. Text style fonts skip this.
  if (mask & kQLTraitBold && !font.IsTextStyleFont()) {
    return traits & kQLTraitBold ? kQLFontWeightBold : kQLFontWeightRegular;
  }
  if (const auto requested = StyleValuesOfTraits(requestedTraits).weight) return float(*requested);
  const TTraitsValues* values = font.CreateTraitsValues();
  return values ? float(values->weight) : 0;
}

}  // namespace

TPLRef<QLFontDescriptor> CreateVariantWithSymbolicTraits(const TBaseFont& face, uint32_t* traits,
                                                         uint32_t mask, const QLFontDescriptor* descriptor) {
  // Kept aside because `*traits` is overwritten below. For an italic face with bold asked and just
  // bold in the mask, it becomes bold and italic.
  const uint32_t current = face.GetSymbolicTraitsInternal(), asked = *traits;
  const bool isSystemUI = descriptor->object.IsSystemUIFont();
  // When nothing inside the mask changes, `*traits` stays as the caller gave it. A system UI font
  // goes on even then.
  if (((asked ^ current) & mask) == 0 && !isSystemUI) return PLShare(descriptor);

  *traits = (asked & mask) | (current & ~mask);
  const PLString* newDesign = nullptr;
  // For the system UI font a change of this bit selects another design's family. The scoring of
  // members ignores the bit, so it couldn't bring the change about.
  if (isSystemUI && (*traits ^ current) & kQLTraitMonospaced) {
    newDesign = *traits & kQLTraitMonospaced ? kQLFontUIFontDesignMonospaced : kQLFontUIFontDesignDefault;
  }
  if (isSystemUI && !newDesign) {
    auto attributes = PLMake<PLMutableDictionary>();
    if (SystemUIFontAttributesForSymbolicTraits(*attributes, asked, mask, descriptor->object)) {
      return TPLBase_NEW<QLFontDescriptor>(attributes.get(), uint32_t(kDescriptorSystemUIRequest));
    }
  }
  *traits &= ~(kQLTraitTightLeading | kQLTraitLooseLeading);

  const auto axes = face.CopyVariationAxes();
  const PLDictionary* weightAxis = FindAxis(axes, &kWeightAxis);
  const auto requested = descriptor->object.CopyAttribute(kIDTraits, kQLFontTraitsAttribute);
  const auto* requestedTraits = PLCast<PLDictionary>(requested);
  auto family = FamilyOfVariant(*descriptor, requestedTraits, newDesign);
  if (!family) family = face.CopyName(kQLFontSyntheticFamilyNameKey);
  if (!family && !weightAxis) return nullptr;

  const uint32_t options = (descriptor->object.Options() & kQLMatchSystemUICopy) |
                           (face.IsInvisible() ? kQLMatchNames : 0u) | (isSystemUI ? kQLMatchSystemUI : 0u);
  const double weight = WeightOfVariant(face, requestedTraits, *traits, mask);
  const TDescriptorSource source;
  const auto members = source.CopyMatchingDescriptorsForFamily(
      family, options, CompareDescriptorsByTraitsAndPrecedenceForSingleFamily);
  *traits &= ~WantedMember::kIgnoredTraits;

  TPLRef<QLFontDescriptor> variant;
  if (members && members->count()) {
    // The grade is a placeholder until the next line, as its place can't be computed without an
    // axis. `axes` must outlive this object, which borrows the grade axis from it.
    WantedMember wanted{face, *traits, mask, weight, FindAxis(axes, &kGradeAxis), 0, {}};
    if (wanted.gradeAxis) wanted.grade = PlaceOnAxis(face, wanted.gradeAxis);
    if (mask & (kQLTraitExpanded | kQLTraitCondensed)) {
      constexpr double kStep = 0.2;  // where faces begin to have these traits
      // Condensed is tested first, so it wins if both bits are set.
      wanted.width = *traits & kQLTraitCondensed ? -kStep : *traits & kQLTraitExpanded ? kStep : 0;
    } else if (const TTraitsValues* own = face.CreateTraitsValues()) {
      // The width isn't up for change, so members are held to the face's own.
      wanted.width = own->width;
    }
    const QLFontDescriptor* member = wanted.findNearestIn(*members);
    const bool isAsWanted = member && !wanted.countWrongTraits(*member->object.GetBaseFont());
    // Moving along the weight axis can supply bold but no other trait, hence the exact test of the
    // mask.
    if (!isAsWanted && !isSystemUI && weightAxis && mask == kQLTraitBold)
      variant = CreateVariantOnWeightAxis(face, weightAxis, weight, options);
    // The nearest member is taken here even if some of its traits are wrong. The system UI font
    // takes a member just when all compared traits fit, and otherwise keeps its descriptor.
    if (!variant && member && !isSystemUI) variant = CreateMemberInPlace(*member, face, mask, options);
    if (!variant) variant = PLShare(isAsWanted ? member : descriptor);
  } else if (weightAxis) {
    // This can give null, for example when the face already has the weight.
    variant = CreateVariantOnWeightAxis(face, weightAxis, weight, options);
  }
  const auto size = descriptor->object.CopyAttribute(kIDSize, kQLFontSizeAttribute);
  return source.CopyFontDescriptorWithOptions(variant, options, PLCast<PLNumber>(size));
}

TPLRef<QLFontDescriptor> CreateVariantMatchingFamily(const TBaseFont& face, const PLString* family) {
  const TTraitsValues* values = face.CreateTraitsValues();
  if (!family || !values) return nullptr;
  const auto members = TDescriptorSource().CopyMatchingDescriptorsForFamily(
      family, 0, CompareDescriptorsByTraitsAndPrecedenceForSingleFamily);
  return TDescriptorSource::CreateVariantWithTraitsMatchingDescriptors(members, *values);
}

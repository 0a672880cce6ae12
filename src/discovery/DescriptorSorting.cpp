/*
 * Puts descriptors into the order in which fonts are listed and takes out faces that occur twice.
 * The comparison functions choose a DescriptorOrder and lead to CompareFonts, which tries one
 * criterion after the other and stops at the first that differs. CreateSortedArray applies such a
 * function to a copy of an array. The filter for duplicates sorts in the default order first,
 * which settles which of several equal faces is the one to stay.
 */
#include "discovery/DescriptorSorting.h"

#include <quillet/QLFont.h>

#include <cmath>
#include <unordered_set>

#include "core/Algorithms.h"
#include "core/Strings.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "faces/FontVariation.h"
#include "platform/plinth/PLText.h"

namespace {

int Ascending(auto a, auto b) { return a < b ? -1 : a > b ? 1 : 0; }

TPLRef<PLString> NameOf(const TBaseFont& font, const PLString* key, bool localized) {
  return localized ? font.CopyLocalizedName(key, nullptr, nullptr) : font.CopyName(key);
}

TPLRef<PLString> DisplayNameOf(const TDescriptor& descriptor, bool localized) {
  TPLRef<const PLObject> name;
  // A localized name may be missing, and then the plain one takes its place, so that a descriptor
  // isn't compared without a name if it has one.
  if (localized) name = descriptor.CopyAttribute(kIDDisplayName, kQLFontDisplayNameAttribute, nullptr);
  if (!name) name = descriptor.CopyAttribute(kIDDisplayName, kQLFontDisplayNameAttribute);
  return PLShare(PLCast<PLString>(name));
}

int CompareFamilyNames(const PLString* a, const PLString* b) {
  return TDescriptorSource::CompareFamilyNames(a, b, nullptr);
}

// Interface fonts come first even when they are also invisible, as that question is asked first.
int Precedence(const TBaseFont& font) { return font.IsSystemUI() ? 0 : font.IsInvisible() ? 2 : 1; }

// Faces for text, then decorative and script ones, symbols, and those without a class.
int PlaceOfClass(uint32_t traits) {
  // The shift leaves only the class number. A class of 8 gives 1, one of 9 gives 2, 12 gives 3,
  // and both 0 and 13 give 999 and so come last.
  const uint32_t stylisticClass = traits >> kQLTraitClassShift;
  if (stylisticClass == 0 || stylisticClass > 12) return 999;
  return stylisticClass <= 8 ? 1 : stylisticClass <= 11 ? 2 : 3;
}

// The size set in the variation counts, or else the default of the axis. Fonts without such an
// axis give 0 and come before those with a positive size.
double GetOpticalSize(const TBaseFont& font) {
  const auto axis = font.CopyOpticalSizeAxis();
  if (!axis) return 0;
  const auto variation = font.CopyVariation();
  const auto size = variation ? PLDoubleOf(variation->value(&kOpticalSizeAxis)) : std::nullopt;
  return size ? *size : AxisNumber(axis, kQLFontVariationAxisDefaultValueKey);
}

// "W3" and "Weight 300" are listed by their numbers, so from light to heavy.
bool HasNumberedStyle(const TBaseFont& font, bool localized) {
  const auto style = NameOf(font, kQLFontStyleNameKey, localized);
  const auto* digits = PLCharacterSetGetPredefined(PLPredefinedSet::DecimalDigit);
  return style &&
         PLStringFindCharacterFromSet(style, digits, {0, style->length()}, 0).location != kPLNotFound;
}

TTraitsValues TraitsOf(const TBaseFont& font) {
  const TTraitsValues* values = font.CreateTraitsValues();
  return values ? *values : TTraitsValues();
}

int CompareTraitsValues(const TBaseFont& a, const TTraitsValues& left, const TBaseFont& b,
                        const TTraitsValues& right, DescriptorOrder order) {
  // What is farther from zero comes later: a width of 0 stands before one of 0.2, and before one
  // of -0.2 too.
  const auto isFromZero = [](double left, double right) { return std::abs(left) > std::abs(right) ? 1 : -1; };

  if (std::abs(left.width - right.width) >= kSameTrait) return isFromZero(left.width, right.width);
  if (std::abs(left.weight - right.weight) >= kSameTrait) {
    // Numbers decide only when both styles have them. If one is "W3" and the other "Light",
    // regular still comes first.
    const bool regularFirst =
        order.regularFirst && !(HasNumberedStyle(a, order.localized) && HasNumberedStyle(b, order.localized));
    // Lifts each weight except regular by 10. Weights of -0.4, 0 and 0.4 become 9.6, 0 and 10.4,
    // so the order is regular, light, bold; without the lift it would be light, regular, bold.
    const auto place = [&](double weight) {
      return regularFirst && std::abs(weight) >= kSameTrait ? weight + 10 : weight;
    };
    return place(left.weight) > place(right.weight) ? 1 : -1;
  }
  if (std::abs(left.slant - right.slant) >= kSameTrait) return isFromZero(left.slant, right.slant);
  return 0;
}

int CompareFonts(const TBaseFont& a, const TBaseFont& b, DescriptorOrder order) {
  const auto byName = [&](const PLString* key, const auto& compare) {
    return compare(NameOf(a, key, order.localized), NameOf(b, key, order.localized));
  };
  // Family names are compared only together with precedence. Within one family they would cost
  // time and decide nothing.
  if (order.precedence) {
    if (const int result = Ascending(Precedence(a), Precedence(b))) return result;
    if (const int result = byName(kQLFontFamilyNameKey, CompareFamilyNames)) return result;
  }
  if (const int result = Ascending(a.GetType(), b.GetType())) return result;

  // Style and class have their own places below.
  constexpr uint32_t kOthers =
      ~(kQLTraitItalic | kQLTraitBold | kQLTraitExpanded | kQLTraitCondensed | kQLTraitClassMask);
  // Most members of a family differ in width, weight or slant, and then their files stay closed.
  const auto listedA = a.GetListedTraits(), listedB = b.GetListedTraits();
  // A shortcut that must not change the outcome. The full comparison looks at the other symbolic
  // bits before width, weight and slant, so listed values may decide early only when both fonts
  // have them and those bits agree. The XOR shows the bits that differ.
  if (listedA && listedB && !((listedA->symbolic ^ listedB->symbolic) & kOthers)) {
    if (const int result = CompareTraitsValues(a, *listedA, b, *listedB, order)) return result;
  }
  const uint32_t traitsOfA = a.GetSymbolicTraitsInternal(), traitsOfB = b.GetSymbolicTraitsInternal();
  if (const int result = Ascending(traitsOfA & kOthers, traitsOfB & kOthers)) return result;
  if (const int result = CompareTraitsValues(a, TraitsOf(a), b, TraitsOf(b), order)) return result;
  if (const int result = Ascending(PlaceOfClass(traitsOfA), PlaceOfClass(traitsOfB))) return result;
  if (const int result = Ascending(GetOpticalSize(a), GetOpticalSize(b))) return result;
  if (const int result = byName(kQLFontFullNameKey, StringCompare)) return result;
  // The arguments are swapped on purpose: the higher priority comes first.
  return Ascending(uint32_t(b.GetPriority()), uint32_t(a.GetPriority()));
}

}  // namespace

int CompareLocalizedDescriptorsByTraitsAndPrecedence(PLTypeRef a, PLTypeRef b, DescriptorOrder order) {
  const auto *left = PLCast<QLFontDescriptor>(a), *right = PLCast<QLFontDescriptor>(b);
  // Elements that are no descriptors count as equal to anything, so they give the sort no order of
  // their own.
  if (!left || !right || left == right) return 0;
  // Traits can be compared only if both sides have a font. If one lacks it, both are judged by
  // their display names.
  const TBaseFont *fontOfA = left->object.GetBaseFont(), *fontOfB = right->object.GetBaseFont();
  if (fontOfA && fontOfB) return CompareFonts(*fontOfA, *fontOfB, order);
  return CompareFamilyNames(DisplayNameOf(left->object, order.localized),
                            DisplayNameOf(right->object, order.localized));
}

int CompareDescriptorsByTraitsAndPrecedence(PLTypeRef a, PLTypeRef b, void*) {
  return CompareLocalizedDescriptorsByTraitsAndPrecedence(a, b, {});
}

int CompareDescriptorsByTraitsAndPrecedenceForSingleFamily(PLTypeRef a, PLTypeRef b, void*) {
  return CompareLocalizedDescriptorsByTraitsAndPrecedence(a, b, {.precedence = false});
}

// Swaps only the default function. Any other, null included, is returned as it came.
PLComparison WithinFamily(PLComparison compare) {
  return compare == CompareDescriptorsByTraitsAndPrecedence
             ? CompareDescriptorsByTraitsAndPrecedenceForSingleFamily
             : compare;
}

TPLRef<PLArray> CreateSortedArray(const PLArray* descriptors, PLComparison compare) {
  // With nothing to sort, the array itself is shared, so a caller must not take the result for a
  // copy of its own.
  if (!descriptors || !compare || descriptors->count() < 2) return PLShare(descriptors);
  auto sorted = PLMake<PLMutableArray>(descriptors);
  sorted->sort([&](PLTypeRef a, PLTypeRef b) { return compare(a, b, nullptr); });
  return sorted;
}

// --- Duplicates

namespace {

struct FaceAtVariation {
  TPLRef<const PLObject> postScriptName;
  TPLRef<const PLObject> variation;

  friend bool operator==(const FaceAtVariation& a, const FaceAtVariation& b) {
    return PLEqual(a.postScriptName, b.postScriptName) && PLEqual(a.variation, b.variation);
  }
  struct Hash {
    // Variations of one face share a hash and are told apart by operator==. This keeps the rule
    // that equal keys have equal hashes.
    size_t operator()(const FaceAtVariation& face) const { return PLHash(face.postScriptName); }
  };
};

}  // namespace

TPLRef<PLArray> CreateDescriptorArrayFilteringDuplicates(const PLArray* descriptors, PLComparison compare) {
  const auto sorted = CreateSortedArray(descriptors, CompareDescriptorsByTraitsAndPrecedence);
  if (!sorted) return nullptr;
  std::unordered_set<FaceAtVariation, FaceAtVariation::Hash> seen;
  auto unique = PLMake<PLMutableArray>();
  for (PLTypeRef value : *sorted) {
    const auto* descriptor = PLCast<QLFontDescriptor>(value);
    const TBaseFont* font = BaseFontOf(descriptor);
    // A descriptor without a font can't be compared with others, so it stays each time it occurs.
    // For the rest, second is false when the same name and variation were seen before.
    if (!font || seen.insert({PLShare(font->GetPostScriptName()), font->CopyVariation()}).second) {
      unique->append(value);
    }
  }
  // The faces are in the default order already and need no second sort for it. A null function
  // leaves them in that order as well.
  return compare == CompareDescriptorsByTraitsAndPrecedence ? unique : CreateSortedArray(unique, compare);
}

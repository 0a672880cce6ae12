// From the components of a splice dictionary to their descriptors.
#include "discovery/MatchingRequest.h"
#include "uifonts/spliced/SplicedFonts.h"
#include "uifonts/spliced/TSplicedFont.h"
#include "uifonts/spliced/TTenuousComponentFont.h"

namespace {

// Gathers what the splice says about all of its components, so that it is read once per cascade
// list and not once per component.
uint32_t FlagsOfSplice(const TSplicedFontDict& splice) {
  uint32_t flags = 0;
  if (splice.GetMetrics()) flags |= kSpliceHasMetrics;
  if (splice.IsInvisibleSplice()) flags |= kSpliceIsInvisible;
  if (splice.ComponentHasVariations()) flags |= kComponentHasVariations;
  if (splice.ComponentHasOpticalSizeAxis()) flags |= kComponentHasOpticalSizeAxis;
  if (splice.Value<PLString>(kFOLanguageKey)) flags |= kSpliceHasLanguage;
  // An override hides the ratio, so the two flags are never set together. MakeSpliceDescriptor
  // writes the keys by the same rule.
  if (splice.Number(kFOLineSpacingOverrideKey)) {
    flags |= kSpliceOverridesLineSpacing;
  } else if (splice.Number(kFOLanguageAwareLineHeightRatioKey)) {
    flags |= kSpliceHasLineHeightRatio;
  }
  if (splice.IsTextStyle()) flags |= kSpliceIsTextStyle;
  if (splice.IsTextStyle() || splice.GetDesign()) flags |= kComponentIsNamedBySplice;
  return flags;
}

// Starts from the flags of the splice and adds those of the component; none is taken away.
uint32_t FlagsOfLazyComponent(const PLDictionary& component, const TSplicedFontDict& splice, uint32_t flags) {
  if (component.value<PLNumber>(kFOOpticalSize)) {
    flags |= kComponentIsOptical;
    if (splice.IsSystemUISplice()) flags |= kComponentIsSystemUI | kComponentIsNamedBySplice;
  }
  if (component.contains(kFOGlyphHAdvancesPerAltFontKey) || component.contains(kFOGlyphHAdvancesOverrideKey))
    flags |= kComponentOverridesAdvances;
  if (component.value<PLCharacterSet>(kFOUnicodeRangeKey)) flags |= kComponentHasRange;
  if (component.value<PLCharacterSet>(kFOUnicodeCharSetKey)) flags |= kComponentHasCharacterSet;
  if (component.value<PLString>(kFOUnicodeCharSetTrimKey)) flags |= kComponentIsTrimmed;
  if (component.value<PLNumber>(kFOCapHeightKey)) flags |= kComponentHasCapHeight;
  // What the splice says about variations comes first. The component's own optical size axis is
  // looked at only if the splice has no variations and the component has.
  if (!(flags & kComponentHasVariations) && PLIsTrue(component.value(kFOHasVariationsKey))) {
    flags |= kComponentHasVariations;
    if (PLIsTrue(component.value(kFOHasOpticalSizeAxisKey))) flags |= kComponentHasOpticalSizeAxis;
  }
  return flags;
}

TPLRef<QLFontDescriptor> CreateComponent(const PLDictionary& component, const TSplicedFontDict& splice,
                                         uint32_t flags) {
  // A component with components is itself a splice. It is used as such only if it yields an
  // optical font; otherwise it goes on by its name like any other.
  if (component.contains(kFOComponentsKey)) {
    auto nested = CreateSplicedFontFromStash(&component);
    if (nested && BaseFontOf(nested)->IsOpticalFont()) return nested;
  }
  const auto* name = component.value<PLString>(kFOFontNameKey);
  if (!name) return nullptr;
  // Components of an invisible splice aren't looked up here. They get a font made from the
  // dictionary alone, with the flags recording what it contains.
  if (flags & kSpliceIsInvisible) {
    const auto font =
        PLMake<TTenuousComponentFont>(&component, splice, FlagsOfLazyComponent(component, splice, flags));
    return TPLBase_NEW<QLFontDescriptor>(font.get(), uint32_t(kDescriptorSystemUI));
  }
  auto found = CopyComponentFontDescriptor(name, component.value<PLURL>(kFOURLKey),
                                           kQLMatchNoActivation | kQLMatchSystemFirst);
  const TBaseFont* physical = BaseFontOf(found);
  // A font that isn't found is dropped, and the cascade goes on without it.
  if (!physical) return nullptr;
  // A single entry must be the name, which was found above. Nothing then changes the physical
  // font, so its own descriptor will do, unless the splice has metrics.
  if (!(flags & kSpliceHasMetrics) && component.count() == 1) return found;
  return TPLBase_NEW<QLFontDescriptor>(PLMake<TComponentFont>(*physical, &component, splice.Get()).get());
}

}  // namespace

TPLRef<PLArray> CreateCascadeList(const TSplicedFontDict& splice) {
  // Dictionaries may name each other, or themselves, as components.
  constexpr int kDeepest = 8;
  // A nested component can lead back here through CreateSplicedFontFromStash, which has no
  // parameter for the depth. Each thread counts its own. The outermost list runs at depth 0 and
  // the deepest at 7; at 8 a component gets no list, which ends a cycle.
  static thread_local int depth = 0;
  const auto* components = splice.Value<PLArray>(kFOComponentsKey);
  if (!components || depth >= kDeepest) return nullptr;

  const uint32_t flags = FlagsOfSplice(splice);
  const auto descriptors = PLMake<PLMutableArray>();
  ++depth;
  for (PLTypeRef element : *components) {
    // Elements that aren't dictionaries are skipped, as are components that yield no descriptor.
    // The others keep their order.
    const auto* component = PLCast<PLDictionary>(element);
    if (const auto descriptor = component ? CreateComponent(*component, splice, flags) : nullptr)
      descriptors->append(descriptor.get());
  }
  // Balances the increment before the loop; a return in between would leave the count too high for
  // this thread.
  --depth;
  // No usable component gives null, the same as no components at all, so callers never get an
  // empty list.
  return descriptors->count() ? PLArrayImmutableCopy(descriptors) : nullptr;
}

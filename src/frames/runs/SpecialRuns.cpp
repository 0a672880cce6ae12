#include "frames/runs/SpecialRuns.h"

#include <quillet/QLStringAttributes.h>

#include "frames/runs/TDelegateRun.h"
#include "frames/runs/TEmojiImageRun.h"
#include "frames/runs/TMetricsDelegateRun.h"
#include "frames/runs/TRubyRun.h"
#include "frames/runs/TTateChuYokoRun.h"
#include "frames/runs/TTextEncapsulationRun.h"

TPLRef<QLRun> CreateSpecialRun(const QLRun& object, bool vertical) {
  const TRun& run = object.run();
  const TAttributes& attributes = run.attributes;
  if (attributes.Has(TAttributes::kHasRunDelegate)) return PLMake<QLDelegateRun>(run);
  if (attributes.Has(TAttributes::kHasImageProvider)) return PLMake<QLEmojiImageRun>(run);
  if (attributes.Has(TAttributes::kHasMetricsDelegate)) return PLMake<QLMetricsDelegateRun>(run);
  if (attributes.Has(TAttributes::kHasRuby)) return CreateRubyRun(object, vertical);
  if (attributes.Has(TAttributes::kHorizontalInVertical)) return CreateTateChuYokoRun(object);
  if (attributes.Has(TAttributes::kHasEncapsulation)) return PLMake<QLTextEncapsulationRun>(run);
  return nullptr;
}

TPLRef<QLRun> CreateTateChuYokoRun(const QLRun& run) { return PLMake<QLTateChuYokoRun>(run.run()); }
TPLRef<QLRun> CreateRubyRun(const QLRun& run, bool vertical) {
  return PLMake<QLRubyRun>(run.run(), vertical);
}

TPLRef<PLDictionary> CopyAttributesForInsertedText(const TAttributes& attributes) {
  using A = TAttributes;
  constexpr auto kOfOwnText =
      A::Presence(A::kHasRunDelegate | A::kHasMetricsDelegate | A::kHasImageProvider | A::kHasRuby |
                  A::kHasEncapsulation | A::kHasImposedGlyph | A::kHasGlyphInfo);
  if (!attributes.Has(kOfOwnText)) return nullptr;
  const auto plain = PLMake<PLMutableDictionary>(attributes.ParsedDictionary());
  for (const PLString* key :
       {kQLRunDelegateAttributeName, kQLRunMetricsDelegateAttributeName, kQLEmojiImageProviderAttributeName,
        kQLAdaptiveImageProviderAttributeName, kQLRubyAnnotationAttributeName,
        kQLTextEncapsulationAttributeName, KXTextEncapsulationAttributeName, kQLGlyphInfoAttributeName,
        kQLImposedGlyphAttributeName})
    plain->remove(key);
  if (attributes.verticalForms) plain->set(kQLVerticalFormsAttributeName, kPLBooleanTrue);
  return plain;
}

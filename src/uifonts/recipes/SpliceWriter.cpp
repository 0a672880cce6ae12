/*
 * Writes the parts of splice dictionaries: names, metrics, components and variation info. Recipes
 * chain the calls on a writer, whose entries become the splice, its metrics or one component, and
 * a finished writer is nested in another through its dictionary. Components are collected in one
 * array in the order of the calls. Variation info comes from the font registry and is kept in a
 * table shared by all threads, under a lock, until the installed fonts change.
 */
#include "uifonts/recipes/SpliceWriter.h"

#include <quillet/QLFontDescriptor.h>

#include <mutex>

#include "core/Collections.h"
#include "core/Generations.h"
#include "discovery/names/SystemFontTable.h"
#include "faces/FontVariation.h"
#include "platform/faceledger/FaceLedger.h"
#include "uifonts/ExternalNames.h"
#include "uifonts/spliced/TallLines.h"

// --- Names

SpliceWriter& SpliceWriter::addNames(const PLString* family, const PLString* style, const PLString* name) {
  using enum SpliceNameID;
  // The PostScript name also serves as the unique and the compatible full name, while the full
  // name is derived from it.
  return addNames(
      name, family,
      {{Style, style}, {Full, FullNameForSynthetic(name)}, {Unique, name}, {CompatibleFull, name}});
}

SpliceWriter& SpliceWriter::addNames(const PLString* name, const PLString* family,
                                     std::initializer_list<std::pair<SpliceNameID, const PLString*>> others) {
  const TPLMutableArray names;
  const auto add = [&](SpliceNameID id, const PLString* text) {
    // The IDs are written as decimal strings, so Family becomes "1" and CompatibleFull "18".
    names->append(PLDictionary::Make(
        {{kFOTypeKey, PLString::MakeASCII(std::to_string(int(id)))}, {kFOStringKey, text}}));
  };
  add(SpliceNameID::Family, family);
  for (const auto& [id, text] : others) add(id, text);
  add(SpliceNameID::Trademark, PLSTR("Kestrel Inc."));
  return set(kFOFontNameKey, name)
      .set(kFOFontFamilyNameKey, family)
      .set(kFOFontVersionKey, PLSTR("1.0"))
      .set(kFOFontNamesArrayKey, names);
}

TPLRef<PLString> makeStyleName(TLocalTrait index, const char* prefix) {
  // The space belongs to the prefix and goes away with it: "Condensed" and bold italic give
  // "Condensed Bold Italic", no prefix gives "Bold Italic".
  return PLFormat("%s%s%s%s", prefix ? prefix : "", prefix ? " " : "", WeightWord(index.weight),
                  index.isItalic() ? " Italic" : "");
}

TPLRef<PLString> NameWithGrade(const PLString* name, uint32_t grade) {
  // A grade of 0 leaves the name as it is; a grade of 400 turns ".ZRMono-Bold" into
  // ".ZRMono-BoldG400".
  return grade ? PLFormat("%@G%u", name, grade) : PLShare(name);
}

// --- Metrics

SpliceWriter MetricsOf(TLocalTrait index, TLeading leading) {
  SpliceWriter metrics;
  metrics.set(kFOWeightClassKey, PLFormat("w%u", uint32_t(index.weight)));
  if (index.isItalic()) metrics.set(kFOItalicAngleKey, PLSTR("12.5"));
  // Standard leading is expressed by the absence of both keys.
  if (leading != TLeading::Standard)
    metrics.set(leading == TLeading::Short ? kFOShortTraitKey : kFOTallTraitKey, PLSTR("1"));
  return metrics;
}

// --- Components

SpliceWriter& SpliceWriter::addComponent(const SpliceWriter& component) {
  // The array enters the dictionary with the first component, so a splice without components has
  // no such key. Later calls only append.
  if (!fComponents) set(kFOComponentsKey, fComponents = PLMake<PLMutableArray>());
  fComponents->append(component.dictionary());
  return *this;
}

SpliceWriter ComponentNamed(const PLString* name) {
  SpliceWriter component;
  component.set(kFOFontNameKey, name);
  return component;
}

SpliceWriter OpticalComponent::write() const {
  const ReportedMetrics& metrics = font.metrics;
  SpliceWriter component = ComponentNamed(font.postScriptName);
  component.setNumber(kFOOpticalSize, opticalSize);
  // The optical size is a divisor below, so it must not be 0; without a line height the font keeps
  // its own leading.
  if (lineHeight > 0 && opticalSize > 0) {
    // Compares enum values, so it depends on the body types lying between these two constants.
    const bool isBody = type >= kQLUIFontEmphasizedBody && type <= kQLUIFontItalicBody;
    const bool needsMore =
        (isBody || leading == TLeading::Short) && DetermineLanguageSpecificParameters().isCJK;
    // The line height in font units less what ascender and descender already fill, the descender
    // being negative. With 1000 units per em, 950 and -250, a height of 25 points at size 20 gives
    // 1250 - 1200 = 50, or 51 where CJK needs more.
    component.setNumber(kFOComponentLeadingOverride, lineHeight * metrics.unitsPerEm / opticalSize -
                                                         (metrics.ascender - metrics.descender) +
                                                         (needsMore ? 1 : 0));
  }
  if (metrics.capHeight) component.setInteger(kFOCapHeightKey, metrics.capHeight);
  if (const SystemFont* typed = SystemFontOfType(type)) {
    const PLString* style = &typed->textStyle;
    component.set(kQLFontDescriptorTextStyleAttribute,
                  variableSize ? PLFormat("%@-%@", style, variableSize) : PLShare(style));
  }
  return component;
}

// --- Variations

namespace {

TPLRef<PLDictionary> AskRegistryForVariationInfo(const PLString* name) {
  const auto url = XTCopyFontWithName(name, kXTScopeAll, kXTPreferSystemFonts | kXTPostScriptNameOnly);
  const auto properties =
      url ? XTCopyPropertiesForFont(url, GetVariationPropertyKeys(), kXTScopeAll) : nullptr;
  // A font without axes isn't variable and ends up as null, as does a name that isn't found.
  const auto* axes = properties ? properties->value<PLArray>(kQLFontVariationAxesAttribute) : nullptr;
  const auto variation =
      axes ? CreateValidVariation(axes, properties->value(kQLFontVariationAttribute)) : nullptr;
  // All four entries are written or none, so a splice never gets axes without a variation.
  if (!variation) return nullptr;
  SpliceWriter info;
  info.set(kFOVariationAxesKey, axes)
      .set(kFOVariationsKey, variation)
      .set(kFOFontURLKey, url)
      .set(kFOFontPathKey, PLString::MakeUTF8(url->path()));
  return PLShare(info.dictionary());
}

// Kept until fonts change: another installed font may then stand for the name.
TPLRef<PLDictionary> CopyVariationInfo(const PLString* name) {
  static constinit std::mutex sVariationPropertiesLock;
  static constinit uint32_t generation = 0;
  static auto& known = *new PLMutableDictionary;
  // Held during the question to the registry too, so two threads don't ask for the same name at
  // once.
  const std::lock_guard lock(sVariationPropertiesLock);
  // The generation is stored before the registry is asked. Should fonts change in the meantime,
  // the next call sees a newer generation and drops the answer.
  if (const uint32_t now = TGenerationSeed::Current(); std::exchange(generation, now) != now)
    known.removeAll();
  if (const auto* info = known.value<PLDictionary>(name)) return PLShare(info);
  auto info = AskRegistryForVariationInfo(name);
  // Failures aren't kept, so a name without variation info is asked for again each time.
  if (info) known.set(name, info);
  return info;
}

}  // namespace

SpliceWriter& SpliceWriter::addVariationInfo(const PLString* postScriptName) {
  // For a font without variation info the splice stays as it was.
  if (const auto info = CopyVariationInfo(postScriptName))
    SetValuesToDictionaryFromDictionary(*fEntries, info);
  return *this;
}

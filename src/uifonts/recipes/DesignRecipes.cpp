// The system fonts of a design at a weight.
#include "uifonts/recipes/Recipes.h"
#include "uifonts/recipes/TrimSets.h"

namespace {

class DesignRecipe {
 public:
  explicit DesignRecipe(const SpliceRequest& request)
      : fRequest(request), fFont(request.font), fWidth(request.wishes.width) {}

  SpliceWriter write();

 private:
  void writeDefault();
  void writeCompact();
  void writeCore();
  void writeCondensed(SystemFamily family, const TFontTable& table);
  void writeRounded(const PLString* design, const TFontTable& table);
  void writeSoft(const PLString* design, const TFontTable& table);
  void writeSerif();
  void writeMonospaced();

  void pose(SystemFamily family, const PLString* design, const SpliceWriter& metrics,
            const char* stylePrefix = nullptr);
  void addOpticalSizeComponents(TFontInfo font, std::initializer_list<double> sizes, const PLString* trimKey);
  void addPlainComponent(const PLString* name);

  SpliceWriter metrics() const { return MetricsOf(fFont.fontIndex); }
  const PLString* trimKey() const { return GetLocalizedTrimSetKey(fRequest.wishes.language).key; }

  // The font may be heavier than its name and traits say.
  TLocalTrait index() const { return WithLeastWeight(LegibleIndex(fFont.fontIndex, fRequest)); }
  TLocalTrait roundedIndex() const {
    return fRequest.wantsBolderText() ? LegibleIndex(fFont.fontIndex, fRequest) : index();
  }
  TFontInfo graded(TFontInfo font, bool hasGrades) const {
    if (hasGrades) font.postScriptName = NameWithGrade(font.postScriptName, fRequest.grade);
    return font;
  }

  // The sizes from which on the display cut and the text cut serve.
  static constexpr std::initializer_list<double> kDisplayAndText = {28, 0};

  const SpliceRequest& fRequest;
  const SystemFont& fFont;
  const PLNumber* const fWidth;
  SpliceWriter fSplice;
};

SpliceWriter DesignRecipe::write() {
  // clang-format off
  switch (fFont.family) {
    case SystemFamily::Compact:        writeCompact(); break;
    case SystemFamily::Core:           writeCore(); break;
    case SystemFamily::Condensed:      writeCondensed(SystemFamily::Default, kFontInfoSemiCondensed); break;
    case SystemFamily::CoreCondensed:  writeCondensed(SystemFamily::Core, kFontInfoCoreSemiCondensed); break;
    case SystemFamily::Rounded:        writeRounded(kQLFontUIFontDesignRounded, kFontProRounded); break;
    case SystemFamily::CompactRounded: writeRounded(kQLFontUIFontDesignCompactRounded, kFontCompactRounded); break;
    case SystemFamily::Soft:           writeSoft(kQLFontUIFontDesignSoft, kFontSoftPro); break;
    case SystemFamily::CompactSoft:    writeSoft(kQLFontUIFontDesignCompactSoft, kFontSoftCompact); break;
    case SystemFamily::Serif:          writeSerif(); break;
    case SystemFamily::Monospaced:     writeMonospaced(); break;
    default:                           writeDefault(); break;
  }
  // clang-format on
  return fSplice;
}

void DesignRecipe::writeDefault() {
  pose(SystemFamily::Default, kQLFontUIFontDesignDefault, metrics().set(kFOWidthKey, fWidth));
  if (PLEqual(fRequest.wishes.design, kQLFontUIFontDesignSoft)) {
    fSplice.set(kQLFontUIFontDesignTrait, kQLFontUIFontDesignSoft)
        .mark(kFOHasVariationsKey)
        .mark(kFOHasOpticalSizeAxisKey);
    return addPlainComponent(graded(kFontSoftPro[{index().weight}], true).postScriptName);
  }
  const TLocalTrait chosen = fFont.isAlwaysLight() ? LegibleIndex(fFont.fontIndex, fRequest) : index();
  addOpticalSizeComponents(graded(ZRFontForWidth(chosen, fWidth), chosen.weight != TWeight::Black),
                           kDisplayAndText, trimKey());
}

void DesignRecipe::writeCompact() {
  pose(SystemFamily::Compact, kQLFontUIFontDesignCompact, metrics());
  addOpticalSizeComponents(graded(kFont2XCompact[index()], index() != TLocalTrait{TWeight::Black}),
                           kDisplayAndText, nullptr);
}

void DesignRecipe::writeCore() {
  pose(SystemFamily::Core, kQLFontUIFontDesignCore, metrics().set(kFOWidthKey, fWidth));
  addOpticalSizeComponents(graded(ZRFontForWidth(index(), fWidth), index() != TLocalTrait{TWeight::Black}),
                           kDisplayAndText, trimKey());
}

void DesignRecipe::writeCondensed(SystemFamily family, const TFontTable& table) {
  pose(family, nullptr, metrics().setNumber(kFOWidthKey, fFont.width()), "Condensed");
  fSplice.setNumber(kQLFontWidthTrait, fFont.width());
  addOpticalSizeComponents(graded(table[index()], index().weight != TWeight::Black), kDisplayAndText,
                           nullptr);
}

void DesignRecipe::writeRounded(const PLString* design, const TFontTable& table) {
  pose(fFont.family, design, metrics());
  fSplice.set(kQLFontDescriptorTextStyleAttribute, &fFont.textStyle).mark(kFOHasVariationsKey);
  addPlainComponent(table[roundedIndex()].postScriptName);
}

void DesignRecipe::writeSoft(const PLString* design, const TFontTable& table) {
  pose(fFont.family, design, metrics());
  addPlainComponent(graded(table[roundedIndex()], true).postScriptName);
}

void DesignRecipe::writeSerif() {
  pose(SystemFamily::Serif, kQLFontUIFontDesignSerif, metrics());
  const TWeight weight = index().weight;
  addOpticalSizeComponents(graded(kFontSerif[index()], weight <= TWeight::Regular || weight == TWeight::Bold),
                           {0}, nullptr);
}

void DesignRecipe::writeMonospaced() {
  pose(SystemFamily::Monospaced, kQLFontUIFontDesignMonospaced,
       metrics().set(kFOIsFixedPitchKey, PLSTR("1")));
  const auto name = kFontMono[index()].postScriptName;
  fSplice.set(kFOLanguagePropertiesCacheKey, &fFont.name)
      .mark(kFOHasVariationsKey)
      .addVariationInfo(name)
      .addComponent(ComponentNamed(name));
}

// What the font says of itself.
void DesignRecipe::pose(SystemFamily family, const PLString* design, const SpliceWriter& metrics,
                        const char* stylePrefix) {
  fSplice.addNames(FamilyName(family), makeStyleName(fFont.fontIndex, stylePrefix), &fFont.name)
      .setMetrics(metrics)
      .set(kQLFontUIFontDesignTrait, design)
      .set(kFOLanguagePropertiesCacheKey, FamilyName(family));
  AddLegibility(fSplice, fRequest);
}

void DesignRecipe::addOpticalSizeComponents(TFontInfo font, std::initializer_list<double> sizes,
                                            const PLString* trimKey) {
  fSplice.mark(kFOHasVariationsKey).mark(kFOHasOpticalSizeAxisKey).addVariationInfo(font.postScriptName);
  for (const double size : sizes) {
    fSplice.addComponent(
        OpticalComponent{font, size, fFont.type}.write().set(kFOUnicodeCharSetTrimKey, trimKey));
  }
}

// The rounded and soft designs keep their own brackets and numbers in Chinese and Japanese text.
void DesignRecipe::addPlainComponent(const PLString* name) {
  const auto [key, kind] = GetLocalizedTrimSetKey(fRequest.wishes.language);
  fSplice.addComponent(ComponentNamed(name).set(kFOUnicodeCharSetTrimKey,
                                                kind & (kTrimArabic | kTrimHindi) ? key : PLSTR("text")));
}

}  // namespace

SpliceWriter WriteDesignSplice(const SpliceRequest& request) { return DesignRecipe(request).write(); }

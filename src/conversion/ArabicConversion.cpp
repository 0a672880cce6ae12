// A morph chain for fonts that have Arabic presentation forms and nothing that leads to them: joining, then
// ligatures of letters, then those with marks.
#include "conversion/ArabicPresentationForms.h"
#include "conversion/MorxContextualSubtableBuilder.h"
#include "conversion/MorxLigatureSubtableBuilder.h"
#include "conversion/MorxTableBuilder.h"
#include "faces/TBaseFont.h"

namespace {

constexpr uint16_t kPresentationFormsFeature = 1000;  // a private type
// The 1 also becomes the default flags of the chain and the flag of its one feature, so the
// subtables are on by default.
constexpr MorxSubtableOptions kPresentationFormsOptions{MorxSubtable::kDescending, 1};

// They may stand between the letters of a ligature.
constexpr std::u16string_view kArabicVowelMarks =
    u"\u064B\u064C\u064D\u064E\u064F\u0650\u0651\u0652\u0653\u0654\u0655\u0670";

// Those that the font has.
GlyphList GlyphsOfCharacters(const TBaseFont& font, std::u16string_view characters) {
  GlyphList glyphs(characters.size());
  font.GetGlyphsForCharacters(characters.data(), glyphs.data(), std::ssize(characters));
  // Glyph 0 stands for a missing character. From here on places no longer match those of the
  // characters, and callers can tell only from the size that something was missing.
  std::erase(glyphs, 0);
  return glyphs;
}

TPLRef<PLData> CreateLookupTableFromCharacterSwashes(const TBaseFont& font,
                                                     std::span<const ArabicPresentationForms::Pair> pairs,
                                                     CoverageBitmap& bitmap) {
  GlyphTableBuilder table(size_t(font.GetGlyphCount()), &bitmap);
  for (const auto [from, to] : pairs) {
    const GlyphList glyphs = GlyphsOfCharacters(font, std::u16string{from, to});
    // With fewer than two glyphs the font lacks the letter or its form, and the letter gets no
    // entry.
    if (glyphs.size() == 2) table.Add(glyphs[0], glyphs[1]);
  }
  return table.CreateLookupTable();
}

void AddLigInputForCharacters(LigInputs& inputs, const TBaseFont& font, char16_t ligature,
                              const std::u16string& components) {
  const GlyphList glyphs = GlyphsOfCharacters(font, ligature + components);
  // Two components and their ligature are three characters, so two glyphs or fewer mean that one
  // is missing. This check has to come before glyphs[0] is taken for the ligature: if that had no
  // glyph, a component would stand there.
  if (glyphs.size() <= components.size()) return;
  // Drops a ligature if the font draws one of its components with the same glyph, or if a
  // component's glyph number is not below the glyph count.
  const auto isUnfit = [&](uint16_t glyph) { return glyph == glyphs[0] || glyph >= font.GetGlyphCount(); };
  if (std::none_of(glyphs.begin() + 1, glyphs.end(), isUnfit))
    inputs.push_back({{glyphs.begin() + 1, glyphs.end()}, glyphs[0]});
}

}  // namespace

bool MorxContextualSubtableBuilder::FromArabicPresentationForms(const TBaseFont& font,
                                                                MorxSubtableOptions options) {
  From(size_t(font.GetGlyphCount()), options, MorxSubtable::Type::Contextual);
  const ArabicPresentationForms& forms = ArabicPresentationForms::Get();
  const auto tableOf = [&](std::span<const ArabicPresentationForms::Pair> pairs) {
    return CreateLookupTableFromCharacterSwashes(font, pairs, fBitmap);
  };
  // Passing no lookups means that glyphs with ambiguous joining are accepted. The tables stand in
  // the order of the Form values that the state entries use as indices; the fourth is empty
  // because a letter's own glyph serves as its isolated form.
  return PrepareArabicStateTable(font, nullptr) &&
         SetSubstitutionTable(
             std::array{tableOf(forms.initial), tableOf(forms.medial), tableOf(forms.final), tableOf({})});
}

// Joining has to run first because the components of the ligatures are given as joined forms. The
// chain is local and appended only at the end, so a failure on the way adds nothing.
bool MorxTableBuilder::FromArabicPresentationForms(const TBaseFont& font) {
  ConversionLimits limits(size_t(font.GetGlyphCount()));
  MorxChainBuilder chain;
  chain.defaultFlags = kPresentationFormsOptions.subFeatureFlags;
  chain.features.push_back({kPresentationFormsFeature, 0, chain.defaultFlags, UINT32_MAX});
  chain.AddNoEffectExclusiveFeatures({&kPresentationFormsFeature, 1});

  MorxContextualSubtableBuilder joining;
  if (!joining.FromArabicPresentationForms(font, kPresentationFormsOptions) || !chain.Append(joining, limits))
    return false;

  const auto addLigatures = [&](std::span<const ArabicPresentationForms::Ligature> ligatures,
                                const GlyphList& ignored) {
    LigInputs inputs;
    for (const auto& [character, components] : ligatures)
      AddLigInputForCharacters(inputs, font, character, components);
    MorxLigatureSubtableBuilder builder;
    return builder.FromLigInputs(limits, kPresentationFormsOptions, {}, inputs, ignored) &&
           chain.Append(builder, limits);
  };
  const ArabicPresentationForms& forms = ArabicPresentationForms::Get();
  // The second call ignores nothing, since there the marks are components themselves.
  if (!addLigatures(forms.letterLigatures, GlyphsOfCharacters(font, kArabicVowelMarks)) ||
      !addLigatures(forms.markLigatures, {}))
    return false;
  Append(std::move(chain));
  return true;
}

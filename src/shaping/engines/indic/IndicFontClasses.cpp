/*
 * Finds out which forms a font gives its consonants and adds the answers to the script's character
 * classes. The constructor pairs a consonant's glyph with the virama, applies 'locl' to the pair,
 * and asks the lookups of the form features whether they would substitute it. For keeps the result
 * with the face under the script's tag; TableFor keeps it again with the font's layout tables and
 * falls back on the script's own table when there is no result.
 */
#include "shaping/engines/indic/IndicFontClasses.h"

#include "shaping/TLayoutTables.h"
#include "shaping/otl/GlyphLookups.h"
#include "text/glue/TRunGlue.h"

using namespace IndicClass;

namespace {

using ConsonantAndVirama = std::array<uint16_t, 2>;

// The lookups that tell by what they do which forms a consonant has.
struct FormLookups {
  FormLookups(const OTL::GSUB& gsub, OTL::GSUB::Context context) : gsub(gsub), context(context) {}

  const OTL::GSUB& gsub;
  const OTL::GSUB::Context context;
  OTL::PlannedLookups reph = Of(Tag("rphf")), half = Of(Tag("half")), preBase = Of(Tag("pref")),
                      belowBase = Of(Tag("blwf")), vattu = Of(Tag("vatu")), postBase = Of(Tag("pstf"));

  // Fonts have the virama before or after the consonant, depending on their shaping model.
  bool HasForm(const OTL::PlannedLookups& lookups, const ConsonantAndVirama& glyphs) const {
    const ConsonantAndVirama swapped{glyphs[1], glyphs[0]};
    return IndicFontClasses::HasForm(gsub, lookups, glyphs, context) ||
           IndicFontClasses::HasForm(gsub, lookups, swapped, context);
  }

 private:
  OTL::PlannedLookups Of(uint32_t tag) const { return gsub.GetLookups({{tag, 1}}); }
};

// A half form can go with one other form, but of those the first one found wins: pre-base,
// below-base, then post-base. A version 2 consonant that both 'half' and 'blwf' would change gets
// kHasHalfForm | kHasBelowBaseForm, and 'pstf' is not asked. Version 1 asks for neither half nor
// pre-base forms.
uint32_t FormsOf(const ConsonantAndVirama& glyphs, const FormLookups& lookups, bool isVersion1) {
  uint32_t forms = 0;
  if (!isVersion1) {
    if (lookups.HasForm(lookups.half, glyphs)) forms |= kHasHalfForm;
    if (lookups.HasForm(lookups.preBase, glyphs)) return forms | kHasPreBaseForm;
  }
  if (lookups.HasForm(lookups.belowBase, glyphs) || lookups.HasForm(lookups.vattu, glyphs))
    return forms | kHasBelowBaseForm;
  if (lookups.HasForm(lookups.postBase, glyphs)) return forms | kHasPostBaseForm;
  return forms;
}

// Applies the localized forms.
void Localize(ConsonantAndVirama& glyphs, const QLFont* font, const OTL::GSUB& gsub,
              OTL::GlyphLookups& plan) {
  // The lookups work on a copy, so the pair stays as it was unless they report a change. The
  // probes need the localized glyphs, because those are what the form features meet in text.
  ConsonantAndVirama localized = glyphs;
  DRSize advances[2];
  TRunGlue view(font, localized.data(), advances, 2, 0, nullptr, nullptr);
  view.DetermineCoverage({});
  SyncState sync;
  gsub.ApplyLookups(view, 1, plan, sync);
  if (sync.changed) glyphs = localized;
}

struct ClassesOfFace final : FaceCache {
  TPublishedMap<uint32_t, TPLRef<const IndicFontClasses>> byScript;  // by its tag
};

}  // namespace

bool IndicFontClasses::HasForm(const OTL::GSUB& gsub, const OTL::PlannedLookups& lookups,
                               std::span<const uint16_t> glyphs, OTL::GSUB::Context context) {
  if (lookups.empty()) return false;
  for (const OTL::PlannedLookup& planned : lookups) {
    const OTL::Lookup* const lookup = gsub.NthLookup(planned.lookup);
    if (!lookup) continue;
    for (const OTL::Lookup::Subtable& subtable : lookup->Subtables()) {
      for (size_t first = 0; first < glyphs.size(); ++first) {
        // The search answers 0 for a glyph that is not covered. Any glyph may be the start, so a
        // rule that covers just the second of a pair counts too.
        const uint32_t coverageIndex = subtable.coverage.Search(glyphs[first]);
        if (coverageIndex &&
            gsub.WouldSubstituteSubtable(*lookup, subtable, coverageIndex, glyphs.subspan(first), context))
          return true;
      }
    }
  }
  return false;
}

TPLRef<const IndicFontClasses> IndicFontClasses::For(const QLFont* font, const OTL::GSUB& gsub,
                                                     const IndicClassTable& script, bool isVersion1) {
  if (gsub.ScriptTag() != script.scriptTag) return nullptr;
  const TBaseFont& face = *font->object.GetBaseFont();
  return face.Cache<ClassesOfFace>(FaceCache::kIndicClasses).byScript.get(script.scriptTag, [&] {
    return PLMake<IndicFontClasses>(font, gsub, script, isVersion1);
  });
}

const IndicClassTable& IndicFontClasses::TableFor(const QLFont* font, const OTL::GSUB& gsub,
                                                  const IndicClassTable& script, bool isVersion1) {
  const TPLRef<const PLObject>& classes =
      TLayoutTables::Of(font->object).classesOfScripts.get(script.scriptTag, [&] {
        return For(font, gsub, script, isVersion1);
      });
  return classes ? static_cast<const IndicFontClasses&>(*classes).table : script;
}

IndicFontClasses::IndicFontClasses(const QLFont* font, const OTL::GSUB& gsub, const IndicClassTable& script,
                                   bool isVersion1)
    : table(script, fClasses) {
  const TBaseFont& face = *font->object.GetBaseFont();
  std::array<uint16_t, 128> glyphs{};
  // Both glyphs and fClasses have 128 entries, so the script's range must not be longer, and its
  // virama has to lie within it.
  const PLRange characters{script.First(), script.Last() - script.First() + 1};
  face.GetGlyphsForCharacterRange(characters, glyphs.data());
  const uint16_t virama = glyphs[size_t(script.virama - script.First())];

  const FormLookups lookups(gsub, ContextFor(script, isVersion1));
  OTL::GlyphLookups localForms;
  localForms.SetLookupsInRange(gsub.GetLookups({{Tag("locl"), 1}}), {0, -1});

  const bool asksForReph = isVersion1 || !script.rules.fontConfirmsReph;
  for (size_t i = 0; i < size_t(characters.length); ++i) {
    uint32_t& charClass = fClasses[i] = script.ClassOf(char32_t(script.First() + i));
    // Other characters, and those without a glyph, keep the script's class as it is, reph bit
    // included.
    if (!(charClass & kConsonantLike) || glyphs[i] == 0) continue;
    ConsonantAndVirama consonant{glyphs[i], virama};
    if (!localForms.empty()) Localize(consonant, font, gsub, localForms);
    if (asksForReph) {
      // The script's own reph bit does not count here: it is cleared, and set again only if 'rphf'
      // would act on the pair.
      charClass &= ~uint32_t(kReph);
      if (lookups.HasForm(lookups.reph, consonant)) charClass |= kReph;
    }
    charClass |= FormsOf(consonant, lookups, isVersion1);
  }
}

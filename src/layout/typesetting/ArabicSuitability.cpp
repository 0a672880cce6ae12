// Whether a text is Arabic that kashidas can justify.
#include <quillet/QLFont.h>
#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>

#include <algorithm>

#include "core/locale/TallScripts.h"
#include "faces/TBaseFont.h"
#include "layout/typesetting/TTypesetter.h"
#include "platform/plinth/PLUnicode.h"
#include "positioning/justification/TArabicJustEngine.h"
#include "text/Ranges.h"

namespace {

// Urdu is written in Nastaliq, which has no kashidas.
bool UserReadsUrdu() {
  const ExuberatedLanguage tallest = _ExuberatedGroupForPreferredLanguages();
  // Group 0 settles it as no before the language is compared.
  return tallest.group != 0 && PLEqual(tallest.language, PLSTR("ur"));
}

// That of the user interface, or another one that has kashidas.
TPLRef<QLFont> CopyFontWithKashidas() {
  // Takes null as well, so a font that could not be created simply fails the test.
  const auto serves = [](const QLFont* font) {
    return font && TArabicJustEngine::KashidaGlyphOf(font->object);
  };
  auto font =
      PLAdopt(QLFontCreateWithNameAndOptions(PLSTR(".ZRArabic-Regular"), 0, nullptr, kQLFontOptionSystemUI));
  // A system font without a kashida glyph is traded for the one that fallback picks for the Arabic
  // letter beh, U+0628. With no system font there is nothing to fall back from, and the next line
  // decides.
  if (font && !serves(font)) font = PLAdopt(QLFontCreateForString(font, PLString::Make(u"\u0628"), {0, 1}));
  if (!serves(font)) font = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSans"), 0, nullptr));
  return serves(font) ? font : nullptr;
}

// A fallback font may have other scripts too, which don't count.
TPLRef<PLCharacterSet> CopyNonArabicCharacters(const TFont& font) {
  const auto ofFont = font.GetBaseFont()->CopyCharacterSet();
  if (!ofFont) return nullptr;
  const auto set = PLMake<PLMutableCharacterSet>(ofFont.get());
  set->intersect(*PLCharacterSet::MakePattern(u"[[:scx=Arab:][:sc=Zinh:][:sc=Zyyy:]]"));
  set->add(*PLCharacterSetGetPredefined(PLPredefinedSet::Punctuation));
  set->addRange('0', '9');
  // Up to here the set holds what is allowed, from here on what rules a text out: a Latin A, which
  // the intersection dropped, but not the digit 7. Newlines are added after the inversion, so they
  // rule a text out even if the font has them.
  set->invert();
  set->add(*PLCharacterSetGetPredefined(PLPredefinedSet::Newline));
  return PLCharacterSetImmutableCopy(set);
}

bool HasKashidaPoint(const TLine& line, PLIndex run) {
  const PLIndex count = line.RunAt(run).GlyphCount();
  auto maxima = JustMaximaList(size_t(count));
  bool pendingBoundary = false;
  TArabicJustEngine engine({line, *line.Stream(), run, 0});
  return engine.GenerateMaximas({{0, count}, true, Distribution::Justification}, maxima, pendingBoundary) &&
         std::ranges::any_of(maxima,
                             [](const auto& limits) { return limits.priority <= kWhitespacePriority; });
}

}  // namespace

// The cheap tests come first. Only text without a foreign character is laid out, and one run with
// a place for a kashida is enough.
bool QLStringIsSuitableForArabicJustification(PLStringRef string) {
  if (!string || string->length() == 0 || UserReadsUrdu()) return false;
  const auto font = CopyFontWithKashidas();
  if (!font) return false;
  // Made once, from the font of the first call that gets here; detach keeps it alive for later
  // calls.
  static const PLCharacterSet* const others = CopyNonArabicCharacters(font->object).detach();
  if (!others) return false;
  // PLNextCodePoint moves i on, by two units for a surrogate pair.
  for (size_t i = 0; i < string->view().size();)
    if (others->contains(PLNextCodePoint(string->view(), i))) return false;

  TTypesetterString typesetter(string, PLDictionary::Make({{kQLFontAttributeName, font}}));
  TLine line(typesetter.SharedStream());
  typesetter.FillLine(line, kUnlimited, 0);
  for (PLIndex run = 0; run < line.RunCount(); ++run)
    if (HasKashidaPoint(line, run)) return true;
  return false;
}

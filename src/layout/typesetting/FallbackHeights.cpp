// Which fallback fonts make their lines higher.
#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "layout/typesetting/TTypesetter.h"
#include "uifonts/spliced/TallLines.h"

namespace {

// Whether a character is a sign that no script owns, or a letter that the font only lacks among others of its
// script.
bool IsAmongScriptsOf(const TBaseFont& face, char32_t character) {
  const auto code = UChar32(character);
  if (u_isUWhiteSpace(code) || u_hasBinaryProperty(code, UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) return true;
  UScriptCode scripts[32];
  UErrorCode status = U_ZERO_ERROR;
  const int32_t count = uscript_getScriptExtensions(code, scripts, std::size(scripts), &status);
  return U_SUCCESS(status) && std::any_of(scripts, scripts + count, [&](UScriptCode script) {
           char16_t sample[2];
           UErrorCode error = U_ZERO_ERROR;
           const int32_t length = uscript_getSampleString(script, sample, std::size(sample), &error);
           return script == USCRIPT_COMMON || script == USCRIPT_INHERITED ||
                  (U_SUCCESS(error) && length > 0 &&
                   face.CharactersCovered(sample, length, nullptr) == length);
         });
}

bool IsCJKInInterface(const TRun& piece) {
  const TBaseFont* const face = piece.Font().GetBaseFont();
  return piece.attributes.Has(TAttributes::kSystemUIFont) && face && face->IsCJK();
}

// Whether a piece in a fallback font leaves lines as high as the text's own font has them. Other scripts have
// the lines that their fonts ask for, but for a few words of Chinese, Japanese or Korean in an interface in
// another language, and emoji fill their own.
bool Fits(const TRun& piece, const TCharStream& text, bool hasLittleCJK) {
  const TBaseFont* const face = piece.Font().GetBaseFont();
  const TPLRef<QLFont> own = piece.attributes.OriginalFont();
  if (!face || !own->object.GetBaseFont() || face->IsKestrelColorEmoji()) return false;
  const bool isOfFewWords = hasLittleCJK && IsCJKInInterface(piece);
  TCharStreamIterator characters(text);
  for (PLIndex index = piece.stringRange.location; !isOfFewWords && index < piece.stringRange.end();
       ++index) {
    if (!IsAmongScriptsOf(*own->object.GetBaseFont(), characters.GetFullChar(index))) return false;
  }
  double x = 0, y = -piece.attributes.BaselineOffset();
  const DRRect ink = piece.TRun::GetImageBounds(nullptr, {0, piece.GlyphCount()}, x, y);
  return ink.origin.y + ink.size.height <= own->object.GetAscent() + own->object.GetLeading() &&
         -ink.origin.y <= own->object.GetDescent();
}

// Whether a piece has more than signs, such as the ticks and clocks of a list.
bool HasWords(const TRun& piece, const TCharStream& text) {
  constexpr uint32_t kSigns = U_GC_S_MASK | U_GC_P_MASK | U_GC_Z_MASK;
  TCharStreamIterator characters(text);
  for (PLIndex index = piece.stringRange.location; index < piece.stringRange.end(); ++index) {
    if (!(U_GET_GC_MASK(UChar32(characters.GetFullChar(index))) & kSigns)) return true;
  }
  return false;
}

}  // namespace

// Lines of a text stand evenly: where one word in a fallback font doesn't fit, nothing in that font does. A
// sign that doesn't fit makes only its own line higher.
void TTypesetter::FitFallbackHeights() {
  bool hasFallbacks = false;
  PLIndex ofCJK = 0;
  for (const TRun* run = FirstRun(); run; run = run->next) {
    if (!run->attributes.isFallback) continue;
    hasFallbacks = true;
    if (IsCJKInInterface(*run)) ofCJK += run->stringRange.length;
  }
  if (!hasFallbacks) return;
  const bool hasLittleCJK = 4 * ofCJK < Stream()->length() && !DetermineLanguageSpecificParameters().isCJK;
  TInlineVector<const TBaseFont*, 8> tall;
  const auto mayFit = [&](const TRun& run) {
    return run.attributes.isFallback && std::ranges::find(tall, run.Font().GetBaseFont()) == tall.end();
  };
  for (TRun* run = FirstRun(); run; run = run->next) {
    if (!mayFit(*run)) continue;
    run->attributes.fitsOwnLines = Fits(*run, *Stream(), hasLittleCJK);
    if (!run->attributes.fitsOwnLines && HasWords(*run, *Stream())) tall.push_back(run->Font().GetBaseFont());
  }
  bool changed = false;
  for (TRun* run = FirstRun(); run; run = run->next)
    changed |= run->attributes.fitsOwnLines = run->attributes.fitsOwnLines && mayFit(*run);
  if (changed) SyncWithRuns();
}

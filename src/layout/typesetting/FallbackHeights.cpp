// Which fallback fonts make their lines higher.
#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "layout/typesetting/TTypesetter.h"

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

// Whether a piece in a fallback font leaves lines as high as the text's own font has them. Other scripts have
// the lines that their fonts ask for, but for a few words of Chinese, Japanese or Korean in the interface,
// and emoji fill their own.
bool Fits(const TRun& piece, const TCharStream& text, bool isAmongOthers) {
  const TBaseFont* const face = piece.Font().GetBaseFont();
  const TPLRef<QLFont> own = piece.attributes.OriginalFont();
  if (!face || !own->object.GetBaseFont() || face->IsKestrelColorEmoji()) return false;
  const bool isFewIdeographs =
      isAmongOthers && piece.attributes.Has(TAttributes::kSystemUIFont) && face->IsCJK();
  TCharStreamIterator characters(text);
  for (PLIndex index = piece.stringRange.location; !isFewIdeographs && index < piece.stringRange.end();
       ++index) {
    if (!IsAmongScriptsOf(*own->object.GetBaseFont(), characters.GetFullChar(index))) return false;
  }
  double x = 0, y = -piece.attributes.BaselineOffset();
  const DRRect ink = piece.TRun::GetImageBounds(nullptr, {0, piece.GlyphCount()}, x, y);
  return ink.origin.y + ink.size.height <= own->object.GetAscent() + own->object.GetLeading() &&
         -ink.origin.y <= own->object.GetDescent();
}

PLIndex EndOfParagraph(TCharStreamIterator& text, PLIndex start, PLIndex length) {
  while (start < length) {
    const char16_t unit = text.GetChar(start++);
    if (unit == '\n' || unit == '\r' || unit == 0x2029) break;
  }
  return start;
}

}  // namespace

// Lines of a paragraph stand evenly: where one piece in a fallback font doesn't fit, none in that font does.
void TTypesetter::FitFallbackHeights() {
  bool hasFallbacks = false, changed = false;
  for (PLIndex i = 0; i < RunCount(); ++i) hasFallbacks |= RunAt(i).attributes.isFallback;
  if (!hasFallbacks) return;
  TCharStreamIterator characters(*Stream());
  PLIndex start = 0;
  for (TRun* run = FirstRun(); run;) {
    const PLIndex end = EndOfParagraph(characters, start, Stream()->length());
    TRun* const first = run;
    PLIndex others = 0;
    for (; run && run->stringRange.location < end; run = run->next) {
      if (run->attributes.isFallback) others += run->stringRange.length;
    }
    TInlineVector<const TBaseFont*, 8> tall;
    const auto mayFit = [&](const TRun& piece) {
      return piece.attributes.isFallback && std::ranges::find(tall, piece.Font().GetBaseFont()) == tall.end();
    };
    for (const TRun* piece = first; piece != run; piece = piece->next) {
      if (mayFit(*piece) && !Fits(*piece, *Stream(), 2 * others < end - start))
        tall.push_back(piece->Font().GetBaseFont());
    }
    for (TRun* piece = first; piece != run; piece = piece->next)
      changed |= piece->attributes.fitsOwnLines = mayFit(*piece);
    start = end;
  }
  if (changed) SyncWithRuns();
}

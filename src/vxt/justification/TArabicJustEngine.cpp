#include "vxt/justification/TArabicJustEngine.h"

#include <unicode/ushape.h>

#include <algorithm>

#include "fonts/face/TBaseFont.h"
#include "fonts/tables/LookupTableWriter.h"
#include "fonts/tables/TVXTJustTable.h"
#include "shaping/TScriptRun.h"
#include "vxt/justification/KashidaPoints.h"

namespace {

// The characters of some glyphs, and their presentation forms. A lam-alef leaves a space in the place of
// alef.
class PresentationForms {
 public:
  PresentationForms(const TCharStream& text, const TStorageRange& glyphs, PLRange range) {
    const PLIndex* const indices = glyphs.Storage()->_stringIndices + glyphs.Start() + range.location;
    const auto [first, last] = std::minmax_element(indices, indices + range.length);
    const PLIndex end = *last + 1 + glyphs.AttachmentCountAt(range.location + (last - indices));
    fStart = *first - 1;
    // ICU moves spaces from one end of the text to the other, so the text is put between two other
    // characters.
    fPlain.resize(size_t(end - fStart + 1), u'.');
    TCharStreamIterator units(text);
    for (PLIndex i = *first; i < end; ++i) fPlain[size_t(i - fStart)] = units.GetChar(i);
    fShaped.resize(fPlain.size());
    const auto length = int32_t(fPlain.size());
    UErrorCode status = U_ZERO_ERROR;
    u_shapeArabic(
        fPlain.data(), length, fShaped.data(), length,
        U_SHAPE_LETTERS_SHAPE_TASHKEEL_ISOLATED | U_SHAPE_LAMALEF_NEAR | U_SHAPE_TEXT_DIRECTION_LOGICAL,
        &status);
  }

  bool IsSpace(PLIndex index) const { return fPlain[size_t(index - fStart)] == u' '; }
  KashidaClass ClassAt(PLIndex index) const {
    const char16_t form = fShaped[size_t(index - fStart)];
    return form == u' ' && !IsSpace(index) ? KashidaClass::Ignored : KashidaClassOf(form);
  }

 private:
  PLIndex fStart;
  TInlineVector<char16_t, 128> fPlain;
  TInlineVector<char16_t, 128> fShaped;
};

}  // namespace

TArabicJustEngine::TArabicJustEngine(const RunOfLine& place)
    : TJustEngineImplementation(place),
      fKashidaGlyph(IsArabic(place.line, place.text, fRun) ? KashidaGlyphOf(fRun.Font()) : 0) {}

uint16_t TArabicJustEngine::KashidaGlyphOf(const TFont& font) {
  constexpr char16_t kTatweel = 0x640;
  const TBaseFont* const face = font.GetBaseFont();
  uint16_t glyph = 0;
  double advance = 0;
  if (!face || face->GetGlyphsForCharacters(&kTatweel, &glyph, 1) != 1) return 0;
  face->GetUnscaledAdvances(&glyph, &advance, AdvanceStride::Widths, 1);
  return advance > 0 && !face->HasCursiveAttachment() ? glyph : 0;
}

// By the script that the run begins in. Its first letter tells, so the rest need not be looked at.
bool TArabicJustEngine::IsArabic(const TLine& line, const TCharStream& text, const TRun& run) {
  constexpr PLIndex kStep = 4;
  const auto [start, length] = run.stringRange;
  for (PLIndex count = kStep;; count *= kStep) {
    TScriptRun scripts(line, text, {start, std::min(count, length)});
    if (!scripts.NextRun({})) return false;
    const uint32_t tag = scripts.Current().scriptTag;
    if (tag != Tag("DFLT") || count >= length) return tag == Tag("arab");
  }
}

TArabicJustEngine::Kinds TArabicJustEngine::Classify(PLRange range) {
  const TStorageRange& glyphs = fRun.storageRange;
  const PresentationForms forms(fPlace.text, glyphs, range);
  fCategories.resize(size_t(glyphs.Length()));
  Kinds kinds(size_t(range.length), Kind::Fixed);
  TKashidaStateMachine machine;
  for (PLIndex passed = 0; passed < range.length; ++passed) {
    const PLIndex glyph = fRun.IsRightToLeft() ? range.end() - 1 - passed : range.location + passed;
    Kind& kind = kinds[size_t(glyph - range.location)];
    KashidaClass letter = KashidaClass::Ignored;
    if (!glyphs.IsDeleted(glyph) && !(glyphs.PropsAt(glyph) & (kGlyphInserted | kGlyphInsertedAsKashida))) {
      const PLIndex index = glyphs.StringIndexAt(glyph);
      letter = forms.ClassAt(index);
      if (forms.IsSpace(index)) kind = Kind::Space;
    }
    if (TakesKashida(letter)) {
      kind = Kind::TakesKashida;
      fGlyphsWithKashida.push_back(glyphs.GlyphAt(glyph));
    }
    machine.Step(letter, fCategories[size_t(glyph)]);
  }
  return kinds;
}

bool TArabicJustEngine::GenerateMaximas(const Request& request, JustMaximaList& maxima, bool&) {
  if (!fKashidaGlyph) return false;
  if (request.glyphs.length == 0) return true;
  const double em = fRun.Font().GetSize();
  const double ofSpace = request.grows ? 0.5 * em : -0.5 * em, growth = request.grows ? em : 0;
  PLIndex glyph = request.glyphs.location;
  for (const Kind kind : Classify(request.glyphs)) {
    JustLeftRightMaxima& limits = MaximaOfRun(maxima)[glyph];
    if (kind == Kind::Space) {
      limits = {ofSpace, ofSpace, kInterLetterPriority};
    } else if (kind == Kind::Fixed) {
      limits = {0, 0, kInterLetterPriority};
    } else if (fCategories[size_t(glyph)] == TKashidaStateMachine::kPreferred) {
      limits = {0, 0.8 * growth, kKashidaPriority};
    } else {
      limits = {0, 0.5 * growth, kWhitespacePriority, request.grows};
    }
    ++glyph;
  }
  return true;
}

TPLRef<PLData> TArabicJustEngine::PostcompTable() const {
  const LKTOwner lookup(NewLKTHandle(fRun.Font().GetGlyphCount(), 0));
  const auto writeWithValue = [&](uint16_t value) {
    for (const uint16_t glyph : fGlyphsWithKashida) LKTAddRange(lookup.get(), glyph, glyph, value);
    return LKTCreateLookupTable(lookup.get());
  };
  // The values are the offset of the actions, which follow the lookup table; so its size is needed first.
  const auto measured = writeWithValue(1);
  if (!measured) return nullptr;
  const auto written = writeWithValue(uint16_t(measured->length()));

  constexpr uint16_t kCategories = 2;
  constexpr uint16_t kLength = sizeof(PostcompAction::Header) + sizeof(PostcompAction::RepeatedAddGlyph);
  std::vector<std::byte> bytes(written->bytes().begin(), written->bytes().end());
  bytes.reserve(bytes.size() + sizeof(BE32) + kCategories * kLength);
  const auto append = [&](std::initializer_list<uint16_t> words) {
    for (const uint16_t word : words) Append2_BE(bytes, word);
  };
  append({0, kCategories});
  for (uint16_t category = 0; category < kCategories; ++category)
    append({category, PostcompAction::kRepeatedAddGlyph, 0, kLength, 0, fKashidaGlyph});
  return PLMake<PLData>(std::move(bytes));
}

#include "vxt/justification/TArabicJustEngine.h"

#include <unicode/uchar.h>
#include <unicode/ushape.h>

#include <algorithm>

#include "fonts/face/TBaseFont.h"
#include "fonts/tables/LookupTableWriter.h"
#include "fonts/tables/TVXTJustTable.h"
#include "shaping/TScriptRun.h"
#include "vxt/justification/KashidaPoints.h"

namespace {

// The characters of some glyphs with the words that they are a part of, and their presentation forms. A
// lam-alef leaves a space in the place of alef.
class PresentationForms {
 public:
  PresentationForms(const RunOfLine& place, PLRange glyphs) {
    const TStorageRange& ofRun = place.line.RunAt(place.index).storageRange;
    const PLIndex* const indices = ofRun.Storage()->_stringIndices + ofRun.Start() + glyphs.location;
    const auto [first, last] = std::minmax_element(indices, indices + glyphs.length);
    fOwn = {*first, *last + 1 + ofRun.AttachmentCountAt(glyphs.location + (last - indices)) - *first};
    TCharStreamIterator units(place.text);
    fWords = WithWholeWords(units, fOwn, place.line.StringRange());

    // ICU moves spaces from one end of the text to the other, so the text is put between two other
    // characters.
    fPlain.resize(size_t(fWords.length + 2), u'.');
    for (PLIndex i = 0; i < fWords.length; ++i) fPlain[size_t(i + 1)] = units.GetChar(fWords.location + i);
    fShaped.resize(fPlain.size());
    const auto length = int32_t(fPlain.size());
    UErrorCode status = U_ZERO_ERROR;
    u_shapeArabic(
        fPlain.data(), length, fShaped.data(), length,
        U_SHAPE_LETTERS_SHAPE_TASHKEEL_ISOLATED | U_SHAPE_LAMALEF_NEAR | U_SHAPE_TEXT_DIRECTION_LOGICAL,
        &status);
  }

  bool IsSpace(PLIndex index) const { return fPlain[PlaceOf(index)] == u' '; }
  KashidaClass ClassAt(PLIndex index) const {
    const char16_t form = fShaped[PlaceOf(index)];
    return form == u' ' && !IsSpace(index) ? KashidaClass::Ignored : KashidaClassOf(form);
  }
  // What a change of colour or the like has cut off from the words at both ends.
  PLRange Before() const { return {fWords.location, fOwn.location - fWords.location}; }
  PLRange After() const { return {fOwn.end(), fWords.end() - fOwn.end()}; }

 private:
  static PLRange WithWholeWords(TCharStreamIterator& units, PLRange characters, PLRange line) {
    constexpr PLIndex kFarthest = 32;
    const auto isInWord = [&](PLIndex i) { return line.contains(i) && !u_isUWhiteSpace(units.GetChar(i)); };
    PLIndex start = characters.location, end = characters.end();
    if (isInWord(start))
      while (start > characters.location - kFarthest && isInWord(start - 1)) --start;
    if (isInWord(end - 1))
      while (end < characters.end() + kFarthest && isInWord(end)) ++end;
    return {start, end - start};
  }
  size_t PlaceOf(PLIndex index) const { return size_t(index - fWords.location + 1); }

  PLRange fOwn;
  PLRange fWords;
  TInlineVector<char16_t, 128> fPlain;
  TInlineVector<char16_t, 128> fShaped;
};

}  // namespace

TArabicJustEngine::TArabicJustEngine(const RunOfLine& place)
    : TJustEngineImplementation(place),
      fKashidaGlyph(TScriptRun::FirstScriptOf(place.line, place.text, fRun) == USCRIPT_ARABIC
                        ? KashidaGlyphOf(fRun.Font())
                        : 0) {}

uint16_t TArabicJustEngine::KashidaGlyphOf(const TFont& font) {
  constexpr char16_t kTatweel = 0x640;
  const TBaseFont* const face = font.GetBaseFont();
  uint16_t glyph = 0;
  double advance = 0;
  if (!face || face->GetGlyphsForCharacters(&kTatweel, &glyph, 1) != 1) return 0;
  face->GetUnscaledAdvances(&glyph, &advance, AdvanceStride::Widths, 1);
  return advance > 0 && !face->HasCursiveAttachment() ? glyph : 0;
}

TArabicJustEngine::Kinds TArabicJustEngine::Classify(PLRange range) {
  const TStorageRange& glyphs = fRun.storageRange;
  const PresentationForms forms(fPlace, range);
  fCategories.resize(size_t(glyphs.Length()));
  Kinds kinds(size_t(range.length), Kind::Fixed);
  TKashidaStateMachine machine;
  uint16_t elsewhere = 0;
  const auto pass = [&](PLRange characters) {
    for (PLIndex i = characters.location; i < characters.end(); ++i)
      machine.Step(forms.ClassAt(i), elsewhere);
  };
  pass(forms.Before());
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
  pass(forms.After());
  return kinds;
}

bool TArabicJustEngine::GenerateMaximas(const Request& request, JustMaximaList& maxima,
                                        bool& pendingBoundary) {
  if (!fKashidaGlyph) return false;
  pendingBoundary = false;
  if (request.glyphs.length == 0) return true;
  const double em = fRun.Font().GetSize();
  const double ofSpace = request.grows ? 0.5 * em : -0.5 * em, growth = request.grows ? em : 0;
  PLIndex glyph = request.glyphs.location;
  for (const Kind kind : Classify(request.glyphs)) {
    JustLeftRightMaxima& limits = MaximaOfRun(maxima)[glyph];
    if (kind == Kind::Space) {
      limits = {0, ofSpace, kInterLetterPriority};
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

#include "text/TRun.h"

#include <quillet/QLFontDescriptor.h>
#include <quillet/QLLine.h>

#include <algorithm>

#include "core/Containers.h"
#include "core/TCharStream.h"
#include "platform/tracery/DRPath.h"
#include "text/TLine.h"

namespace {

// Of a character that a ligature has taken.
constexpr uint32_t kInLigature = kGlyphDeleted | kGlyphFormerMark;

PLRange CharactersOfGlyphs(const _QLGlyphStorage& storage, PLRange glyphs) {
  if (glyphs.length == 0) return {};
  const PLIndex first = storage._stringIndices[glyphs.location], lastGlyph = glyphs.end() - 1;
  return {first, storage._stringIndices[lastGlyph] - first + storage.attachmentCountAt(lastGlyph) + 1};
}

TPLRef<PLDictionary> Pair(const PLString* firstKey, double first, const PLString* secondKey, double second) {
  return PLDictionary::Make(
      {{firstKey, TPLNumber(float(first)).get()}, {secondKey, TPLNumber(float(second)).get()}});
}
TPLRef<PLDictionary> DescriptionOf(DRSize size) {
  return Pair(PLSTR("width"), size.width, PLSTR("height"), size.height);
}

}  // namespace

TRun::TRun(PLRange range, _QLGlyphStorage* storage, const TAttributes& attributes)
    : stringRange(range), attributes(attributes), storageRange(storage, range) {}

TRun::TRun(PLRange range, _QLGlyphStorage* storage, const TAttributes& attributes, const QLFont* font)
    : stringRange(range), attributes(attributes, font), storageRange(storage, range) {}

TRun::TRun(_QLGlyphStorage* storage, PLRange glyphs, const TAttributes& attributes)
    : stringRange(CharactersOfGlyphs(*storage, glyphs)),
      attributes(attributes),
      storageRange(storage, glyphs) {}

// Belongs to no line until one takes it.
TRun::TRun(const TRun& other)
    : stringRange(other.stringRange),
      attributes(other.attributes),
      storageRange(other.storageRange),
      glyphOrder(other.glyphOrder),
      shapingBits(other.shapingBits),
      scriptCode(other.scriptCode),
      rareData(other.rareData) {}

TRun::TRun(const TRun& other, PLRange range, SubrangingStyle style)
    : TRun(other, range,
           range == other.stringRange ? Part{{0, other.GlyphCount()}, false} : other.GetPart(range, style)) {}

// A paragraph has many stretch factors, and each of its lines copies only its own.
TRun::TRun(const TRun& other, PLRange range, const Part& part)
    : stringRange(range),
      attributes(other.attributes),
      storageRange(other.storageRange),
      glyphOrder(part.isBroken ? GlyphOrder::Broken : other.glyphOrder),
      shapingBits(other.shapingBits),
      scriptCode(other.scriptCode) {
  if (other.rareData) EnsureRareData() = other.rareData->OfGlyphs(part.isBroken ? PLRange() : part.glyphs);
  if (part.glyphs != PLRange{0, GlyphCount()}) storageRange.SetStorageSubRange(part.glyphs);
}

TRun::RareData TRun::RareData::OfGlyphs(PLRange glyphs) const {
  const auto size = PLIndex(stretchFactors.size());
  const auto factors = stretchFactors.begin();
  return {
      .initialAdvance = glyphs.length > 0 && glyphs.location == 0 ? initialAdvance : DRSize(),
      .crossStreamMinimum = crossStreamMinimum,
      .crossStreamMaximum = crossStreamMaximum,
      .ascent = ascent,
      .descent = descent,
      .leading = leading,
      .stretchFactors = {factors + std::min(glyphs.location, size), factors + std::min(glyphs.end(), size)},
      .extraObject = extraObject,
      .truncatedFrom = truncatedFrom};
}

PLRange TRun::ShownStringRange() const {
  const PLIndex end = rareData ? rareData->truncatedFrom : stringRange.end();
  return {stringRange.location, std::clamp(end - stringRange.location, PLIndex(0), stringRange.length)};
}

TRun::~TRun() = default;

// --- Cutting

// The glyphs of some of the characters.
TRun::Part TRun::GetPart(PLRange range, SubrangingStyle style) const {
  const PLRange all{0, GlyphCount()};
  if (range.length <= 0 || all.length == 0) return {{0, 0}, false};

  const bool takesAllGlyphs =
      style == SubrangingStyle::AllGlyphs || style == SubrangingStyle::AllGlyphsUnchecked;
  if (glyphOrder == GlyphOrder::NonMonotonic && style != SubrangingStyle::AllGlyphsUnchecked &&
      !(style == SubrangingStyle::AllGlyphs && CanCutOff(range))) {
    return {all, true};
  }
  PLIndex first = GetGlyphIndexForCharIndex<false>(range.location);
  PLIndex last = GetGlyphIndexForCharIndex<false>(range.end() - 1);
  const int direction = IsRightToLeft() ? -1 : 1;
  if (takesAllGlyphs || glyphOrder == GlyphOrder::Repeats) {
    const auto standsInRange = [&](PLIndex glyph) {
      return all.contains(glyph) && range.contains(storageRange.StringIndexAt(glyph));
    };
    while (standsInRange(last + direction)) last += direction;
    while (standsInRange(first - direction)) first -= direction;
  }
  const PLIndex start = std::min(first, last);
  return {{start, std::max(first, last) - start + 1},
          style == SubrangingStyle::BetweenClusters && !IsCutBetweenClusters(range, first, last)};
}

// Whether the range is one end of the run, and what remains of it is in the order of the text.
bool TRun::CanCutOff(PLRange range) const {
  if (range.location == stringRange.location)
    return IsRangeMonotonic({range.end(), stringRange.end() - range.end()});
  return range.end() == stringRange.end() &&
         IsRangeMonotonic({stringRange.location, range.location - stringRange.location});
}

bool TRun::IsCutBetweenClusters(PLRange range, PLIndex firstGlyph, PLIndex lastGlyph) const {
  PLIndex next = lastGlyph;
  if (GetNextChar(range.end() - 1, &next) != range.end()) return false;
  if (HasGlyph(next) && (IsMark(next) || IsUnsafeToBreakBefore(range.end(), next))) return false;
  return range.location == stringRange.location ||
         (storageRange.StringIndexAt(firstGlyph) == range.location && !IsMark(firstGlyph) &&
          ResolveCharIndex(range.location).first == range.location &&
          !IsUnsafeToBreakBefore(range.location, firstGlyph));
}

bool TRun::IsUnsafeToBreakBefore(PLIndex character, PLIndex glyph) const {
  PLIndex before = glyph + (IsRightToLeft() ? 1 : -1);
  if (HasGlyph(before) && storageRange.PropsAt(before) & kGlyphTiedToNext) return true;
  before = glyph;
  GetPrevChar(character, &before);
  if (!HasGlyph(before)) return false;
  const bool isReordered = PositionOfGlyph(before) > PositionOfGlyph(glyph);  // as a repha
  return isReordered || (storageRange.PropsAt(before) & kGlyphUnsafeToBreakAfter);
}

// A ligature may have taken its first character. Where glyphs were reordered, the runs of a word depend on
// each other as its parts do within a run.
bool TRun::IsUnsafeToBreakBefore(const TRun& following) const {
  if (following.stringRange.location != stringRange.end() || following.GlyphCount() == 0) return false;
  const uint32_t next = following.PropsOfCharacter(stringRange.end());
  if ((next & kInLigature) == kInLigature ||
      IsUnsafeToBreakBefore(stringRange.end(), PositionOfGlyph(GlyphCount())))
    return true;
  const bool isReordered = std::max(glyphOrder, following.glyphOrder) == GlyphOrder::NonMonotonic ||
                           (line && line->Has(TLine::kLineOutOfStringOrder));
  return isReordered && GlyphCount() > 0 && scriptCode == following.scriptCode &&
         storageRange.Level() == following.storageRange.Level() &&
         !((next | PropsOfCharacter(stringRange.end() - 1)) & kGlyphWhitespace) &&
         Font().Compare(following.Font(), false);
}

// --- Metrics

// A sign or a space that the text's font lacks comes from a fallback font, but makes its line no higher.
const TFont& TRun::FontForHeights() const {
  if (!attributes.fitsOwnLines) return Font();
  const TFont& own = attributes.OriginalFont()->object;  // which its dictionary keeps
  return own.GetSize() == Font().GetSize() ? own : Font();
}

double TRun::GetAscent() const {
  return rareData && rareData->ascent > 0 ? rareData->ascent : FontForHeights().GetAscent();
}
double TRun::GetDescent() const {
  return rareData && rareData->descent > 0 ? rareData->descent : FontForHeights().GetDescent();
}
double TRun::GetLeading() const {
  return rareData && rareData->leading > 0 ? rareData->leading : FontForHeights().GetLeading();
}

void TRun::NoteCrossStreamPosition(double position) {
  if (position == 0 && !rareData) return;
  RareData& rare = EnsureRareData();
  rare.crossStreamMinimum = std::min(rare.crossStreamMinimum, position);
  rare.crossStreamMaximum = std::max(rare.crossStreamMaximum, position);
}

void TRun::UpdateForOwnOrigins() {
  if (!storageRange.Has(TStorageRange::kHasOrigins)) return;
  if (rareData) rareData->crossStreamMinimum = rareData->crossStreamMaximum = 0;
  bool hasOrigins = false;
  for (PLIndex i = 0; i < GlyphCount(); ++i) {
    const DRPoint origin = storageRange.OriginAt(i);
    hasOrigins |= origin != DRPoint();
    if (origin.y != 0) NoteCrossStreamPosition(origin.y);
  }
  if (!hasOrigins) storageRange.ClearFlag(TStorageRange::kHasOrigins);
}

void TRun::AdvanceInitialAdvance(DRSize by) {
  DRSize& advance = EnsureRareData().initialAdvance;
  advance = {advance.width + by.width, advance.height + by.height};
}

void TRun::InitStretchFactors() {
  std::vector<DRSize>& factors = EnsureRareData().stretchFactors;
  if (factors.size() < size_t(GlyphCount())) factors.resize(size_t(GlyphCount()), {1, 1});
}

PLIndex TRun::GetNonDeletedGlyphCount() const {
  if (!storageRange.Has(TStorageRange::kHasDeletedGlyphs)) return GlyphCount();
  const uint16_t* const glyphs = storageRange.Storage()->_glyphs + storageRange.Start();
  return GlyphCount() - std::count(glyphs, glyphs + GlyphCount(), kNoGlyph) + (keptDeletedGlyph >= 0);
}

bool TRun::HasOnlyDeletedGlyphs() const {
  if (!storageRange.Has(TStorageRange::kHasDeletedGlyphs)) return GlyphCount() == 0;
  const uint16_t* const glyphs = storageRange.Storage()->_glyphs + storageRange.Start();
  return keptDeletedGlyph < 0 &&
         std::all_of(glyphs, glyphs + GlyphCount(), [](uint16_t glyph) { return glyph == kNoGlyph; });
}

const TRun::Positions* TRun::GetPositions() const {
  if (!positions.isPublished() && line) line->CachePositions();
  return positions.get();
}

// --- As a whole

bool TRun::operator==(const TRun& other) const {
  return stringRange == other.stringRange && glyphOrder == other.glyphOrder &&
         scriptCode == other.scriptCode && attributes.presence == other.attributes.presence &&
         InitialAdvance() == other.InitialAdvance() &&
         PLEqual(attributes.ParsedDictionary(), other.attributes.ParsedDictionary()) &&
         storageRange == other.storageRange;
}

TPLRef<PLString> TRun::DescriptionOfText() const {
  return line && line->Stream() ? line->Stream()->DebugDescriptionForRange(stringRange) : nullptr;
}

TPLRef<PLString> TRun::DebugDescription() const {
  const auto text = DescriptionOfText();
  const auto quoted = text ? PLFormat("\"%@\"", text.get()) : PLString::MakeASCII("<not found>");
  const auto glyphs =
      storageRange.DebugDescriptionWithInfoFromRun(&Font(), InitialAdvance(), keptDeletedGlyph);
  return PLFormat("string range = (%ld, %ld), string = %@, attributes = %@, {%@}", stringRange.location,
                  stringRange.length, quoted.get(), attributes.DebugDescription().get(), glyphs.get());
}

TPLRef<PLDictionary> TRun::CopyDescriptionDictionary(uint32_t options) const {
  const bool withNames = options & kQLDescriptionGlyphNames;
  TPLMutableDictionary description;
  const auto set = [&](const PLString* key, const TPLRef<const PLObject>& value) {
    if (value) description->set(key, value.get());
  };
  const auto setForEachGlyph = [&](const PLString* key, const auto& describe) {
    TPLMutableArray values;
    for (PLIndex i = 0; i < GlyphCount(); ++i) values->append(TPLRef<const PLObject>(describe(i)).get());
    set(key, values);
  };

  set(PLSTR("numGlyphs"), PLNumber::Make(int64_t(GlyphCount())));
  set(PLSTR("string"), DescriptionOfText());
  if (!withNames)
    setForEachGlyph(PLSTR("glyphs"),
                    [&](PLIndex i) { return PLNumber::Make(int32_t(storageRange.GlyphAt(i))); });
  if (const QLFont* font = attributes.FontObject()) {
    set(PLSTR("fontName"), PLAdopt(PLObjectOf(QLFontCopyAttribute(font, kQLFontNameAttribute))));
    set(PLSTR("fontSize"), PLNumber::Make(Font().GetSize()));
    if (withNames) {
      setForEachGlyph(PLSTR("glyphNames"), [&](PLIndex i) {
        const uint16_t glyph = storageRange.GlyphAt(i);
        if (glyph == kNoGlyph) return PLString::MakeASCII("DELETED");
        const auto name = PLAdopt(QLFontCopyNameForGlyph(font, glyph));
        return name ? name : PLString::MakeASCII("** No Glyph Name **");
      });
    }
  }
  if (options & kQLDescriptionMetrics) {
    const Positions* const places = GetPositions();
    set(PLSTR("initialAdvance"), DescriptionOf(InitialAdvance()));
    set(PLSTR("cachedOffset"), DescriptionOf(places ? places->offset : DRSize()));
    set(PLSTR("width"), TPLNumber(float(storageRange.Width() + InitialAdvance().width)));
    const auto point = [](double x, double y) { return Pair(PLSTR("x"), x, PLSTR("y"), y); };
    setForEachGlyph(PLSTR("advances"), [&](PLIndex i) {
      const DRSize advance = storageRange.AdvanceAt(i);
      return point(advance.width, advance.height);
    });
    if (places) {
      setForEachGlyph(PLSTR("positions"), [&](PLIndex i) {
        return point(places->points[size_t(i)].x, places->points[size_t(i)].y);
      });
    }
  }
  return description;
}

TPLRef<DRPath> TRun::CopyPath() const {
  const auto path = PLMake<DRPath>();
  const Positions* const places = GetPositions();
  if (!places) return path;
  for (PLIndex i = 0; i < GlyphCount(); ++i) {
    const auto outline = Font().CreatePathForGlyph(storageRange.GlyphAt(i), nullptr);
    if (!outline) continue;
    const bool isStretched = rareData && size_t(i) < rareData->stretchFactors.size();
    const DRSize scale = isStretched ? rareData->stretchFactors[size_t(i)] : DRSize{1, 1};
    const DRPoint place = places->points[size_t(i)];
    path->add(*outline, {scale.width, 0, 0, scale.height, place.x, place.y});
  }
  return path;
}

// Lines derived from other lines or their runs: parts, hyphenated lines, lines with other attributes. The
// source stays as it is.
#include <quillet/QLLine.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <limits>
#include <optional>
#include <utility>

#include "core/TCharStreamIterator.h"
#include "core/locale/Scripts.h"
#include "faces/TBaseFont.h"
#include "frames/LineTruncation.h"
#include "frames/runs/SpecialRuns.h"
#include "layout/typesetting/TTabEngine.h"
#include "layout/typesetting/TTypesetter.h"
#include "positioning/justification/TJustEngine.h"
#include "shaping/engines/CharacterGlyph.h"
#include "text/Ranges.h"

namespace {

// --- Parts of a line

// None when the line has no such part. A length of 0 reaches to the line's end.
std::optional<PLRange> FindPart(const TLine& line, PLRange range) {
  const PLRange all = line.StringRange();
  if (range.location < all.location || range.location > all.end()) return {};
  const PLIndex rest = all.end() - range.location;
  if (range.length < 0 || range.length > rest) return {};
  if (rest == 0) return PLRange();
  return PLRange{range.location, range.length == 0 ? rest : range.length};
}

void FillLine(TLine& line, const TLine& source, PLRange range, double offset) {
  TTypesetter::FillLine({.line = source, .text = *source.Stream()}, line, range, kUnlimited, offset);
}

TPLRef<QLLine> CreatePart(const QLLine& source, PLRange range, double offset) {
  const auto part = FindPart(source.object, range);
  if (!part) return nullptr;
  auto line = TPLBase_NEW<QLLine>(source.object.SharedStream());
  if (line) FillLine(line->object, source.object, *part, offset);
  return ExternalizeLine(std::move(line));
}

// --- Hyphens

bool HasSoftHyphenAt(const TLine& line, PLIndex index) {
  constexpr char16_t kSoftHyphen = 0xAD;
  return line.StringRange().contains(index) &&
         TCharStreamIterator(*line.Stream()).GetChar(index) == kSoftHyphen;
}

// The hyphen by itself, with the attributes of the text before it. It stands for a soft hyphen that the line
// was cut at, and else for no character.
TPLRef<QLRun> CreateHyphenRun(const PLString* hyphen, const TRun& before, PLRange characters,
                              bool isVertical) {
  const auto plain = CopyAttributesForInsertedText(before.attributes);
  const auto options = PLDictionary::Make(
      {{kQLTypesetterOptionVerticalLayout, isVertical ? kPLBooleanTrue : kPLBooleanFalse}});
  TTypesetterString text(hyphen, plain ? plain.get() : before.attributes.ParsedDictionary(), options);
  if (text.RunCount() == 0) return nullptr;
  TPLRef<QLRun> object = text.RunObjectAt(0)->CloneEntire();
  TRun& run = object->run();
  run.storageRange.DetachStorage();
  run.storageRange.Storage()->puntStringIndices({0, run.GlyphCount()}, characters.location);
  run.stringRange = characters;
  run.scriptCode = before.scriptCode;  // which kerning asks for
  // Its own direction, but a bidi level at which it stays behind the text when the line is reordered.
  const uint8_t level = before.storageRange.Level();
  run.storageRange.SetLevel(uint8_t(level + ((level ^ run.storageRange.Level()) & 1)));
  run.EnsureRareData().extraObject = PLStringImmutableCopy(hyphen);
  return object;
}

TPLRef<QLLine> CreateHyphenatedLine(const QLLine& source, PLRange range, const PLString* hyphen,
                                    double offset) {
  TPLRef<QLLine> object = CreatePart(source, range, offset);
  if (!object || object->object.RunCount() == 0) return nullptr;
  TLine& line = object->object;
  const PLIndex end = line.StringRange().end();
  const PLIndex last = line.FindRunWithCharIndex(end - 1);
  if (last >= line.RunCount()) return nullptr;

  const PLIndex replaced = HasSoftHyphenAt(source.object, end);
  auto run =
      CreateHyphenRun(hyphen, line.RunAt(last), {end, replaced}, source.object.Has(TLine::kLineVertical));
  if (!run) return object;
  run->run().line = &line;
  line.DetachRuns();
  line.InsertLastRun(line.RunAt(last).IsRightToLeft() ? last : last + 1, std::move(run));
  line.SetStringRange({line.StringRange().location, line.StringRange().length + replaced});
  line.ResetLine(*line.Stream());
  if (line.Has(TLine::kLineTabs)) TTabEngine(line, *line.Stream()).ApplyTabs(offset, kUnlimited);
  return object;
}

struct Hyphen {
  const PLString* text;
  PLIndex location;
};

std::optional<Hyphen> FindHyphen(const TLine& line) {
  const TRun* const last = line.LastRun();
  const PLString* const text =
      last && last->rareData ? PLCast<PLString>(last->rareData->extraObject) : nullptr;
  if (!text) return {};
  return Hyphen{text, last->stringRange.location};
}

// --- Justified lines

// Only letters with capitals do without ligatures: other scripts need theirs, joining ones are never moved
// apart, and a 'just' table says itself when they go. What stands before a tab stays as it is.
bool HasLigaturesToSplit(const TRun& run, PLRange spaced) {
  const TBaseFont* const face = run.Font().GetBaseFont();
  if (IsJoiningScript(run.scriptCode) || !face || face->HasTable(Tag("just"))) return false;
  TCharStreamIterator text(*run.line->Stream());
  bool found = false;
  uint32_t before = 0;
  for (PLIndex i = 0; i < run.GlyphCount(); ++i) {
    // A ligature may be several glyphs that stand side by side, such as an f and an i without its dot.
    const uint32_t props = run.storageRange.PropsAt(i);
    const bool isPart = std::exchange(before, props) & kGlyphUnsafeToBreakAfter;
    if (!isPart && !(props & kGlyphInLigature)) continue;
    PLIndex index = run.storageRange.StringIndexAt(i);
    const char32_t letter = text.GetFullChar(index);
    if (!u_hasBinaryProperty(UChar32(letter), UCHAR_CASED) ||
        run.storageRange.GlyphAt(i) == GlyphForCharacter(*face, letter))
      continue;
    if (!spaced.contains(i)) return false;
    found = true;
  }
  return found;
}

// As tracked text is laid out. Whether anything changed.
bool SplitLigatures(TLine& line, PLRange spaced) {
  bool changed = false;
  ForEachRunWithGlyphs(line, spaced, [&](PLIndex index, PLRange part, PLIndex) {
    TRun& run = line.RunAt(index);
    if (!HasLigaturesToSplit(run, part) || !run.attributes.LoseOptionalLigatures()) return;
    run.glyphOrder = TRun::GlyphOrder::Broken;
    changed = true;
  });
  if (!changed) return false;
  line.SetFlag(TLine::kLineBrokenRuns);
  const TypesetterContext context{.line = line, .text = *line.Stream()};
  TTypesetter::FinishLineFill(context, line, kUnlimited, line.FillOffset().value_or(0));
  return true;
}

TPLRef<QLLine> CreateJustifiedLine(const QLLine& source, const TLine::JustificationInfo& info) {
  // The text of a truncated line is not all there.
  const auto hook = source.object.GetTruncationInfo() ? nullptr : SplitLigatures;
  auto line = TJustEngine::CreateJustifiedLine(source.object, info.factor, info.width, info.options, hook);
  if (!line) return nullptr;
  line->object.SetJustificationInfo(info);
  if (const TLine::TruncationInfo* cut = source.object.GetTruncationInfo())
    line->object.SetTruncationInfo(cut->width, cut->type, cut->token, cut->tokenHandler);
  return ExternalizeLine(std::move(line));
}

// --- Other attributes

// Whether the text is another one then.
bool ApplyOverrides(PLMutableAttributedString& text, PLRange range, const QLAttributeOverrides& overrides) {
  bool changed = false;
  for (PLIndex index = range.location; index < range.end();) {
    PLRange asked{index, 0};
    const PLDictionary* const values = overrides(index, &asked);
    const PLRange shared = PLRangeIntersection(asked, range);
    PLIndex end = shared.end();
    if (!shared.contains(index)) {  // they hold for the character alone
      size_t next = size_t(index);
      PLNextCodePoint(text.string()->view(), next);
      end = PLIndex(next);
    }
    const PLRange part{index, end - index};
    index = end;
    PLRange stretch;
    const PLDictionary* const present = text.attributesAt(part.location, &stretch);
    if (!values || (stretch.end() >= part.end() && PLEqual(present, values))) continue;
    changed = true;
    for (const PLDictionary::Entry& entry : values->entries()) {
      const auto* const name = PLCast<PLString>(entry.key);
      if (!name) continue;
      if (entry.value == kPLNull) {
        text.removeAttribute(part, name);
      } else {
        text.setAttribute(part, name, entry.value);
      }
    }
  }
  return changed;
}

TPLRef<QLLine> CreateCopyWithOverrides(const QLLine& source, const QLAttributeOverrides& overrides) {
  const TLine& line = source.object;
  const auto original = line.Stream()->CopyAttributedString();
  if (!original) return nullptr;
  const auto text = PLMake<PLMutableAttributedString>(*original);
  // The text of a client's runs has no attributes, but they do.
  for (PLIndex i = 0; i < line.RunCount(); ++i)
    if (const TRun& run = line.RunAt(i); run.attributes.HasRare(TAttributes::kClientGlyphs))
      text->setAttributes(run.stringRange, run.attributes.GetDictionary());
  const PLRange range = PLRangeIntersection(line.StringRange(), {0, text->length()});
  if (!ApplyOverrides(*text, range, overrides)) return PLShare(&source);

  const double offset = line.FillOffset().value_or(0);
  const TTypesetterAttrString typesetter(text, line);
  auto copy = TPLBase_NEW<QLLine>(typesetter.SharedStream());
  if (copy) typesetter.FillLine(copy->object, range, kUnlimited, offset);
  copy = ExternalizeLine(std::move(copy));
  if (!copy) return nullptr;

  if (const auto hyphen = FindHyphen(line)) {
    const PLRange before{range.location, hyphen->location - range.location};
    if (auto hyphenated = CreateHyphenatedLine(*copy, before, hyphen->text, offset)) copy = hyphenated;
  }
  if (const TLine::TruncationInfo* cut = line.GetTruncationInfo())
    copy = CreateTruncatedLine(copy, cut->width, cut->type, cut->token, cut->tokenHandler);
  if (const auto& fitted = line.GetJustificationInfo(); copy && fitted) {
    if (auto justified = CreateJustifiedLine(*copy, *fitted)) copy = justified;
  }
  return copy;
}

}  // namespace

// The runs stand as they are given: the line is not finished as others are.
QLLineRef QLLineCreateWithRunArray(PLArrayRef runs) {
  if (!runs || runs->count() == 0) return nullptr;
  for (const PLTypeRef run : *runs)
    if (!PLCast<QLRun>(run)) return nullptr;
  return TPLBase_NEW<QLLine>(runs).detach();
}

QLLineRef QLLineCreateFromLineWithOffset(QLLineRef line, PLIndex location, PLIndex length, double offset) {
  return line ? CreatePart(*line, {location, length}, offset).detach() : nullptr;
}

QLLineRef QLLineCreateHyphenatedLineWithOffset(QLLineRef line, PLIndex location, PLIndex length,
                                               PLStringRef hyphen, double offset) {
  return line && hyphen ? CreateHyphenatedLine(*line, {location, length}, hyphen, offset).detach() : nullptr;
}

QLLineRef QLLineCreateJustifiedLineWithOptions(QLLineRef line, uint64_t options, double factor,
                                               double width) {
  if (!line || !(width >= 0)) return nullptr;
  return CreateJustifiedLine(*line, {std::clamp(factor, 0.0, 1.0), width, options}).detach();
}

QLLineRef QLLineCreateJustifiedLine(QLLineRef line, double factor, double width) {
  return QLLineCreateJustifiedLineWithOptions(line, 0, factor, width);
}

QLLineRef QLLineCreateCopyWithAttributeOverrides(QLLineRef line, const QLAttributeOverrides& overrides) {
  return line && overrides ? CreateCopyWithOverrides(*line, overrides).detach() : nullptr;
}

double QLLineGetWidthForStringRangeWithOffset(QLLineRef line, PLRange range, double offset) {
  const auto part = line ? FindPart(line->object, range) : std::nullopt;
  if (!part) return 0;
  TLine temporary(line->object.SharedStream());
  FillLine(temporary, line->object, *part, offset);
  return temporary.Width();
}

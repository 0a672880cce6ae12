// Vertical orientation (UAX #50): in vertical lines ideographs stand upright and Latin letters are rotated.
// Runs are split between the two, and each part gets the font that has its forms.
#include <quillet/QLFont.h>
#include <quillet/QLFontDescriptor.h>
#include <quillet/QLStringAttributes.h>
#include <unicode/uchar.h>

#include <optional>

#include "core/TCharStreamIterator.h"
#include "faces/features/TFontFeatures.h"
#include "frames/runs/SpecialRuns.h"
#include "layout/typesetting/TTypesetter.h"
#include "platform/plinth/PLLineEnds.h"
#include "shaping/features/FeatureCoverage.h"

namespace {

constexpr uint16_t kVerticalSubstitution = 4, kVerticalForms = 0, kRotatedForms = 2;

// The Vertical_Orientation property.
enum class Orientation { Rotated, TransformedRotated, TransformedUpright, Upright };
constexpr bool IsUpright(Orientation orientation) { return orientation >= Orientation::TransformedUpright; }

// What takes the place of a font in vertical lines.
class VerticalFonts {
 public:
  explicit VerticalFonts(const QLFont* font)
      : fSource(font), fVertical(TAttributes::VerticalCopyOf(font)), fRotated(CreateRotatedCopy(font)) {
    static const QLFeatureSetting* const forms =
        QLFeatureSetting::MakeVXT(kVerticalSubstitution, kVerticalForms).detach();
    if (fVertical && HasHeights(*font->object.GetBaseFont()))
      fCoverage = CoverageForFeatureSetting(fVertical->object, forms);
  }

  bool areFor(const QLFont* font) const { return font == fSource || font->object == fSource->object; }
  const QLFont* vertical() const { return fVertical ? fVertical : fSource; }
  const QLFont* rotated() const { return fRotated; }  // null for a font without such glyphs
  bool hasUprightForm(uint16_t glyph) const { return fCoverage && fCoverage->bit(glyph); }

 private:
  // Mongolian fonts may have upright brackets without a height: those would stand beside the letters, far
  // apart.
  static bool HasHeights(const TBaseFont& face) {
    return face.IsCJK() || DRFontHasVerticalAdvances(face.GetInitializedGraphicsFont());
  }
  static TPLRef<QLFont> CreateRotatedCopy(const QLFont* font) {
    const TBaseFont* const face = font->object.GetBaseFont();
    if (!face ||
        !TFontFeatures(face->CopyFeatures(false)).GetFeatureSelector(kVerticalSubstitution, kRotatedForms))
      return nullptr;
    static const QLFontDescriptor* const rotation = [] {
      const auto setting = QLFeatureSetting::MakeVXT(kVerticalSubstitution, kRotatedForms);
      return QLFontDescriptorCreateWithAttributes(
          PLDictionary::Make({{kQLFontFeatureSettingsAttribute, PLArray::Make({setting.get()})}}));
    }();
    return PLAdopt(QLFontCreateCopyWithAttributes(font, 0, nullptr, rotation));
  }

  const TPLRef<QLFont> fSource, fVertical, fRotated;
  TPLRef<PLBitVector> fCoverage;
};

Orientation OrientationOf(char32_t character) {
  const bool isSpacingToneMark = character == 0x2C7 || (character >= 0x2C9 && character <= 0x2CB) ||
                                 character == 0x2D9 || character == 0x2EA || character == 0x2EB;
  if (isSpacingToneMark) return Orientation::TransformedUpright;
  const bool isPrivate = (character >= 0xE000 && character <= 0xF7FF) ||
                         (character >= 0xF0000 && !(character >= 0x10FC00 && character <= 0x10FFFD));
  // From Unicode 17 on their property says so, too: Chinese fonts have corner brackets for them.
  const bool isQuotationMark =
      character == 0x2018 || character == 0x2019 || character == 0x201C || character == 0x201D;
  if (isPrivate || isQuotationMark) return Orientation::TransformedRotated;
  switch (u_getIntPropertyValue(UChar32(character), UCHAR_VERTICAL_ORIENTATION)) {
    case U_VO_TRANSFORMED_ROTATED:
      return Orientation::TransformedRotated;
    case U_VO_TRANSFORMED_UPRIGHT:
      return Orientation::TransformedUpright;
    case U_VO_UPRIGHT:
      return Orientation::Upright;
    default:
      return Orientation::Rotated;
  }
}

class RunTurner {
 public:
  RunTurner(TLine& line, const TCharStream& text) : fLine(line), fText(text), fCharacters(text) {
    // A line that is shaped anew may be all white space.
    for (PLIndex i = line.StringRange().location; --i >= 0;) {
      PLIndex index = i;
      const char32_t before = fCharacters.GetFullChar(index);
      if (u_isUWhiteSpace(UChar32(before)) || u_charType(UChar32(before)) == U_FORMAT_CHAR) continue;
      fIsUpright = IsUpright(OrientationOf(before));
      break;
    }
  }

  // Splits the run after its first characters of one orientation, and orients those.
  bool Turn(PLIndex index, const VerticalFonts& fonts) {
    const TRun* run = &fLine.RunAt(index);
    if (run->attributes.verticalForms) {  // it is shaped anew, and was turned before
      fIsUpright = true;
      return false;
    }
    const PLIndex end = run->stringRange.end();
    const bool startsUpright = StandsUprightWithoutInk(run->stringRange.location, fonts);
    const auto first = FirstVisibleCharacter(*run);
    if (!first) {
      if (startsUpright) fLine.RunAt(index).attributes.SetVerticalFont(fonts.vertical());
      return false;
    }
    PLIndex next = *first;
    const bool isUpright = StandsUpright(*run, fonts, next);
    fIsUpright = isUpright;
    while (next < end) {
      PLIndex following = next;
      if (StandsUpright(*run, fonts, following) != isUpright) break;
      next = following;
    }
    if (next < end)
      fLine.SplitRun(index, next - run->stringRange.location, TRun::SubrangingStyle::BetweenClusters);
    const auto& rare = fLine.RunAt(index).attributes.rareData;
    fIsUpright |= rare && rare->digitCount > 0;
    if (!(isUpright ? StandUp(index, fonts) : LieDown(index, fonts))) return false;
    // A picture with ruby stays one.
    constexpr auto kPictures =
        TAttributes::Presence(TAttributes::kHasImageProvider | TAttributes::kHasMetricsDelegate);
    const TAttributes& attributes = fLine.RunAt(index).attributes;
    if (attributes.Has(TAttributes::kHasRuby) && !attributes.Has(kPictures))
      Replace(index, CreateRubyRun(*fLine.RunObjectAt(index), true));
    return true;
  }

 private:
  std::optional<PLIndex> FirstVisibleCharacter(const TRun& run) const {
    if (run.GlyphCount() == 0) return {};
    PLIndex character = run.stringRange.location;
    PLIndex glyph = run.GetGlyphIndexForCharIndex<false>(character);
    if (run.storageRange.IsDeleted(glyph)) character = run.GetNextChar(character, &glyph);
    return character < run.stringRange.end() ? std::optional(character) : std::nullopt;
  }

  bool StandsUpright(const TRun& run, const VerticalFonts& fonts, PLIndex& index) {
    const PLIndex start = index;
    if (IsUpright(Classify(run, fonts, index))) return true;
    return (u_isUWhiteSpace(fCharacters.GetChar(start)) ||
            run.storageRange.IsDeleted(run.GetGlyphIndexForCharIndex<true>(start))) &&
           StandsUprightWithoutInk(start, fonts);
  }

  // What has no ink goes with the text before it, or else it would bring the heights of another font into the
  // line; at the start of a paragraph with the text behind it, unless the paragraph is blank.
  bool StandsUprightWithoutInk(PLIndex index, const VerticalFonts& fonts) {
    const bool isAtStart = index == 0 || PLEndsLine(fCharacters.GetChar(index - 1));
    if (isAtStart && !fIndent.contains(index)) {
      PLIndex next = index;
      while (next < fText.end() && !HasInk(next) && !PLEndsLine(fCharacters.GetChar(next))) ++next;
      if (next > index && next < fLine.StringRange().end() && HasInk(next)) {
        const TRun& run = fLine.RunAt(fLine.FindRunWithCharIndex(next));
        const QLFont* const font = run.attributes.FontObject();
        fIndent = {index, next - index};
        fIsIndentUpright = IsUpright(Classify(run, fonts.areFor(font) ? fonts : VerticalFonts(font), next));
      }
    }
    return fIndent.contains(index) ? fIsIndentUpright : fIsUpright;
  }
  bool HasInk(PLIndex index) {
    const auto character = UChar32(fCharacters.GetChar(index));
    return !u_isUWhiteSpace(character) && !u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
  }

  // Of the cluster at the index, which moves past it.
  Orientation Classify(const TRun& run, const VerticalFonts& fonts, PLIndex& index) {
    const PLIndex start = index;
    const PLRange cluster =
        fText.GetClusterRangeAtIndex(start, PLStringCharacterClusterType::ComposedCharacter);
    index = std::max(std::min(cluster.end(), run.stringRange.end()), start + 1);
    PLIndex next = cluster.location;  // a run may begin or end inside of it, where a colour changes
    const Orientation orientation = OrientationOf(fCharacters.GetFullChar(next));
    if (IsApostrophe(start)) return Orientation::Rotated;
    for (++next; next < cluster.end(); ++next) {
      if (u_charType(UChar32(fCharacters.GetFullChar(next))) == U_ENCLOSING_MARK) return Orientation::Upright;
    }
    if (orientation != Orientation::TransformedRotated && orientation != Orientation::TransformedUpright)
      return orientation;
    const uint16_t glyph = run.storageRange.GlyphAt(run.GetGlyphIndexForCharIndex<false>(start));
    return fonts.hasUprightForm(glyph) ? Orientation::Upright : orientation;
  }

  // In a word that lies on its side. Elsewhere the same character closes a quotation.
  bool IsApostrophe(PLIndex index) {
    const auto isLyingLetter = [&](PLIndex at) {
      const char16_t character = fCharacters.GetChar(at);
      return u_isalpha(character) && !IsUpright(OrientationOf(character));
    };
    return fCharacters.GetChar(index) == 0x2019 && isLyingLetter(index - 1) && isLyingLetter(index + 1);
  }

  bool StandUp(PLIndex index, const VerticalFonts& fonts) {
    TRun& run = fLine.RunAt(index);
    run.attributes.SetVerticalFont(fonts.vertical());
    TTypesetter::MeasureUpright(run);
    return true;
  }

  // Without rotated glyphs in the font, the line rotates the horizontal ones.
  bool LieDown(PLIndex index, const VerticalFonts& fonts) {
    TRun& run = fLine.RunAt(index);
    if (run.attributes.rareData && run.attributes.rareData->digitCount > 0) return SetAcross(index, fonts);
    if (!fonts.rotated()) return false;
    run.attributes.ReplaceFont(PLShare(fonts.rotated()));
    Measure(run);
    return true;
  }

  // Tate-chu-yoko: digits that the font has in a narrow form keep their horizontal advances, and are rotated
  // together when they are drawn, since few fonts have rotated glyphs for them. Others stand upright one by
  // one.
  bool SetAcross(PLIndex index, const VerticalFonts& fonts) {
    TRun& run = fLine.RunAt(index);
    if (run.attributes.rareData->digitCount > 1) run.attributes.ApplyTateChuYoko();
    if (!run.attributes.Has(TAttributes::kHorizontalInVertical)) return StandUp(index, fonts);
    Replace(index, CreateTateChuYokoRun(*fLine.RunObjectAt(index)));
    return true;
  }

  static void Measure(TRun& run) {
    run.storageRange.ResetAdvances(run.Font(), run.attributes.GetRenderingStyle());
  }
  void Replace(PLIndex index, TPLRef<QLRun> run) {
    if (run) fLine.ReplaceRun(index, std::move(run));
  }

  TLine& fLine;
  const TCharStream& fText;
  TCharStreamIterator fCharacters;
  bool fIsUpright = true;  // the text so far
  PLRange fIndent;         // the white space that begins the paragraph
  bool fIsIndentUpright = false;
};

}  // namespace

// White space is as long as in a horizontal line, unless the text asks for vertical forms itself.
void TTypesetter::MeasureUpright(TRun& run) {
  if (!run.attributes.ParsedDictionary()->contains(kQLVerticalFormsAttributeName)) {
    for (PLIndex i = 0; i < run.GlyphCount(); ++i) {
      const uint32_t props = run.storageRange.PropsAt(i);
      if (props & kGlyphWhitespace) run.storageRange.SetProps(i, props | kGlyphHorizontalAdvance);
    }
  }
  run.storageRange.ResetAdvances(run.Font(), run.attributes.GetRenderingStyle());
}

bool TTypesetter::ApplyVerticalLayout(TLine& line, const TCharStream& text) {
  RunTurner turner(line, text);
  std::optional<VerticalFonts> fonts;
  bool changed = false;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {  // more with each split
    const TAttributes& attributes = line.RunAt(i).attributes;
    if (attributes.ParsedDictionary()->contains(kQLVerticalFormsAttributeName)) continue;
    if (attributes.Has(TAttributes::kHasRunDelegate)) continue;  // its room is not turned
    if (!fonts || !fonts->areFor(attributes.FontObject())) fonts.emplace(attributes.FontObject());
    changed |= turner.Turn(i, *fonts);
  }
  return changed;
}

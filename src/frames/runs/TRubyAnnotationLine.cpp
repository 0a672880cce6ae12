#include "frames/runs/TRubyAnnotationLine.h"

#include <quillet/QLFontDescriptor.h>
#include <unicode/uchar.h>

#include <algorithm>

#include "core/Containers.h"
#include "layout/typesetting/TTypesetter.h"
#include "positioning/baselines/TBaselineInfo.h"
#include "text/Ranges.h"
#include "text/StringAttributes.h"

namespace {

// Ruby after the base does without the font's ruby kana. The font of a base that stands upright is vertical,
// but a column of ruby may have letters that lie down. All ruby of a text shares one font, with what that has
// learned of its glyphs.
TPLRef<QLFont> CreateRubyFont(const QLFont* font, double size, QLRubyPosition position) {
  const bool hasKana = position != QLRubyPosition::After;
  const auto create = [&] {
    constexpr int32_t kRubyKana = 28, kRubyKanaOn = 2;
    auto descriptor = font->object.CopyDescriptor(false);
    if (hasKana)
      descriptor = PLAdopt(QLFontDescriptorCreateCopyWithFeature(descriptor, PLNumber::Make(kRubyKana),
                                                                 PLNumber::Make(kRubyKanaOn)));
    if (font->object.IsVertical())
      descriptor = PLAdopt(QLFontDescriptorCreateCopyWithAttributes(
          descriptor, PLDictionary::Make({{kQLFontOrientationAttribute,
                                           PLNumber::Make(int32_t(kQLFontOrientationHorizontal))}})));
    return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, size, nullptr));
  };
  const TFont::Copies& copies = font->object.copies;
  const QLFont* const kept = (hasKana ? copies.rubyWithKana : copies.ruby).get(create);
  if (!kept) return PLShare(font);
  const auto ofOtherSize = kept->object.GetSize() != size ? create() : nullptr;
  return ofOtherSize ? ofOtherSize : PLShare(kept);
}

const QLFont* FontAmong(const PLDictionary* attributes) {
  return attributes ? _QLFontEnsureFontRef(attributes->value(kQLFontAttributeName)) : nullptr;
}

TPLRef<QLLine> CreateLine(const PLAttributedString* text, bool isVertical) {
  const auto options =
      isVertical ? PLDictionary::Make({{kQLTypesetterOptionVerticalLayout, kPLBooleanTrue}}) : nullptr;
  TTypesetterAttrString typesetter(text, options, true);
  auto line = TPLBase_NEW<QLLine>(typesetter.SharedStream());
  if (line) typesetter.FillLine(line->object, kUnlimited, 0);
  return ExternalizeLine(std::move(line));
}

// Its own attributes stay, and it gets the others.
TPLRef<PLMutableAttributedString> CompleteAttributes(const PLAttributedString& own,
                                                     const PLDictionary& inherited, QLRubyPosition position) {
  const auto text = PLMake<PLMutableAttributedString>(own);
  for (PLRange range; range.end() < own.length();) {
    const TPLMutableDictionary attributes(own.attributesAt(range.end(), &range));
    if (const QLFont* font = FontAmong(attributes))
      attributes->set(kQLFontAttributeName, CreateRubyFont(font, font->object.GetSize(), position));
    attributes->remove(kQLRubyAnnotationAttributeName);  // ruby has no ruby: each level multiplies the work
    for (const auto& entry : inherited.entries()) attributes->add(entry.key, entry.value);
    if (position == QLRubyPosition::InterCharacter)
      attributes->add(kQLVerticalFormsAttributeName, kPLBooleanTrue);
    text->setAttributes(range, attributes);
  }
  return text;
}

// Null when the position has none.
TPLRef<PLMutableAttributedString> CreateRubyText(const TRubyAnnotation& annotation, QLRubyPosition position,
                                                 const PLDictionary& inherited) {
  if (annotation.attributedString)
    return position == annotation.position
               ? CompleteAttributes(*annotation.attributedString, inherited, position)
               : nullptr;
  const PLString* const string = annotation.TextFor(position);
  if (!string) return nullptr;
  const TPLMutableDictionary attributes(&inherited);
  const QLFont* const font = FontAmong(&inherited);
  attributes->set(kQLFontAttributeName, CreateRubyFont(font, font->object.GetSize(), position));
  if (position == QLRubyPosition::InterCharacter)
    attributes->set(kQLVerticalFormsAttributeName, kPLBooleanTrue);
  return PLMake<PLMutableAttributedString>(string, attributes.get());
}

void ScaleToFit(PLMutableAttributedString& text, const QLFont* font, double maximumWidth) {
  const double size = maximumWidth / double(text.length());
  if (size < font->object.GetSize())
    text.setAttribute({0, text.length()}, kQLFontAttributeName,
                      CreateRubyFont(font, size, QLRubyPosition::After));
}

}  // namespace

TRubyAnnotationLine::Style TRubyAnnotationLine::StyleFor(const TRubyAnnotation& annotation, const TRun& base,
                                                         PLIndex baseLength, bool isVertical) {
  const PLDictionary* const ofBase = base.attributes.GetDictionary();
  const PLDictionary* const source = annotation.attributes ? annotation.attributes.get() : ofBase;
  const TPLMutableDictionary attributes;
  for (const PLString* key :
       {kQLBackgroundColorAttributeName, kQLBaselineOffsetAttributeName, kQLForegroundColorAttributeName,
        kQLKernAttributeName, kQLLanguageAttributeName, kQLLigatureAttributeName,
        kQLRenderingStyleAttributeName, kQLStrokeWidthAttributeName, kQLStrokeColorAttributeName,
        kQLTrackingAttributeName, kKXBackgroundColorAttributeName, kKXShadowAttributeName}) {
    if (PLTypeRef value = source->value(key)) attributes->set(key, value);
  }

  const QLFont* const ownFont = FontAmong(annotation.attributes);
  const double baseSize = base.Font().GetSize();
  attributes->set(kQLFontAttributeName,
                  CreateRubyFont(ownFont ? ownFont : base.attributes.FontObject(),
                                 ownFont ? ownFont->object.GetSize() : annotation.sizeFactor * baseSize,
                                 annotation.attributes ? annotation.position : QLRubyPosition::After));
  if (base.attributes.foregroundColor && !TAttributes::GetForegroundColor(attributes))
    attributes->set(kQLForegroundColorAttributeName, base.attributes.foregroundColor);
  // The background of the base lies under its ruby too.
  if (PLTypeRef background = TAttributes::GetBackgroundColor(ofBase)) {
    for (const PLString* key : {kQLBackgroundColorAttributeName, kKXBackgroundColorAttributeName})
      if (PLEqual(attributes->value(key), background)) attributes->remove(key);
  }
  return {attributes, baseSize * double(baseLength), isVertical || base.attributes.verticalForms};
}

void TRubyAnnotationLine::InitWithAnnotation(const TRubyAnnotation& annotation, QLRubyPosition position,
                                             const Style& style) {
  const auto text = CreateRubyText(annotation, position, *style.attributes);
  if (!text || text->length() == 0) return;
  if (annotation.scaleToFit) ScaleToFit(*text, FontAmong(style.attributes), style.maximumWidth);
  if (position == QLRubyPosition::InterCharacter) {
    constexpr char16_t kSecondTone = 0x2CA, kThirdTone = 0x2C7, kFourthTone = 0x2CB, kNeutralTone = 0x2D9;
    const PLRange last{text->length() - 1, 1};
    const char16_t mark = text->string()->view().back();
    if (mark == kNeutralTone) {
      text->replace({0, 0}, PLString::Make(std::u16string_view(&mark, 1)));
      text->erase({last.end(), 1});
    } else if (mark == kSecondTone || mark == kThirdTone || mark == kFourthTone) {
      toneLine = CreateLine(text->substring(last), style.isVertical);
      text->erase(last);
    }
  }
  line = CreateLine(text, style.isVertical);
  width = QLLineGetTypographicBounds(line, &ascent, &descent, &leading);
  isVertical = style.isVertical;
  hasWords = HasWords(text->string()->view());
  // Ideographs, kana and their like stay in their em box. Other letters may have descenders.
  const double lowest = hasWords ? descent : 0;
  ascent = descent = 0;
  for (PLIndex i = 0; line && i < line->object.RunCount(); ++i) {
    const TRun& run = line->object.RunAt(i);
    const LetterHeights letters = HeightsOfLetters(run);
    ascent = std::max(ascent, letters.ascent + run.attributes.BaselineOffset());
    descent = std::max({descent, lowest, letters.descent - run.attributes.BaselineOffset()});
  }
}

void TRubyAnnotationLine::UpdateWidth(QLRubyAlignment alignment, double start, double room) {
  using enum QLRubyAlignment;
  if (!line || alignment == Unmoved) return;
  if (width < room && IsDistributed(alignment, hasWords)) {
    PLIndex count = 0;
    for (PLIndex i = 0; i < line->object.RunCount(); ++i) count += CountGraphemes(line->object.RunAt(i));
    const double ends = alignment == DistributeLetter ? 0 : (room - width) / double(count);
    if (auto justified = count >= 2 ? PLAdopt(QLLineCreateJustifiedLine(line, 1, room - ends)) : nullptr) {
      line = std::move(justified);
      width = room - ends;
    }
  }
  offset = start + (room - width) * PartAtStart(alignment);
}

LetterHeights HeightsOfLetters(const TRun& run) {
  const TFont& font = run.FontForHeights();
  if (font.IsVertical() || !font.GetBaseFont()->IsCJK())
    return {run.TRun::GetAscent(), run.TRun::GetDescent()};
  const auto [ascent, descent] = GetTypoAscentDescent(font);
  return {ascent, -descent};
}

LetterHeights HeightsOfBase(const TRun& run) {
  const auto isCJK = [](const TFont& font) { return font.GetBaseFont() && font.GetBaseFont()->IsCJK(); };
  if (!run.attributes.fontSubstituted || run.Font().IsVertical() || !isCJK(run.Font()))
    return HeightsOfLetters(run);
  const TPLRef<QLFont> own = run.attributes.OriginalFont();
  if (isCJK(own->object) || own->object.GetSize() != run.Font().GetSize()) return HeightsOfLetters(run);
  return {own->object.GetAscent(), own->object.GetDescent()};
}

bool HasWords(std::u16string_view text) {
  return std::ranges::any_of(text, [](char16_t unit) {
    const int32_t width = u_getIntPropertyValue(unit, UCHAR_EAST_ASIAN_WIDTH);
    return u_isalpha(unit) && width != U_EA_WIDE && width != U_EA_FULLWIDTH && width != U_EA_HALFWIDTH;
  });
}

bool IsDistributed(QLRubyAlignment alignment, bool hasWords) {
  using enum QLRubyAlignment;
  return alignment == DistributeLetter || (!hasWords && (alignment == Auto || alignment == DistributeSpace));
}

double PartAtStart(QLRubyAlignment alignment) {
  return alignment == QLRubyAlignment::Start ? 0 : alignment == QLRubyAlignment::End ? 1 : 0.5;
}

bool BeginsGrapheme(const TRun& run, PLIndex glyph) {
  return !run.storageRange.IsDeleted(glyph) &&
         !(run.storageRange.PropsAt(glyph) & (kGlyphCombiningMark | kGlyphFormerMark));
}

PLIndex CountGraphemes(const TRun& run) {
  PLIndex count = 0;
  for (PLIndex glyph = 0; glyph < run.GlyphCount(); ++glyph) count += BeginsGrapheme(run, glyph);
  return count;
}

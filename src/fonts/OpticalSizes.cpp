// Optical sizing: a variable font has the 'opsz' axis for it, other families have a font for each range of
// sizes.
#include <quillet/QLFont.h>

#include <cmath>

#include "core/Strings.h"
#include "discovery/DescriptorSorting.h"
#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/TInstanceFont.h"
#include "fonts/FontMaker.h"

// Case is ignored, so "AUTO" and "auto" are the same word. Other covers any other text as well as
// a missing lowercase copy, and the caller treats both as no word at all.
OpticalSizeWord OpticalSizeWordOf(const PLString* text) {
  const auto word = CopyLowercasedString(text);
  if (!word) return OpticalSizeWord::Other;
  return word->view() == u"auto"   ? OpticalSizeWord::Auto
         : word->view() == u"none" ? OpticalSizeWord::None
                                   : OpticalSizeWord::Other;
}

// Runs on a half-made font: the face, the extras and the size must be set already, since all three
// are read here. The descriptor and the face may be replaced on the way out.
void FontMaker::SuitOpticalSize(const QLFontDescriptor* requested) {
  const TBaseFont* face = fFont.fBaseFont;
  if (!face) return;
  const PLObject* asked =
      fFont.fExtras ? PLObjectOf(fFont.fExtras->value(kQLFontOpticalSizeAttribute)) : nullptr;
  const auto* number = PLCast<PLNumber>(asked);
  // The negated test turns away NaN along with zero and negative numbers. fOpticalSize and the
  // face then stay as they were.
  if (number && !(number->real() > 0)) return;
  const OpticalSizeWord word = OpticalSizeWordOf(PLCast<PLString>(asked));

  const bool hasStyles = face->HasTable(Tag("STAT"));
  const auto axis =
      hasStyles || word != OpticalSizeWord::Other ? face->CopyOpticalSizeAxis() : TPLRef<PLDictionary>();
  // Tracking may follow the size even where the outlines don't.
  bool followsSize = hasStyles && !face->IsTesseraFont() && (axis || face->HasTable(Tag("trak")));
  // For a word, the axis alone counts: neither 'trak' nor a missing 'STAT' table matters any more.
  if (word != OpticalSizeWord::Other) followsSize = axis;
  const bool isRefused = word == OpticalSizeWord::None && axis;
  bool isAutomatic = word == OpticalSizeWord::Auto;

  // A requested 14 gives 14, "auto" in a 12 point font gives 12, and no request gives 0, which
  // means undecided.
  fFont.fOpticalSize = number ? number->real() : isAutomatic ? fFont.fSize : 0;
  const bool alwaysFollowsSize = fFont.IsSystemUIFontAndForShaping() || face->IsKestrelColorEmoji();
  // "none" on a face with the axis skips this block with size 0, because VaryWithOpticalSize fills
  // in the default of the axis.
  if (fFont.fOpticalSize == 0 && !isRefused) {
    if (!followsSize && !alwaysFollowsSize) return;
    const bool isChoice = isAutomatic || alwaysFollowsSize;
    // A named instance that has its own optical size is kept unless automatic sizing was asked for
    // or the face always follows the size.
    if (!isChoice &&
        FRFontHasNamedInstanceWithOpticalSize(DRFontGetParserFont(face->GetInitializedGraphicsFont())))
      return;
    fFont.fOpticalSize = fFont.fSize;
    isAutomatic = true;
    if (fFont.fOpticalSize == 0) return;
  }

  // followsSize can hold through 'trak' alone, so the axis is tested before it is dereferenced.
  // Without an axis the optical size is recorded and the face stays.
  if (followsSize && axis) {
    VaryWithOpticalSize(*axis, isAutomatic, isRefused, requested);
  } else if (!hasStyles && !alwaysFollowsSize) {
    ChooseFamilyMemberForOpticalSize();
  }
}

void FontMaker::VaryWithOpticalSize(const PLDictionary& axis, bool isAutomatic, bool isRefused,
                                    const QLFontDescriptor* requested) {
  const TBaseFont& face = *fFont.fBaseFont;
  const PLDictionary* attributes = requested ? requested->object.GetAttributes(false) : nullptr;
  const PLNumber* wanted =
      OpticalSizeIn(attributes ? attributes->value<PLDictionary>(kQLFontVariationAttribute) : nullptr);
  const auto variation = face.CopyVariation();
  // The value in the request goes before the one the face already has.
  const PLNumber* current = wanted ? wanted : OpticalSizeIn(variation);
  const double standard = AxisNumber(&axis, kQLFontVariationAxisDefaultValueKey);
  if (isRefused) fFont.fOpticalSize = standard;
  // On an axis from 8 to 72, a 6 point font gets 8, while fOpticalSize keeps the 6.
  const double target = ClampValueToRangeOfAxis(fFont.fOpticalSize, &axis);

  if (current) {
    constexpr double kSameSize = 0.0001;
    // An explicit value for the axis wins.
    if (wanted && (isAutomatic || !fFont.HasDerivedOpticalSize())) return;
    if (std::abs(current->real() - target) < kSameSize) return;
  } else if (isRefused) {
    // Without a value of its own the face is already at the default, which is what "none" asks
    // for.
    return;
  } else if (standard == target) {
    // The outlines are right already, but the descriptor is made again so that its mark of an
    // automatic choice is up to date.
    return ReplaceFace(&face, isAutomatic);
  }

  const TBaseFont* base = fFont.fDescriptor->object.GetBaseFont();
  if (!base) return;
  if (const TBaseFont* component = GetTenuousComponentFont(base))
    return ReplaceFace(CreateTenuousComponentFont(*component, target), isAutomatic);
  const auto varied = CopyVariationWithValue(variation, &kOpticalSizeAxis, target);
  ReplaceFace(PLMake<TInstanceFont>(*base, TInstanceFont::is_validated_t(), varied.get()), isAutomatic);
}

void FontMaker::ReplaceFace(const TBaseFont* face, bool isAutomatic) {
  // The old mark is cleared first; otherwise a descriptor chosen automatically before would still
  // carry it after an explicit choice.
  const uint32_t options = fFont.fDescriptor->object.Options() & ~kDescriptorOpticalSizeChosen;
  fFont.fDescriptor =
      TPLBase_NEW<QLFontDescriptor>(face, options | (isAutomatic ? kDescriptorOpticalSizeChosen : 0u));
  fFont.fBaseFont.Retain(face);
}

void FontMaker::ChooseFamilyMemberForOpticalSize() {
  const double size = fFont.fOpticalSize;
  double lower, upper;
  if (!fFont.fBaseFont->GetOpticalPointSizes(&lower, &upper)) return;
  // Ranges include their lower end but not their upper one: 12 is outside 10 to 12 and inside 12
  // to 18. An upper end of 0 leaves the current face's range open.
  if (size >= lower && (size < upper || upper == 0)) return;
  const TTraitsValues* traits = fFont.fBaseFont->CreateTraitsValues();
  const auto family = fFont.fBaseFont->CopyName(kQLFontFamilyNameKey);
  if (!traits || !family) return;

  const auto members = TDescriptorSource().CopyMatchingDescriptorsForFamily(
      family, kQLMatchNoSplicedFonts | kQLMatchPlainNames,
      CompareDescriptorsByTraitsAndPrecedenceForSingleFamily);
  for (PLIndex i = 0; members && i < members->count(); ++i) {
    const auto* member = members->at<QLFontDescriptor>(i);
    const TBaseFont* face = BaseFontOf(member);
    const TTraitsValues* values = face ? face->CreateTraitsValues() : nullptr;
    // Equal traits keep a bold or italic font bold or italic. The call also overwrites lower and
    // upper, which held the current face's range until here.
    if (!values || *values != *traits || !face->GetOpticalPointSizes(&lower, &upper)) continue;
    if (size < lower || size >= upper) continue;
    // The first member that fits wins, so the sort order decides between overlapping ranges. If
    // none fits, the font is left unchanged.
    fFont.fDescriptor.Retain(member);
    fFont.fBaseFont.Retain(face);
    return;
  }
}

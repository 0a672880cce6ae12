// The public functions of typesetters, and those that make lines of whole texts.
#include <quillet/QLTypesetter.h>

#include <limits>

#include "layout/typesetting/BidiLevelsOption.h"
#include "layout/typesetting/TTypesetter.h"
#include "layout/typesetting/UrduSequences.h"
#include "text/Ranges.h"

PL_STRING_CONSTANT(kQLTypesetterOptionVerticalLayout, "QLTypesetterOptionVerticalLayout");
PL_STRING_CONSTANT(kQLTypesetterOptionAllowUnboundedLayout, "QLTypesetterOptionAllowUnboundedLayout");
PL_STRING_CONSTANT(kQLTypesetterOptionBidiLevelsProvider, "QLTypesetterOptionBidiLevelsProvider");
PL_STRING_CONSTANT(kQLTypesetterOptionDisableBidiProcessing, "QLTypesetterOptionDisableBidiProcessing");
PL_STRING_CONSTANT(kQLTypesetterOptionForcedEmbeddingLevel, "QLTypesetterOptionForcedEmbeddingLevel");

namespace {

template <class T, class... Arguments>
QLTypesetterRef Create(Arguments... arguments) {
  return TPLBase_NEW<QLTypesetterOf<T>>(arguments...).detach();
}

// Callers that know of options also know of the limit.
template <class T, class... Arguments>
QLTypesetterRef CreateUnlessTooLong(Arguments... arguments) {
  // The object has to exist before it can tell whether layout was skipped. If it was, the smart
  // pointer still owns it and frees it on return.
  auto typesetter = TPLBase_NEW<QLTypesetterOf<T>>(arguments...);
  return typesetter && !typesetter->object.IsLayoutSkipped() ? typesetter.detach() : nullptr;
}

// Uses the typesetter up: this FillLine moves its own line out instead of copying a range, so it
// can't fill a second one.
QLLineRef CreateWholeLine(TTypesetter&& typesetter) {
  auto line = TPLBase_NEW<QLLine>(typesetter.SharedStream());
  if (line) typesetter.FillLine(line->object, kUnlimited, 0);
  return ExternalizeLine(std::move(line)).detach();
}

// The part of the range that the text has; a length of 0 reaches to its end.
PLRange RangeInText(PLRange range, PLIndex length) {
  const auto [location, count] = range;
  if (location >= length || count < 0) return {};
  PLIndex end = length;
  // Compares with length - location, as location + count could overflow for a huge count; with a
  // negative location the sum can't. For a length of 10, {8, 5} becomes {8, 2}, {4, 0} becomes {4,
  // 6}, and {-2, 5} ends at 3 and becomes {0, 3}.
  if (count > 0 && (location < 0 || count < length - location)) end = std::min(location + count, length);
  const PLIndex start = std::max(location, 0L);
  // A range that lies wholly before the text, as {-5, 3}, ends at -2 and comes out empty at 0.
  return {start, std::max(end - start, 0L)};
}

// Copies from the typesetter without changing it, so one typesetter can make many lines. A range
// outside the text doesn't answer null here but goes on as an empty one.
QLLineRef TypesetterCreateLine(QLTypesetterRef typesetter, PLRange range, double offset) {
  if (!typesetter) return nullptr;
  const TTypesetter& source = typesetter->object;
  auto line = TPLBase_NEW<QLLine>(source.SharedStream());
  if (!line) return nullptr;
  source.FillLine(line->object, RangeInText(range, source.Stream()->length()), kUnlimited, offset);
  return ExternalizeLine(std::move(line)).detach();
}

}  // namespace

PLTypeID QLTypesetterGetTypeID() { return TPLTraits<TTypesetter>::kType.identifier(); }

QLTypesetterRef QLTypesetterCreateWithAttributedString(PLAttributedStringRef string) {
  return string ? Create<TTypesetterAttrString>(string) : nullptr;
}

QLTypesetterRef QLTypesetterCreateWithAttributedStringAndOptions(PLAttributedStringRef string,
                                                                 PLDictionaryRef options) {
  return string ? CreateUnlessTooLong<TTypesetterAttrString>(string, options) : nullptr;
}

QLTypesetterRef QLTypesetterCreateWithUniCharProvider(QLCharacterProvider provider,
                                                      QLCharacterRelease release, void* refCon) {
  // Without a provider nothing is made and release isn't called, so refCon stays with the caller.
  return provider ? Create<TTypesetterUniChar>(provider, release, refCon) : nullptr;
}

QLTypesetterRef QLTypesetterCreateWithUniCharProviderAndOptions(QLCharacterProvider provider,
                                                                QLCharacterRelease release, void* refCon,
                                                                PLDictionaryRef options) {
  return provider ? CreateUnlessTooLong<TTypesetterUniChar>(provider, release, refCon, options) : nullptr;
}

QLTypesetterRef QLTypesetterCreateWithRunArray(PLArrayRef runs, PLStringRef string,
                                               QLRunReplacementCallback callback, void* refCon) {
  return runs && string ? Create<TTypesetter>(runs, string, callback, refCon, nullptr) : nullptr;
}

QLTypesetterRef QLTypesetterCreateWithRunArrayAndOptions(PLArrayRef runs, PLStringRef string,
                                                         QLRunReplacementCallback callback, void* refCon,
                                                         PLDictionaryRef options) {
  // Null has two meanings here: an argument was missing, or the text was too long to be laid out.
  return runs && string ? CreateUnlessTooLong<TTypesetter>(runs, string, callback, refCon, options) : nullptr;
}

PLTypeRef QLBidiLevelsProviderCreate(const QLBidiLevelsHandler& handler) {
  return handler ? PLMake<BidiLevelsOption>(handler).detach() : nullptr;
}

QLLineRef QLTypesetterCreateLine(QLTypesetterRef typesetter, PLRange range) {
  return TypesetterCreateLine(typesetter, range, 0);
}

QLLineRef QLTypesetterCreateLineWithOffset(QLTypesetterRef typesetter, PLRange range, double offset) {
  // The offset reaches the tabs and the runs that set their own width, so the same range can come
  // out with another width at another offset.
  return TypesetterCreateLine(typesetter, range, offset);
}

QLLineRef QLLineCreateWithAttributedString(PLAttributedStringRef string) {
  return string ? CreateWholeLine(TTypesetterAttrString(string)) : nullptr;
}

QLLineRef QLLineCreateWithString(PLStringRef string, PLDictionaryRef attributes) {
  if (!string) return nullptr;
  // The scan of the text comes last, so it is spared unless there are attributes, the check is on
  // and the font is the system's. A match takes the route through an attributed string, any other
  // text the plain one below.
  if (attributes && ShouldCheckForKnownUrduSequences() && IsInSystemUIFont(attributes) &&
      StringContainsKnownUrduSequences(string, {0, string->length()}))
    return QLLineCreateWithAttributedString(PLMake<PLAttributedString>(string, attributes));
  return CreateWholeLine(TTypesetterString(string, attributes));
}

QLLineRef QLLineCreateWithUniCharProvider(QLCharacterProvider provider, QLCharacterRelease release,
                                          void* refCon) {
  // No options can be given here, so a text whose layout is skipped isn't turned away as in
  // CreateUnlessTooLong.
  return provider ? CreateWholeLine(TTypesetterUniChar(provider, release, refCon)) : nullptr;
}

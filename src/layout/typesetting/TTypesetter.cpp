#include "layout/typesetting/TTypesetter.h"

#include <cstdlib>

#include "core/TCharStreamPLString.h"
#include "core/TCharStreamUniChar.h"
#include "layout/typesetting/AttributesCache.h"
#include "layout/typesetting/BidiLevelsOption.h"
#include "layout/typesetting/TGlyphEncoder.h"
#include "layout/typesetting/UrduSequences.h"

// --- Options

void TTypesetter::UnpackOptions(const PLDictionary* options) {
  if (!options) return;
  if (PLIsTrue(options->value(kQLTypesetterOptionVerticalLayout))) SetFlag(kLineVertical);
  fAllowsUnbounded = PLIsTrue(options->value(kQLTypesetterOptionAllowUnboundedLayout));
  if (const auto* levels = options->value<BidiLevelsOption>(kQLTypesetterOptionBidiLevelsProvider))
    fLevels = levels->Ask({0, Stream()->length()});
  if (PLIsTrue(options->value(kQLTypesetterOptionDisableBidiProcessing))) fBidiOptions |= kBidiOff;
  if (const auto level = PLIntegerOf(options->value(kQLTypesetterOptionForcedEmbeddingLevel))) {
    fForcedLevel = int8_t(*level);
    fBidiOptions |= fForcedLevel == 0 ? kBidiOff : kBidiForcedLevel;
  }
}

bool TTypesetter::CanLayout(bool allowsUnbounded, PLIndex length) {
  constexpr PLIndex kLimit = 10'240;
  static const bool isLimited = std::getenv("QLDisallowUnboundedLayout");
  return allowsUnbounded || !isLimited || length <= kLimit;
}

bool TTypesetter::CanLayout() {
  if (RunCount() == 0) return false;
  fLayoutSkipped = !CanLayout(fAllowsUnbounded, Stream()->length());
  return !fLayoutSkipped;
}

TypesetterContext TTypesetter::GetContext(PLIndex* tabOverflow) const {
  return {.line = *this,
          .text = *Stream(),
          .callback = fCallback,
          .refCon = fRefCon,
          .levelsSlot = &fLevels,
          .bidiOptions = fBidiOptions,
          .forcedLevel = fForcedLevel,
          .layoutSkipped = fLayoutSkipped,
          .tabOverflow = tabOverflow};
}

// --- Text with its attributes

TTypesetter::TTypesetter(std::shared_ptr<const TCharStream> text, const PLDictionary* options)
    : TLine(std::move(text)) {
  UnpackOptions(options);
}

template <class Encode>
void TTypesetter::LayOut(const Encode& encode) {
  const PLIndex length = Stream()->length();
  uint32_t flags = 0;
  // The storage is left to the runs before their glyphs change.
  if (const auto storage = _QLNativeGlyphStorage::newWithCount(length, length)) {
    TGlyphEncoder encoder(*storage, *Stream(), *this);
    flags = encode(encoder);
  } else {
    return;
  }
  SetStringRange({0, length});
  LinkRuns();
  if (CanLayout()) FinishRuns(GetContext(), *this, flags);
}

TTypesetterAttrString::TTypesetterAttrString(const PLAttributedString* string, const PLDictionary* options,
                                             bool keepsCache)
    : TTypesetter(std::make_shared<TCharStreamPLAttrString>(string), options) {
  const TPLRef<PLAttributedString> text = Stream()->CopyAttributedString();  // which nobody changes
  LayOut([&](TGlyphEncoder& encoder) { return Encode(*text, encoder, keepsCache); });
}

// Stretches that have the same dictionary come as one; those with equal ones stay apart.
uint32_t TTypesetterAttrString::Encode(const PLAttributedString& string, TGlyphEncoder& encoder,
                                       bool keepsCache) {
  uint32_t flags = 0;
  UrduSubstitution urdu(string.string());
  const auto encode = [&](PLRange part, const TAttributes& attributes) {
    flags |= encoder.EncodeChars(part, attributes, TGlyphEncoder::Fallbacks::Allowed);
  };
  for (PLRange range; range.end() < string.length();) {
    const PLDictionary* const dictionary = string.attributesAt(range.end(), &range);
    auto attributes = GetCachedAttributes(dictionary);
    const bool isNew = !attributes;
    if (isNew) attributes = std::make_shared<TAttributes>(dictionary, Stream(), range, false);
    urdu.ForEachPart(range, *attributes, encode);
    if (isNew && !keepsCache) CacheAttributes(dictionary, std::move(attributes));
  }
  return flags;
}

TTypesetterString::TTypesetterString(const PLString* string, const PLDictionary* dictionary)
    : TTypesetter(std::make_shared<TCharStreamPLString>(string, dictionary), nullptr) {
  const PLRange range{0, Stream()->length()};
  if (range.length == 0) return;
  LayOut([&](TGlyphEncoder& encoder) {
    auto attributes = dictionary ? GetCachedAttributes(dictionary) : nullptr;
    const bool isNew = !attributes;
    if (isNew) attributes = std::make_shared<TAttributes>(dictionary, Stream(), range, false);
    const uint32_t flags = encoder.EncodeChars(range, *attributes, TGlyphEncoder::Fallbacks::Allowed);
    if (isNew) CacheAttributes(PLDictionaryImmutableCopy(dictionary), std::move(attributes));
    return flags;
  });
}

TTypesetterUniChar::TTypesetterUniChar(QLCharacterProvider provider, QLCharacterRelease release, void* refCon,
                                       const PLDictionary* options)
    : TTypesetter(std::make_shared<TCharStreamUniChar>(provider, release, refCon), options) {
  LayOut([&](TGlyphEncoder& encoder) {
    uint32_t flags = 0;
    for (const auto& chunk : static_cast<const TCharStreamUniChar*>(Stream())->chunks()) {
      const TAttributes attributes(chunk.attributes, Stream(), chunk.text.range, false);
      flags |= encoder.EncodeChars(chunk.text.range, attributes, TGlyphEncoder::Fallbacks::Allowed);
    }
    return flags;
  });
}

// --- Runs of a client

TTypesetter::TTypesetter(const PLArray* runs, const PLString* string, QLRunReplacementCallback callback,
                         void* refCon, const PLDictionary* options)
    : TLine(std::make_shared<TCharStreamPLString>(string, nullptr)), fCallback(callback), fRefCon(refCon) {
  SetRunArray(runs);
  LinkRuns();
  UnpackOptions(options);
  if (CanLayout()) FinishClientRuns(GetContext(), *this);
}

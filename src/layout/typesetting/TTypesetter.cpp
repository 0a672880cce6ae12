/*
 * Lays a whole text out as one line, made from attributed text, a string with one dictionary, a
 * character provider or the runs of a client. Text is encoded into a glyph storage, its runs are
 * linked, and the layout passes finish them unless the text is too long; a client's runs skip the
 * encoding. The options have to be read before the passes, which find the bidi settings and the
 * levels through a context that points back into the typesetter.
 */
#include "layout/typesetting/TTypesetter.h"

#include <cstdlib>

#include "core/TCharStreamPLString.h"
#include "core/TCharStreamUniChar.h"
#include "layout/typesetting/AttributedText.h"
#include "layout/typesetting/AttributesCache.h"
#include "layout/typesetting/BidiLevelsOption.h"

// --- Options

void TTypesetter::UnpackOptions(const PLDictionary* options) {
  if (!options) return;
  if (PLIsTrue(options->value(kQLTypesetterOptionVerticalLayout))) SetFlag(kLineVertical);
  fAllowsUnbounded = PLIsTrue(options->value(kQLTypesetterOptionAllowUnboundedLayout));
  if (const auto* levels = options->value<BidiLevelsOption>(kQLTypesetterOptionBidiLevelsProvider))
    fLevels = levels->Ask({0, Stream()->length()});
  if (PLIsTrue(options->value(kQLTypesetterOptionDisableBidiProcessing))) fBidiOptions |= kBidiOff;
  uint8_t forced = 0;
  // Level 0 is the same as bidi turned off; level 1 sets kBidiForcedLevel.
  if (const auto level = PLIntegerOf(options->value(kQLTypesetterOptionForcedEmbeddingLevel))) {
    forced = uint8_t(*level);
    fBidiOptions |= forced == 0 ? kBidiOff : kBidiForcedLevel;
  }
  if (fBidiOptions & kBidiOff) forced = 0;
  // When bidi is off, zeros replace even the levels that a client's provider gave, while a forced
  // level gives way to them. With level 1 forced and no provider, each unit gets 1, and the lowest
  // bit gives the direction: odd levels run from right to left.
  if ((fBidiOptions & kBidiOff) || (fBidiOptions && !fLevels)) {
    const std::vector<uint8_t> levels(size_t(Stream()->length()), forced);
    fLevels = std::make_shared<TCallbackBidiLevelsProvider>(PLRange{0, Stream()->length()}, levels.data(),
                                                            QLWritingDirection(forced & 1));
  }
  // Kept apart from fLevels, which can still be filled later through the context's slot. A
  // typesetter made from this line takes over only what the options gave.
  fGivenLevels = fLevels;
}

// The limit holds only if the environment variable is set, to whatever value, and that is looked
// up once per process. Then 10,240 units are still laid out, and 10,241 are not unless the options
// allow it.
bool TTypesetter::CanLayout(bool allowsUnbounded, PLIndex length) {
  constexpr PLIndex kLimit = 10'240;
  static const bool isLimited = std::getenv("QLDisallowUnboundedLayout");
  return allowsUnbounded || !isLimited || length <= kLimit;
}

bool TTypesetter::CanLayout() {
  // An empty line has nothing to finish, but doesn't count as skipped for its length.
  if (RunCount() == 0) return false;
  fLayoutSkipped = !CanLayout(fAllowsUnbounded, Stream()->length());
  return !fLayoutSkipped;
}

// The context refers to this line, its text and its slot for the levels, so it must not outlive
// the typesetter. The slot is mutable, which lets a const typesetter hand it out to be filled.
TypesetterContext TTypesetter::GetContext(PLIndex* tabOverflow) const {
  return {.line = *this,
          .text = *Stream(),
          .callback = fCallback,
          .refCon = fRefCon,
          .levelsSlot = &fLevels,
          .bidiOptions = fBidiOptions,
          .layoutSkipped = fLayoutSkipped,
          .tabOverflow = tabOverflow};
}

// --- Text with its attributes

TTypesetter::TTypesetter(std::shared_ptr<const TCharStream> text, const PLDictionary* options)
    : TLine(std::move(text)) {
  UnpackOptions(options);
}

// The bidi options are derived from fLevels, which works because fLevels is declared before them.
// Levels that the source was given count as forced here.
TTypesetter::TTypesetter(std::shared_ptr<const TCharStream> text, const TLine& source)
    : TLine(std::move(text)),
      fLevels(source.fGivenLevels),
      fBidiOptions(fLevels ? uint32_t(kBidiForcedLevel) : 0) {
  fGivenLevels = fLevels;
  SetFlag(kLineVertical, source.Has(kLineVertical));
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
    // Without a storage the line stays without runs, and no pass has anything to work on.
    return;
  }
  SetStringRange({0, length});
  LinkRuns();
  // A text that is too long keeps its runs as the encoder left them; only the fallback heights are
  // still fitted.
  if (CanLayout()) FinishRuns(GetContext(), *this, flags);
  FitFallbackHeights();
}

TTypesetterAttrString::TTypesetterAttrString(const PLAttributedString* string, const PLDictionary* options,
                                             bool keepsCache)
    : TTypesetter(std::make_shared<TCharStreamPLAttrString>(string), options) {
  LayOutText(keepsCache);
}

TTypesetterAttrString::TTypesetterAttrString(const PLAttributedString* string, const TLine& source)
    : TTypesetter(std::make_shared<TCharStreamPLAttrString>(string), source) {
  LayOutText(false);
}

void TTypesetterAttrString::LayOutText(bool keepsCache) {
  const TPLRef<PLAttributedString> text = Stream()->CopyAttributedString();  // which nobody changes
  LayOut([&](TGlyphEncoder& encoder) {
    return EncodeAttributedText(*text, *Stream(), encoder, *this, UrduSubstitution(text->string()),
                                keepsCache);
  });
}

TTypesetterUniChar::TTypesetterUniChar(QLCharacterProvider provider, QLCharacterRelease release, void* refCon,
                                       const PLDictionary* options)
    : TTypesetter(std::make_shared<TCharStreamUniChar>(provider, release, refCon), options) {
  const TPLRef<PLAttributedString> text = Stream()->CopyAttributedString();
  LayOut([&](TGlyphEncoder& encoder) {
    return EncodeAttributedText(*text, *Stream(), encoder, *this, UrduSubstitution(nullptr), true);
  });
}

TTypesetterString::TTypesetterString(const PLString* string, const PLDictionary* dictionary,
                                     const PLDictionary* options)
    : TTypesetter(std::make_shared<TCharStreamPLString>(string, dictionary), options) {
  const PLRange range{0, Stream()->length()};
  // Empty text gets no runs at all, and leaves the attributes cache alone.
  if (range.length == 0) return;
  LayOut([&](TGlyphEncoder& encoder) {
    auto attributes = dictionary ? GetCachedAttributes(dictionary) : nullptr;
    const bool isNew = !attributes;
    if (isNew) attributes = std::make_shared<TAttributes>(dictionary, Stream(), range, false);
    const uint32_t flags = encoder.EncodeChars(range, *attributes, TGlyphEncoder::Fallbacks::Allowed);
    // Cached only now, since the encoder needed the attributes until here. The key is an immutable
    // copy, so that a client who changes the dictionary afterwards doesn't change the key with it.
    if (isNew) CacheAttributes(PLDictionaryImmutableCopy(dictionary), std::move(attributes));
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

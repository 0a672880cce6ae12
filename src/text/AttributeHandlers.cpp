/*
 * Reads the attribute dictionary of a text into TAttributes, by looking up each key in a table of
 * handlers. Plain values and flags are stored at once. What needs the font is put off: handlers
 * queue closures in fontEdits or note a ligature level, and TAttributes::FinishFont carries these
 * out when the whole dictionary has been read. Entries come in the dictionary's order, so a
 * handler can't count on another key having been seen; where two keys set the same field, the
 * weaker one checks whether the stronger was there. When the font changes later, a second pass
 * runs only the handlers marked as depending on it.
 */
#include "text/AttributeHandlers.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

#include "core/TCharStreamIterator.h"
#include "core/TPerThreadLRUCache.h"
#include "fonts/FontCopies.h"
#include "fonts/images/ImageProviders.h"
#include "platform/bedrock/KXTextEncapsulation.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLNumber.h"
#include "platform/tracery/DRColor.h"
#include "text/StringAttributes.h"
#include "text/TRunDelegate.h"
#include "text/TextEncapsulationData.h"

namespace {

using Context = AttributeHandlerContext;
using Handler = void (*)(PLTypeRef value, Context& context);

// An empty result keeps a value that is no integer apart from 0, on which some handlers act: a
// superscript of 0 asks for the normal position.
std::optional<int32_t> Int32Of(PLTypeRef value) {
  const auto integer = PLIntegerOfText(value);
  return integer ? std::optional(int32_t(*integer)) : std::nullopt;
}

// For attributes of which only the presence is noted: whoever needs the value reads it from the dictionary.
template <TAttributes::Presence bit>
void NotePresence(PLTypeRef, Context& context) {
  // Bits are only added here. A handler that finds its value unfit leaves the set as it was,
  // rather than clearing a bit.
  context.attributes.presence |= bit;
}
template <TAttributes::DecorationFlags flag>
void NoteDecoration(PLTypeRef, Context& context) {
  context.attributes.decoration |= flag;
}

// --- Fonts, and what takes effect through them

void HandleFontAttribute(PLTypeRef value, Context& context) { context.font = _QLFontEnsureFontRef(value); }

void HandleLigatureAttribute(PLTypeRef value, Context& context) {
  // Levels above kQLLigaturesAll count as that one. A value that is no integer leaves the level
  // empty, and then the tracking decides in ApplyLigatures.
  if (const auto level = Int32Of(value))
    context.ligatures = uint8_t(std::min<int32_t>(*level, kQLLigaturesAll));
}

void EditFontWithFeature(Context& context, uint16_t type, uint16_t selector) {
  // The font is asked for when the edit runs, not when it is queued. Edits therefore build on one
  // another: each copies the font that the one before it left.
  context.fontEdits.push_back([type, selector](TAttributes& attributes) {
    attributes.ReplaceFont(CreateCopyOfFontWithFeature(attributes.FontObject(), type, selector));
  });
}

void HandleSuperscriptAttribute(PLTypeRef value, Context& context) {
  constexpr uint16_t kVerticalPosition = 10, kNormal = 0, kSuperiors = 1, kInferiors = 2;
  // Only the sign counts: 1 and 2 both give superiors, -1 gives inferiors. A 0 queues an edit as
  // well, which sets the feature back to normal in a font that has it on.
  if (const auto position = Int32Of(value))
    EditFontWithFeature(context, kVerticalPosition,
                        *position > 0   ? kSuperiors
                        : *position < 0 ? kInferiors
                                        : kNormal);
}

void HandleCharacterShapeAttribute(PLTypeRef value, Context& context) {
  constexpr uint16_t kCharacterShape = 20;
  // The attribute counts shapes from 1 and the feature its selectors from 0, so shape 1 becomes
  // selector 0.
  if (const auto shape = Int32Of(value)) EditFontWithFeature(context, kCharacterShape, uint16_t(*shape - 1));
}

void HandlePaletteAttribute(PLTypeRef value, Context& context) {
  // The closure holds the bare value without retaining it, so the dictionary must live until
  // FinishFont has run the edits.
  context.fontEdits.push_back([value](TAttributes& attributes) {
    attributes.ReplaceFont(CreateCopyOfFontWithPalette(attributes.FontObject(), value));
  });
}

void HandleTextScaleAttribute(PLTypeRef value, Context& context) {
  // Other scales are ignored. The bit alone is enough: FinishFont looks at it in each pass and
  // picks the scaled font before it runs the edits.
  if (PLEqual(value, kQLTextScaleSecondary)) context.attributes.presence |= TAttributes::kSecondaryTextScale;
}

// The font of the text gives the measures. Fallback fonts come here again, and take its size on the platter.
template <class Value>
void HandleTextEncapsulationAttribute(PLTypeRef value, Context& context) {
  // Two keys share this code, each with its own type of value. A value of another type sets no bit
  // and queues nothing.
  if (!PLCast<Value>(value)) return;
  context.attributes.presence |= TAttributes::kHasEncapsulation;
  context.attributes.EnsureRareData().encapsulation = PLObjectOf(value);
  context.fontEdits.push_back([value](TAttributes& attributes) {
    // Tested in the edit and not in the handler, since the ruby key may come after this one in the
    // dictionary.
    if (attributes.Has(TAttributes::kHasRuby)) return;  // a base with ruby has no platter
    const auto font = attributes.PrimaryFont();
    auto& data = attributes.rareData->encapsulationData;
    // Made by the first pass only and kept in rareData. A later pass finds it there and just asks
    // it for a font that suits the new one.
    if (!data) data = std::make_shared<TextEncapsulationData>(value, font);
    attributes.ReplaceFont(data->CreateEncapsulationFont(font));
  });
}

// --- Vertical lines

void HandleVerticalFormsAttribute(PLTypeRef value, Context& context) {
  context.attributes.verticalForms = PLIsTrue(value);
}

// Up to so many digits are set as tate-chu-yoko; with anything else among them each character stands alone.
uint16_t DigitCount(const TCharStream& stream, PLRange range, int32_t wanted) {
  const PLCharacterSet& digits = *PLCharacterSetGetPredefined(PLPredefinedSet::DecimalDigit);
  TCharStreamIterator characters(stream);
  uint16_t count = 0;
  // Looks at no more than the first wanted characters. With wanted = 2, "2024" gives 2, "7" gives
  // 1, and "1a" gives 1 because of the letter. An empty range gives 0, which ApplyTateChuYoko
  // takes as nothing to do.
  for (PLIndex index = range.location; index < range.end() && count < wanted; ++index, ++count) {
    if (!digits.contains(characters.GetFullChar(index))) return 1;
  }
  return count;
}

void HandleHorizontalInVerticalFormsAttribute(PLTypeRef value, Context& context) {
  const auto wanted = Int32Of(value);
  // The count becomes a feature selector in ApplyTateChuYoko, which knows those from 1 to 4.
  if (!wanted || *wanted < 1 || *wanted > 4) return;
  // A pass without the text keeps the count that an earlier one found, and the edit below still
  // uses it.
  if (context.stream)
    context.attributes.EnsureRareData().digitCount = DigitCount(*context.stream, context.range, *wanted);
  context.fontEdits.push_back([](TAttributes& attributes) {
    // verticalForms is read as late as this because its key may follow in the dictionary.
    if (attributes.verticalForms) attributes.ApplyTateChuYoko();
  });
}

// --- Spacing

void HandleKernAttribute(PLTypeRef value, Context& context) {
  const auto kern = NumberOf(value);
  if (!kern) return;
  TAttributes::RareData& rare = context.attributes.EnsureRareData();
  rare.kern = *kern;
  // Set for a kern of 0 too: an explicit 0 counts as letter spacing for
  // CJKCompositionEngine::IsEnabled and turns punctuation spacing off.
  rare.hasKern = true;
}

void HandleTrackingAttribute(PLTypeRef value, Context& context) {
  const auto tracking = NumberOf(value);
  if (!tracking) return;
  TAttributes::RareData& rare = context.attributes.EnsureRareData();
  rare.tracking = *tracking;
  rare.hasTracking = true;
  // A tracking of 0 is noted as present but moves no glyph, so it doesn't count as a change of
  // spacing.
  if (*tracking != 0) context.attributes.presence |= TAttributes::kChangesSpacing;
}

void HandleIntegerMetricsAttribute(PLTypeRef value, Context& context) {
  if (PLIsTrue(value)) context.attributes.SetRareAttributes(TAttributes::kIntegerMetrics);
}

// --- Colours and decorations

void SetForegroundColor(PLTypeRef color, TAttributes& attributes) {
  // The null object is kept like a colour and sets the flag as well. GetDecorationColor hands it
  // on when a decoration has no colour of its own.
  if (color != kPLNull && !PLCast<DRColor>(color)) return;
  attributes.foregroundColor.Retain(PLObjectOf(color));
  attributes.drawing |= TAttributes::kHasForegroundColor;
}
void HandleForegroundDRColorAttribute(PLTypeRef value, Context& context) {
  SetForegroundColor(value, context.attributes);
}
// Gives way to the former in whatever order they come, so that equal dictionaries look alike.
void HandleForegroundKXColorAttribute(PLTypeRef value, Context& context) {
  // Only this handler needs the test. If its key is read first, the other handler overwrites the
  // colour; if it is read last, the flag stops it.
  if (!(context.attributes.drawing & TAttributes::kHasForegroundColor))
    SetForegroundColor(value, context.attributes);
}

void HandleForegroundColorFromContextAttribute(PLTypeRef value, Context& context) {
  if (Int32Of(value).value_or(0)) context.attributes.drawing |= TAttributes::kForegroundFromContext;
}

void HandleBackgroundColorAttribute(PLTypeRef value, Context& context) {
  // Only the flag is kept, for either of the two keys; the colour itself is looked up later by
  // GetBackgroundColor.
  if (PLCast<DRColor>(value)) context.attributes.decoration |= TAttributes::kHasBackgroundColor;
}

void HandleShadowAttribute(PLTypeRef value, Context& context) {
  context.attributes.shadow.Retain(PLObjectOf(value));
  context.attributes.drawing |= TAttributes::kHasShadow;
}

void HandleStrokeWidthAttribute(PLTypeRef value, Context& context) {
  if (NumberOf(value)) context.attributes.drawing |= TAttributes::kHasStrokeWidth;
}

// A style without a weight in its low byte draws nothing.
template <QLLineDecorationType type>
void HandleDecorationAttribute(PLTypeRef value, Context& context) {
  const int32_t style = Int32Of(value).value_or(0);
  // For example, 0x0100 has a low byte of 0 and is dropped, while 0x0101 passes and is stored
  // whole, with its upper bits.
  if (!(style & 0xFF)) return;
  context.attributes.EnsureRareData().decorationStyles[size_t(type)] = style;
  context.attributes.decoration |= TAttributes::kDecorations[size_t(type)].flag;
}

// --- Baselines

void SetBaselineOffset(PLTypeRef value, const PLString* key, TAttributes& attributes) {
  const auto offset = NumberOf(value);
  if (!offset) return;
  attributes.EnsureRareData().baselineOffset = *offset;
  // The key serves twice: HandleKXBaselineOffsetAttribute sees by it that an offset was set, and
  // ApplySecondaryTextScale reads the original offset under it again.
  attributes.rareData->baselineOffsetKey = key;
}
void HandleQLBaselineOffsetAttribute(PLTypeRef value, Context& context) {
  SetBaselineOffset(value, kQLBaselineOffsetAttributeName, context.attributes);
}
void HandleKXBaselineOffsetAttribute(PLTypeRef value, Context& context) {
  const TAttributes& attributes = context.attributes;
  // The other key overwrites without asking, so it wins in either order.
  if (!attributes.rareData || !attributes.rareData->baselineOffsetKey)
    SetBaselineOffset(value, kKXBaselineOffsetAttributeName, context.attributes);
}

void HandleBaselineClassAttribute(PLTypeRef value, Context& context) {
  // Ensure comes after the check, so that an unknown name doesn't create baseline attributes.
  if (const auto number = TBaselineAttributes::BaselineClassFromName(value))
    context.attributes.baseline.Ensure().baselineClass = *number;
}

void HandleBaselineInfoAttribute(PLTypeRef value, Context& context) {
  const auto* info = PLCast<PLDictionary>(value);
  // An empty dictionary must not get through, because ApplyBaselineInfo sets hasInfo before it
  // looks at any entry.
  if (info && info->count()) context.attributes.baseline.Ensure().ApplyBaselineInfo(*info);
}
void HandleBaselineReferenceInfoAttribute(PLTypeRef value, Context& context) {
  const auto* info = PLCast<PLDictionary>(value);
  // The same holds here, and weighs more: hasReferenceInfo keeps FinishFont from setting a
  // reference font of its own for sideways digits.
  if (info && info->count()) context.attributes.baseline.Ensure().ApplyBaselineReferenceInfo(*info);
}

// --- The rest

void HandleParagraphStyleAttribute(PLTypeRef value, Context& context) {
  const auto* style = PLCast<QLParagraphStyle>(value);
  if (!style) return;
  constexpr uint64_t kHangingOptions = 4;  // those that move glyphs have this bit or a higher one
  context.attributes.paragraphStyle.emplace(*style);
  // A comparison is enough to find a bit from 4 upwards: options of 3 have none, options of 5 have
  // the bit 4.
  if (style->object.lineBoundsOptions >= kHangingOptions)
    context.attributes.presence |= TAttributes::kChangesSpacing;
}

// The same string for the same language: shaping sees by its address that nothing changed.
TPLRef<PLString> CanonicalLanguage(const PLString* identifier) {
  struct Known {
    TPLRef<PLString> identifier, canonical;
  };
  static constinit std::mutex lock;
  // Allocated and never deleted, so that threads still running at exit find it intact. It is
  // shared by all threads, and the lock covers the search together with the addition.
  static auto& languages = *new TLRUCacheImp<Known, 8>;
  std::lock_guard guard(lock);
  const auto* known =
      languages.Find([=](const Known& language) { return PLEqual(language.identifier, identifier); });
  // The reference is copied into the result before the guard is released, while no other thread
  // can push the entry out of the cache.
  if (known) return known->canonical;
  const auto canonical = PLLocaleCreateCanonicalLanguageIdentifierFromString(identifier);
  // The key is an immutable copy, because the caller's string might be a mutable one that changes
  // while it is in the cache.
  languages.Add({PLStringImmutableCopy(identifier), canonical});
  return canonical;
}

void HandleLanguageAttribute(PLTypeRef value, Context& context) {
  if (const auto* language = PLCast<PLString>(value))
    context.attributes.language = CanonicalLanguage(language);
}

void HandleRunDelegateAttribute(PLTypeRef value, Context& context) {
  // The type is checked before the bit is set, so whoever sees the bit will find a run delegate
  // under the key. The handlers below do the same for their kinds.
  if (PLCast<QLRunDelegate>(value)) context.attributes.presence |= TAttributes::kHasRunDelegate;
}

void HandleRunMetricsDelegateAttribute(PLTypeRef value, Context& context) {
  if (PLCast<QLRunMetricsDelegate>(value)) context.attributes.presence |= TAttributes::kHasMetricsDelegate;
}

void HandleImageProviderAttribute(PLTypeRef value, Context& context) {
  if (IsImageProvider(value)) context.attributes.presence |= TAttributes::kHasImageProvider;
}

void HandleImposedGlyphAttribute(PLTypeRef value, Context& context) {
  if (PLCast<PLNumber>(value)) context.attributes.presence |= TAttributes::kHasImposedGlyph;
}

// --- The table

struct Entry {
  Handler handle;
  // Must be true for a handler that queues an edit or sets the ligature level, or its effect is
  // lost when the set gets another font. The text scale does without, as its bit in presence
  // outlasts the first pass.
  bool dependsOnFont = false;
};

// Serves the table as both hash and equality. Keys are compared by their text, so a key that was
// built at run time finds the entry of the constant; the comparison of addresses is a short cut
// for the constants themselves.
struct ByText {
  size_t operator()(const PLString* key) const { return key->hash(); }
  bool operator()(const PLString* a, const PLString* b) const { return a == b || a->view() == b->view(); }
};
using Table = std::unordered_map<const PLString*, Entry, ByText, ByText>;

const Table& Handlers() {
  using A = TAttributes;
  // Built on the first call, which the language guards against other threads, and only read from
  // then on. It is never deleted.
  static const Table& table = *new Table{
      {kQLFontAttributeName, {HandleFontAttribute}},
      {kQLLigatureAttributeName, {HandleLigatureAttribute, true}},
      {kQLSuperscriptAttributeName, {HandleSuperscriptAttribute, true}},
      {kQLCharacterShapeAttributeName, {HandleCharacterShapeAttribute, true}},
      {kQLPaletteAttributeName, {HandlePaletteAttribute, true}},
      {kQLTextScaleAttributeName, {HandleTextScaleAttribute}},
      {kQLTextEncapsulationAttributeName, {HandleTextEncapsulationAttribute<PLDictionary>, true}},
      {KXTextEncapsulationAttributeName, {HandleTextEncapsulationAttribute<KXTextEncapsulation>, true}},
      {kQLVerticalFormsAttributeName, {HandleVerticalFormsAttribute}},
      {kQLHorizontalInVerticalFormsAttributeName, {HandleHorizontalInVerticalFormsAttribute, true}},

      {kQLKernAttributeName, {HandleKernAttribute}},
      {kQLTrackingAttributeName, {HandleTrackingAttribute}},
      {kQLIntegerMetricsAttributeName, {HandleIntegerMetricsAttribute}},

      {kQLForegroundColorAttributeName, {HandleForegroundDRColorAttribute}},
      {kKXColorAttributeName, {HandleForegroundKXColorAttribute}},
      {kQLForegroundColorFromContextAttributeName, {HandleForegroundColorFromContextAttribute}},
      {kQLBackgroundColorAttributeName, {HandleBackgroundColorAttribute}},
      {kKXBackgroundColorAttributeName, {HandleBackgroundColorAttribute}},
      {kQLTrimWhitespaceBackgroundAttributeName, {NoteDecoration<A::kTrimsWhitespaceBackground>}},
      {kKXShadowAttributeName, {HandleShadowAttribute}},
      {kQLStrokeWidthAttributeName, {HandleStrokeWidthAttribute}},
      {kQLUnderlineStyleAttributeName, {HandleDecorationAttribute<QLLineDecorationType::Underline>}},
      {kQLStrikethroughStyleAttributeName, {HandleDecorationAttribute<QLLineDecorationType::Strikethrough>}},

      {kQLBaselineOffsetAttributeName, {HandleQLBaselineOffsetAttribute}},
      {kKXBaselineOffsetAttributeName, {HandleKXBaselineOffsetAttribute}},
      {kQLBaselineClassAttributeName, {HandleBaselineClassAttribute}},
      {kQLBaselineInfoAttributeName, {HandleBaselineInfoAttribute}},
      {kQLBaselineReferenceInfoAttributeName, {HandleBaselineReferenceInfoAttribute}},

      {kQLParagraphStyleAttributeName, {HandleParagraphStyleAttribute}},
      {kQLLanguageAttributeName, {HandleLanguageAttribute}},
      {kQLWritingDirectionAttributeName, {NotePresence<A::kHasWritingDirection>}},
      {kQLFallbackWritingDirectionAttributeName, {NotePresence<A::kHasWritingDirection>}},
      {kQLRenderingStyleAttributeName, {NotePresence<A::kHasRenderingStyle>}},
      {kQLGlyphInfoAttributeName, {NotePresence<A::kHasGlyphInfo>}},
      {kQLImposedGlyphAttributeName, {HandleImposedGlyphAttribute}},
      {kQLRunDelegateAttributeName, {HandleRunDelegateAttribute}},
      {kQLRunMetricsDelegateAttributeName, {HandleRunMetricsDelegateAttribute}},
      {kQLRubyAnnotationAttributeName, {NotePresence<A::kHasRuby>}},
      {kQLEmojiImageProviderAttributeName, {HandleImageProviderAttribute}},
      {kQLAdaptiveImageProviderAttributeName, {HandleImageProviderAttribute}},
  };
  return table;
}

void Apply(const PLDictionary& dictionary, Context& context, bool onlyFontDependent) {
  const Table& table = Handlers();
  for (const auto& [key, value, hash] : dictionary.entries()) {
    // Keys that are no strings and names without a handler are passed over silently.
    const auto* name = PLCast<PLString>(key.get());
    const auto found = name ? table.find(name) : table.end();
    // The test for the end must come first, since there is no entry to read behind it. In a pass
    // for a new font the unmarked handlers stay out: running that for tracking again would bring
    // back what ApplyTateChuYoko took away.
    if (found != table.end() && (found->second.dependsOnFont || !onlyFontDependent))
      found->second.handle(value.get(), context);
  }
}

}  // namespace

// Does only half of the work: the same context has to go to TAttributes::FinishFont, which runs
// the edits and applies the ligature level.
void ApplyAttributeHandlers(const PLDictionary& dictionary, AttributeHandlerContext& context) {
  Apply(dictionary, context, false);
}

// Edits are only appended to the context, so one that was used before would run its old edits
// again.
void ApplyFontAttributeHandlers(const PLDictionary& dictionary, AttributeHandlerContext& context) {
  Apply(dictionary, context, true);
}

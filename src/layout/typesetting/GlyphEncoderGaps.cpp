// Font fallback during encoding: encodes text with a font, and the clusters that the font lacks with its
// cascade.
#include <unicode/uchar.h>

#include <algorithm>
#include <atomic>

#include "faces/FontAttributes.h"
#include "faces/VisibleFormatters.h"
#include "fonts/FontCopies.h"
#include "fonts/TASCIIDataCache.h"
#include "frames/runs/SpecialRuns.h"
#include "layout/typesetting/TGlyphEncoder.h"
#include "layout/typesetting/TUnicodeEncoder.h"
#include "platform/plinth/PLLog.h"
#include "shaping/marks/TCombiningEngine.h"
#include "text/Ranges.h"

static PLRange RangeBetween(PLIndex start, PLIndex end) { return {start, end - start}; }

// A run on its way through its own font and then through others.
struct TGlyphEncoder::Piece {
  const QLRun* object;
  TRun& run;
  const unsigned depth;
  const QLFont* cascadeFont;
  Search& search;
  const ClusterMatching matching;
  const bool presentationAware;
  PLIndex placed;    // the line has all before it
  PLIndex encoded;   // the run's own font was asked for all before it
  PLRange unmapped;  // known to have no glyphs, but for what is placed

  PLRange Rest() const { return {placed, run.stringRange.end() - placed}; }
  // A long stretch is looked through once, however many fonts it needs.
  PLRange NextUnmapped(PLIndex from) {
    unmapped =
        unmapped.contains(from) ? RangeBetween(from, unmapped.end()) : run.GetNextUnmappedCharRange(from);
    return unmapped;
  }
};

// Characters that need another font.
struct TGlyphEncoder::Gap {
  PLRange range;    // all that goes to the other font
  PLRange missing;  // what the font is chosen for
  bool isCluster;   // the range reaches beyond what is missing, or ends the text
};

namespace {

// The tones of Bopomofo stand beside the syllable before them and are drawn in its font.
bool IsSpacingToneMark(char32_t character) {
  return character == 0x2C7 || (character >= 0x2C9 && character <= 0x2CB) || character == 0x2D9 ||
         character == 0x2EA || character == 0x2EB;
}

bool IsLeadingJamo(char16_t character) { return character >= 0x1100 && character <= 0x1112; }

bool IsColorEmoji(const QLFont* font) {
  const TBaseFont* const face = font ? font->object.GetBaseFont() : nullptr;
  return face && face->IsKestrelColorEmoji();
}

bool IsTailguard(const QLFont* font) {
  const TBaseFont* const face = font ? font->object.GetBaseFont() : nullptr;
  return face && face->IsTailguard();
}

bool HasGlyphsFor(const TFont& font, std::u16string_view text) {
  const TBaseFont* const face = font.GetBaseFont();
  const long count = long(text.size());
  TInlineVector<uint16_t, 30> glyphs(text.size());
  return face && count > 0 && face->GetGlyphsForCharacters(text.data(), glyphs.data(), count) == count;
}

// The sign of the text's own font that a space is as wide as, whatever font supplies it. Most have none.
char16_t WidthModelOf(char32_t space) {
  constexpr char32_t kFigureSpace = 0x2007, kPunctuationSpace = 0x2008;
  return space == kFigureSpace ? u'0' : space == kPunctuationSpace ? u'.' : u'\0';
}

bool HasAnyOf(const TFont& font, std::u16string_view text) {
  const TBaseFont* const face = font.GetBaseFont();
  return face && face->CharactersCovered(text.data(), long(text.size()), nullptr) > 0;
}

// What a selector or a skin tone asks for.
QLEmojiPolicy PolicyOfModifier(char32_t character) {
  if (character == kTextSelector) return kQLEmojiPolicyText;
  const bool isEmoji = character == kEmojiSelector || PLIsSkinTone(character);
  return isEmoji ? kQLEmojiPolicyEmoji : kQLEmojiPolicyDefault;
}

bool HasProperty(char32_t character, UProperty property) {
  return u_hasBinaryProperty(UChar32(character), property);
}

char32_t FirstCharacter(std::u16string_view text) {
  size_t next = 0;
  return text.empty() ? U'\0' : PLNextCodePoint(text, next);
}

// General categories.
constexpr uint32_t kBrackets = U_GC_PS_MASK | U_GC_PE_MASK | U_GC_PI_MASK | U_GC_PF_MASK;
constexpr uint32_t kOfWords =
    U_GC_L_MASK | U_GC_ND_MASK | U_GC_SC_MASK;  // currencies belong to their figures
constexpr uint32_t kOfEmoji = U_GC_S_MASK | U_GC_P_MASK | U_GC_ND_MASK;

bool IsAmong(uint32_t categories, char32_t character) {
  return U_GET_GC_MASK(UChar32(character)) & categories;
}
// Whether a bracket has a font apart from the signs within. Full-width ones belong to CJK text, whose fonts
// have those signs in the same width. But fonts for mathematics have full-width braces too, and a pair needs
// one font.
bool IsBracketApart(char32_t character) {
  constexpr char32_t kFirstOfCJK = 0x2E80, kOpeningBrace = 0xFF5B, kClosingBrace = 0xFF5D;
  const bool isBrace = character == kOpeningBrace || character == kClosingBrace;
  return isBrace || (character < kFirstOfCJK && IsAmong(kBrackets, character));
}

// The characters that a font is chosen for, without those that don't show, and how they want to appear.
struct WantedCharacters {
  TInlineVector<char16_t, 30> text;
  QLEmojiPolicy policy = kQLEmojiPolicyDefault;

  WantedCharacters(std::u16string_view characters, bool isFirstMissing) {
    int position = isFirstMissing ? 0 : 1;
    for (size_t next = 0; next < characters.size();) {
      const size_t start = next;
      const char32_t character = PLNextCodePoint(characters, next);
      if (position == 0) {
        policy = PolicyOf(character);
      } else if (position == 1) {
        if (const auto asked = PolicyOfModifier(character)) policy = asked;
      }
      position = std::min(position + 1, 2);
      if (IsJoinControl(character)) continue;
      if (!HasProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) || IsVisibleFormatter(character))
        text.append(characters.begin() + start, characters.begin() + next);
    }
  }

  std::u16string_view Text() const { return {text.data(), text.size()}; }

 private:
  static QLEmojiPolicy PolicyOf(char32_t character) {
    if (HasProperty(character, UCHAR_EMOJI_PRESENTATION)) return kQLEmojiPolicyEmoji;
    const bool isMoreOftenText = character == 0x2640 || character == 0x2642 || character == 0x2695;
    return isMoreOftenText ? kQLEmojiPolicyText : kQLEmojiPolicyDefault;
  }
};

QLEmojiPolicy PolicyOfCluster(std::u16string_view cluster, QLEmojiPolicy policy) {
  size_t next = 0;
  if (cluster.empty()) return policy;
  const char32_t first = PLNextCodePoint(cluster, next);
  if (!HasProperty(first, UCHAR_EMOJI)) return policy;
  if (HasProperty(first, UCHAR_EMOJI_PRESENTATION)) policy = kQLEmojiPolicyEmoji;
  if (next == cluster.size()) return policy;
  const char32_t second = PLNextCodePoint(cluster, next);
  // Pictures that are joined are one emoji, also where their selectors got lost.
  if (second == kZWJ && HasProperty(first, UCHAR_EXTENDED_PICTOGRAPHIC)) return kQLEmojiPolicyEmoji;
  const auto asked = PolicyOfModifier(second);
  return asked ? asked : policy;
}

}  // namespace

// --- The run's own font first

uint32_t TGlyphEncoder::RunUnicodeEncoderRecursively(unsigned depth, TPLRef<QLRun> object,
                                                     const QLFont* cascadeFont, Search& search,
                                                     ClusterMatching matching, bool presentationAware) {
  TRun& run = object->run();
  const PLRange range = run.stringRange;
  Piece piece{object,         run, depth, cascadeFont, search, matching, presentationAware, range.location,
              range.location, {}};
  uint32_t flags = 0;
  for (PLIndex next = range.location; next < range.end();) {
    const PLRange unmapped = piece.NextUnmapped(next);
    if (unmapped.length == 0 || !range.contains(unmapped.location)) break;
    const PLRange cluster = GetClusterRange(matching, unmapped, piece.Rest());
    next = std::max(cluster.end(), unmapped.location + 1);
    uint32_t found = EncodeWithOwnFont(piece, cluster);
    if (found & kEncodingHasUnmapped && CanFallBack(piece, cluster)) {
      const PLIndex before = piece.placed;
      found = (found & ~uint32_t(kEncodingHasUnmapped)) | FallBack(piece, cluster);
      if (piece.placed > before) next = piece.placed;
    }
    flags |= found;
  }
  if (piece.placed > range.location) {
    AppendRunClone(search, object, piece.Rest());
  } else {
    AppendRun(search, std::move(object));
  }
  return flags;
}

uint32_t TGlyphEncoder::EncodeWithOwnFont(Piece& piece, PLRange cluster) {
  PLIndex start = std::max(piece.encoded, cluster.location);
  if (start >= cluster.end()) return kEncodingHasUnmapped;
  // The font must see a selector together with its character, also a Latin one that has its glyph already.
  PLIndex first = start;
  if (start > piece.placed && PLIsVariationSelector(fCharacters.GetFullChar(first))) --start;
  piece.encoded = cluster.end();
  piece.unmapped = {};
  TRun& run = piece.run;
  TUnicodeEncoder encoder(fText, fStorage, piece.search.deleted);
  const uint32_t flags = encoder.Encode(run.Font(), piece.search.language, RangeBetween(start, cluster.end()),
                                        piece.presentationAware);
  if (encoder.HasTabs()) run.storageRange.SetFlag(TStorageRange::kHasTabs);
  if (flags & kEncodingHasMarks) run.shapingBits |= TRun::kHasCombiningMarks;
  if (flags & kEncodingHasDeleted) run.storageRange.SetFlag(TStorageRange::kHasDeletedGlyphs);
  return flags;
}

PLRange TGlyphEncoder::GetClusterRange(ClusterMatching matching, PLRange unmapped, PLRange limit) const {
  PLRange range = limit;
  if (matching == ClusterMatching::None) return PLRangeIntersection(unmapped, limit);
  if (matching == ClusterMatching::Whole) {
    const PLIndex start = ClusterAt(unmapped.location).location;
    range = PLRangeIntersection(RangeBetween(start, ClusterAt(unmapped.end() - 1).end()), limit);
  }
  if (matching == ClusterMatching::First) range = PLRangeIntersection(ClusterAt(unmapped.location), limit);
  if (range.length && range.end() < limit.end() &&
      IsSpacingToneMark(TCharStreamIterator(fText).GetChar(range.end())))
    ++range.length;
  return range;
}

// --- Then others

bool TGlyphEncoder::CanFallBack(const Piece& piece, PLRange cluster) const {
  constexpr unsigned kMaximumDepth = 32;
  constexpr PLIndex kShownUnits = 16;  // of the user's text
  Search& search = piece.search;
  if (search.fallbacks != Fallbacks::Allowed) return false;
  if (piece.depth >= kMaximumDepth) {
    static constinit std::atomic<int> count{0};
    if (count.fetch_add(1, std::memory_order_relaxed) < 10)
      PLLog(PLLogLevel::Error, "Quillet: *** Unmapped \"%@\" %@",
            fText.DebugDescriptionForRange({cluster.location, std::min(cluster.length, kShownUnits)}).get(),
            piece.cascadeFont);
    return false;
  }
  if (!search.cascade) {
    if (!piece.cascadeFont || piece.cascadeFont->object.GetFallbackOption() == 0) return false;
    search.cascade.emplace(piece.cascadeFont, search.language);
  }
  return true;
}

// Puts the first characters that the run's font lacks into the line, in another font, and all that stands
// before them in the run.
uint32_t TGlyphEncoder::FallBack(Piece& piece, PLRange cluster) {
  const Gap gap = FindGap(piece, cluster);
  if (gap.range.length == 0) return 0;
  TCharStream::Buffer buffer;
  const auto textOf = [&](PLRange range) {
    const char16_t* const units = fText.LazyCopyChars(range, buffer);
    return std::u16string_view(units, units ? size_t(range.length) : 0);
  };
  // A mark that the font lacks may be part of a character that it has, and the other way round. Many Korean
  // fonts have syllables and none of their letters.
  const bool isJamo = IsLeadingJamo(fCharacters.GetChar(gap.range.location));
  const bool lacksPart = isJamo || gap.missing.location > gap.range.location;
  const PLRange letter = PLRangeIntersection(ClusterAt(gap.range.location), gap.range);
  const auto equivalent =
      lacksPart ? TCombiningEngine::ComposedForm(piece.run.Font(), textOf(letter))
                : TCombiningEngine::BuiltForm(piece.run.attributes.FontObject(), textOf(letter));
  if (HasGlyphsFor(piece.run.Font(), {equivalent.data(), equivalent.size()})) {
    AppendRunClone(piece.search, piece.object, RangeBetween(piece.placed, letter.end()));
    piece.placed = letter.end();
    return lacksPart ? 0 : uint32_t(kEncodingHasUnmapped);
  }
  AppendRunClone(piece.search, piece.object, RangeBetween(piece.placed, gap.range.location));

  const TAttributes& attributes = piece.run.attributes;
  const QLFont* const lacking = gap.isCluster ? piece.cascadeFont : attributes.FontObject();
  if (IsTailguard(lacking) || attributes.Has(TAttributes::kHasRunDelegate)) {
    AppendRunClone(piece.search, piece.object, gap.range);
    piece.placed = gap.range.end();
    return 0;
  }
  TFontCascade& cascade = *piece.search.cascade;
  const std::u16string_view syllable(equivalent.data(), isJamo ? equivalent.size() : 0);
  WantedCharacters wanted(syllable.empty() ? textOf(gap.missing) : syllable,
                          gap.missing.location == gap.range.location);
  if (gap.isCluster && wanted.policy == kQLEmojiPolicyDefault)
    wanted.policy = PolicyOf(ClusterAt(gap.range.location), kQLEmojiPolicyDefault);

  if (gap.isCluster && wanted.policy != kQLEmojiPolicyDefault) {
    QLEmojiPolicy policy = wanted.policy;
    const PLRange group = FindEmojiGroup(gap, policy);
    const bool isEmoji = policy == kQLEmojiPolicyEmoji;
    TPLRef<QLFont> font = PLShare(lacking);
    // A selector after a character that is never an emoji means nothing.
    const bool hasChoice = !wanted.text.empty() || HasProperty(FirstCharacter(textOf(group)), UCHAR_EMOJI);
    if (hasChoice && isEmoji != IsColorEmoji(lacking)) {
      font = cascade.CreateFallback(lacking->object, textOf(group), policy);
      // Where no font has an emoji, the sign in the text's own is better than a box.
      if (!font) font = PLShare(HasAnyOf(lacking->object, textOf(group)) ? lacking : cascade.InitTailguard());
    }
    piece.placed = group.end();
    return EncodeWithFont(piece, group, font, lacking, ClusterMatching::Everything,
                          isEmoji && !wanted.text.empty());
  }

  PLRange range = gap.range;
  // A letter that only came along with a mark goes back to the font that the text is in.
  const bool goesBack = piece.depth > 0 && wanted.policy == kQLEmojiPolicyDefault &&
                        HasGlyphsFor(piece.search.font->object, wanted.Text());
  TPLRef<QLFont> font = goesBack ? PLShare(piece.search.font) : nullptr;
  // Signs before a word take its font where that has them, as those behind it do. Else they choose one for
  // themselves alone.
  if (const PLIndex word = StartOfWord(range); !font && word > range.location && word < range.end()) {
    font = cascade.CreateFallback(lacking->object, textOf(ClusterAt(word)), wanted.policy);
    if (!font || !HasGlyphsFor(font->object, wanted.Text())) {
      font = nullptr;
      range.length = word - range.location;
    }
  }
  if (!font) font = cascade.CreateFallback(lacking->object, wanted.Text(), wanted.policy);
  if (!font && gap.missing.location > gap.range.location) {
    font =
        PLShare(attributes.FontObject());  // which has the letter, so that only its mark is left to look for
  } else if (!font) {
    font = PLShare(cascade.InitTailguard());
    range = FindUnknownCharacters(gap, cascade, lacking->object);
  }
  if (const char16_t model = WidthModelOf(fCharacters.GetChar(gap.missing.location)))
    font = PLShare(CopyAsWideAs(font, model, piece.search.font->object));
  piece.placed = range.end();
  return EncodeWithFont(piece, range, font, lacking,
                        gap.isCluster ? ClusterMatching::Whole : ClusterMatching::None,
                        piece.presentationAware);
}

const QLFont* TGlyphEncoder::CopyAsWideAs(const QLFont* font, char16_t model, const TFont& own) {
  const TASCIIDataCache& cache = own.InitASCIIDataCache();
  const size_t index = TASCIIDataCache::IndexOf(model);
  if (cache.Glyphs()[index] == 0) return font;
  const double width = cache.Advances()[index];
  if (fSpaceFont.source != font || fSpaceFont.width != width)
    fSpaceFont = {PLShare(font), width,
                  CreateCopyOfFontWith(font, kQLFontFixedAdvanceAttribute, PLNumber::Make(width))};
  return fSpaceFont.copy;
}

// Characters go to a fallback font with all of their cluster, so that marks stay with their bases. When that
// did not help once, only what is missing goes.
TGlyphEncoder::Gap TGlyphEncoder::FindGap(Piece& piece, PLRange cluster) {
  const TRun& run = piece.run;
  const PLRange limit = piece.Rest();
  const PLRange missing = PLRangeIntersection(piece.NextUnmapped(cluster.location), limit);
  const char16_t character = missing.length ? fCharacters.GetChar(missing.location) : u'\0';
  if (WidthModelOf(character)) {
    PLIndex end = missing.location + 1;
    while (end < missing.end() && fCharacters.GetChar(end) == character) ++end;
    const PLRange alike = RangeBetween(missing.location, end);
    return {alike, alike, false};
  }
  const bool isInsideCluster = missing.location != cluster.location;
  const bool isSpace = missing.length == 1 && character == ' ';
  bool widens = missing.length && !isSpace && (isInsideCluster || piece.matching == ClusterMatching::None) &&
                !(piece.matching == ClusterMatching::Everything && IsColorEmoji(run.attributes.FontObject()));

  const PLRange first = widens ? GetClusterRange(ClusterMatching::First, missing, limit) : missing;
  const bool isNew =
      fTried
          .emplace(first.location, first.length, PLHash(run.attributes.FontObject()), piece.presentationAware)
          .second;
  if (widens && isNew)
    return {WidenGap(run, missing, first, cluster, limit), PLRangeIntersection(missing, first), true};
  const bool endsText =
      missing.location != run.stringRange.location && missing.end() == run.stringRange.end();
  return {missing, missing, endsText && isNew};
}

// Up to where brackets and quotation marks begin or end, which look alike on both sides of whatever they
// enclose, to a letter that the run's own font can build, or to an emoji.
PLRange TGlyphEncoder::WidenGap(const TRun& run, PLRange missing, PLRange first, PLRange cluster,
                                PLRange limit) const {
  if (first.end() >= cluster.end() || std::min(cluster.end(), missing.end()) <= first.end()) return first;
  const auto isEmoji = [&](PLRange cluster) {
    return PolicyOf(cluster, kQLEmojiPolicyDefault) == kQLEmojiPolicyEmoji;
  };
  TCharStreamIterator characters(fText);
  PLIndex start = first.location;
  const bool isForBracket = IsBracketApart(characters.GetFullChar(start));
  // FindEmojiGroup tells where emoji end.
  for (PLIndex index = isEmoji(first) ? missing.end() : first.end(); index < missing.end(); ++index) {
    PLRange character;
    const char32_t code = characters.GetFullChar(index, &character);
    const bool mayBeEmoji = IsAmong(kOfEmoji, code) && HasProperty(code, UCHAR_EMOJI);
    if (IsBracketApart(code) != isForBracket || WidthModelOf(code) ||
        (mayBeEmoji && isEmoji(ClusterAt(character.location))) ||
        TCombiningEngine::CanBuild(run.attributes.FontObject(), code))
      return RangeBetween(first.location, character.location);
  }
  const PLRange last = GetClusterRange(ClusterMatching::First, {missing.end() - 1, 1}, limit);
  return RangeBetween(std::min(first.location, last.location),
                      std::max({first.end(), last.end(), missing.end()}));
}

PLIndex TGlyphEncoder::StartOfWord(PLRange range) {
  PLIndex start = range.location;
  for (PLIndex index = start; start < range.end() && !IsAmong(kOfWords, fCharacters.GetFullChar(index));
       index = start)
    start = ClusterAt(start).end();
  return start;
}

// How a cluster wants to appear.
QLEmojiPolicy TGlyphEncoder::PolicyOf(PLRange cluster, QLEmojiPolicy otherwise) const {
  TCharStream::Buffer buffer;
  const char16_t* const units = fText.LazyCopyChars(cluster, buffer);
  return units ? PolicyOfCluster({units, size_t(cluster.length)}, otherwise) : otherwise;
}

// The clusters at the start of the gap that all want to appear as text, or all as emoji.
PLRange TGlyphEncoder::FindEmojiGroup(const Gap& gap, QLEmojiPolicy& policy) const {
  PLRange group = ClusterAt(gap.range.location);
  if (gap.missing.end() < group.end()) policy = PolicyOf(group, policy);
  while (group.end() < gap.range.end()) {
    const PLRange next = ClusterAt(group.end());
    if (next.length == 0 || PolicyOf(next, kQLEmojiPolicyDefault) != policy) break;
    group.length = next.end() - group.location;
  }
  return PLRangeIntersection(group, gap.range);
}

// Those at the start of the gap that no font has. Its missing ones are known to be some.
PLRange TGlyphEncoder::FindUnknownCharacters(const Gap& gap, TFontCascade& cascade,
                                             const TFont& lacking) const {
  TCharStreamIterator characters(fText);
  PLIndex end = std::max(gap.missing.end(), gap.range.location + 1);
  PLIndex last = end - 1;
  char32_t known = characters.GetFullChar(last);
  while (end < gap.range.end()) {
    PLIndex index = end;
    PLRange range;
    const char32_t character = characters.GetFullChar(index, &range);
    if (character != known) {
      char16_t units[2];
      const WantedCharacters wanted({units, PLEncodeUTF16(character, units)}, true);
      if (wanted.policy || cascade.CreateFallback(lacking, wanted.Text(), wanted.policy)) break;
      known = character;
    }
    end = range.end();
  }
  return RangeBetween(gap.range.location, std::min(end, gap.range.end()));
}

uint32_t TGlyphEncoder::EncodeWithFont(const Piece& piece, PLRange range, const QLFont* font,
                                       const QLFont* cascadeFont, ClusterMatching matching,
                                       bool presentationAware) {
  return RunUnicodeEncoderRecursively(piece.depth + 1, CreateRun(range, piece.run.attributes, font),
                                      cascadeFont, piece.search, matching, presentationAware);
}

// --- Runs for the line

TPLRef<QLRun> TGlyphEncoder::CreateRun(PLRange range, const TAttributes& attributes, const QLFont* font) {
  const TPLRef<QLRun> run = PLMake<QLGlyphRun>(range, &fStorage, attributes, font);
  const auto special = attributes.Has(TAttributes::kSpecialRun)
                           ? CreateSpecialRun(*run, fLine.Has(TLine::kLineVertical))
                           : nullptr;
  if (!special) return run;
  special->run().stringRange = range;
  return special;
}

void TGlyphEncoder::AppendRunClone(const Search& search, const QLRun* run, PLRange range) {
  if (range.length > 0) AppendRun(search, run->CloneRange(range, TRun::SubrangingStyle::Window));
}

// Its width is known only now that all its slots are filled. Pieces that came back to the same font become
// one run again.
void TGlyphEncoder::AppendRun(const Search& search, TPLRef<QLRun> run) {
  run->run().storageRange.SyncWithStorage();
  if (run->run().attributes.FontObject() != search.font) run->run().attributes.isFallback = true;
  fLine.AppendRun(std::move(run));
  const PLIndex before = fLine.RunCount() - 2;
  if (before < search.firstRun) return;
  const TRun& a = fLine.RunAt(before);
  const TRun& b = fLine.RunAt(before + 1);
  if (a.storageRange.Storage() == b.storageRange.Storage() && a.Font() == b.Font())
    fLine.AbsorbRunFollowing(before);
}

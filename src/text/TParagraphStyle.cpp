/*
 * Holds the settings of a paragraph and moves them in and out by specifier, for the public
 * functions at the end. Alignment, modes, tab stops and the default tab interval are plain fields,
 * while the other lengths live in two packs, one for indents and one for spacing, which are made
 * when a length of theirs is first set. A missing pack stands for default values, and copying
 * drops packs that hold nothing else. Set and GetValueForSpecifier handle the plain fields
 * themselves and pass lengths on to SetLength and GetLength, which share the same two tables of
 * members.
 */
#include "text/TParagraphStyle.h"

#include <cstring>

#include "core/locale/Languages.h"
#include "core/locale/TLocaleValue.h"
#include "platform/plinth/PLLocale.h"
#include "text/TTextTab.h"

using Specifier = QLParagraphStyleSpecifier;
using IndentPack = TNativeParagraphStyle::IndentPack;
using SpacePack = TNativeParagraphStyle::SpacePack;

// Being constinit, they are ready before code that runs during static initialization can ask for
// them.
constinit const IndentPack TNativeParagraphStyle::kNoIndents;
constinit const SpacePack TNativeParagraphStyle::kNoSpaces;

namespace {

// Where the lengths stand in their packs; null for those that don't.
constexpr double IndentPack::*IndentOf(Specifier specifier) {
  switch (specifier) {
    case Specifier::FirstLineHeadIndent:
      return &IndentPack::firstLineHeadIndent;
    case Specifier::HeadIndent:
      return &IndentPack::headIndent;
    case Specifier::TailIndent:
      return &IndentPack::tailIndent;
    default:
      return nullptr;
  }
}

constexpr double SpacePack::*SpaceOf(Specifier specifier) {
  switch (specifier) {
    case Specifier::LineHeightMultiple:
      return &SpacePack::lineHeightMultiple;
    case Specifier::MaximumLineHeight:
      return &SpacePack::maximumLineHeight;
    case Specifier::MinimumLineHeight:
      return &SpacePack::minimumLineHeight;
    case Specifier::ParagraphSpacing:
      return &SpacePack::paragraphSpacing;
    case Specifier::ParagraphSpacingBefore:
      return &SpacePack::paragraphSpacingBefore;
    case Specifier::MaximumLineSpacing:
      return &SpacePack::maximumLineSpacing;
    // Both specifiers share one field, so the later setting wins: LineSpacing 4 followed by
    // MinimumLineSpacing 6 reads back as 6 for either.
    case Specifier::LineSpacing:
    case Specifier::MinimumLineSpacing:
      return &SpacePack::minimumLineSpacing;
    case Specifier::LineSpacingAdjustment:
      return &SpacePack::lineSpacingAdjustment;
    default:
      return nullptr;
  }
}

// A new pack begins with its defaults, so setting one length leaves its neighbours at theirs.
template <class Pack>
Pack& Ensure(std::unique_ptr<Pack>& pack) {
  if (!pack) pack = std::make_unique<Pack>();
  return *pack;
}

template <class Pack>
bool SameBits(const Pack& a, const Pack& b) {
  // Bits are stricter than ==: 0.0 and -0.0 differ, while a NaN matches a NaN of the same bits. A
  // member that brings padding into a pack would make this comparison unreliable.
  return memcmp(&a, &b, sizeof(Pack)) == 0;  // they hold nothing but doubles
}

template <class Pack>
bool SameBits(const std::unique_ptr<Pack>& a, const std::unique_ptr<Pack>& b) {
  return a && b ? SameBits(*a, *b) : !a && !b;
}

// A pack that was made but holds just defaults becomes null in the copy, which reads the same and
// saves the allocation.
template <class Pack>
std::unique_ptr<Pack> CopyOf(const std::unique_ptr<Pack>& pack) {
  return pack && !SameBits(*pack, Pack()) ? std::make_unique<Pack>(*pack) : nullptr;
}

// The bound keeps the conversion to int64_t defined, and a NaN fails the comparison and gives 0.
// Negative lengths go through the signed type first, since converting them straight to an unsigned
// one is undefined: -1.5 becomes -1, then wraps around.
uint64_t WholePointsOf(double length) { return std::abs(length) < 0x1p62 ? uint64_t(int64_t(length)) : 0; }

// The name of a value, or its number when it has none.
template <class Value, size_t count>
TPLRef<PLString> NameOf(Value value, const char* const (&names)[count], int first = 0) {
  // Values that don't start at 0 are shifted: with first = -1, the value -1 finds name 0. A value
  // of 9 in a table of five is printed as "9".
  const int index = int(value) - first;
  return index >= 0 && index < int(count) ? PLString::MakeASCII(names[index]) : PLFormat("%d", int(value));
}

// The names stand in the order of the values they are looked up by, and those of the directions
// start at -1.
constexpr const char* kDirections[] = {"natural", "left to right", "right to left"};
constexpr const char* kAlignments[] = {"left", "right", "center", "justified", "natural"};
constexpr const char* kLineBreakModes[] = {"word wrapping",   "char wrapping",   "clipping",
                                           "truncating head", "truncating tail", "truncating middle"};

const char* NameOf(QLCompositionLanguage language) {
  switch (language) {
    case QLCompositionLanguage::Japanese:
      return "Japanese";
    case QLCompositionLanguage::SimplifiedChinese:
      return "Simplified Chinese";
    case QLCompositionLanguage::TraditionalChinese:
      return "Traditional Chinese";
    default:
      return "none";
  }
}

TPLRef<PLArray> DescriptionsOf(const PLArray* tabStops) {
  const auto descriptions = PLMake<PLMutableArray>();
  for (PLTypeRef stop : *tabStops) {
    const auto* tab = PLCast<QLTextTab>(stop);
    // Clients hand in the array themselves, so it may hold objects other than tabs; these are
    // described in the general way. PLAdopt takes over the description that was copied, so it
    // isn't leaked.
    descriptions->append(tab ? tab->object.DebugDescription().get() : PLAdopt(PLCopyDescription(stop)).get());
  }
  return descriptions;
}

}  // namespace

// Made on the first call, which the language guards against concurrent callers. The detached
// reference is not given back, so the array outlives the styles that share it. The stops lie at
// 28, 56 and so on up to 336.
const PLArray* TNativeParagraphStyle::DefaultTabStops() {
  static const PLArray* const stops = [] {
    const auto made = PLMake<PLMutableArray>();
    for (int i = 1; i <= 12; ++i)
      made->append(PLMake<QLTextTab>(28.0 * i, QLTextAlignment::Left, nullptr).get());
    return PLArrayImmutableCopy(made).detach();
  }();
  return stops;
}

TNativeParagraphStyle::TNativeParagraphStyle() : tabStops(DefaultTabStops()) {}

TNativeParagraphStyle::TNativeParagraphStyle(const TNativeParagraphStyle& other)
    : defaultTabInterval(other.defaultTabInterval),
      tabStops(other.tabStops),
      lineBreakMode(other.lineBreakMode),
      alignment(other.alignment),
      baseWritingDirection(other.baseWritingDirection),
      compositionLanguage(other.compositionLanguage),
      lineBoundsOptions(other.lineBoundsOptions),
      fIndents(CopyOf(other.fIndents)),
      fSpaces(CopyOf(other.fSpaces)) {}

// --- Settings by number

void TNativeParagraphStyle::Set(const QLParagraphStyleSetting& setting) {
  const auto& [specifier, size, value] = setting;
  // Without a value there is nothing to read, and the style stays as it is.
  if (!value) return;
  const auto take = [&](auto& field) {
    // The size must match exactly; with another one the field keeps its value and the caller hears
    // nothing of it.
    if (size == sizeof field) memcpy(&field, value, size);
  };
  switch (specifier) {
    case Specifier::Alignment:
      return take(alignment);
    case Specifier::LineBreakMode:
      return take(lineBreakMode);
    case Specifier::BaseWritingDirection:
      return take(baseWritingDirection);
    case Specifier::LineBoundsOptions:
      return take(lineBoundsOptions);
    case Specifier::TabStops: {
      // The pointer is read into a local, because bytes copied straight into tabStops would bypass
      // its reference counting. It begins as the present array, so a setting of the wrong size
      // just puts that one back.
      const PLArray* stops = tabStops;
      take(stops);
      return tabStops.Retain(stops);
    }
    default:
      // A length may come as a double or a float, told apart by size alone. An int of 4 bytes
      // would thus be read as the bits of a float. Other sizes are ignored.
      if (size == sizeof(double)) SetLength(specifier, *static_cast<const double*>(value));
      if (size == sizeof(float)) SetLength(specifier, double(*static_cast<const float*>(value)));
  }
}

// The pack is made after the specifier has been recognized, so an unknown one changes nothing and
// allocates nothing.
void TNativeParagraphStyle::SetLength(Specifier specifier, double length) {
  if (const auto indent = IndentOf(specifier)) {
    Ensure(fIndents).*indent = length;
  } else if (const auto space = SpaceOf(specifier)) {
    Ensure(fSpaces).*space = length;
  } else if (specifier == Specifier::DefaultTabInterval) {
    defaultTabInterval = length;
  }
}

// A length that was not set gives its default; nullopt means that the specifier names no length.
std::optional<double> TNativeParagraphStyle::GetLength(Specifier specifier) const {
  if (const auto indent = IndentOf(specifier)) return Indents().*indent;
  if (const auto space = SpaceOf(specifier)) return Spaces().*space;
  return specifier == Specifier::DefaultTabInterval ? std::optional(defaultTabInterval) : std::nullopt;
}

bool TNativeParagraphStyle::GetValueForSpecifier(Specifier specifier, size_t size, void* buffer) const {
  const auto give = [&](const auto& value) {
    // A larger buffer will do here, unlike in Set, and its bytes beyond the value are left alone.
    if (size < sizeof value) return false;
    memcpy(buffer, &value, sizeof value);
    return true;
  };
  switch (specifier) {
    case Specifier::Alignment:
      return give(alignment);
    case Specifier::LineBreakMode:
      return give(lineBreakMode);
    case Specifier::BaseWritingDirection:
      return give(baseWritingDirection);
    case Specifier::LineBoundsOptions:
      return give(lineBoundsOptions);
    case Specifier::TabStops:
      // The caller gets the bare pointer without a reference of its own, and must retain the array
      // to keep it longer than the style does.
      return give(tabStops.get());
    default:
      // Lengths are given as doubles even when they were set as floats, so a buffer of 4 bytes
      // fails. For an unknown specifier the result is false and the buffer is not written.
      const auto length = GetLength(specifier);
      return length && give(*length);
  }
}

// --- As an object

bool TNativeParagraphStyle::operator==(const TNativeParagraphStyle& other) const {
  // The lengths in the packs are compared by their bits, but the default tab interval by ==, so
  // there 0.0 and -0.0 are equal.
  return defaultTabInterval == other.defaultTabInterval && lineBreakMode == other.lineBreakMode &&
         alignment == other.alignment && baseWritingDirection == other.baseWritingDirection &&
         lineBoundsOptions == other.lineBoundsOptions && compositionLanguage == other.compositionLanguage &&
         PLEqual(tabStops, other.tabStops) && SameBits(fIndents, other.fIndents) &&
         SameBits(fSpaces, other.fSpaces);
}

// Takes in nothing that operator== leaves out, as equal styles must have equal hashes. Alignment
// 2, indents of 10 and 20 and 12 tab stops give 33554432 + 2560 + 1310720 + 12 = 34867724. Indents
// of 10.2 and 10.9 hash alike, and so do styles that differ just in spacing; operator== tells them
// apart.
uint64_t TNativeParagraphStyle::Hash() const {
  return (uint64_t(alignment) << 24) + (WholePointsOf(Indents().firstLineHeadIndent) << 8) +
         (WholePointsOf(Indents().headIndent) << 16) + (tabStops ? uint64_t(tabStops->count()) : 0);
}

TPLRef<PLString> TNativeParagraphStyle::DebugDescription() const {
  const auto text = PLMake<PLMutableString>();
  const auto add = [&](const TPLRef<PLString>& line) { text->append(line->view()); };
  const IndentPack& indents = Indents();
  const SpacePack& spaces = Spaces();
  add(PLFormat(
      "base writing direction = %@, alignment = %@, line break mode = %@, default tab interval = %g\n",
      NameOf(baseWritingDirection, kDirections, -1).get(), NameOf(alignment, kAlignments).get(),
      NameOf(lineBreakMode, kLineBreakModes).get(), defaultTabInterval));
  add(PLFormat("first line head indent = %g, head indent = %g, tail indent = %g\n",
               indents.firstLineHeadIndent, indents.headIndent, indents.tailIndent));
  add(PLFormat("line height multiple = %g, maximum line height = %g, minimum line height = %g\n",
               spaces.lineHeightMultiple, spaces.maximumLineHeight, spaces.minimumLineHeight));
  add(PLFormat("line spacing adjustment = %g, paragraph spacing = %g, paragraph spacing before = %g\n",
               spaces.lineSpacingAdjustment, spaces.paragraphSpacing, spaces.paragraphSpacingBefore));
  // These two lengths are mentioned only when they differ from the values tested here, unlike the
  // ones above.
  if (spaces.maximumLineSpacing != kNoSpaces.maximumLineSpacing)
    add(PLFormat("maximum line spacing = %g\n", spaces.maximumLineSpacing));
  if (spaces.minimumLineSpacing != 0) add(PLFormat("minimum line spacing = %g\n", spaces.minimumLineSpacing));
  if (tabStops) add(PLFormat("tabs = %@", DescriptionsOf(tabStops).get()));
  // This NameOf is the overload that returns a plain C string, hence %s where the others need %@.
  if (compositionLanguage != QLCompositionLanguage::Unset)
    add(PLFormat("composition language = %s", NameOf(compositionLanguage)));
  return text;
}

// --- Public functions

PLTypeID QLParagraphStyleGetTypeID() { return QLParagraphStyle::kType.identifier(); }

QLParagraphStyleRef QLParagraphStyleCreate(const QLParagraphStyleSetting* settings, size_t count) {
  const auto style = TPLBase_NEW<QLParagraphStyle>();
  // Settings apply in order, so a later one for the same specifier wins. A null list gives a style
  // with defaults, and a failed allocation gives null.
  for (size_t i = 0; style && settings && i < count; ++i) style->object.Set(settings[i]);
  // The temporary takes a second reference and hands it to the caller, while that of the local
  // goes at the end of the function.
  return TPLRef(style).detach();
}

// The copy has packs of its own but shares the array of tab stops with its source.
QLParagraphStyleRef QLParagraphStyleCreateCopy(QLParagraphStyleRef style) {
  const auto* source = PLCast<QLParagraphStyle>(style);
  return source ? TPLBase_NEW<QLParagraphStyle>(source->object).detach() : nullptr;
}

bool QLParagraphStyleGetValueForSpecifier(QLParagraphStyleRef style, Specifier specifier, size_t bufferSize,
                                          void* buffer) {
  const auto* source = PLCast<QLParagraphStyle>(style);
  return source && buffer && source->object.GetValueForSpecifier(specifier, bufferSize, buffer);
}

// Off is the answer for an object that isn't a paragraph style; a style gives what it stores,
// which may also be Unset.
QLCompositionLanguage QLParagraphStyleGetCompositionLanguage(QLParagraphStyleRef style) {
  const auto* source = PLCast<QLParagraphStyle>(style);
  return source ? source->object.compositionLanguage : QLCompositionLanguage::Off;
}

// Changes the style in place, for whoever else holds it. Its hash stays the same, as Hash leaves
// the language out, but its equality with other styles may change.
void QLParagraphStyleSetCompositionLanguage(QLParagraphStyleRef style, QLCompositionLanguage language) {
  if (PLCast<QLParagraphStyle>(style))
    const_cast<QLParagraphStyle*>(style)->object.compositionLanguage = language;
}

// A language given by the caller is looked at alone, as a list of one. With null or "en-US-POSIX"
// the user's preferred languages decide.
QLCompositionLanguage QLParagraphStyleGetCompositionLanguageForLanguage(PLStringRef language) {
  // The language of programs that run without one.
  if (language && language->view() != u"en-US-POSIX")
    return CompositionLanguageWithPreferences(PLArray::Make({language}));
  // Allocated and not deleted, so that no destructor runs at exit while other threads may still
  // ask.
  static auto& ofUser = *new TLocaleValue<QLCompositionLanguage>;
  return ofUser.Get([](QLCompositionLanguage& value) {
    value = CompositionLanguageWithPreferences(PLLocaleCopyPreferredLanguages());
  });
}

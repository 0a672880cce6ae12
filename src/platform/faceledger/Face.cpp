/*
 * Answers questions about a face from its fontconfig record, and opens the font through
 * parserFont() where the record doesn't suffice, as for a doubtful weight, colour glyphs or axes.
 * An instance or alias is built from a base face, shares its record and file, and puts strings of
 * its own before the record's names. Name lookups rest on name() with an index: they count up from
 * 0 until it returns nothing. The URL and the instances are made when first asked for.
 */
#include "platform/faceledger/Face.h"

#include <algorithm>
#include <cmath>

#include "platform/faceledger/NameIndex.h"
#include "platform/faceledger/VariationAxes.h"
#include "platform/facereader/FRNameTable.h"
#include "platform/facereader/OS2.h"
#include "platform/plinth/PLNumber.h"
#include "platform/substitutes/SubstituteInstances.h"
#include "platform/tracery/DRFont.h"

namespace {

// The view points into the record. A missing property gives a view with null data(), by which
// name() tells the end of a list from a name that is empty.
std::string_view TextIn(const FcPattern* record, const char* property, int index) {
  FcChar8* text;
  return FcPatternGetString(record, property, index, &text) == FcResultMatch
             ? reinterpret_cast<const char*>(text)
             : std::string_view();
}

struct NameProperties {
  const char *text, *language;
};
// In the order of NameKind, whose value is the index here.
constexpr NameProperties kNameProperties[] = {
    {FC_FAMILY, FC_FAMILYLANG}, {FC_STYLE, FC_STYLELANG}, {FC_FULLNAME, FC_FULLNAMELANG}};

}  // namespace

bool IsItalic(const FcPattern* record) {
  int slant;
  return FcPatternGetInteger(record, FC_SLANT, 0, &slant) == FcResultMatch && slant != FC_SLANT_ROMAN;
}

bool FlagIn(const FcPattern* record, const char* property) {
  FcBool flag;
  // Compared with FcTrue because an FcBool may also hold FcDontCare, which isn't zero.
  return FcPatternGetBool(record, property, 0, &flag) == FcResultMatch && flag == FcTrue;
}

Face::Face(FcPattern* record, bool isVariable)
    : fRecord(record),
      fFile(TextIn(record, FC_FILE, 0)),
      fPostScriptName(TextIn(record, FC_POSTSCRIPT_NAME, 0)),
      fFamily(TextIn(record, FC_FAMILY, 0)),
      fIsVariable(isVariable) {
  // Fontconfig keeps the number of a named instance in the upper 16 bits: 0x20001 is instance 2 of
  // face 1, and 1 remains. Without the property the index stays 0.
  if (FcPatternGetInteger(record, FC_INDEX, 0, &fIndex) == FcResultMatch) fIndex &= 0xFFFF;
}

// fOwnFullName can use fOwnStyle because that is declared, and so initialised, before it.
// fPostScriptName is declared before the string it views, so it is set in the body. After a copy
// or move the view would still point into the old object, so the face has to stay where it was
// made.
Face::Face(const Face& base, std::vector<double> coordinates, std::string postScriptName, std::string style)
    : fRecord(base.fRecord),
      fFile(base.fFile),
      fFamily(base.fFamily),
      fIndex(base.fIndex),
      fIsVariable(true),
      fOwnPostScriptName(std::move(postScriptName)),
      fOwnStyle(std::move(style)),
      fOwnFullName(std::string(base.name(NameKind::Family)) + ' ' + fOwnStyle),
      fCoordinates(std::move(coordinates)) {
  fPostScriptName = fOwnPostScriptName;
}

Face::Face(const Face& base, std::string alias)
    : fRecord(base.fRecord),
      fFile(base.fFile),
      fFamily(base.fFamily),
      fIndex(base.fIndex),
      fIsAlias(true),
      fOwnPostScriptName(std::move(alias)) {
  fPostScriptName = fOwnPostScriptName;
}

Face::Face(const Face& base, std::string alias, const SubstituteFont& substitute)
    : Face(base, std::move(alias)) {
  fSubstitute = substitute;
  fIsVariable = base.fIsVariable;
  // A static face keeps the record's style. A variable one takes that of the substitute: family
  // "Text" and style "Bold" give the full name "Text Bold".
  if (!fIsVariable) return;
  fOwnStyle = substitute.styleName();
  fOwnFullName = std::string(base.name(NameKind::Family)) + ' ' + fOwnStyle;
}

bool Face::isHidden() const {
  return fIsAlias ? fPostScriptName.starts_with('.') : name(NameKind::Family).starts_with('.');
}

bool Face::isColored() const { return FlagIn(fRecord, FC_COLOR); }

uint16_t Face::cssWeight() const {
  constexpr double kSemibold = 600;
  double weight;
  if (FcPatternGetDouble(fRecord, FC_WEIGHT, 0, &weight) != FcResultMatch) weight = FC_WEIGHT_REGULAR;
  const double listed = std::round(FcWeightToOpenTypeDouble(weight));
  // The search heeds case: "SemiBold" listed below 600 opens the font, "Semibold" doesn't. If the
  // font yields no weight, the listed one stands.
  const bool isSurprising =
      listed < kSemibold && name(NameKind::Style).find("Bold") != std::string_view::npos;
  const auto font = isSurprising ? parserFont() : nullptr;
  const auto own = font ? OS2(font->table(Tag("OS/2"))).cssWeight() : std::nullopt;
  return own.value_or(uint16_t(listed));
}

const FcCharSet* Face::characters() const {
  FcCharSet* characters;
  return FcPatternGetCharSet(fRecord, FC_CHARSET, 0, &characters) == FcResultMatch ? characters : nullptr;
}

std::optional<Face::Name> Face::name(NameKind kind, int index) const {
  // An instance or a variable substitute has one style and one full name, at index 0. Its family
  // still comes from the record.
  if (!fOwnStyle.empty() && kind != NameKind::Family) {
    if (index) return std::nullopt;
    return Name{kind == NameKind::Style ? fOwnStyle : fOwnFullName, "en"};
  }
  // The swap below exchanges indices 0 and 1, so callers that count up still meet both:
  // "TextBold", "Text Bold" is read as "Text Bold", "TextBold".
  const auto& properties = kNameProperties[int(kind)];
  // Some fonts have their PostScript name before the one with spaces.
  if (kind == NameKind::Full && index < 2 && TextIn(fRecord, properties.text, 0) == fPostScriptName &&
      TextIn(fRecord, properties.text, 1).find(' ') != std::string_view::npos &&
      TextIn(fRecord, properties.language, 0) == TextIn(fRecord, properties.language, 1))
    index = 1 - index;
  const std::string_view text = TextIn(fRecord, properties.text, index);
  if (!text.data()) return std::nullopt;
  return Name{text, TextIn(fRecord, properties.language, index)};
}

std::string_view Face::name(NameKind kind) const {
  for (int i = 0; const auto candidate = name(kind, i); ++i) {
    if (candidate->language == "en") return candidate->text;
  }
  const auto first = name(kind, 0);
  return first ? first->text : std::string_view();
}

bool Face::hasName(NameKind kind, std::string_view text) const {
  for (int i = 0; const auto candidate = name(kind, i); ++i) {
    if (EqualIgnoringCase(candidate->text, text)) return true;
  }
  return false;
}

bool Face::hasPlainName(NameKind kind, std::string_view text) const {
  for (int i = 0; const auto candidate = name(kind, i); ++i) {
    if (EqualIgnoringCase(candidate->text, text) && candidate->language == "en") return true;
  }
  // Where English names exist, name() picks one that the loop has already refused, so this can add
  // just the first name of a face without them.
  return EqualIgnoringCase(name(kind), text);
}

// The black face of "Text" may also be the regular one of "Text Black", but never that of "Text".
bool Face::hasNames(std::string_view family, std::string_view style) const {
  if (!hasName(NameKind::Family, family) || !hasName(NameKind::Style, style)) return false;
  int families = 0, styles = 0;
  while (name(NameKind::Family, families)) ++families;
  while (name(NameKind::Style, styles)) ++styles;
  if (families != styles) return true;  // which belong together isn't told
  for (int i = 0; i < families; ++i) {
    if (!EqualIgnoringCase(name(NameKind::Family, i)->text, family)) continue;
    for (int k = 0; k < styles; ++k) {
      const auto candidate = name(NameKind::Style, k);
      // Names at the same index are a pair; others are refused if they share a language. With
      // "Text", "Text Black" and "Black", "Regular", all in English, "Text" goes with "Black" at 0
      // but not with "Regular" at 1.
      const bool belongs = i == k || candidate->language != name(NameKind::Family, i)->language;
      if (belongs && EqualIgnoringCase(candidate->text, style)) return true;
    }
  }
  return false;
}

TPLRef<PLURL> Face::url() const {
  return *fURL.get([&] {
    const std::string file(fFile);
    const auto name = PLString::MakeUTF8(fPostScriptName);
    return std::make_unique<TPLRef<PLURL>>(fSubstitute ? DRFontMakeURLOfAlias(file, name, unsigned(fIndex))
                                                       : DRFontMakeURL(file, name, {}));
  });
}

int Face::format() const {
  const std::string_view format = TextIn(fRecord, FC_FONTFORMAT, 0);
  const bool isCFF = format == "CFF";
  if (!isCFF && format != "TrueType") return format.empty() ? 0 : 4;
  // fontconfig tells of layout tables only when they name a script.
  bool hasLayoutTables = TextIn(fRecord, FC_CAPABILITY, 0).find("otlayout:") != std::string_view::npos;
  // The file is opened just when the record names no script. A signature, DSIG, counts like a
  // layout table. A font that can't be opened is taken to have none of them.
  if (!hasLayoutTables) {
    const auto font = parserFont();
    hasLayoutTables =
        font && (font->table(Tag("DSIG")) || font->table(Tag("GPOS")) || font->table(Tag("GSUB")));
  }
  if (hasLayoutTables) return isCFF ? 1 : 2;
  return isCFF ? 4 : 3;
}

TPLRef<const FRFont> Face::parserFont() const {
  // Must come first: for a font in memory fFile isn't a path that could be opened.
  if (const auto inMemory = DRFontCopyInMemoryFont(fFile)) return inMemory->parserFont;
  const auto fonts = FRFontCreateFontsWithPath(std::string(fFile));
  if (size_t(fIndex) >= fonts.size()) return nullptr;
  const TPLRef<const FRFont> font = fonts[size_t(fIndex)];
  // The coordinates of a named instance aren't applied here; variations() puts them in.
  return fSubstitute ? CreateInstanceForSubstitute(font, *fSubstitute) : font;
}

// Of 'COLR' the library reads version 0. A font that has only version 1 may still have outlines, but most
// emoji fonts have none.
bool Face::draws(char32_t character) const {
  if (!covers(character)) return false;
  const auto font = isColored() ? parserFont() : nullptr;
  if (!font || font->table(Tag("CBDT")) || font->table(Tag("sbix")) || font->table(Tag("SVG "))) return true;
  struct COLRStart {
    BE16 version, baseGlyphCount;
  };
  const auto* const layers = font->table(Tag("COLR")).record<COLRStart>();
  if (layers && layers->baseGlyphCount > 0) return true;
  uint16_t glyph;
  FRFontGetGlyphsForCharacterRange(font, character, 1, &glyph);
  return FRFontGetGlyphIdealBounds(font, glyph).size.width > 0;
}

TPLRef<PLArray> Face::variationAxes() const {
  return fIsVariable ? DescribeVariationAxes(parserFont()) : nullptr;
}

TPLRef<PLDictionary> Face::variations() const {
  const auto font = fIsVariable ? parserFont() : nullptr;
  if (!font) return nullptr;
  auto values = PLMake<PLMutableDictionary>();
  for (size_t i = 0; i < font->axes.size(); ++i) {
    // A face that isn't an instance has no fCoordinates, so its values come from the font, as do
    // those of axes beyond the end of a short list.
    values->set(PLNumber::Make(font->axes[i].tag),
                PLNumber::Make(i < fCoordinates.size() ? fCoordinates[i] : font->coordinates[i]));
  }
  return values;
}

std::span<const std::unique_ptr<const Face>> Face::instances() const {
  if (!fIsVariable || fIsAlias || !fCoordinates.empty()) return {};
  return *fInstances.get([&] {
    auto instances = std::make_unique<std::vector<std::unique_ptr<const Face>>>();
    const auto font = parserFont();
    if (!font) return instances;
    const FRNameTable names(font);
    for (const FRNamedInstance& instance : FRFontGetNamedInstances(font)) {
      const auto name = FRFontCopyInstancePostScriptName(font, instance);
      const auto style = names.name(instance.styleNameID);
      // The PostScript name is what an instance is found by and what its URL holds, and name()
      // needs the style to tell that the face has names of its own.
      if (!name || !style) continue;
      instances->push_back(std::make_unique<Face>(*this, instance.coordinates, name->utf8(), style->utf8()));
    }
    return instances;
  });
}

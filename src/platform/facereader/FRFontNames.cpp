// The names of fonts and their instances.
#include <algorithm>

#include "platform/facereader/FRFont.h"
#include "platform/facereader/FRNameTable.h"
#include "platform/facereader/Fixed.h"
#include "platform/facereader/FreeTypeFace.h"
#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLUnicode.h"

namespace {

bool IsPostScriptCharacter(char16_t c) {
  return c > ' ' && c < 0x7F && std::u16string_view(u"()<>[]{}/%").find(c) == std::u16string_view::npos;
}

TPLRef<PLString> IfPostScriptName(TPLRef<PLString> name) {
  if (!name) return nullptr;
  const std::u16string_view text = name->view();
  return std::all_of(text.begin(), text.end(), IsPostScriptCharacter) ? name : nullptr;
}

// More than spaces go: delimiters, controls and all characters outside ASCII are dropped too, and
// null gives an empty text. "Foo (Ü) Bar" becomes "FooBar".
std::u16string WithoutSpaces(const PLString* name) {
  std::u16string text;
  if (name)
    std::copy_if(name->view().begin(), name->view().end(), std::back_inserter(text), IsPostScriptCharacter);
  return text;
}

// A font without a valid name goes by its family, with hyphens for what would end a name.
TPLRef<PLString> NameFromFamily(const PLString* family) {
  if (!family) return nullptr;
  std::u16string text(family->view());
  const std::u16string_view delimiters = u"\x04()/<>[]{}\t\f\r\n ";
  std::replace_if(
      text.begin(), text.end(), [&](char16_t c) { return delimiters.find(c) != std::u16string_view::npos; },
      u'-');
  return PLString::Make(text);
}

TPLRef<PLString> FacePostScriptName(const FRFont* font) {
  TPLRef<PLString> name;
  if (font->face.directory.empty()) {
    // The lock covers the making of the string, as FreeType's text belongs to the face, which
    // another thread may close once it is unlocked.
    const auto face = font->freeType->lock();
    const char* text = face ? FT_Get_Postscript_Name(face) : nullptr;
    if (text) name = PLString::MakeUTF8(text);
  } else {
    name = IfPostScriptName(FRNameTable::OfFace(font).name(kFRPostScriptName));
  }
  return name ? name : NameFromFamily(FRFontCopyFamilyName(font));
}

// "_wght02BC0000" for each axis off its standard: the tag, and the coordinate in 16.16.
void AppendCoordinates(const FRFont* font, PLMutableString& name) {
  for (size_t i = 0; i < font->axes.size(); ++i) {
    if (font->coordinates[i] == font->axes[i].standard) continue;
    name.append(u"_");
    // From the tag's first character to its last. A byte that is no ASCII letter or digit becomes
    // % and two hex digits, so "ab1 " gives "ab1%20".
    for (int shift = 24; shift >= 0; shift -= 8) {
      const auto c = char16_t(font->axes[i].tag >> shift & 0xFF);
      const bool plain = PLIsASCIILetter(c) || PLIsASCIIDigit(c);
      name.append(plain ? std::u16string_view(&c, 1) : PLFormat("%%%02X", unsigned(c))->view());
    }
    // Negative coordinates come out in two's complement: -10 is -655360 in 16.16 and gives
    // FFF60000.
    name.append(PLFormat("%08X", unsigned(FixedOf(font->coordinates[i])))->view());
  }
}

}  // namespace

TPLRef<PLString> FRFontCopyFamilyName(const FRFont* font) {
  if (!font) return nullptr;
  if (font->face.directory.empty()) {
    const auto face = font->freeType->lock();
    return face && face->family_name ? PLString::MakeUTF8(face->family_name) : nullptr;
  }
  const FRNameTable names(font);
  const TPLRef<PLString> family = names.name(kFRTypographicFamilyName);
  return family ? family : names.name(kFRFamilyName);
}

// Off the standard coordinates, a named instance at the same place decides the name. Without one,
// the face's name gets the coordinates as a suffix to tell settings apart: "Foo" with wght at 650
// becomes "Foo_wght028A0000".
TPLRef<PLString> FRFontCopyPostScriptName(const FRFont* font) {
  if (!font) return nullptr;
  if (!font->isAtStandard()) {
    if (const auto instance = FRFontGetNamedInstance(font))
      return FRFontCopyInstancePostScriptName(font, *instance);
  }
  TPLRef<PLString> face = FacePostScriptName(font);
  if (!face || font->isAtStandard()) return face;
  PLMutableString name(face->view());
  AppendCoordinates(font, name);
  return PLStringImmutableCopy(&name);
}

TPLRef<PLString> FRFontCopyInstancePostScriptName(const FRFont* font, const FRNamedInstance& instance) {
  if (!font) return nullptr;
  const auto isStandard = [](const FRAxis& axis, double value) { return axis.standard == value; };
  // Lists of different lengths are unequal, so an instance goes by the face's name only when it
  // has one coordinate for each axis and all are standard.
  if (std::equal(font->axes.begin(), font->axes.end(), instance.coordinates.begin(),
                 instance.coordinates.end(), isStandard)) {
    return FacePostScriptName(font);
  }
  // Names as of the face, because the font may itself stand at another instance, and its plain
  // table would answer style IDs 2 and 17 with that one's style.
  const FRNameTable names = FRNameTable::OfFace(font);
  if (instance.postScriptNameID != kNoName) {
    if (auto name = IfPostScriptName(names.name(instance.postScriptNameID))) return name;
  }
  TPLRef<PLString> prefix = names.name(kFRVariationsPostScriptPrefix);
  if (!prefix) prefix = FRFontCopyFamilyName(font);
  const std::u16string style = WithoutSpaces(names.name(instance.styleNameID));
  // "Foo Sans" and "Semi Bold" give "FooSans-SemiBold"; when no character of the style is usable,
  // the hyphen goes too.
  return PLString::Make(WithoutSpaces(prefix) + (style.empty() ? u"" : u"-") + style);
}

TPLRef<PLString> FRFontCopyAxisName(const FRFont* font, const FRAxis& axis) {
  if (auto name = font ? FRNameTable::OfFace(font).name(axis.nameID) : nullptr) return name;
  // The tag's four characters stand in for a missing name or font. They have no terminator, hence
  // the explicit length.
  const char tag[] = {char(axis.tag >> 24), char(axis.tag >> 16), char(axis.tag >> 8), char(axis.tag)};
  return PLString::MakeASCII({tag, sizeof tag});
}

std::vector<FRNamedInstance> FRFontGetNamedInstances(const FRFont* font) {
  return font ? ReadNamedInstances(font->table(Tag("fvar"))) : std::vector<FRNamedInstance>();
}

std::optional<FRNamedInstance> FRFontGetNamedInstance(const FRFont* font) {
  // At the standard coordinates there is no instance, even if the font lists one there, so the
  // face's own records apply.
  if (!font || font->isAtStandard()) return {};
  for (FRNamedInstance& instance : FRFontGetNamedInstances(font)) {
    // The doubles must match exactly: a wght of 699.99 does not find the instance at 700. Of
    // instances with equal coordinates the first wins.
    if (instance.coordinates == font->coordinates) return std::move(instance);
  }
  return {};
}

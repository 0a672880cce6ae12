// Writes and parses font URLs: "file:///fonts/Text.ttf#postscript-name=Text-Bold".
#include "platform/tracery/DRFontURL.h"

#include <algorithm>
#include <charconv>
#include <mutex>
#include <unordered_map>

#include "platform/plinth/PLPercentEscapes.h"
#include "platform/plinth/PLText.h"
#include "platform/substitutes/SubstituteInstances.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/EmbeddedFont.h"

namespace {

// DRFontURLGetItems removes the escapes before it splits, so even an escaped ";" inside a name
// would divide items. The replacement loses information, so names have to be compared after the
// same replacement, as IsCalled does.
std::string ItemText(const PLString* text) {
  std::string value = text->utf8();
  std::replace(value.begin(), value.end(), ';', '/');
  return value;
}

// Few enough digits to read well, enough to give back every coordinate of a font file.
std::string NumberText(double value) {
  // The longest double in this format takes 316 characters: a sign, 309 digits, the point and 5
  // decimals.
  char text[400];
  std::string number(text, std::to_chars(text, std::end(text), value, std::chars_format::fixed, 5).ptr);
  // Five decimals are always written, so there is a point to stop at and the zeros of a whole
  // number survive: 650 goes from "650.00000" to "650." to "650", and 0.5 becomes "0.5".
  number.erase(number.find_last_not_of('0') + 1);
  if (number.ends_with('.')) number.pop_back();
  // A tiny negative value such as -0.000001 rounds to "-0.00000", which the trimming leaves as
  // "-0".
  return number == "-0" ? "0" : number;
}

// What a font URL says about the font in its file.
struct Fragment {
  std::string postScriptName;
  unsigned faceIndex = 0;
  std::vector<std::pair<std::string, double>> axisValues;
};

// Unknown keys are skipped. A repeated name overrides the earlier one, while axis values collect
// in the order they appear.
Fragment ReadFragment(const PLString* escaped) {
  Fragment fragment;
  for (const auto& [key, value] : DRFontURLGetItems(escaped)) {
    double number;
    if (key == kDRFontURLName) {
      fragment.postScriptName = value;
    } else if (key == kDRFontURLFace) {
      // Text that is not a number, or is too large, leaves the index as it was, which is 0 at the
      // start.
      std::from_chars(value.data(), value.data() + value.size(), fragment.faceIndex);
    } else if (key.starts_with(kDRFontURLAxis) &&
               std::from_chars(value.data(), value.data() + value.size(), number).ec == std::errc()) {
      fragment.axisValues.emplace_back(key.substr(kDRFontURLAxis.size()), number);
    }
  }
  return fragment;
}

// Only the font's name is converted here, so itemText must already have been through ItemText or
// come from a parsed fragment.
bool IsCalled(const PLString* name, std::string_view itemText) { return name && ItemText(name) == itemText; }

// The face or named instance of that name.
TPLRef<FRFont> FindFont(const std::vector<TPLRef<FRFont>>& faces, std::string_view name) {
  // Names of whole faces are tried across the entire file first, so a named instance of an early
  // face cannot hide a later face with the same name.
  for (const auto& face : faces) {
    if (IsCalled(FRFontCopyPostScriptName(face), name)) return face;
  }
  for (const auto& face : faces) {
    for (FRNamedInstance& instance : FRFontGetNamedInstances(face)) {
      if (!IsCalled(FRFontCopyInstancePostScriptName(face, instance), name)) continue;
      return PLMake<FRFont>(face->file, face->faceIndex, std::move(instance.coordinates));
    }
  }
  return nullptr;
}

// Axes are matched by name but passed on by tag. Names the font lacks are ignored, and if none
// match the font is returned as it is. A null font passes through, which lets FontsOf go on to the
// emoji aliases.
TPLRef<FRFont> AtAxisValues(const TPLRef<FRFont>& font, const Fragment& fragment) {
  std::vector<FRAxisValue> values;
  if (!font || fragment.axisValues.empty()) return font;
  for (const FRAxis& axis : font->axes) {
    const TPLRef<PLString> axisName = FRFontCopyAxisName(font, axis);
    for (const auto& [name, value] : fragment.axisValues) {
      if (IsCalled(axisName, name)) values.push_back({axis.tag, value});
    }
  }
  return values.empty() ? font : FRFontCreateWithVariation(font, values);
}

// Takes the first face that has at least one of the colour tables. The font carries the alias as
// its name and in its URL, so opening that URL leads back here.
TPLRef<DRFont> FindEmojiFont(const std::vector<TPLRef<FRFont>>& faces, std::string_view alias) {
  if (!DRFontIsEmojiAlias(alias)) return nullptr;
  for (const auto& face : faces) {
    for (uint32_t colors : {Tag("CBDT"), Tag("sbix"), Tag("COLR"), Tag("SVG ")}) {
      if (!face->table(colors)) continue;
      const auto name = PLString::MakeUTF8(alias);
      return PLMake<DRFont>(face, name, DRFontMakeURL(FRFontGetPath(face), name, {}));
    }
  }
  return nullptr;
}

// Any face can be opened by a name of the substitution table: which one stands for it is up to the registry.
TPLRef<DRFont> FindSubstitute(const std::vector<TPLRef<FRFont>>& faces, const Fragment& fragment) {
  const auto substitute = FindSubstituteFont(fragment.postScriptName);
  if (!substitute || fragment.faceIndex >= faces.size()) return nullptr;
  const FRFont* face = faces[fragment.faceIndex];
  const auto name = PLString::MakeUTF8(fragment.postScriptName);
  // The URL keeps the requested name and the face index rather than the face's own name, so that
  // reading it back makes the same choice.
  return PLMake<DRFont>(CreateInstanceForSubstitute(face, *substitute), name,
                        DRFontMakeURLOfAlias(FRFontGetPath(face), name, fragment.faceIndex),
                        substitute->family->metrics);
}

// No fragment means every face in the file; with a fragment the result has at most one font.
// Substitute names are tried first, then the names in the file with any axis values applied, and
// emoji aliases last.
std::vector<TPLRef<DRFont>> FontsOf(const std::vector<TPLRef<FRFont>>& faces, const PLString* fragmentText) {
  std::vector<TPLRef<DRFont>> fonts;
  if (!fragmentText) {
    for (const auto& face : faces) fonts.push_back(PLMake<DRFont>(face));
    return fonts;
  }
  if (faces.empty()) return fonts;
  const Fragment fragment = ReadFragment(fragmentText);
  if (auto substitute = FindSubstitute(faces, fragment)) return {std::move(substitute)};
  // Without a name the first face is used, so "var:Weight=650" alone varies that one. The test for
  // an empty list above is what makes front() valid.
  const auto named =
      fragment.postScriptName.empty() ? faces.front() : FindFont(faces, fragment.postScriptName);
  if (const auto font = AtAxisValues(named, fragment)) {
    fonts.push_back(PLMake<DRFont>(font));
  } else if (auto emoji = FindEmojiFont(faces, fragment.postScriptName)) {
    fonts.push_back(std::move(emoji));
  }
  return fonts;
}

// Fonts made from data that were given a URL, for as long as they live.
struct MemoryFonts {
  // Guards the map, whose pointers hold no reference: DRFontCopyInMemoryURL enters them and the
  // font's destructor takes them out.
  std::mutex mutex;
  std::unordered_map<std::string, const DRFont*> fonts;  // by location
};
MemoryFonts& FontsInMemory() {
  // Never destroyed, so a font released during program exit can still lock the mutex and remove
  // itself.
  static MemoryFonts& fonts = *new MemoryFonts;
  return fonts;
}

std::string MemoryLocation(const DRFont* font) {
  // Room for the hexadecimal digits of a 64-bit number; to_chars adds no terminator. Token 255
  // ends the location with "0xff".
  char digits[16];
  return std::string(kDRFontURLInMemory) + "0x" +
         std::string(digits, std::to_chars(digits, std::end(digits), font->token, 16).ptr);
}

}  // namespace

// In "postscript-name=Text-Bold;var:Weight=650" the first round finds "=" at 15 and ";" at 25, and
// the second starts at 26. Only the first "=" of an item divides it, so a value may contain more
// of them.
std::vector<DRFontURLItem> DRFontURLGetItems(const PLString* fragment) {
  std::vector<DRFontURLItem> items;
  const auto unescaped = PLStringRemovePercentEscapes(fragment);
  const std::string text = unescaped ? unescaped->utf8() : std::string();
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find(';', at), text.size()), equals = text.find('=', at);
    // Skips an item without "=": the search then found nothing, or found the sign of a later item.
    if (equals < end)
      items.push_back({text.substr(at, equals - at), text.substr(equals + 1, end - equals - 1)});
    at = end + 1;
  }
  return items;
}

TPLRef<PLURL> DRFontMakeURL(const std::string& path, const PLString* postScriptName,
                            std::span<const std::pair<TPLRef<PLString>, double>> axisValues) {
  const TPLRef<PLURL> file = path.starts_with(kDRFontURLInMemory)
                                 ? PLURL::MakeWithString(PLString::MakeASCII("file://" + path))
                                 : PLURL::MakeWithPath(path);
  if (!file) return nullptr;
  std::string fragment;
  // Only the names are escaped; the keys, "=" and ";" stay readable as the structure of the
  // fragment.
  if (postScriptName) fragment = std::string(kDRFontURLName) + '=' + PLEscapeBytes(ItemText(postScriptName));
  for (const auto& [axis, value] : axisValues) {
    if (!fragment.empty()) fragment += ';';
    fragment += std::string(kDRFontURLAxis) + PLEscapeBytes(ItemText(axis)) + '=' + NumberText(value);
  }
  return fragment.empty() ? file : file->withFragment(PLString::MakeASCII(fragment));
}

// Index 0 is left out because ReadFragment assumes it. For other indexes the alias must not be
// null, since the index is appended to the fragment that the alias produced.
TPLRef<PLURL> DRFontMakeURLOfAlias(const std::string& path, const PLString* alias, unsigned faceIndex) {
  const auto url = DRFontMakeURL(path, alias, {});
  if (!url || faceIndex == 0) return url;
  return url->withFragment(PLString::MakeASCII(url->fragment()->utf8() + ';' + std::string(kDRFontURLFace) +
                                               '=' + std::to_string(faceIndex)));
}

TPLRef<PLURL> DRFontMakeURLOfParserFont(const FRFont* font) {
  const std::string path = FRFontGetPath(font);
  if (path.empty()) return nullptr;
  // The name of a named instance already fixes its coordinates, so no axis values are written.
  if (FRFontIsNamedInstance(font)) return DRFontMakeURL(path, FRFontCopyPostScriptName(font), {});
  std::vector<std::pair<TPLRef<PLString>, double>> values;
  for (size_t i = 0; i < font->axes.size(); ++i) {
    // Coordinates run parallel to the axes; those at their standard value need no mention.
    if (font->coordinates[i] == font->axes[i].standard) continue;
    values.emplace_back(FRFontCopyAxisName(font, font->axes[i]), font->coordinates[i]);
  }
  // The name comes from the font at its standard coordinates, because FindFont looks for a name in
  // the file and AtAxisValues then applies the values on top.
  return DRFontMakeURL(path, FRFontCopyPostScriptName(FRFontCreateWithVariation(font, {})), values);
}

std::vector<TPLRef<DRFont>> DRFontCreateFontsWithURL(const PLURL* url) {
  if (!url) return {};
  const TPLRef<PLString> location = url->netLocation();
  if (location && location->utf8().starts_with(kDRFontURLInMemory)) {
    const TPLRef<DRFont> font = DRFontCopyInMemoryFont(location->utf8());
    // The font's own URL gives back that very font. With any other fragment, the search starts
    // again from the same data at its standard coordinates.
    if (!font || PLEqual(DRFontCopyInMemoryURL(font), url))
      return font ? std::vector{font} : std::vector<TPLRef<DRFont>>();
    return FontsOf({FRFontCreateWithVariation(font->parserFont, {})}, url->fragment());
  }
  return url->isFile() ? FontsOf(FRFontCreateFontsWithPath(url->path()), url->fragment())
                       : std::vector<TPLRef<DRFont>>();
}

// FindFont expects converted text, as a fragment would supply, whereas the emoji alias is compared
// as it was given.
TPLRef<DRFont> DRFontCreateWithPathAndName(const std::string& path, const PLString* postScriptName) {
  if (path.empty() || !postScriptName) return nullptr;
  const auto faces = FRFontCreateFontsWithPath(path);
  const auto font = FindFont(faces, ItemText(postScriptName));
  return font ? PLMake<DRFont>(font) : FindEmojiFont(faces, postScriptName->utf8());
}

TPLRef<PLURL> DRFontCopyInMemoryURL(const DRFont* font) {
  // The destructor tests the same two fields, so a font entered here is also removed there. Asking
  // again just overwrites the entry with the same pointer.
  if (!font || font->url || !font->postScriptName) return nullptr;
  const std::string location = MemoryLocation(font);
  {
    const std::lock_guard lock(FontsInMemory().mutex);
    FontsInMemory().fonts[location] = font;
  }
  return DRFontMakeURL(location, font->postScriptName, {});
}

TPLRef<DRFont> DRFontCopyInMemoryFont(std::string_view location) {
  MemoryFonts& memory = FontsInMemory();
  const std::lock_guard lock(memory.mutex);
  const auto found = memory.fonts.find(std::string(location));
  // A font whose last reference is gone stays in the map until its destructor gets the mutex.
  // Under the lock the pointer is therefore still valid, but the font must refuse to be revived.
  if (found == memory.fonts.end() || !found->second->retainUnlessDying()) return nullptr;
  // Takes over the reference just gained instead of adding another.
  return TPLRef<DRFont>::Adopt(found->second);
}

// Erasing does nothing if the URL was never asked for. The location is computed from the token, so
// this has to happen while the members still exist.
DRFont::~DRFont() {
  if (url || !postScriptName) return;
  const std::lock_guard lock(FontsInMemory().mutex);
  FontsInMemory().fonts.erase(MemoryLocation(this));
}

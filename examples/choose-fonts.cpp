// Ways to a font: by generic family, by trait, from a file, along a variation axis, with a feature.
#include <cstdio>
#include <string>

#include "Shorthand.h"

// Prints the font's name and the width of a word in it.
static bool Show(const char* how, QLFontRef font) {
  char name[200] = "";
  PLStringGetUTF8(PLAdopt(QLFontCopyPostScriptName(font)), name, sizeof name);
  const auto line = PLAdopt(QLLineCreateWithAttributedString(Text("Hamburgefonts", font)));
  std::printf("%-16s%6.1f points  %s\n", how, QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr),
              name);
  return font;
}

static auto FontOf(QLFontDescriptorRef descriptor) {
  return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 12, nullptr));
}

// With the fonts that ./dev installs, a variable one.
static std::string FileOfSystemFont() {
  const auto font = PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 0, nullptr));
  return PLURLPath(static_cast<PLURLRef>(PLAdopt(QLFontCopyAttribute(font, kQLFontURLAttribute)).get()));
}

int main(int argc, char** argv) {
  bool hasAll = Show("monospace",
                     FontOf(PLAdopt(QLFontDescriptorCreateForCSSFamily(kQLFontCSSFamilyMonospace, nullptr))));

  const auto family = PLAdopt(
      QLFontDescriptorCreateWithAttributes(Dictionary({{kQLFontFamilyNameAttribute, String("Noto Serif")}})));
  const auto regular = FontOf(family);
  hasAll &= Show("family", regular);
  hasAll &= Show(
      "bold", PLAdopt(QLFontCreateCopyWithSymbolicTraits(regular, 0, nullptr, kQLTraitBold, kQLTraitBold)));

  // A file need not be installed or registered.
  const std::string path = argc > 1 ? argv[1] : FileOfSystemFont();
  const auto faces =
      PLAdopt(QLFontManagerCreateFontDescriptorsFromURL(PLAdopt(PLURLCreateWithPath(path.c_str()))));
  const auto face = static_cast<QLFontDescriptorRef>(PLArrayGetValueAtIndex(faces, 0));
  hasAll &= Show("file", FontOf(face));

  constexpr int64_t kWeightAxis = 'w' << 24 | 'g' << 16 | 'h' << 8 | 't';
  const auto axis = PLAdopt(PLNumberCreateWithInteger(kWeightAxis));
  hasAll &= Show("weight 650", FontOf(PLAdopt(QLFontDescriptorCreateCopyWithVariation(face, axis, 650))));

  const auto smallCapitals =
      Dictionary({{kQLFontOpenTypeFeatureTag, String("smcp")},
                  {kQLFontOpenTypeFeatureValue, PLAdopt(PLNumberCreateWithInteger(1))}});
  const PLTypeRef settings[] = {smallCapitals};
  const auto features = Dictionary({{kQLFontFeatureSettingsAttribute, PLAdopt(PLArrayCreate(settings, 1))}});
  hasAll &=
      Show("small capitals", FontOf(PLAdopt(QLFontDescriptorCreateCopyWithAttributes(family, features))));
  return hasAll ? 0 : 1;
}

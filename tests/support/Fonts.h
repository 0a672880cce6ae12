// Faces and fonts for tests, which no registry knows.
#pragma once

#include "fonts/TFont.h"
#include "support/Objects.h"
#include "support/SfntFile.h"
#include "support/TableWriter.h"

inline TPLRef<TBaseFont> FixtureFace(const std::string& fileAndFragment) {
  return PLMake<TBaseFont>(URL("file://" TEST_FONTS "/" + fileAndFragment), nullptr,
                           TBaseFont::is_unregistered_t());
}

inline TPLRef<TBaseFont> FaceInFile(const std::string& path) {
  return PLMake<TBaseFont>(PLURL::MakeWithPath(path), nullptr, TBaseFont::is_unregistered_t());
}

// A fixture with these tables in place of its own.
inline TPLRef<TBaseFont> FixtureFace(const std::string& file, const std::map<uint32_t, std::string>& tables) {
  const auto data = PLMake<PLData>(FontWithTables(file, tables));
  return PLMake<TBaseFont>(DRFontCreateFontsFromData(data).at(0), TBaseFont::is_unregistered_t());
}

inline TPLRef<QLFont> FontOf(const TBaseFont* face, double size, const DRAffineTransform* matrix = nullptr,
                             std::initializer_list<PLDictionary::Pair> attributes = {}) {
  const auto match = TPLBase_NEW<QLFontDescriptor>(face);
  const auto requested = TPLBase_NEW<QLFontDescriptor>(PLDictionary::Make(attributes).get());
  return TPLBase_NEW<QLFont>(match.get(), size, matrix, requested.get());
}

inline TPLRef<QLFont> VerticalFont(const TBaseFont* face, double size,
                                   const DRAffineTransform* matrix = nullptr) {
  return FontOf(face, size, matrix, {{kQLFontOrientationAttribute, PLNumber::Make(2).get()}});
}

// The fixture's letters as the colour emoji font.
struct EmojiFace final : TBaseFont {
  EmojiFace() : TBaseFont(FixtureFace("Plain.ttf")->CopyGraphicsFont().get(), is_unregistered_t()) {}
  bool IsKestrelColorEmoji() const override { return true; }
  void destroy() const override { delete this; }
};

// A table's bytes, as FixtureFace takes them.
template <class Writer>
std::string BytesOf(const Writer& table) {
  const auto bytes = table.bytes();
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
inline std::string U16(std::initializer_list<int> values) { return BytesOf(TableWriter().u16(values)); }
inline std::string U32(size_t value) { return BytesOf(TableWriter().u32(uint32_t(value))); }

// A 'cmap' table that maps characters to glyphs, in a subtable for every code point.
inline std::string CharacterMapTable(const std::map<char32_t, uint16_t>& characters) {
  TableWriter map;
  map.u16({12, 0}).u32(uint32_t(16 + 12 * characters.size())).u32(0).u32(uint32_t(characters.size()));
  for (const auto& [character, glyph] : characters) map.u32(character).u32(character).u32(glyph);
  return BytesOf(TableWriter().u16({0, 1, 3, 10}).offset32(map));
}

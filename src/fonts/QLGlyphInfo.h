// A glyph info, which overrides the glyph of some text by name, glyph ID or CID, and how layout reads one.
#pragma once

#include <quillet/QLGlyphInfo.h>

#include <optional>
#include <variant>

#include "fonts/TFont.h"

class TNativeGlyphInfo {
 public:
  struct IdentityGlyphInfo {
    uint16_t glyph;
    TPLRef<QLFont> font;
    bool operator==(const IdentityGlyphInfo& other) const;
  };
  struct NamedGlyphInfo {
    TPLRef<PLString> glyphName;
    IdentityGlyphInfo resolved;  // the glyph of that name in the font
    bool operator==(const NamedGlyphInfo& other) const;
  };
  struct CIDGlyphInfo {
    uint16_t cid;
    QLCharacterCollection collection;
    bool operator==(const CIDGlyphInfo&) const = default;
  };
  using GlyphInfo = std::variant<IdentityGlyphInfo, NamedGlyphInfo, CIDGlyphInfo>;

  TNativeGlyphInfo(const PLString* baseString, GlyphInfo info)
      : fBaseString(baseString), fInfo(std::move(info)) {}

  const PLString* GetBaseString() const { return fBaseString; }
  uint16_t GetGlyph() const;  // 0 for a named one
  const QLFont* GetFont() const;
  const PLString* GetGlyphName() const;
  uint16_t GetCID() const;
  QLCharacterCollection GetCollection() const;

  // The glyph to draw for the text in the font; none when it is to be drawn as it is.
  std::optional<uint16_t> GetGlyphForFont(const TFont& font, const PLString* text) const;

  bool operator==(const TNativeGlyphInfo& other) const;

 private:
  const IdentityGlyphInfo* GetResolvedGlyph() const;

  TPLRef<PLString> fBaseString;
  GlyphInfo fInfo;
};

template <>
struct TPLTraits<TNativeGlyphInfo> {
  static constexpr PLType kType{"QLGlyphInfo", true};
  static constexpr TPLForwards kForwards{.equality = true};
};
struct QLGlyphInfo final : TPLBase<TNativeGlyphInfo> {
  using TPLBase::TPLBase;
};

// Reads the value of a text attribute, which may be anything.
class TGlyphInfo {
 public:
  explicit TGlyphInfo(PLTypeRef value) : fInfo(PLCast<QLGlyphInfo>(value)) {}

  std::optional<uint16_t> GetGlyphForFont(const TFont& font, const PLString* text) const {
    return fInfo ? fInfo->object.GetGlyphForFont(font, text) : std::nullopt;
  }

 private:
  TPLRef<QLGlyphInfo> fInfo;
};

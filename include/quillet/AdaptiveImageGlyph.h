// The data of an adaptive image glyph as a C++ value, for programs that keep attributed text in types of
// their own.
#pragma once

#include <plinth/Plinth.h>
#include <quillet/QLAdaptiveImageGlyph.h>

#include <array>
#include <optional>

struct PLObject;

class AdaptiveImageGlyph {
 public:
  static PLStringRef contentType() { return QLAdaptiveImageGlyphGetContentType(); }

  // Nothing for null, and for content that makes no glyph.
  static std::optional<AdaptiveImageGlyph> From(QLAdaptiveImageGlyphRef glyph) {
    if (!glyph) return {};
    const PLStringRef description = QLAdaptiveImageGlyphGetContentDescription(glyph);
    return AdaptiveImageGlyph({Value(QLAdaptiveImageGlyphGetImageContent(glyph)),
                               Value(QLAdaptiveImageGlyphGetContentIdentifier(glyph)),
                               description ? Value(description) : Text("")});
  }
  static std::optional<AdaptiveImageGlyph> From(PLDataRef imageContent) {
    return From(PLAdopt(QLAdaptiveImageGlyphCreateWithImageContent(imageContent)).get());
  }
  // A living glyph with the identifier gives its content, whatever this value has.
  TPLRef<QLAdaptiveImageGlyph> object() const {
    const auto known = PLAdopt(QLAdaptiveImageGlyphCreateWithContentIdentifier(contentIdentifier()));
    return known ? known : PLAdopt(QLAdaptiveImageGlyphCreateWithImageContent(imageContent()));
  }

  PLDataRef imageContent() const { return static_cast<PLDataRef>(fValues[0].get()); }
  PLStringRef contentIdentifier() const { return static_cast<PLStringRef>(fValues[1].get()); }
  PLStringRef contentDescription() const { return static_cast<PLStringRef>(fValues[2].get()); }

  bool operator==(const AdaptiveImageGlyph& other) const {
    for (size_t i = 0; i < kCount; ++i) {
      if (!PLEqual(fValues[i].get(), other.fValues[i].get())) return false;
    }
    return true;
  }
  uint64_t hash() const {
    uint64_t hash = 0;
    for (const Value& value : fValues) hash = (hash ^ PLHash(value.get())) * 0x100000001B3;
    return hash;
  }

  // The three properties under their names.
  TPLRef<PLDictionary> encode() const {
    const Values names = {Text(kKeys[0]), Text(kKeys[1]), Text(kKeys[2])};
    const PLTypeRef keys[] = {names[0].get(), names[1].get(), names[2].get()};
    const PLTypeRef values[] = {imageContent(), contentIdentifier(), contentDescription()};
    return PLAdopt(PLDictionaryCreate(keys, values, kCount));
  }
  // Nothing when a key is missing or its value of another type; the first such key is told.
  static std::optional<AdaptiveImageGlyph> Decode(PLDictionaryRef container,
                                                  const char** failedKey = nullptr) {
    Values values;
    for (size_t i = 0; i < kCount; ++i) {
      const PLTypeRef value = PLDictionaryGetValue(container, Text(kKeys[i]).get());
      if (!value || PLGetTypeID(value) != (i == 0 ? PLDataGetTypeID() : PLStringGetTypeID())) {
        if (failedKey) *failedKey = kKeys[i];
        return {};
      }
      values[i] = Value(value);
    }
    return AdaptiveImageGlyph(values);
  }

 private:
  static constexpr size_t kCount = 3;
  static constexpr const char* kKeys[kCount] = {"imageContent", "contentIdentifier", "contentDescription"};

  // Owns an object of any type.
  class Value {
   public:
    Value() = default;
    explicit Value(PLTypeRef object) : fObject(static_cast<const PLObject*>(object)) {}
    PLTypeRef get() const { return fObject.get(); }

   private:
    TPLRef<const PLObject> fObject;
  };
  using Values = std::array<Value, kCount>;
  static Value Text(const char* text) { return Value(PLAdopt(PLStringCreateWithUTF8(text)).get()); }

  explicit AdaptiveImageGlyph(Values values) : fValues(std::move(values)) {}

  Values fValues;
};

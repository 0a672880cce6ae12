// A font descriptor: attributes, and the face that matching picked for them on first need.
#pragma once

#include <atomic>

#include "core/TPLBase.h"
#include "faces/FontTypes.h"
#include "faces/FontVariation.h"
#include "faces/TBaseFont.h"

// What some QLFontMatchingOptions say of a descriptor that has them.
constexpr uint32_t kDescriptorSystemUI = kQLMatchSystemUI;
constexpr uint32_t kDescriptorSystemUIRequest = kQLMatchSystemUI | kQLMatchSystemFirst;
constexpr uint32_t kDescriptorOpticalSizeChosen = kQLMatchOpticalSize;
constexpr uint32_t kDescriptorCopiedWithAttributes = kQLMatchSystemUICopy;

class TDescriptor {
 public:
  struct in_memory_t {};

  TDescriptor(const PLString* name, double size, uint32_t options);
  explicit TDescriptor(const PLDictionary* attributes, uint32_t options = 0);
  explicit TDescriptor(const TBaseFont* baseFont, uint32_t options = 0);
  TDescriptor(const TBaseFont* baseFont, const PLDictionary* variation, uint32_t options);
  TDescriptor(const DRFont* graphicsFont, const GraphicsVariation& variation);
  TDescriptor(const DRFont* graphicsFont, in_memory_t);
  TDescriptor(const TDescriptor& source, const TBaseFont* baseFont, const PLDictionary* attributes);
  TDescriptor(const TDescriptor& source, uint32_t extraOptions);
  TDescriptor(const TDescriptor& source,
              const PLDictionary* attributes);  // merged (DescriptorDerivation.cpp)
  TDescriptor(const TDescriptor& source, const PLNumber* featureType, const PLNumber* featureSelector);
  TDescriptor(const TDescriptor& source, const PLNumber* axis, double value, uint32_t extraOptions);

  // Finds the face once; what the first caller asks for decides. Does nothing when it is known.
  void InitBaseFont(uint32_t options = 0, double size = 0) const;
  const TBaseFont* GetBaseFont() const {  // resolves; null when nothing matched
    InitBaseFont();
    return fBaseFont.get();
  }
  // Null until the options that belong to it are known too.
  const TBaseFont* BaseFontIfKnown() const { return IsResolved() ? fBaseFont.get() : nullptr; }
  bool IsResolved() const { return Options() & kQLDescriptorResolved; }
  uint32_t Options() const { return fOptions.load(std::memory_order_acquire); }

  const PLDictionary* GetAttributes(bool create) const;  // as stored, or derived from the face when asked to
  TPLRef<PLDictionary> CopyAttributes() const { return PLShare(GetAttributes(true)); }
  TPLRef<const PLObject> CopyAttribute(unsigned long attribute, const PLString* key) const;
  TPLRef<const PLObject> CopyAttribute(unsigned long attribute, const PLString* key,
                                       TPLRef<PLString>* language) const;
  TPLRef<const PLObject> CopyAttributeExternal(const PLString* key) const;
  TPLRef<const PLObject> CopyAttributeForNonNormalized(unsigned long attribute,
                                                       TPLRef<PLString>* language) const;
  TPLRef<const PLObject> CopyLocalizedAttribute(const PLString* key, TPLRef<PLString>* language) const;

  uint64_t Hash() const;
  bool operator==(const TDescriptor& other) const;
  TPLRef<PLString> DebugDescription() const;

  bool IsSystemUIFont() const { return Options() & kQLMatchSystemUI; }

  const PLObject* GetClientObject() const { return fClientObject; }
  void SetClientObject(const PLObject* object) { fClientObject.Retain(object); }

  // --- Matching (DescriptorMatching.cpp)
  TPLRef<QLFontDescriptor> CreateMatchingDescriptor(const PLSet* mandatory, double size,
                                                    uint32_t options) const;
  TPLRef<QLFontDescriptor> CreateMatchingDescriptorInternal(const PLSet* mandatory, uint32_t options) const;
  TPLRef<PLArray> CreateMatchingDescriptors(const PLSet* mandatory, uint32_t options) const;

  // --- Derivation (DescriptorDerivation.cpp)
  static TPLRef<QLFontDescriptor> CreateCopyWithSymbolicTraits(const QLFontDescriptor& source,
                                                               uint32_t traits, uint32_t mask);
  static TPLRef<TBaseFont> CreateBaseFont(const DRFont* graphicsFont, bool unregistered);
  static TPLRef<TBaseFont> CreateBaseFont(const PLURL* url, bool unregistered, const PLString* path = nullptr,
                                          const PLString* postScriptName = nullptr);

 private:
  struct Draft;  // what a descriptor that is made from another one will hold (DescriptorDerivation.cpp)
  TDescriptor(const TDescriptor& source, Draft draft);

  TPLRef<TBaseFont> FindBaseFont(uint32_t options, double size, uint32_t& found) const;
  double OpticalSizeFor(double size) const;

  TPublished<TPLRef<PLDictionary>> fAttributes;
  mutable std::atomic<uint32_t> fOptions{0};
  mutable std::atomic<uint64_t> fHash{0};
  TPublished<TPLRef<TBaseFont>> fBaseFont;
  TPLRef<const PLObject> fClientObject;
};

template <>
struct TPLTraits<TDescriptor> {
  static constexpr PLType kType{"QLFontDescriptor"};
  static constexpr TPLForwards kForwards{.equality = true, .hash = true, .description = true};
};
struct __QLFontDescriptor final : TPLBase<TDescriptor> {
  using TPLBase::TPLBase;
};

// The face that a descriptor means; null when there is none.
inline const TBaseFont* BaseFontOf(const QLFontDescriptor* descriptor) {
  return descriptor ? descriptor->object.GetBaseFont() : nullptr;
}

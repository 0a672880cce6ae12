#include "fonts/fallback/DefaultListOfFace.h"

#include <quillet/QLFontDescriptor.h>
#include <tracery/DRPath.h>

#include <map>
#include <mutex>

#include "core/Containers.h"
#include "core/Generations.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontTraits.h"
#include "faces/KnownFonts.h"
#include "fonts/fallback/TFallbacksArray.h"
#include "fonts/fallback/TFontFallbacks.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/facereader/OS2.h"

namespace {

// The lists of all faces, until fonts or the locale change. A list retains the faces of its fonts, whose
// lists may lead back to its own face. So no face may own its list: they would keep each other for ever.
class DefaultLists {
 public:
  static DefaultLists& Shared() {
    static DefaultLists& lists = *new DefaultLists;
    return lists;
  }

  template <class Make>
  TPLRef<PLArray> get(const TBaseFont& face, UIFontFlag ui, const Make& make) {
    uint32_t generation;
    Lists old;  // goes after the lock: faces may go with it, which then remove their lists
    {
      const std::lock_guard lock(fLock);
      generation = TGenerationSeed::Current();
      if (std::exchange(fGeneration, generation) != generation) old.swap(fLists);
      if (const auto known = fLists.find({&face, ui}); known != fLists.end()) return known->second;
    }
    TPLRef<PLArray> list = make();
    const std::lock_guard lock(fLock);
    return fGeneration == generation ? fLists.try_emplace({&face, ui}, std::move(list)).first->second : list;
  }

  void remove(const TBaseFont& face) {
    Lists::node_type removed[2];  // go after the lock too
    const std::lock_guard lock(fLock);
    removed[0] = fLists.extract({&face, UIFontFlag::Document});
    removed[1] = fLists.extract({&face, UIFontFlag::UserInterface});
  }

  void clear() {
    Lists old;
    const std::lock_guard lock(fLock);
    old.swap(fLists);
  }

 private:
  using Lists = std::map<std::pair<const TBaseFont*, UIFontFlag>, TPLRef<PLArray>>;

  std::mutex fLock;
  uint32_t fGeneration = 0;
  Lists fLists;
};

struct FallbacksOfFace final : FaceCache {
  explicit FallbacksOfFace(const TBaseFont& face) : face(face) {}
  ~FallbacksOfFace() override { DefaultLists::Shared().remove(face); }

  const TBaseFont& face;
  // For documents and for the interface.
  TPublished<TPLRef<PLCharacterSet>> composites[2];
  TPublished<TPLRef<const PLString>> families[2];
};

const FallbacksOfFace& FallbacksOf(const TBaseFont& face) {
  return face.Cache<FallbacksOfFace>(FaceCache::kDefaultFallbacks, face);
}

}  // namespace

TPLRef<PLArray> CreateFallbacks(const TBaseFont& face, UIFontFlag ui, uint32_t fallbackOption,
                                const PLArray* languages) {
  if (!(fallbackOption & kQLFallbackToDefaultFonts)) return nullptr;
  if (ui == UIFontFlag::UserInterface) {
    auto preset = TDescriptorSource::CreatePresetFallbacks(face.GetPresetFallbacksKey(), languages);
    if (preset && preset->count()) return preset;
  }
  const PLString* const family =
      FallbacksOf(face).families[size_t(ui)].get([&] { return PLShare(GetCSSFamily(face, ui)); });
  const auto fonts = TFontFallbacks::CopyFontFallbacksForLanguages(family, languages);
  return fonts ? PLMake<TFallbacksArray>(face, *fonts, ui) : nullptr;
}

TPLRef<PLArray> CopyDefaultFallbacks(const TBaseFont& face, UIFontFlag ui, uint32_t fallbackOption) {
  if (!(fallbackOption & kQLFallbackToDefaultFonts)) return nullptr;
  FallbacksOf(face);  // removes the list when the face goes
  return DefaultLists::Shared().get(face, ui,
                                    [&] { return CreateFallbacks(face, ui, fallbackOption, nullptr); });
}

void ForgetDefaultFallbacks() { DefaultLists::Shared().clear(); }

const PLCharacterSet* GetDefaultComposite(const TBaseFont& face, UIFontFlag ui, uint32_t fallbackOption) {
  if (!(fallbackOption & kQLFallbackToDefaultFonts)) return nullptr;
  return FallbacksOf(face).composites[size_t(ui)].get([&]() -> TPLRef<PLCharacterSet> {
    const auto fonts = CopyDefaultFallbacks(face, ui, fallbackOption);
    if (!fonts) return nullptr;
    if (ui == UIFontFlag::UserInterface && TFontFallbacks::GetPresetList(face.GetPresetFallbacksKey())) {
      const PLString* name = PLSTR("QLFontDefaultFallbacksComboCharacterSet");
      if (auto preset = TDescriptorSource::CopyPredefinedCharacterSet(name, false)) return preset;
    }
    const TPLMutableCharacterSet composite;
    for (PLTypeRef font : *fonts) {
      const TBaseFont* fallback = PLCast<QLFontDescriptor>(font)->object.GetBaseFont();
      if (!fallback) continue;
      const auto repertoire = fallback->CopyRepertoireRange();
      if (const auto characters = repertoire ? repertoire : fallback->CopyCharacterSet())
        composite->add(*characters);
    }
    return PLCharacterSetImmutableCopy(composite);
  });
}

// --- The generic family of a face, as style sheets name it

namespace {

const PLString* FamilyOfDesign(const PLString* design) {
  if (PLEqual(design, kQLFontUIFontDesignSerif)) return PLSTR("ui-serif");
  if (PLEqual(design, kQLFontUIFontDesignMonospaced)) return PLSTR("ui-monospace");
  const bool isRounded =
      PLEqual(design, kQLFontUIFontDesignRounded) || PLEqual(design, kQLFontUIFontDesignCompactRounded);
  return isRounded ? PLSTR("ui-rounded") : PLSTR("default");
}

constexpr bool IsSerifClass(uint32_t familyClass) {
  return (familyClass >= kQLTraitClassOldStyleSerif && familyClass <= kQLTraitClassSlabSerif) ||
         familyClass == kQLTraitClassFreeformSerif;
}

// Whether the letter T is wider at its foot than above it. The I has serifs in some sans-serif fonts too.
bool HasFeet(const TBaseFont& face) {
  constexpr char16_t kLetter = 'T';
  constexpr int kSteps = 100;
  uint16_t glyph;
  if (!face.GetGlyphsForCharacters(&kLetter, &glyph, 1)) return false;
  const auto outline = DRFontCreateGlyphPath(face.GetInitializedGraphicsFont(), glyph, nullptr);
  const DRRect box = DRPathGetBoundingBox(outline);
  const auto widthAt = [&](double height) {
    int width = 0;
    for (int i = 0; i < kSteps; ++i) {
      const DRPoint point{box.origin.x + box.size.width * i / kSteps,
                          box.origin.y + box.size.height * height};
      width += DRPathContainsPoint(outline, point, false);
    }
    return width;
  };
  return widthAt(0.02) > 1.5 * widthAt(0.3);
}

// Most free fonts have no class. They tell the shape of their serifs by PANOSE, are known to fontconfig or
// show it.
bool HasSerifs(const TBaseFont& face) {
  constexpr uint8_t kLatinText = 2, kFirstSerif = 2, kLastSerif = 10;
  const OS2 table(face.CopyTable(Tag("OS/2")));
  const uint8_t kind = table.panose[0], serifs = table.panose[1];
  if (kind == 0 || (kind == kLatinText && serifs < kFirstSerif))
    return XTIsSerifFamily(face.CopyName(kQLFontFamilyNameKey)) || HasFeet(face);
  return kind == kLatinText && serifs <= kLastSerif;
}

}  // namespace

const PLString* GetCSSFamily(const TBaseFont& face, UIFontFlag ui) {
  const bool isForInterface = ui == UIFontFlag::UserInterface;
  if (const auto design = isForInterface ? face.GetDesignUITrait() : nullptr) return FamilyOfDesign(design);

  const PLString* const standard = isForInterface ? PLSTR("default") : PLSTR("sans-serif");
  const TTraitsValues* traits = face.CreateTraitsValues();
  if (!traits) return standard;
  if (traits->symbolic & kQLTraitMonospaced)
    return isForInterface ? PLSTR("ui-monospace") : PLSTR("monospace");
  const uint32_t familyClass = traits->symbolic & kQLTraitClassMask;
  if (IsSerifClass(familyClass) || (!familyClass && HasSerifs(face)))
    return isForInterface ? PLSTR("ui-serif") : PLSTR("serif");
  switch (familyClass) {
    case kQLTraitClassSansSerif:
      return isForInterface && IsRoundedPostScriptName(face.GetPostScriptName()) ? PLSTR("ui-rounded")
                                                                                 : standard;
    case kQLTraitClassOrnamental:
      return PLSTR("fantasy");
    case kQLTraitClassScript:
      return PLSTR("cursive");
    default:
      return standard;
  }
}

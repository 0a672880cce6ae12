// The strikes of an image, and the HEIC file that is made of them.
#pragma once

#include <quillet/QLEmojiImageAsset.h>

#include <mutex>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLData.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"
#include "platform/tracery/DRImage.h"

struct QLEmojiImageStrike final : PLTyped<QLEmojiImageStrike> {
  static constexpr PLType kType{"QLEmojiImageStrike"};

  QLEmojiImageStrike(const DRImage* image, DRSize inset, const PLDictionary* provenance)
      : image(image), alignmentInset(inset) {
    SetProvenance(provenance);
  }

  TPLRef<PLDictionary> Provenance() const;  // never null
  void SetProvenance(const PLDictionary* provenance);

  const TPLRef<DRImage> image;
  const DRSize alignmentInset;

 private:
  mutable std::mutex fLock;
  TPLRef<PLDictionary> fProvenance;
};

struct EmojiImageContent {
  TPLRef<PLString> contentIdentifier, shortDescription;
  TPLRef<PLData> heicData;  // null until it is encoded
  TPLRef<PLArray> strikes;
};

struct QLEmojiImageAsset final : PLTyped<QLEmojiImageAsset> {
  static constexpr PLType kType{"QLEmojiImageAsset"};

  explicit QLEmojiImageAsset(EmojiImageContent content) : fContent(std::move(content)) {}

  EmojiImageContent Content() const {
    const std::lock_guard lock(fLock);
    return fContent;
  }
  template <class T>
  void Set(TPLRef<T> EmojiImageContent::*property, TPLRef<T> value) {
    const std::lock_guard lock(fLock);
    fContent.*property = std::move(value);
  }
  TPLRef<PLData> ImageData();

 private:
  mutable std::mutex fLock;
  EmojiImageContent fContent;
};

// The name of a HEIC file for the identifier. That comes from files of strangers, so it makes no path.
TPLRef<PLString> FileNameOfImageContent(const char* prefix, const PLString* contentIdentifier);

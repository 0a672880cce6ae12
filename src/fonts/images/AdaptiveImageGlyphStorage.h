// The content of adaptive image glyphs, shared by all that have its identifier. Safe to use from several
// threads.
#pragma once

#include <functional>
#include <optional>

#include "platform/pixelmill/DRImageSource.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLString.h"

class __QLAdaptiveImageGlyphStorage final : public PLTyped<__QLAdaptiveImageGlyphStorage> {
 public:
  static constexpr PLType kType{"__QLAdaptiveImageGlyphStorage"};

  // The living storage for the identifier, else one for the content. Either may be null, and so may the
  // answer.
  static TPLRef<__QLAdaptiveImageGlyphStorage> With(const PLString* identifier, const PLData* content);
  static void FlushInstanceCache();
  ~__QLAdaptiveImageGlyphStorage();

  const PLData* ImageContent() const { return fImageContent; }
  const PLString* ContentIdentifier() const { return fContentIdentifier; }
  const PLString* ImageDescription() const { return fImageDescription; }  // may be null
  const DRImageSource& ImageSource() const { return fImageSource; }

  TPLRef<PLData> DocumentImageData() const;
  TPLRef<PLData> FallbackImageData() const;  // null when it can't be made
  PLTypeRef NominalTextAttachment(const std::function<PLTypeRef()>& create) const;

 private:
  explicit __QLAdaptiveImageGlyphStorage(const PLData* content);

  const TPLRef<PLData> fImageContent;
  const DRImageSource fImageSource;
  TPLRef<PLString> fContentIdentifier, fImageDescription;

  mutable std::recursive_mutex fLock;  // the maker of the attachment may ask for the image data
  mutable TPLRef<PLData> fDocumentImageData, fFallbackImageData;
  mutable TPLRef<const PLObject> fNominalTextAttachment;
};

// QLEmojiImageStrikes, for the images that can be decoded.
TPLRef<PLArray> __QLEmojiImageSourceCopyImageStrikes(const DRImageSource& source);

struct ChosenImage {
  PLIndex index;
  DRSize size;     // in points
  DRPoint origin;  // as the strike's alignment inset moves it
};
// The lowest image that has enough pixels for the proposed height, else the tallest; of equals the first.
std::optional<ChosenImage> __QLEmojiImageSourceGetImageIndex(const DRImageSource& source, DRSize proposed,
                                                             double scale);

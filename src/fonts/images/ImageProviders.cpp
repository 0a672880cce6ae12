#include "fonts/images/ImageProviders.h"

#include <quillet/QLAdaptiveImageGlyph.h>
#include <quillet/QLFontImages.h>

struct QLImageProvider final : PLTyped<QLImageProvider> {
  static constexpr PLType kType{"QLImageProvider"};

  explicit QLImageProvider(const QLImageRequests& requests) : requests(requests) {}

  const QLImageRequests requests;
};

QLImageProviderRef QLImageProviderCreate(const QLImageRequests& requests) {
  return PLMake<QLImageProvider>(requests).detach();
}

bool IsImageProvider(PLTypeRef object) {
  return PLCast<QLImageProvider>(object) ||
         (object && PLGetTypeID(object) == QLAdaptiveImageGlyphGetTypeID());
}

ProvidedImage AskImageProvider(PLTypeRef object, double size, double scale) {
  ProvidedImage provided;
  auto& [image, offset, imageSize] = provided;
  if (const auto* provider = PLCast<QLImageProvider>(object)) {
    const auto& [forProposedSize, forPointSize] = provider->requests;
    if (forProposedSize) {
      image = PLAdopt(forProposedSize({size, size}, scale, &offset, &imageSize));
    } else if (forPointSize) {
      image = PLAdopt(forPointSize(size, scale, &offset, &imageSize));
    }
  } else if (object && PLGetTypeID(object) == QLAdaptiveImageGlyphGetTypeID()) {
    const auto glyph = static_cast<QLAdaptiveImageGlyphRef>(object);
    image = PLAdopt(
        QLAdaptiveImageGlyphCopyImageForProposedSize(glyph, {size, size}, scale, &offset, &imageSize));
  }
  return provided;
}

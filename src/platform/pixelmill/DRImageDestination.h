// Writes images with their properties into one HEIC file.
#pragma once

#include "platform/plinth/PLData.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/tracery/DRImage.h"

class DRImageDestination {
 public:
  // HEIC has no metadata but that of its images: the container's properties go to those that lack them.
  explicit DRImageDestination(const PLDictionary* containerProperties)
      : fContainerProperties(containerProperties) {}

  void add(const DRImage* image, const PLDictionary& properties);
  // Null when there are no images, one can't be encoded, or libheif or its HEVC encoder is missing.
  TPLRef<PLData> finalize() const;

 private:
  const TPLRef<PLDictionary> fContainerProperties;
  std::vector<std::pair<TPLRef<DRImage>, TPLRef<PLDictionary>>> fImages;
};

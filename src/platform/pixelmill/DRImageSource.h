// The images of a HEIC file, in the order of the file. Safe to use from several threads.
#pragma once

#include <tracery/DRImageProperties.h>

#include <mutex>

#include "platform/plinth/PLData.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/tracery/DRImage.h"

class DRImageSource {
 public:
  // It has no images when the file is damaged or libheif is missing.
  explicit DRImageSource(const PLData* file);
  ~DRImageSource();

  PLIndex count() const { return PLIndex(fEntries.size()); }
  const PLDictionary& properties(PLIndex index) const { return *fEntries[size_t(index)].properties; }
  TPLRef<DRImage> image(PLIndex index) const;  // decoded once; null when that fails

 private:
  struct Entry {
    uint32_t item;
    TPLRef<PLDictionary> properties;
    mutable TPLRef<DRImage> image;
  };
  struct Reader;

  const TPLRef<PLData> fFile;
  std::unique_ptr<Reader> fReader;
  std::vector<Entry> fEntries;
  mutable std::mutex fLock;  // for the reader and the images
};

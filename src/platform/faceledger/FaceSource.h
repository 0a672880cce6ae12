// Faces that come and go together: the installed ones, those of a registered file, those of data.
#pragma once

#include <memory>
#include <vector>

#include "platform/faceledger/Face.h"
#include "platform/tracery/DRFont.h"

class FaceSource {
 public:
  explicit FaceSource(std::shared_ptr<FcFontSet> records, std::vector<TPLRef<DRFont>> inMemory = {},
                      const PLData* data = nullptr);

  const std::vector<std::unique_ptr<const Face>>& faces() const { return fFaces; }
  const FcFontSet* records() const { return fRecords.get(); }
  bool hasItalics(const Face& face) const;      // itself, or among its named instances
  const PLData* data() const { return fData; }  // what the fonts were registered from; null for others

 private:
  std::shared_ptr<FcFontSet> fRecords;
  std::vector<TPLRef<DRFont>> fInMemory;  // kept, since their URLs find them only while they live
  TPLRef<PLData> fData;
  std::vector<std::unique_ptr<const Face>> fFaces;
};

std::shared_ptr<FcFontSet> MakeRecords();  // none yet

// The colour emoji font goes by names of the library's own, whatever the installed one is called.
#pragma once

#include <memory>

#include "platform/faceledger/KnownFace.h"

class FaceTable;

class EmojiAliases {
 public:
  explicit EmojiAliases(const FaceTable& table);

  // Null for other names, and when no colour emoji font is installed.
  const KnownFace* find(std::string_view name) const;

 private:
  std::unique_ptr<const Face> fTextFace, fInterfaceFace;
  KnownFace fText{}, fInterface{};
};

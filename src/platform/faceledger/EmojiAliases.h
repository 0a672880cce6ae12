// The colour emoji font goes by names of the library's own, whatever the installed one is called.
#pragma once

#include <memory>

#include "platform/faceledger/KnownFace.h"

class FaceTable;

class EmojiAliases {
 public:
  static constexpr std::string_view kForText = "KestrelColorEmoji";
  static constexpr std::string_view kForInterfaces = ".KestrelColorEmojiUI";
  static bool Has(std::string_view name) { return name == kForText || name == kForInterfaces; }

  explicit EmojiAliases(const FaceTable& table);

  // Null for other names, and when no colour emoji font is installed.
  const KnownFace* find(std::string_view name) const;

 private:
  std::unique_ptr<const Face> fTextFace, fInterfaceFace;
  KnownFace fText{}, fInterface{};
};

// System-wide font fallback for a character: fontconfig's rules sort the fonts, their character sets decide.
#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "platform/faceledger/KnownFace.h"

class CharacterSearch {
 public:
  // By the system's rules for plain text in the user's languages. The faces stay where they are.
  CharacterSearch(FcConfig* configuration, const std::vector<KnownFace>& faces);

  const KnownFace* find(char32_t character, const FaceFilter& filter) const;  // null when none has it

 private:
  size_t positionOf(char32_t character, const FaceFilter& filter) const;

  std::vector<const KnownFace*> fOrder;
  // Text asks for the same few characters again and again: each place holds the last answer for the
  // characters that share it.
  mutable std::array<std::atomic<uint64_t>, 512> fAnswers{};
};

// The family among these fonts that the system's rules choose for one that is generic, such as "sans-serif",
// or missing. Any, where they name none; "" without fonts.
std::string FamilyFor(const char* family, FcConfig* configuration, std::vector<FcPattern*> records);
// What those rules name for a family, installed or not: itself, those with the same metrics, those that they
// prefer for its generic family, and at the end that one.
std::vector<std::string> FamiliesLike(const char* family, FcConfig* configuration);

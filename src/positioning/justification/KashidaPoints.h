// Where an Arabic word best takes a kashida, by how its letters look and join.
#pragma once

#include <cstdint>

// Letters are named after the first of those that are drawn alike.
enum class KashidaClass : uint8_t {
  Other,   // whatever joins no letter
  Passed,  // marks, tatweels, deleted and inserted glyphs, and the alef of a lam-alef
  InitialJeem,
  InitialSeen,
  InitialOther,
  FinalAe,  // a vowel that is too common in Kurdish and Uighur to take one each time
  MedialJeem,
  MedialSeen,
  MedialTah,
  MedialMeem,
  MedialBeh,
  MedialOther,
  FinalDal,
  FinalMeem,
  FinalBeh,  // and a lam-alef
  FinalOther,
};

KashidaClass KashidaClassOf(char32_t letter, bool joinsPrevious, bool joinsNext);

// A kashida goes before a letter that is joined to the one before it.
inline bool TakesKashida(KashidaClass letter) { return letter >= KashidaClass::MedialJeem; }

// Is given the letters in the order of the text, and prefers at most one of each group of joined ones.
class TKashidaStateMachine {
 public:
  static constexpr uint16_t kPreferred = 1;

  // The category of this letter or of an earlier one may become kPreferred.
  void Step(KashidaClass letter, uint16_t& category);

 private:
  uint8_t fState = 0;
  uint16_t* fMarked = nullptr;
};

/*
 * Sorts letters into classes by shape and joining, and finds the best place for a kashida in each
 * joined group. KashidaClassOf gives the class of one letter; Step takes these classes in text
 * order and carries its state, and a pointer to the best category so far, from call to call.
 */
#include "positioning/justification/KashidaPoints.h"

#include <unicode/uchar.h>

static auto FormsOf(char32_t letter) {
  using enum KashidaClass;
  struct Forms {
    KashidaClass initial, medial, final;
  };
  if (letter == U'\u06D5') return Forms{Other, Other, FinalAe};
  switch (u_getIntPropertyValue(UChar32(letter), UCHAR_JOINING_GROUP)) {
    case U_JG_HAH:
      return Forms{InitialJeem, MedialJeem, FinalOther};
    case U_JG_SEEN:
    case U_JG_HEH:
      return Forms{InitialSeen, MedialSeen, FinalOther};
    case U_JG_HEH_GOAL:
      return Forms{InitialOther, MedialSeen, FinalOther};
    case U_JG_TAH:
    case U_JG_LAM:
      return Forms{InitialOther, MedialTah, FinalDal};
    case U_JG_MEEM:
      return Forms{InitialOther, MedialMeem, FinalMeem};
    case U_JG_BEH:
    case U_JG_YEH:
    case U_JG_FARSI_YEH:
      return Forms{InitialOther, MedialBeh, FinalBeh};
    case U_JG_DAL:
    case U_JG_REH:
      return Forms{Other, Other, FinalDal};
    default:
      return Forms{InitialOther, MedialOther, FinalOther};
  }
}

// A beh joined on both sides is MedialBeh, joined only to the previous letter FinalBeh, only to
// the next InitialOther, and alone Other.
KashidaClass KashidaClassOf(char32_t letter, bool joinsPrevious, bool joinsNext) {
  const auto forms = FormsOf(letter);
  if (joinsPrevious) return joinsNext ? forms.medial : forms.final;
  return joinsNext ? forms.initial : KashidaClass::Other;
}

// The address of a category may be kept for a later call, so the caller's storage must not move
// between steps.
void TKashidaStateMachine::Step(KashidaClass letter, uint16_t& category) {
  enum Action : uint8_t { kNone, kSetMark, kPreferCurrent, kPreferMarked };
  static constexpr struct {
    uint8_t newState;
    Action action;
  } kEntries[] = {{0, kNone},    {1, kNone},    {2, kNone},          {3, kNone},
                  {4, kSetMark}, {5, kSetMark}, {0, kPreferCurrent}, {6, kSetMark},
                  {4, kNone},    {5, kNone},    {6, kNone},          {0, kPreferMarked}};
  // A row for each state, an entry for each class.
  static constexpr uint8_t kStates[][int(KashidaClass::FinalOther) + 1] = {
      {0, 0, 1, 2, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0},            // outside a word, or behind its kashida
      {0, 1, 0, 0, 0, 0, 4, 5, 6, 6, 7, 7, 6, 6, 6, 6},            // after an initial jeem
      {0, 2, 0, 0, 0, 0, 4, 5, 6, 7, 6, 7, 6, 6, 6, 6},            // after an initial seen
      {0, 3, 0, 0, 0, 0, 4, 5, 7, 7, 7, 7, 6, 6, 6, 6},            // after another initial form
      {0, 8, 0, 0, 0, 11, 8, 9, 6, 6, 10, 10, 6, 6, 11, 11},       // after a medial jeem
      {0, 9, 0, 0, 0, 11, 8, 9, 6, 10, 6, 10, 6, 11, 6, 11},       // after a medial seen
      {0, 10, 0, 0, 0, 11, 8, 9, 10, 10, 10, 10, 11, 11, 11, 11},  // after another medial form
  };

  // InitialOther, MedialBeh, FinalOther go from state 0 to 3, then to 6 with the beh marked, then
  // back to 0 with the beh preferred. In state 0 only an initial form starts a new search, so a
  // group gets no second preference.
  const auto [newState, action] = kEntries[kStates[fState][int(letter)]];
  if (action == kSetMark) fMarked = &category;
  if (action == kPreferCurrent) category = kPreferred;
  if (action == kPreferMarked) *fMarked = kPreferred;  // each way to its states sets the mark
  fState = newState;
}

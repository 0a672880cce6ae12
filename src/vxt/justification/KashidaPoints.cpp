#include "vxt/justification/KashidaPoints.h"

KashidaClass KashidaClassOf(char16_t presentationForm) {
  using enum KashidaClass;
  // clang-format off
  switch (presentationForm) {
    case 0xFE9F: case 0xFEA3: case 0xFEA7: case 0xFCA1: case 0xFCA2: case 0xFCC9: case 0xFCCA: case 0xFCCB:
    case 0xFCD2: case 0xFD88:
      return InitialJeem;
    case 0xFEB3: case 0xFEB7: case 0xFEEB:
      return InitialSeen;
    case 0xFB58: case 0xFB68: case 0xFB6C: case 0xFB7C: case 0xFB94: case 0xFBA8: case 0xFC9F: case 0xFCA4:
    case 0xFCCC: case 0xFCD1: case 0xFCD5: case 0xFCDD: case 0xFE8B: case 0xFE91: case 0xFE97: case 0xFE9B:
    case 0xFEBB: case 0xFEBF: case 0xFEC3: case 0xFEC7: case 0xFECB: case 0xFECF: case 0xFED3: case 0xFED7:
    case 0xFEDB: case 0xFEDF: case 0xFEE3: case 0xFEE7: case 0xFEF3:
      return InitialOther;
    case 0xFB7D: case 0xFEA0: case 0xFEA4: case 0xFEA8:
      return MedialJeem;
    case 0xFBA9: case 0xFEB4: case 0xFEB8: case 0xFEEC:
      return MedialSeen;
    case 0xFEC4: case 0xFEC8: case 0xFEE0:
      return MedialTah;
    case 0xFEE4:
      return MedialMeem;
    case 0xFB59: case 0xFB69: case 0xFE8C: case 0xFE92: case 0xFE98: case 0xFE9C: case 0xFEF4:
      return MedialBeh;
    case 0xFB6D: case 0xFB95: case 0xFEBC: case 0xFEC0: case 0xFECC: case 0xFED0: case 0xFED4: case 0xFED8:
    case 0xFEDC: case 0xFEE8:
      return MedialOther;
    case 0xFB89: case 0xFB8D: case 0xFEAA: case 0xFEAC: case 0xFEAE: case 0xFEB0: case 0xFEC2: case 0xFEC6:
    case 0xFEDE:
      return FinalDal;
    case 0xFEE2:
      return FinalMeem;
    case 0xFB57: case 0xFB67: case 0xFC6D: case 0xFC73: case 0xFC94: case 0xFE90: case 0xFE96: case 0xFE9A:
    case 0xFEF0: case 0xFEF2: case 0xFEF6: case 0xFEF8: case 0xFEFA: case 0xFEFC:
      return FinalBeh;
    case 0xFB6B: case 0xFB7B: case 0xFB8B: case 0xFB93: case 0xFB9F: case 0xFBA7: case 0xFBAF: case 0xFC8D:
    case 0xFE82: case 0xFE84: case 0xFE86: case 0xFE88: case 0xFE8A: case 0xFE8E: case 0xFE94: case 0xFE9E:
    case 0xFEA2: case 0xFEA6: case 0xFEB2: case 0xFEB6: case 0xFEBA: case 0xFEBE: case 0xFECA: case 0xFECE:
    case 0xFED2: case 0xFED6: case 0xFEDA: case 0xFEE6: case 0xFEEA: case 0xFEEE:
      return FinalOther;
    case 0x064B: case 0x064C: case 0x064D: case 0x064E: case 0x064F: case 0x0650: case 0x0651: case 0x0652:
    case 0xFC5E: case 0xFC5F: case 0xFC60: case 0xFC61: case 0xFC62: case 0xFE70: case 0xFE74: case 0xFE76:
    case 0xFE78: case 0xFE7A: case 0xFE7C: case 0xFE7E:
      return Haraka;
    case 0x0640:
      return Tatweel;
    default:
      return Other;
  }
  // clang-format on
}

void TKashidaStateMachine::Step(KashidaClass letter, uint16_t& category) {
  enum Action : uint8_t { kNone, kSetMark, kPreferCurrent, kPreferMarked };
  static constexpr struct {
    uint8_t newState;
    Action action;
  } kEntries[] = {{0, kNone},    {1, kNone},    {2, kNone},          {3, kNone},
                  {4, kSetMark}, {5, kSetMark}, {0, kPreferCurrent}, {6, kSetMark},
                  {4, kNone},    {5, kNone},    {6, kNone},          {0, kPreferMarked}};
  // A row for each state, an entry for each class.
  static constexpr uint8_t kStates[][int(KashidaClass::Tatweel) + 1] = {
      {0, 0, 1, 2, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0},      // outside a word, or behind its kashida
      {0, 1, 0, 0, 0, 4, 5, 6, 6, 7, 7, 6, 6, 6, 6, 1, 1},      // after an initial jeem
      {0, 2, 0, 0, 0, 4, 5, 6, 7, 6, 7, 6, 6, 6, 6, 2, 2},      // after an initial seen
      {0, 3, 0, 0, 0, 4, 5, 7, 7, 7, 7, 6, 6, 6, 6, 3, 3},      // after another initial form
      {0, 8, 0, 0, 0, 8, 9, 6, 6, 10, 10, 6, 6, 11, 11, 8, 8},  // after a medial jeem
      {0, 9, 0, 0, 0, 8, 9, 6, 10, 6, 10, 6, 11, 6, 11, 9, 9},  // after a medial seen
      {0, 10, 0, 0, 0, 8, 9, 10, 10, 10, 10, 11, 11, 11, 11, 10, 10},  // after another medial form
  };

  const auto [newState, action] = kEntries[kStates[fState][int(letter)]];
  if (action == kSetMark) fMarked = &category;
  if (action == kPreferCurrent) category = kPreferred;
  if (action == kPreferMarked) *fMarked = kPreferred;  // each way to its states sets the mark
  fState = newState;
}

// Tab stops, and how layout reads them.
#pragma once

#include <quillet/QLTextTab.h>

#include "core/TPLBase.h"
#include "platform/plinth/PLDictionary.h"

struct TNativeTextTab {
  double location;
  QLTextAlignment alignment;
  TPLRef<PLDictionary> options;  // null: none, which is not the same as an empty dictionary

  bool operator==(const TNativeTextTab& other) const;
  TPLRef<PLString> DebugDescription() const;  // "72R"
};

template <>
struct TPLTraits<TNativeTextTab> {
  static constexpr PLType kType{"QLTextTab"};
  static constexpr TPLForwards kForwards{.equality = true, .hash = false, .description = true};
};
struct QLTextTab final : TPLBase<TNativeTextTab> {
  using TPLBase::TPLBase;
};

// The stop that a tab goes to. Not every one is an object: those of the default interval are worked out.
struct TTextTab {
  double location = 0;
  QLTextAlignment alignment = QLTextAlignment::Left;
  const PLDictionary* options = nullptr;  // the paragraph style keeps it alive

  void SetTabRef(PLTypeRef tab);  // what is no tab stop reads as one at 0
};

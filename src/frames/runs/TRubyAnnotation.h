// What a client says of ruby: its texts, and how they stand to their base.
#pragma once

#include <quillet/QLRubyAnnotation.h>

#include <array>

#include "core/TPLBase.h"
#include "platform/plinth/PLAttributedString.h"

struct TRubyAnnotation {
  QLRubyAlignment alignment = QLRubyAlignment::Auto;
  QLRubyOverhang overhang = QLRubyOverhang::Auto;
  double sizeFactor = 0.5;
  std::array<TPLRef<PLString>, kQLRubyPositionCount> texts{};
  QLRubyPosition position = QLRubyPosition::Before;  // of an annotation with attributes
  TPLRef<PLAttributedString> attributedString{};     // in place of the texts
  TPLRef<PLDictionary> attributes{};
  bool scaleToFit = false;
  bool drawBaseText = true;

  // That of an attribute's value. For other objects than annotations it has no text.
  static const TRubyAnnotation& Of(PLTypeRef value);

  const PLString* TextFor(QLRubyPosition at) const {
    return size_t(at) < texts.size() ? texts[size_t(at)].get() : nullptr;
  }
  void SetExtrasForTextAttributes();
  uint64_t Hash() const;
};

template <>
struct TPLTraits<TRubyAnnotation> {
  static constexpr PLType kType{"QLRubyAnnotation"};
  static constexpr TPLForwards kForwards{.hash = true};
};
struct QLRubyAnnotation final : TPLBase<TRubyAnnotation> {
  using TPLBase::TPLBase;
};

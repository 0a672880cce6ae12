// The framesetter: fills frames with the lines of one text.
#pragma once

#include <quillet/QLFramesetter.h>

#include "frames/TFrame.h"
#include "layout/typesetting/TTypesetter.h"

class TFramesetter {
 public:
  virtual ~TFramesetter() = default;
  virtual const TTypesetter& Typesetter() const = 0;        // that fills the frames
  virtual const __QLTypesetter* GetTypesetter() const = 0;  // for clients, when there is one

  // How far a rectangle is filled, from where its lines begin.
  struct Extent {
    double used = 0;  // to the last baseline
    double end = 0;   // to the end of what must lie in the rectangle
  };
  // The range lies within the text.
  TPLRef<QLFrame> CreateFrame(PLRange range, const DRPath* path, const PLDictionary* attributes,
                              Extent& extent) const;
  DRSize SuggestFrameSize(PLRange range, const PLDictionary* attributes, DRSize constraints,
                          PLRange* fitRange) const;  // (FrameSize.cpp)

  // The same range with its real length when that is 0, the rest of the text; none when the text lacks it.
  std::optional<PLRange> ResolveRange(PLRange range) const;

 private:
  void FrameInRect(TFrame& frame, PLRange range, Extent& extent) const;  // RectangularFrames.cpp
  void FrameInPath(TFrame& frame, PLRange range) const;                  // PathFrames.cpp
};

// Over a client's typesetter.
class TFramesetterBase final : public TFramesetter {
 public:
  explicit TFramesetterBase(const __QLTypesetter* typesetter) : fTypesetter(typesetter) {}
  const TTypesetter& Typesetter() const override { return fTypesetter->object; }
  const __QLTypesetter* GetTypesetter() const override { return fTypesetter; }

 private:
  TPLRef<__QLTypesetter> fTypesetter;
};

class TFramesetterAttrString final : public TFramesetter {
 public:
  explicit TFramesetterAttrString(const PLAttributedString* string) : fTypesetter(string) {}
  const TTypesetter& Typesetter() const override { return fTypesetter; }
  const __QLTypesetter* GetTypesetter() const override;

 private:
  TTypesetterAttrString fTypesetter;
  TPublished<TPLRef<__QLTypesetter>> fTypesetterObject;  // lays the text out once more
};

class TFramesetterUniChar final : public TFramesetter {
 public:
  TFramesetterUniChar(QLCharacterProvider provider, QLCharacterRelease release, void* refCon)
      : fTypesetter(provider, release, refCon) {}
  const TTypesetter& Typesetter() const override { return fTypesetter; }
  const __QLTypesetter* GetTypesetter() const override { return nullptr; }

 private:
  TTypesetterUniChar fTypesetter;
};

template <>
struct TPLTraits<TFramesetter> {
  static constexpr PLType kType{"QLFramesetter"};
  static constexpr TPLForwards kForwards{};
};
// One public type over all kinds of framesetters.
struct QLFramesetter : TPLForwarding<QLFramesetter, TFramesetter> {
  const TFramesetter& object;

  const TFramesetter& embedded() const { return object; }

 protected:
  explicit QLFramesetter(const TFramesetter& framesetter) : object(framesetter) {}
};
template <class T>
struct QLFramesetterOf final : QLFramesetter {
  T framesetter;

  template <class... Arguments>
  explicit QLFramesetterOf(Arguments&&... arguments)
      : QLFramesetter(framesetter), framesetter(std::forward<Arguments>(arguments)...) {}
};

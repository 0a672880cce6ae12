// Underlines and strikethroughs of laid-out text: drawn, or told to whoever draws them instead.
#pragma once

#include <quillet/QLLineDecoration.h>

#include "core/TInlineVector.h"
#include "platform/plinth/PLObject.h"

class TDecorationRun;
class TDecoratorObserver;
class TLine;
class TRun;
struct TLineDrawContext;

// Attributes that drawing puts over those of some glyphs of a run.
struct DecorationOverride {
  PLIndex run;  // its place in the line, from the left
  PLRange glyphs;
  TPLRef<const PLDictionary> attributes;  // null: only the run's own
};
using DecorationOverrides = TInlineVector<DecorationOverride, 30>;  // in the order of the glyphs

// One pass over a line or a run, for one type of decoration.
class TDecorator {
 public:
  // With an observer nothing is drawn.
  explicit TDecorator(QLLineDecorationType type, const TDecoratorObserver* observer = nullptr)
      : fType(type), fObserver(observer) {}

  void DrawDecoration(const TLineDrawContext& drawing, const TLine& line,
                      const DecorationOverrides* overrides = nullptr) const;
  void DrawDecoration(const TLineDrawContext& drawing, const TRun& run, PLRange glyphs) const;

  // The dash pattern for a style from QLDecorationStyle; none for a solid line.
  static TInlineVector<double, 6> dashes(uint32_t style, double unit);

 private:
  void Show(const TLineDrawContext& drawing, const TDecorationRun& decoration) const;

  QLLineDecorationType fType;
  const TDecoratorObserver* fObserver;
};

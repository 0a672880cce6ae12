// What a drawing context is inside, and what only the library asks of it.
#pragma once

#include <tracery/DRContext.h>

#include <vector>

#include "platform/tracery/Cairo.h"
#include "platform/tracery/DRColor.h"
#include "platform/tracery/DRImage.h"
#include "platform/tracery/DRPath.h"
#include "platform/tracery/DRShadow.h"

struct DRFont;

enum class DRContextType : int32_t { PDF = 1, PostScript = 2, Bitmap = 4, DisplayList = 6 };
enum class DRTextDrawingMode : int32_t { Fill = 0, Stroke = 1, FillStroke = 2 };
enum class DRBlendMode : int32_t { Normal = 0, Clear = 0x10 };  // clear makes transparent what is drawn over

struct DRContext final : PLTyped<DRContext> {
  static constexpr PLType kType{"DRContext"};

  // What saving keeps, beside the clip.
  struct State {
    DRAffineTransform ctm;  // as it was set; while it has no inverse, nothing is drawn
    TPLRef<DRColor> fill = PLShare(DRColorGetBlack()), stroke = fill;
    DRFloat alpha = 1;
    DRFloat lineWidth = 1;
    std::vector<DRFloat> dashes;
    DRFloat dashPhase = 0;
    DRShadow shadow;
    DRBlendMode blendMode = DRBlendMode::Normal;
    DRTextDrawingMode textMode = DRTextDrawingMode::Fill;
    TPLRef<DRFont> font;
    DRFloat fontSize = 0;
    bool drawBitmapRuns = false;
    bool quantizeFonts = true;
    bool antialias = true;
  };

  DRContext(DRContextType type, CairoSurface surface, DRFloat height);
  ~DRContext();

  const DRContextType type;
  State state;
  DRAffineTransform textMatrix;  // saving does not keep it: the pen stays where the text ended

  void save();
  void restore();

  // A layer is composited as one picture, with the shadow, alpha and blend mode from before it.
  void beginLayer();
  void endLayer();

  void clip(DRRect rect);
  void fill(const DRPath& path);
  void stroke(const DRPath& path);
  void draw(const DRImage& image, DRRect rect);
  TPLRef<DRImage> copyImage() const;  // null unless this is a bitmap

 private:
  struct Layer {
    CairoContext cairo;
    State outside;             // to go back to at its end
    std::vector<State> saved;  // inside it
  };

  cairo_t* cairo() const { return fLayers.back().cairo.get(); }
  DRAffineTransform toPixels() const;
  template <class Draw>
  void paint(Draw draw);
  void setColor(const DRColor& color);
  void addPath(const DRPath& path);

  CairoSurface fSurface;
  DRFloat fHeight;
  std::vector<Layer> fLayers;  // the first is the page itself
};

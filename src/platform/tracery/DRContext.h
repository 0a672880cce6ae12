// What a drawing context is inside, and what only the library asks of it.
#pragma once

#include <tracery/DRContext.h>

#include <cstdio>
#include <optional>
#include <vector>

#include "platform/tracery/CairoHost.h"
#include "platform/tracery/DRColor.h"
#include "platform/tracery/DRImage.h"
#include "platform/tracery/DRPath.h"
#include "platform/tracery/DRShadow.h"
#include "platform/tracery/PixelCanvas.h"

class DocumentResources;
class DocumentText;
class DRPainting;
struct DRFont;
struct DRTextRecord;

enum class DRContextType : int32_t { PDF = 1, PostScript = 2, Bitmap = 4, DisplayList = 6 };
enum class DRTextDrawingMode : int32_t { Fill = 0, Stroke = 1, FillStroke = 2 };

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
    bool clears = false;  // makes transparent what is filled
    DRTextDrawingMode textMode = DRTextDrawingMode::Fill;
    TPLRef<DRFont> font;
    DRFloat fontSize = 0;
    bool drawBitmapRuns = false;
    bool keepsText = true;
    bool antialias = true;
    bool quantizesGlyphs = true;
    bool isClipped = false;
    std::vector<CairoHost::Clip> hostClips;  // a program's cairo context has them only while it is borrowed
  };

  DRContext(DRContextType type, CairoSurface surface, DRFloat height, std::FILE* file = nullptr);
  DRContext(DRContextType type, cairo_t* host, DRFloat height);
  ~DRContext();
  bool finishDocument();  // whether its file is complete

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
  void fill(DRRect rect);
  void stroke(const DRPath& path, bool isText = false);
  void draw(const DRImage& image, DRRect rect);
  TPLRef<DRImage> copyImage() const;  // null unless this is a bitmap

  void showInTextSpace(const uint16_t* glyphs, const DRPoint* positions, PLIndex count,
                       const DRTextRecord* text);
  void showFromTextPosition(const uint16_t* glyphs, const DRSize* advances, PLIndex count,
                            const DRTextRecord* text);

  DRAffineTransform toPixels() const;  // from user space; y down
  DRRect visibleRect();                // in user space: what is drawn outside it changes no pixel

  // While this lives, cairo may be called. It takes pixels, unless it is given a matrix.
  class Access {
   public:
    explicit Access(DRContext& context);
    ~Access();
    Access(const Access&) = delete;
    Access& operator=(const Access&) = delete;

    operator cairo_t*() const { return fCairo; }
    void setMatrix(const DRAffineTransform& toPixels) const;
    PixelBox clipBox() const;

   private:
    cairo_t* const fCairo;
    CairoHost* const fHost;
  };

  // For drawing many small things in a row. The program must not be called meanwhile: it might change its
  // cairo context.
  class Session {
   public:
    explicit Session(DRContext& context);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

   private:
    CairoHost* const fHost;
  };

 private:
  struct Layer {
    CairoContext cairo;
    State outside;             // to go back to at its end
    std::vector<State> saved;  // inside it
  };

  CairoHost* activeHost() { return fHost && fLayers.size() == 1 ? &*fHost : nullptr; }
  DRShadow shadowInPixels() const;
  // Where nothing is asked for but a colour on pixels; else null.
  const PixelCanvas* canvas();
  // Glyphs at points of user space, in the shapes that the text matrix gives them.
  void show(const uint16_t* glyphs, const DRPoint* origins, PLIndex count, const DRTextRecord* text);
  // Until the next call. None when only the outlines can be drawn, and then showText is false.
  std::optional<CoverageBuffer> coverageOf(const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
                                           const PixelBox& clip, DRFloat pen = 0);
  // The width in pixels of strokes around text, where nothing is asked for but a round pen; else 0.
  DRFloat roundPen(cairo_t* cairo) const;
  bool showText(const uint16_t* glyphs, const DRPoint* origins, PLIndex count, const DRTextRecord* text,
                bool visible);
  // Adds to the outlines that are to be painted as one shape.
  void addOutline(uint16_t glyph, DRPoint origin);
  void paintText(const DocumentText& content, cairo_scaled_font_t* font, DRFloat alpha);
  DocumentResources& resources();

  std::FILE* fFile = nullptr;  // of a document, until it is finished
  bool fIsComplete = false;
  CairoSurface fSurface;  // null with a host
  std::optional<CairoHost> fHost;
  std::optional<PixelCanvas> fCanvas;  // of a bitmap
  DRFloat fHeight;
  std::vector<Layer> fLayers;  // the first is the page itself

  // Kept from call to call for their storage.
  std::vector<DRPoint> fOrigins;
  GlyphMask fMask;
  DRPath fOutlines;
};

inline DRContextType DRContextGetType(DRContextRef context) { return context->type; }
inline void DRContextSetCTM(DRContextRef context, DRAffineTransform matrix) { context->state.ctm = matrix; }
// Pixels of a bitmap, points of a page, y up.
DRAffineTransform DRContextGetUserSpaceToDeviceSpaceTransform(DRContextRef context);
inline DRFloat DRContextGetAlpha(DRContextRef context) { return context->state.alpha; }
inline const DRColor* DRContextGetFillColorAsColor(DRContextRef context) { return context->state.fill; }
// The shadow, or null when there is none.
inline const DRShadow* DRContextGetStyle(DRContextRef context) {
  return context->state.shadow.color ? &context->state.shadow : nullptr;
}
inline bool DRContextGetShouldAntialias(DRContextRef context) { return context->state.antialias; }

inline void DRContextSetFont(DRContextRef context, const DRFont* font) { context->state.font.Retain(font); }
inline void DRContextSetFontSize(DRContextRef context, DRFloat size) { context->state.fontSize = size; }
inline void DRContextSetTextDrawingMode(DRContextRef context, DRTextDrawingMode mode) {
  context->state.textMode = mode;
}
inline DRTextDrawingMode DRContextGetTextDrawingMode(DRContextRef context) { return context->state.textMode; }
// Asks that the overlapping glyphs of one call are painted as one shape.
inline void DRContextSetShouldDrawBitmapRuns(DRContextRef context, bool draw) {
  context->state.drawBitmapRuns = draw;
}
inline bool DRContextGetShouldDrawBitmapRuns(DRContextRef context) { return context->state.drawBitmapRuns; }
// Else glyphs leave only their outlines in a document.
inline void DRContextSetShouldKeepText(DRContextRef context, bool keep) { context->state.keepsText = keep; }
// Subpixel positioning: in bitmaps, small glyphs stand at the nearest quarter of a pixel unless this
// is switched off.
inline void DRContextSetShouldSubpixelQuantizeFonts(DRContextRef context, bool quantize) {
  context->state.quantizesGlyphs = quantize;
}

#include "platform/tracery/DRContext.h"

#include <cairo-pdf.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/plinth/PLLog.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRPainting.h"
#include "platform/tracery/DocumentResources.h"

DRContext::DRContext(DRContextType type, CairoSurface surface, DRFloat height, std::FILE* file)
    : type(type), fFile(file), fSurface(std::move(surface)), fHeight(height) {
  fLayers.push_back({CairoContext(cairo_create(fSurface.get())), {}, {}});
  fCanvas = PixelCanvas::Of(fLayers[0].cairo.get(), DRAffineTransformIdentity);
}

DRContext::DRContext(DRContextType type, cairo_t* host, DRFloat height)
    : type(type), fHost(host), fHeight(height) {
  fLayers.push_back({CairoContext(cairo_reference(host)), {}, {}});
}

DRContext::~DRContext() {
  if (fFile && !finishDocument()) PLLog(PLLogLevel::Error, "Quillet: A PDF file could not be written.");
}

bool DRContext::finishDocument() {
  if (!fFile) return fIsComplete;
  const bool isDrawn = cairo_status(fLayers[0].cairo.get()) == CAIRO_STATUS_SUCCESS;
  cairo_surface_finish(fSurface.get());
  // Cairo tells nobody of a full disk, hence the file of our own.
  fIsComplete =
      isDrawn && cairo_surface_status(fSurface.get()) == CAIRO_STATUS_SUCCESS && !std::ferror(fFile);
  fIsComplete &= std::fclose(std::exchange(fFile, nullptr)) == 0;
  return fIsComplete;
}

DRContext::Access::Access(DRContext& context)
    : fCairo(context.fLayers.back().cairo.get()), fHost(context.activeHost()) {
  if (fHost) fHost->borrow(context.state.hostClips);
}

DRContext::Access::~Access() {
  if (fHost) fHost->giveBack();
}

DRContext::Session::Session(DRContext& context) : fHost(context.activeHost()) {
  if (fHost) fHost->beginSession();
}

DRContext::Session::~Session() {
  if (fHost) fHost->endSession();
}

void DRContext::Access::setMatrix(const DRAffineTransform& toPixels) const {
  const cairo_matrix_t matrix =
      DRCairoMatrix(fHost ? DRAffineTransformConcat(toPixels, fHost->fromPixels()) : toPixels);
  cairo_set_matrix(fCairo, &matrix);
}

PixelBox DRContext::Access::clipBox() const {
  double left, top, right, bottom;
  cairo_clip_extents(fCairo, &left, &top, &right, &bottom);
  const auto inside = [](double edge) { return int(std::clamp(edge, -kFarthestPixel, kFarthestPixel)); };
  return {inside(std::floor(left)), inside(std::floor(top)), inside(std::ceil(right)),
          inside(std::ceil(bottom))};
}

DRAffineTransform DRContext::toPixels() const {
  const DRAffineTransform yDown = DRAffineTransformConcat(state.ctm, {1, 0, 0, -1, 0, fHeight});
  return fHost ? DRAffineTransformConcat(yDown, fHost->toPixels()) : yDown;
}

DRAffineTransform DRContextGetUserSpaceToDeviceSpaceTransform(DRContextRef context) {
  return DRAffineTransformConcat(context->toPixels(), {1, 0, 0, -1, 0, 0});
}

DRRect DRContext::visibleRect() {
  const PixelBox box = Access(*this).clipBox();
  const DRFloat reach = shadowInPixels().reach() + 1;
  const DRRect pixels{{DRFloat(box.left), DRFloat(box.top)}, {DRFloat(box.width()), DRFloat(box.height())}};
  return DRRectApplyAffineTransform(DRRectInset(pixels, -reach, -reach), DRAffineTransformInvert(toPixels()));
}

// With a host, shadows are measured in the user space of that.
DRShadow DRContext::shadowInPixels() const {
  if (!fHost || !state.shadow.color) return state.shadow;
  const DRAffineTransform m = fHost->toPixels();
  const DRSize offset =
      DRSizeApplyAffineTransform({state.shadow.offset.width, -state.shadow.offset.height}, m);
  return {{offset.width, -offset.height}, state.shadow.blur * DRScaleOf(m), state.shadow.color};
}

DocumentResources& DRContext::resources() {
  return DocumentResources::Of(cairo_get_target(fLayers[0].cairo.get()));
}

const PixelCanvas* DRContext::canvas() {
  const bool isPlain = type == DRContextType::Bitmap && fLayers.size() == 1 && !state.isClipped &&
                       !state.shadow.color && !state.clears && state.alpha > 0 && DRIsUsable(toPixels());
  if (!isPlain) return nullptr;
  if (fHost) return fHost->canvas();
  return fCanvas ? &*fCanvas : nullptr;
}

void DRContext::save() {
  if (!activeHost()) cairo_save(Access(*this));
  fLayers.back().saved.push_back(state);
}

void DRContext::restore() {
  std::vector<State>& saved = fLayers.back().saved;
  if (saved.empty()) return;
  if (!activeHost()) cairo_restore(Access(*this));
  state = std::move(saved.back());
  saved.pop_back();
}

// What lies outside the clip can still throw a shadow into it. The extents begin at 0, since cairo's SVG
// backend takes that for granted.
static CairoSurface RecordingAround(const PixelBox& clip, DRFloat shadowReach) {
  if (std::max(clip.width(), clip.height()) >= kFarthestPixel)
    return CairoSurface(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, nullptr));
  const DRFloat reach = std::ceil(shadowReach);
  const cairo_rectangle_t extents{0, 0, clip.width() + 2 * reach, clip.height() + 2 * reach};
  CairoSurface recording(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, &extents));
  cairo_surface_set_device_offset(recording.get(), reach - clip.left, reach - clip.top);
  return recording;
}

static cairo_rectangle_t InkOfRecording(cairo_surface_t* recording) {
  double x, y, width, height, dx, dy;
  cairo_recording_surface_ink_extents(recording, &x, &y, &width, &height);
  cairo_surface_get_device_offset(recording, &dx, &dy);
  return {x - dx, y - dy, width, height};
}

void DRContext::beginLayer() {
  const Access outside(*this);
  const CairoSurface recording = RecordingAround(outside.clipBox(), shadowInPixels().reach());
  CairoContext cairo(cairo_create(recording.get()));
  cairo_set_line_join(cairo.get(), cairo_get_line_join(outside));
  fLayers.push_back({std::move(cairo), state, {}});
  state.alpha = 1;
  state.shadow = {};
}

void DRContext::endLayer() {
  if (fLayers.size() == 1) return;
  const Layer layer = std::move(fLayers.back());
  fLayers.pop_back();
  state = layer.outside;

  cairo_surface_t* recording = cairo_get_target(layer.cairo.get());
  const cairo_rectangle_t ink = InkOfRecording(recording);
  const Access cr(*this);
  cairo_save(cr);
  cairo_set_operator(cr, CAIRO_OPERATOR_OVER);
  if (state.shadow.color) {
    constexpr int kPrintedPixels = 4;  // for a point of a page
    DRDrawShadow(cr, recording, ink, shadowInPixels(), state.alpha,
                 type == DRContextType::Bitmap ? 1 : kPrintedPixels);
  }
  cairo_rectangle(cr, ink.x, ink.y, ink.width, ink.height);
  cairo_clip(cr);
  cairo_set_source_surface(cr, recording, 0, 0);
  cairo_paint_with_alpha(cr, state.alpha);
  cairo_restore(cr);
}

DRContextRef DRBitmapContextCreate(PLIndex width, PLIndex height) {
  if (width <= 0 || height <= 0 || width > INT32_MAX || height > INT32_MAX) return nullptr;
  CairoSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, int(width), int(height)));
  if (cairo_surface_status(surface.get()) != CAIRO_STATUS_SUCCESS) return nullptr;
  return new DRContext(DRContextType::Bitmap, std::move(surface), DRFloat(height));
}

DRContextRef DRPDFContextCreate(const char* path, DRFloat width, DRFloat height) {
  if (!path || !(width > 0 && std::isfinite(width)) || !(height > 0 && std::isfinite(height))) return nullptr;
  std::FILE* file = std::fopen(path, "wb");
  if (!file) return nullptr;
  const auto write = [](void* file, const unsigned char* bytes, unsigned count) {
    const bool written = std::fwrite(bytes, 1, count, static_cast<std::FILE*>(file)) == count;
    return written ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
  };
  CairoSurface surface(cairo_pdf_surface_create_for_stream(write, file, width, height));
  return new DRContext(DRContextType::PDF, std::move(surface), height, file);
}

bool DRPDFContextClose(DRContextRef context) { return context && context->finishDocument(); }

void DRContextSaveGState(DRContextRef context) {
  if (context) context->save();
}

void DRContextRestoreGState(DRContextRef context) {
  if (context) context->restore();
}

void DRContextBeginTransparencyLayer(DRContextRef context) {
  if (context) context->beginLayer();
}

void DRContextEndTransparencyLayer(DRContextRef context) {
  if (context) context->endLayer();
}

void DRContextConcatCTM(DRContextRef context, DRAffineTransform transform) {
  if (context) context->state.ctm = DRAffineTransformConcat(transform, context->state.ctm);
}

void DRContextTranslateCTM(DRContextRef context, DRFloat tx, DRFloat ty) {
  if (context) context->state.ctm = DRAffineTransformTranslate(context->state.ctm, tx, ty);
}

void DRContextScaleCTM(DRContextRef context, DRFloat sx, DRFloat sy) {
  if (context) context->state.ctm = DRAffineTransformScale(context->state.ctm, sx, sy);
}

DRAffineTransform DRContextGetCTM(DRContextRef context) {
  return context ? context->state.ctm : DRAffineTransformIdentity;
}

void DRContextSetTextMatrix(DRContextRef context, DRAffineTransform matrix) {
  if (context) context->textMatrix = matrix;
}

DRAffineTransform DRContextGetTextMatrix(DRContextRef context) {
  return context ? context->textMatrix : DRAffineTransformIdentity;
}

void DRContextSetTextPosition(DRContextRef context, DRFloat x, DRFloat y) {
  if (!context) return;
  context->textMatrix.tx = x;
  context->textMatrix.ty = y;
}

DRPoint DRContextGetTextPosition(DRContextRef context) {
  return context ? DRPoint{context->textMatrix.tx, context->textMatrix.ty} : DRPoint{};
}

void DRContextSetFillColor(DRContextRef context, DRColorRef color) {
  if (context) context->state.fill.Retain(color ? color : DRColorGetBlack());
}

void DRContextSetStrokeColor(DRContextRef context, DRColorRef color) {
  if (context) context->state.stroke.Retain(color ? color : DRColorGetBlack());
}

void DRContextSetAlpha(DRContextRef context, DRFloat alpha) {
  if (context) context->state.alpha = alpha > 0 ? std::min(alpha, 1.0) : 0;
}

void DRContextSetShadow(DRContextRef context, DRSize offset, DRFloat blur, DRColorRef color) {
  if (!context) return;
  const bool valid = std::isfinite(offset.width) && std::isfinite(offset.height);
  context->state.shadow = valid ? DRShadow{offset, blur, PLShare(color)} : DRShadow{};
}

void DRContextSetLineWidth(DRContextRef context, DRFloat width) {
  if (context) context->state.lineWidth = width > 0 && std::isfinite(width) ? width : 0;
}

void DRContextSetLineDash(DRContextRef context, DRFloat phase, const DRFloat* lengths, PLIndex count) {
  if (!context) return;
  std::vector<DRFloat> dashes(lengths, lengths + (lengths && count > 0 ? count : 0));
  DRFloat period = 0;
  bool valid = std::isfinite(phase);
  for (const DRFloat length : dashes) {
    valid &= length >= 0;
    period += length;
  }
  if (!valid || !(period > 0) || !std::isfinite(period)) dashes.clear();
  context->state.dashes = std::move(dashes);
  context->state.dashPhase = phase;
}

void DRContextSetShouldAntialias(DRContextRef context, bool antialias) {
  if (context) context->state.antialias = antialias;
}

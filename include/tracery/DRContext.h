// Colours, images and the contexts that text is drawn into: pictures in memory, and PDF files.
#pragma once

#include <tracery/DRPath.h>

using DRColorRef = const struct DRColor*;
using DRImageRef = const struct DRImage*;
using DRContextRef = struct DRContext*;

extern "C" {
PL_EXPORT DRColorRef DRColorCreateSRGB(DRFloat red, DRFloat green, DRFloat blue, DRFloat alpha);
// Red, green, blue and alpha, from 0 to 1 and not premultiplied. False for what is no colour.
PL_EXPORT bool DRColorGetComponents(DRColorRef color, DRFloat components[4]);

// A picture of width x height pixels with the origin at the lower left, all transparent.
// Null when a side is not in 1 to 32,767 or the memory is not to be had.
PL_EXPORT DRContextRef DRBitmapContextCreate(PLIndex width, PLIndex height);
PL_EXPORT DRImageRef DRBitmapContextCreateImage(DRContextRef context);
// One page of width x height points. Null when a side is not positive or the file cannot be opened. For more
// pages see DRCairo.h.
PL_EXPORT DRContextRef DRPDFContextCreate(const char* path, DRFloat width, DRFloat height);
// Writes the file and tells whether it is complete. Releasing the context writes it too, and can only log a
// failure.
PL_EXPORT bool DRPDFContextClose(DRContextRef context);

// Pixels are four bytes: red, green, blue (sRGB, not multiplied by alpha) and alpha. Rows run from the top
// and begin rowBytes apart. Both functions copy; they fail when a row is too short or a side not in 1 to
// 32,767.
PL_EXPORT DRImageRef DRImageCreate(PLIndex width, PLIndex height, const uint8_t* pixels, PLIndex rowBytes);
PL_EXPORT bool DRImageGetPixels(DRImageRef image, uint8_t* pixels, PLIndex rowBytes);
PL_EXPORT PLIndex DRImageGetWidth(DRImageRef image);
PL_EXPORT PLIndex DRImageGetHeight(DRImageRef image);
PL_EXPORT bool DRImageWritePNG(DRImageRef image, const char* path);

PL_EXPORT void DRContextSaveGState(DRContextRef context);  // all but the text matrix
PL_EXPORT void DRContextRestoreGState(DRContextRef context);
// What is drawn between the two is composited as one picture, with the alpha and shadow set before it.
PL_EXPORT void DRContextBeginTransparencyLayer(DRContextRef context);
PL_EXPORT void DRContextEndTransparencyLayer(DRContextRef context);
PL_EXPORT void DRContextConcatCTM(DRContextRef context, DRAffineTransform transform);
PL_EXPORT void DRContextTranslateCTM(DRContextRef context, DRFloat tx, DRFloat ty);
PL_EXPORT void DRContextScaleCTM(DRContextRef context, DRFloat sx, DRFloat sy);
PL_EXPORT DRAffineTransform DRContextGetCTM(DRContextRef context);
// Changes the glyphs of a line, not the distances between them: zoom and turn with the functions above.
PL_EXPORT void DRContextSetTextMatrix(DRContextRef context, DRAffineTransform matrix);
PL_EXPORT DRAffineTransform DRContextGetTextMatrix(DRContextRef context);
// The text position is the translation of the text matrix.
PL_EXPORT void DRContextSetTextPosition(DRContextRef context, DRFloat x, DRFloat y);
PL_EXPORT DRPoint DRContextGetTextPosition(DRContextRef context);

PL_EXPORT void DRContextSetFillColor(DRContextRef context, DRColorRef color);
PL_EXPORT void DRContextSetStrokeColor(DRContextRef context, DRColorRef color);
PL_EXPORT void DRContextSetAlpha(DRContextRef context, DRFloat alpha);
// The offset and the blur are in pixels, y up, whatever the matrix. Without a colour there is no shadow.
PL_EXPORT void DRContextSetShadow(DRContextRef context, DRSize offset, DRFloat blur, DRColorRef color);
PL_EXPORT void DRContextSetShouldAntialias(DRContextRef context, bool antialias);
PL_EXPORT void DRContextSetLineWidth(DRContextRef context, DRFloat width);
PL_EXPORT void DRContextSetLineDash(DRContextRef context, DRFloat phase, const DRFloat* lengths,
                                    PLIndex count);
PL_EXPORT void DRContextFillPath(DRContextRef context, DRPathRef path);
PL_EXPORT void DRContextFillRect(DRContextRef context, DRRect rect);
PL_EXPORT void DRContextStrokePath(DRContextRef context, DRPathRef path);
PL_EXPORT void DRContextStrokeLine(DRContextRef context, DRPoint from, DRPoint to);
PL_EXPORT void DRContextClearRect(DRContextRef context, DRRect rect);  // makes it transparent
PL_EXPORT void DRContextClipToRect(DRContextRef context, DRRect rect);
PL_EXPORT void DRContextDrawImage(DRContextRef context, DRRect rect, DRImageRef image);
}

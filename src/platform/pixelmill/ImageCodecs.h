// Image files of one image. Decoders answer null for damaged files and for sizes that are not to be decoded.
#pragma once

#include "platform/plinth/PLData.h"
#include "platform/plinth/PLString.h"
#include "platform/tracery/DRImage.h"

// PNG, JPEG or TIFF, by the type's identifier. The last two need gdk-pixbuf.
TPLRef<DRImage> DRImageDecode(std::span<const std::byte> file, const PLString* type);

// Whether a file of so many bytes may ask for so many pixels. A few bytes can stand for millions, and a font
// may have thousands of such images; but even a plain shape takes a byte for some hundred pixels.
bool DRImageIsSizeToDecode(int64_t width, int64_t height, size_t fileSize);

TPLRef<PLData> DRImageEncodePNG(const DRImage& image);  // null when it fails

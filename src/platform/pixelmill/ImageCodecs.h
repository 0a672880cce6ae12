// Image files of one image. Decoders answer null for damaged files and for sizes that are not to be decoded.
#pragma once

#include "platform/plinth/PLData.h"
#include "platform/plinth/PLString.h"
#include "platform/tracery/DRImage.h"

// PNG, JPEG or TIFF, by the type's identifier. The last two need gdk-pixbuf.
TPLRef<DRImage> DRImageDecode(std::span<const std::byte> file, const PLString* type);

TPLRef<PLData> DRImageEncodePNG(const DRImage& image);  // null when it fails

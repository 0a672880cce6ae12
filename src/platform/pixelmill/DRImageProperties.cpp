/*
 * Defines the keys of image properties: the pixel sizes, then the names in braces for whole
 * dictionaries, each followed by the keys of its fields. Reading and writing share these
 * constants, so a TIFF or Exif field that was read is found again when written.
 */
#include <tracery/DRImageProperties.h>

#include "platform/plinth/PLString.h"

PL_STRING_CONSTANT(kDRImagePropertyPixelWidth, "PixelWidth");
PL_STRING_CONSTANT(kDRImagePropertyPixelHeight, "PixelHeight");

PL_STRING_CONSTANT(kDRImagePropertyTIFFDictionary, "{TIFF}");
PL_STRING_CONSTANT(kDRImagePropertyTIFFDocumentName, "DocumentName");
PL_STRING_CONSTANT(kDRImagePropertyTIFFImageDescription, "ImageDescription");
PL_STRING_CONSTANT(kDRImagePropertyTIFFSoftware, "Software");
PL_STRING_CONSTANT(kDRImagePropertyTIFFXPosition, "XPosition");
PL_STRING_CONSTANT(kDRImagePropertyTIFFYPosition, "YPosition");

PL_STRING_CONSTANT(kDRImagePropertyExifDictionary, "{Exif}");
PL_STRING_CONSTANT(kDRImagePropertyExifImageUniqueID, "ImageUniqueID");

PL_STRING_CONSTANT(kDRImagePropertyIPTCDictionary, "{IPTC}");
PL_STRING_CONSTANT(kDRImagePropertyIPTCCredit, "Credit");
PL_STRING_CONSTANT(kDRImagePropertyIPTCExtDigitalSourceType, "DigitalSourceType");

// What an image file tells of an image: the keys of a dictionary, and of the dictionaries in it.
#pragma once

#include <plinth/PLBase.h>

extern "C" {
extern PL_EXPORT const PLStringRef kDRImagePropertyPixelWidth;   // a number
extern PL_EXPORT const PLStringRef kDRImagePropertyPixelHeight;  // a number

extern PL_EXPORT const PLStringRef kDRImagePropertyTIFFDictionary;
extern PL_EXPORT const PLStringRef kDRImagePropertyTIFFDocumentName;      // a string
extern PL_EXPORT const PLStringRef kDRImagePropertyTIFFImageDescription;  // a string
extern PL_EXPORT const PLStringRef kDRImagePropertyTIFFSoftware;          // a string
extern PL_EXPORT const PLStringRef kDRImagePropertyTIFFXPosition;         // a number
extern PL_EXPORT const PLStringRef kDRImagePropertyTIFFYPosition;         // a number

extern PL_EXPORT const PLStringRef kDRImagePropertyExifDictionary;
extern PL_EXPORT const PLStringRef kDRImagePropertyExifImageUniqueID;  // a string

extern PL_EXPORT const PLStringRef kDRImagePropertyIPTCDictionary;
extern PL_EXPORT const PLStringRef kDRImagePropertyIPTCCredit;                // a string
extern PL_EXPORT const PLStringRef kDRImagePropertyIPTCExtDigitalSourceType;  // a string
}

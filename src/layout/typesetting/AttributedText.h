// Encodes text whose attributes change.
#pragma once

#include "layout/typesetting/TGlyphEncoder.h"
#include "layout/typesetting/UrduSequences.h"

// Fills the line that the encoder works for. The stream is that of the text. Returns EncodingFlags.
uint32_t EncodeAttributedText(const PLAttributedString& text, const TCharStream& stream,
                              TGlyphEncoder& encoder, TLine& line, UrduSubstitution urdu, bool keepsCache);

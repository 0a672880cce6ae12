// Everything that Quillet offers.
#pragma once

#include <plinth/Plinth.h>
#include <quillet/AdaptiveImageGlyph.h>
#include <quillet/KXFontCollection.h>
#include <quillet/QLAdaptiveImageGlyph.h>
#include <quillet/QLEmojiImageAsset.h>
#include <quillet/QLFont.h>
#include <quillet/QLFontCollection.h>
#include <quillet/QLFontDescriptor.h>
#include <quillet/QLFontDownloads.h>
#include <quillet/QLFontDrawing.h>
#include <quillet/QLFontImages.h>
#include <quillet/QLFontManager.h>
#include <quillet/QLFontManagerError.h>
#include <quillet/QLFontSamples.h>
#include <quillet/QLFontShaping.h>
#include <quillet/QLFontTraits.h>
#include <quillet/QLFrame.h>
#include <quillet/QLFramesetter.h>
#include <quillet/QLGlyphInfo.h>
#include <quillet/QLGlyphStorage.h>
#include <quillet/QLLanguage.h>
#include <quillet/QLLegacyFonts.h>
#include <quillet/QLLine.h>
#include <quillet/QLLineDecoration.h>
#include <quillet/QLParagraphStyle.h>
#include <quillet/QLRubyAnnotation.h>
#include <quillet/QLRun.h>
#include <quillet/QLRunDelegate.h>
#include <quillet/QLRunMetricsDelegate.h>
#include <quillet/QLSettings.h>
#include <quillet/QLSplicedFont.h>
#include <quillet/QLStringAttributes.h>
#include <quillet/QLSystemFont.h>
#include <quillet/QLTextEncapsulation.h>
#include <quillet/QLTextStyle.h>
#include <quillet/QLTextTab.h>
#include <quillet/QLTypesetter.h>
#include <tracery/DRCairo.h>
#include <tracery/DRContext.h>

extern "C" {
// Shift the result right by 16 to get the main version: 0x000D0000 >> 16 is 0x000D, or 13 in
// decimal, while the number as a whole reads 851,968. The type is unsigned, so the shift fills
// with zeros. Since the main version has the upper bits, whole values compare by it first, and a
// test for "13 or later" is >= 0x000D0000. Comparing the unshifted value with 13 would hold for
// any main version from 1 up.
PL_EXPORT uint32_t QLGetQuilletVersion();  // 0x000D0000: the main version in the upper 16 bits
}

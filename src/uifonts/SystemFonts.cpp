/*
 * Answers small questions about the fonts of the user interface: it marks descriptors as belonging
 * to it, logs requests for its fonts by name, and reads design and metrics. The metrics need no
 * font, as they scale shared default design units to a point size.
 */
#include "discovery/SystemFonts.h"

#include <quillet/QLSystemFont.h>

#include "discovery/TDescriptorSource.h"
#include "fonts/TFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"
#include "platform/substitutes/SubstitutionTable.h"

PL_STRING_CONSTANT(kSystemUISynthetic, ".KestrelSystemUIFont");

TPLRef<QLFontDescriptor> CopyPossibleSystemUIFontDescriptor(TPLRef<QLFontDescriptor> descriptor,
                                                            UIFontFlag ui) {
  // Other descriptors pass through unchanged; a marked one is a new object.
  if (!descriptor || ui != UIFontFlag::UserInterface) return descriptor;
  return TPLBase_NEW<QLFontDescriptor>(descriptor->object, uint32_t(kDescriptorSystemUI));
}

void QLFontLogSystemFontNameRequest(PLStringRef name) {
  PLLog(PLLogLevel::Notice,
        "Quillet note: Client requested name \"%@\", it will get %@ rather than the intended font. All "
        "system UI font access should be through proper APIs such as QLFontCreateUIFontForLanguage().",
        name, TDescriptorSource::CopyDefaultFontName(XTGenericFamily::Serif).get());
  // The initializer of a static runs once, so the hint is logged once per process, the note above
  // on each call.
  [[maybe_unused]] static const bool hintGiven = [] {
    PLLog(PLLogLevel::Notice, "Quillet note: Set a breakpoint on %s to debug.",
          "QLFontLogSystemFontNameRequest");
    return true;
  }();
}

bool QLFontIsSystemUIFont(QLFontRef font) { return font && font->object.IsSystemUIFontAndForShaping(); }

PLStringRef QLFontGetUIFontDesign(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->GetDesignUITrait().get() : nullptr;  // the face's splice dictionary keeps it
}

// --- Metrics without a font

namespace {

// With 1000 units per em, 700 units at 12 points give 8.4.
double SystemFontUnitsToPoints(double size, int32_t units) {
  return size * units * (1.0 / kDefaultDesignMetrics.unitsPerEm);
}

}  // namespace

double QLFontGetAscentForSystemFontOfSize(double size) {
  return SystemFontUnitsToPoints(size, kDefaultDesignMetrics.ascender);
}

double QLFontGetDescentForSystemFontOfSize(double size) {
  // Negated, so a descender of -200 units gives a positive distance.
  return SystemFontUnitsToPoints(size, -kDefaultDesignMetrics.descender);
}

double QLFontGetCapHeightForSystemFontOfSize(double size) {
  return SystemFontUnitsToPoints(size, kDefaultDesignMetrics.capHeight);
}

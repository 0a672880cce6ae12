/*
 * Copies the font's 'prop' table and wraps it, with an empty result when there is no face or no
 * data.
 */
#include "positioning/GlyphProperties.h"

#include "faces/TBaseFont.h"
#include "platform/plinth/PLLog.h"

TVXTPropTable ReadGlyphProperties(const TFont& font) {
  const TBaseFont* const face = font.GetBaseFont();
  auto data = face ? face->CopyTable(Tag("prop")) : nullptr;
  if (!data) return {};
  TVXTPropTable table(std::move(data));
  if (!table.IsPresent()) {
    PLLog(PLLogLevel::Warning, "Quillet: Invalid 'prop' Table In %@", font.DebugDescription().get());
    face->InvalidateTable(Tag("prop"));
  }
  return table;
}

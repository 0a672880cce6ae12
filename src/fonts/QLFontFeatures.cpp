// The public functions that list a font's features and its feature settings.
#include <quillet/QLFont.h>

#include "fonts/TFont.h"

// FontWithFace turns both a null font and one without a face into null, so the result is null for
// either. The caller owns the array.
PLArrayRef QLFontCopyFeatures(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetBaseFont()->CopyFeatures(true).detach() : nullptr;
}

// These belong to the font and not to its face, so a font without a face can answer too.
PLArrayRef QLFontCopyFeatureSettings(QLFontRef font) {
  return font ? PLShare(font->object.GetFeatureSettings().GetSettings()).detach() : nullptr;
}

PLArrayRef QLFontCopyFeaturesInternal(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetBaseFont()->CopyFeatures(false).detach() : nullptr;
}

PLDataRef QLFontCopyOTFontFeatureTable(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetBaseFont()->CopyOTFontFeatureTable().detach() : nullptr;
}

// Asks what the face offers; the function below asks what is set on this font.
bool QLFontHasFeatureWithTypeAndSelector(QLFontRef font, uint16_t type, uint16_t selector) {
  const TFont* own = FontWithFace(font);
  return own && own->GetBaseFont()->HasFeature(type, selector);
}

bool QLFontHasFeatureSettingWithTypeAndSelector(QLFontRef font, uint16_t type, uint16_t selector) {
  return font && font->object.GetFeatureSettings().IndexOfVXTSetting(type, selector) !=
                     TFontFeatureSettingList::kNone;
}

// From the settings of a text to the OpenType features that are applied to it.
#pragma once

#include "faces/features/TFontFeatureSettingList.h"
#include "faces/tables/FeatureBuffer.h"

enum class KerningStatus : uint32_t { Off = 0, Open = 1, Done = 2 };
enum class FeatureDefaults : bool { Leave = false, Apply = true };

// Adds to the buffer what the settings and the defaults turn on of a font's features, and takes out what they
// turn off, unless it is required. A status of Off takes out kerning; Open becomes Done when there is some.
void ConvertSettingsToOTFeatures(const OTL::FeatureList& fontFeatures,
                                 const TFontFeatureSettingList& settings, bool vertical,
                                 OTL::FeatureBuffer& buffer, bool (*isRequired)(uint32_t tag),
                                 KerningStatus* kerning, FeatureDefaults defaults);

// For kerning by other tables than 'GPOS'.
bool IsKerningTurnedOff(const TFontFeatureSettingList& settings);

void GetOTFeaturesForOptionalLigatures(const OTL::FeatureList& fontFeatures, OTL::FeatureBuffer& buffer);

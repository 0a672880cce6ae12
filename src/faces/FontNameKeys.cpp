// The public keys for the entries of the 'name' table.
#include <quillet/QLFont.h>

#include "platform/plinth/PLString.h"

PL_STRING_CONSTANT(kQLFontCopyrightNameKey, "QLFontCopyrightName");
PL_STRING_CONSTANT(kQLFontFamilyNameKey, "QLFontFamilyName");
PL_STRING_CONSTANT(kQLFontSubFamilyNameKey, "QLFontSubFamilyName");
constinit const PLStringRef kQLFontStyleNameKey = &kQLFontSubFamilyNameKey_Object;
PL_STRING_CONSTANT(kQLFontUniqueNameKey, "QLFontUniqueName");
PL_STRING_CONSTANT(kQLFontFullNameKey, "QLFontFullName");
PL_STRING_CONSTANT(kQLFontVersionNameKey, "QLFontVersionName");
PL_STRING_CONSTANT(kQLFontPostScriptNameKey, "QLFontPostScriptName");
PL_STRING_CONSTANT(kQLFontTrademarkNameKey, "QLFontTrademarkName");
PL_STRING_CONSTANT(kQLFontManufacturerNameKey, "QLFontManufacturerName");
PL_STRING_CONSTANT(kQLFontDesignerNameKey, "QLFontDesignerName");
PL_STRING_CONSTANT(kQLFontDescriptionNameKey, "QLFontDescriptionName");
PL_STRING_CONSTANT(kQLFontVendorURLNameKey, "QLFontVendorURLName");
PL_STRING_CONSTANT(kQLFontDesignerURLNameKey, "QLFontDesignerURLName");
PL_STRING_CONSTANT(kQLFontLicenseNameKey, "QLFontLicenseNameName");
PL_STRING_CONSTANT(kQLFontLicenseURLNameKey, "QLFontLicenseURLName");
PL_STRING_CONSTANT(kQLFontPreferredFamilyNameKey, "QLFontPreferredFamilyName");
PL_STRING_CONSTANT(kQLFontPreferredSubFamilyNameKey, "QLFontPreferredSubFamilyName");
PL_STRING_CONSTANT(kQLFontCompatibleFullNameKey, "QLFontCompatibleFullName");
PL_STRING_CONSTANT(kQLFontSampleTextNameKey, "QLFontSampleTextName");
PL_STRING_CONSTANT(kQLFontPostScriptCIDNameKey, "QLFontPostScriptCIDName");
PL_STRING_CONSTANT(kQLFontMarketingNameKey, "QLFontMarketingName");
PL_STRING_CONSTANT(kQLFontSyntheticNameKey, "QLFontSyntheticName");
PL_STRING_CONSTANT(kQLFontSyntheticFamilyNameKey, "QLFontSyntheticFamilyName");

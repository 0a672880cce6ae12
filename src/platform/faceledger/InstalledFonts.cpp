#include "platform/faceledger/InstalledFonts.h"

namespace {

const FcChar8* Text(const std::string& text) { return reinterpret_cast<const FcChar8*>(text.c_str()); }

}  // namespace

InstalledFonts LoadInstalledFonts(const std::vector<std::string>& folders) {
  InstalledFonts fonts;
  FcConfig* const configuration = FcInitLoadConfig();
  if (!configuration) {
    fonts.faces = std::make_shared<FaceSource>(MakeRecords());
    return fonts;
  }
  fonts.configuration.reset(configuration, FcConfigDestroy);

  if (folders.empty()) {
    FcConfigBuildFonts(configuration);
  } else {
    for (const std::string& folder : folders) FcConfigAppFontAddDir(configuration, Text(folder));
  }
  FcFontSet* const records =
      FcConfigGetFonts(configuration, folders.empty() ? FcSetSystem : FcSetApplication);
  fonts.faces = std::make_shared<FaceSource>(
      records ? std::shared_ptr<FcFontSet>(fonts.configuration, records) : MakeRecords());
  return fonts;
}

// Every test starts with settings, languages, folders and fonts of its own, so the machine's do not matter.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

// Fontconfig keeps offsets where others have pointers, and the leak checker does not follow them. The HEVC
// encoder loses its parameters with each image.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\nleak:libx265";
}

int main(int argc, char** argv) {
  char folder[] = "/tmp/quillet-test-XXXXXX";
  if (!mkdtemp(folder)) return 1;
  for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_DATA_DIRS", "XDG_RUNTIME_DIR"})
    setenv(name, folder, 1);
  setenv("FONTCONFIG_FILE", TEST_FONTS "/installed.conf", 1);
  setenv("LANG", "en_US.UTF-8", 1);
  for (const char* name : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LC_CTYPE"}) unsetenv(name);
  testing::InitGoogleTest(&argc, argv);
  const int result = RUN_ALL_TESTS();
  std::filesystem::remove_all(folder);
  return result;
}

// How text is divided by script after it was shaped.
#include <gtest/gtest.h>

#include "core/TCharStreamPLString.h"
#include "shaping/TScriptRun.h"
#include "support/Runs.h"

namespace {

// The first letter of the script's tag for each character. Shaping left no script with the runs.
std::string ScriptsOf(std::u16string_view text) {
  const auto string = std::make_shared<TCharStreamPLString>(PLString::Make(text), nullptr);
  std::vector<GlyphEntry> glyphs;
  for (size_t i = 0; i < text.size(); ++i) glyphs.push_back({2, {6, 0}, 0, PLIndex(i), 0, {}});
  TLine line(string);
  line.AppendRun(RunOf(glyphs, {0, PLIndex(text.size())}));
  line.LinkRuns();
  line.SyncWithRuns();
  std::string scripts;
  for (const auto& [characters, tag] : TScriptRun::GetScriptRunsForLine(line, *string, TRunComparator())) {
    EXPECT_EQ(characters.location, PLIndex(scripts.size()));
    scripts.append(size_t(characters.length), char(tag >> 24));
  }
  return scripts;
}

TEST(ScriptRuns, KeepBracketsAndSharedCharactersWithTheirText) {
  struct {
    const char16_t* text;
    const char* scripts;
  } const cases[] = {
      {u"ab (\u05D0\u05D1) cd", "llllhhllll"},
      {u"\u0628 12 \u0628", "aaaaaa"},
      {u"\u0628 a 1 b", "aalllll"},
      {u"\u0995\u0964\u0995", "bbb"},
      {u"(\u05D0) [b\u05D0]", "hhhhhlhh"},
      {u"12", "DD"},
  };
  for (const auto& [text, scripts] : cases) EXPECT_EQ(ScriptsOf(text), scripts);
}

}  // namespace

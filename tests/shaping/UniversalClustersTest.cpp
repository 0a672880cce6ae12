// Where text is cut into clusters, in scripts that have no engine of their own.
#include <gtest/gtest.h>

#include "core/locale/Scripts.h"
#include "shaping/engines/universal/UniversalClassTable.h"
#include "shaping/engines/universal/UniversalClusters.h"

namespace {

// The length of each cluster and a letter for its type.
std::string ClustersOf(std::u32string_view text, uint32_t scriptTag) {
  const auto classes = UniversalClassTable::ClassTableForScript(scriptTag);
  std::vector<ClassifiedCharacter> characters;
  for (const char32_t c : text) characters.push_back({c, classes->getCharClass(c)});
  std::string clusters;
  for (ClassifiedText rest(characters); !rest.empty();) {
    const UniversalCluster cluster = FindUniversalCluster(rest);
    clusters += (clusters.empty() ? "" : " ") + std::to_string(cluster.length);
    clusters += "isjnyhb"[int(cluster.type)];
    rest = rest.subspan(size_t(cluster.length));
  }
  return clusters;
}

}  // namespace

TEST(UniversalClusters, HoldALetterWithAllAroundIt) {
  struct Case {
    uint32_t script;
    std::u32string_view text;
    const char* clusters;
    const char* why;
  };
  const Case cases[] = {
      {Tag("sinh"), U"\u0D9A\u0DCA\u200D\u0DBB\u0DD2\u0D82\u0D9A", "6s 1s", "joined letters with marks"},
      {Tag("sinh"), U"\u0D9A\u0DCA\u200D\u0DD9", "3s 1b", "a joiner without a letter behind it"},
      {Tag("sinh"), U"\u0D9A\u0DCA\u0DD9", "3s", "a halant without a letter behind it"},
      {Tag("sinh"), U"\u0D9A\u200D\u200D\u0D9A", "2s 1i 1s", "between two joiners"},
      {Tag("sinh"), U"\u0D9A\u200C\u0DD9", "3s", "a non-joiner before a mark"},
      {Tag("sinh"), U"\u0D9A\u200C\u0D9A", "2s 1s", "a non-joiner before a letter"},
      {Tag("sinh"), U"\u0DCF\u0D9A \u0DCF", "1b 1s 1i 1b", "marks without a letter"},
      {Tag("sinh"), U"\u0D85\u0DCF", "1s 1b", "a prohibited vowel"},
      {Tag("sinh"), U"\u0D9A\u034F\u0DD9", "3s", "a grapheme joiner is passed over"},
      {Tag("deva"), U"\u0930\u094D\u0907", "2s 1s", "a prohibited letter"},
      {Tag("deva"), U"\u0930\u094D\u0915\u093F", "4s", "a letter that may follow"},
      {Tag("mlym"), U"\u0D4E\u0D15\u0D46", "3s", "a repha before its letter"},
      {Tag("mlym"), U"\u0D4E\u0D46", "1b 1b", "a repha without one"},
      {Tag("mlym"), U"\u0D4E\u20B9", "2y", "a repha on a symbol"},
      {Tag("tibt"), U"\u0F66\u0F92\u0FB2\u0F74\u0F56", "4s 1s", "letters below each other"},
      {Tag("lana"), U"\u1A38\u1A6E\u1A6C\u1A65\u1A61", "5s", "Tai Tham signs in any order"},
      {Tag("lana"), U"\u1A29\u1A62\u1A60\u1A3F\u1A29", "4s 1s", "a sakot and its letter behind a vowel sign"},
      {Tag("brah"), U"\U00011052\U0001107F\U00011053", "3n", "joined numbers"},
      {Tag("brah"), U"\U00011052\U0001107F", "2j", "a number that joins nothing"},
      {Tag("egyp"), U"\U00013437\U00013000\U00013430\U00013001\U00013438\U00013002", "5h 1h",
       "hieroglyphs in a group"},
      {Tag("egyp"), U"\U00013437\U00013437 ", "2h 1i", "a group without hieroglyphs"},
      {Tag("java"), U"\uA9C0\u20B9\uFE00a", "1b 2y 1i", "marks, symbols and foreign letters"},
  };
  for (const Case& c : cases) EXPECT_EQ(ClustersOf(c.text, c.script), c.clusters) << c.why;

  std::u32string joined;
  for (int i = 0; i < 40; ++i) joined += U"\u0D9A\u0DCA";
  EXPECT_EQ(ClustersOf(joined, Tag("sinh")).substr(0, 3), "31s");
}

#include <gtest/gtest.h>
#include <quillet/QLTypesetter.h>

#include "platform/plinth/PLString.h"

namespace {

TEST(VerticalSuitabilityTest, AcceptsWhatStandsUpright) {
  const struct {
    std::u16string text;
    PLIndex maxCount;
    bool isSuitable;
    const char* why;
  } kCases[] = {
      {u"", 0, true, "nothing"},
      {u"", -1, false, "a count below 0"},
      {u"日本語、かな。", 0, true, "ideographs, syllables and their punctuation"},
      {u"日本語", 3, true, "as many as allowed"},
      {u"日本語", 2, false, "one more than allowed"},
      {u"カ\u3099", 1, true, "a letter with its mark is one character"},
      {u"日 本\u3000", 0, true, "spaces"},
      {u"日\u1680", 0, false, "the space of a script that lies on its side"},
      {u"日a", 0, false, "a Latin letter"},
      {u"7", 0, false, "a digit"},
      {u"Ａ", 0, true, "a wide Latin letter"},
      {u"日👍🏽", 2, true, "an emoji with its colour"},
      {u"👨‍👩‍👧", 1, true, "several emoji joined to one"},
  };
  for (const auto& [text, maxCount, isSuitable, why] : kCases)
    EXPECT_EQ(QLStringIsSuitableForVerticalLayout(PLString::Make(text), maxCount), isSuitable) << why;
  EXPECT_FALSE(QLStringIsSuitableForVerticalLayout(nullptr, 0));
}

}  // namespace

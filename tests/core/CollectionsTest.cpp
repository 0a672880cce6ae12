/*
 * Builds small collections of strings, passes them through the helpers and compares the results,
 * mostly by their printed form, which shows content and order at once. Several cases give null as
 * a collection, a value or a function's result. The last test sets the preferred languages before
 * each lookup that depends on them.
 */
#include <gtest/gtest.h>

#include "core/Collections.h"
#include "platform/plinth/PLLocale.h"

namespace {

// The description arrives with a reference that the caller owns; adopting it avoids a second one.
TPLRef<PLString> Described(PLTypeRef object) { return PLAdopt(PLCopyDescription(object)); }

// Negative, zero or positive as the first is shorter, equal or longer. The context is not needed.
int ByLength(PLTypeRef a, PLTypeRef b, void*) {
  return int(PLCast<PLString>(a)->length() - PLCast<PLString>(b)->length());
}

TEST(Collections, AreMadeFromOthers) {
  const auto words = PLArray::Make({PLSTR("ccc"), PLSTR("a"), PLSTR("bb"), PLSTR("a")});
  const auto set = CreateSetWithArray(words);
  // Without a comparison the values come in the order they were added, and the repeated a only
  // once.
  EXPECT_EQ(Described(CreateSortedArrayWithSet(set, nullptr, nullptr))->utf8(), "(ccc, a, bb)");
  EXPECT_EQ(Described(CreateSortedArrayWithSet(set, ByLength, nullptr))->utf8(), "(a, bb, ccc)");
  // A missing set gives an empty array, so the result can be used without a check.
  EXPECT_EQ(CreateSortedArrayWithSet(nullptr, ByLength, nullptr)->count(), 0);

  // Null means that the value is left out, which here befalls texts of more than two units, such
  // as "ccc".
  const auto firstLetter = [](PLTypeRef value) -> TPLRef<const PLObject> {
    const PLString* text = PLCast<PLString>(value);
    return text->length() > 2 ? nullptr : PLString::Make(text->view({0, 1}));
  };
  EXPECT_EQ(Described(CreateCopyOfArrayByApplyingFunction(words, firstLetter))->utf8(), "(a, b, a)");
  // The first array sets the order, and what it does not name follows. The words give a, b and a:
  // b goes first, then a, once.
  EXPECT_EQ(Described(CreateOrderedArray(PLArray::Make({PLSTR("b")}), words, firstLetter))->utf8(), "(b, a)");
}

TEST(Collections, DictionariesTakeOverValues) {
  const auto dictionary = PLDictionary::Make({{PLSTR("a"), PLSTR("1")}, {PLSTR("b"), PLSTR("2")}});
  TPLMutableDictionary copy(dictionary);
  // The value for b is replaced, and a null value for d adds no entry.
  SetValuesToDictionaryFromDictionary(*copy,
                                      PLDictionary::Make({{PLSTR("b"), PLSTR("3")}, {PLSTR("d"), nullptr}}));
  EXPECT_EQ(Described(copy)->utf8(), "{a = 1, b = 3}");
}

TEST(Collections, SetsAndArraysTakeAndHoldValues) {
  TPLMutableSet set(PLSet::Make({PLSTR("a"), PLSTR("b"), PLSTR("c")}));
  set.AddValues(PLArray::Make({PLSTR("c"), PLSTR("d")}));
  EXPECT_EQ(Described(set)->utf8(), "{(a, b, c, d)}");
  EXPECT_TRUE(ArrayContainsAllValues(PLArray::Make({PLSTR("a"), PLSTR("b")}), PLArray::Make({PLSTR("b")})));
  EXPECT_FALSE(ArrayContainsAllValues(PLArray::Make({PLSTR("a")}), PLArray::Make({PLSTR("b")})));
  // With nothing to look for, even a missing array holds it all.
  EXPECT_TRUE(ArrayContainsAllValues(nullptr, nullptr));
}

TEST(Collections, TheUsersLanguageChoosesAmongLocalizations) {
  const auto names = PLDictionary::Make({{PLSTR("en"), PLSTR("Bold")}, {PLSTR("de"), PLSTR("Fett")}});
  TPLRef<PLString> key;
  // No name is given for de-AT, so the language without its region is taken, and the key tells
  // which one it was.
  PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("de-AT")}));
  EXPECT_TRUE(PLEqual(CopyValueForCurrentUser(names, &key), PLSTR("Fett")));
  EXPECT_EQ(key->utf8(), "de");
  PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("ja")}));
  EXPECT_TRUE(PLEqual(CopyValueForCurrentUser(names), PLSTR("Bold"))) << "English stands in";
  // Neither the user's language nor English is there, so the result is null. The key is not
  // touched and still says "de" from the first call, as the second passed none.
  EXPECT_EQ(CopyValueForCurrentUser(PLDictionary::Make({{PLSTR("ko"), PLSTR("x")}}), &key), nullptr);
  EXPECT_EQ(key->utf8(), "de");
}

}  // namespace

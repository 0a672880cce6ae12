/*
 * Checks the basic objects that the rest builds on: equality and hashing across number types and
 * containers, reading numbers from text, dictionary order after removals, sorting, and the end of
 * an object's life. The objects are counted by reference, and an object whose last reference is
 * gone must not be retained again.
 */
#include <gtest/gtest.h>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"

namespace {

TEST(Objects, EqualOnesHashAlike) {
  PLMutableString changing(u"weight");
  const auto array = PLArray::Make({PLSTR("a"), kPLNull});
  const struct {
    // Equal objects must have equal hashes, or a lookup by key would miss them. The integer 700
    // therefore hashes like 700.0, and 0.0 like -0.0 although their bits differ. Mutability, the
    // order of a dictionary's entries and repeated set members make no difference either.
    TPLRef<const PLObject> a, b;
  } pairs[] = {
      {PLString::MakeASCII("weight"), PLShare(PLSTR("weight"))},
      {PLNumber::Make(700), PLNumber::Make(700.0)},
      {PLNumber::Make(int64_t(2003265652)), PLNumber::Make(uint32_t(2003265652))},
      {PLNumber::Make(0.0), PLNumber::Make(-0.0)},
      {array, PLAdopt(new PLMutableArray(array))},
      {PLDictionary::Make({{PLSTR("a"), kPLNull}, {PLSTR("b"), array}}),
       PLDictionary::Make({{PLSTR("b"), array}, {PLSTR("a"), kPLNull}})},
      {PLSet::Make({PLSTR("x"), PLSTR("y")}), PLSet::Make({PLSTR("y"), PLSTR("x"), PLSTR("x")})},
  };
  for (const auto& [a, b] : pairs) {
    EXPECT_TRUE(PLEqual(a, b));
    EXPECT_EQ(PLHash(a), PLHash(b));
  }
  EXPECT_TRUE(PLEqual(&changing, PLSTR("weight")));
  // A boolean isn't equal to the number 1, although it reads as 1 further down.
  EXPECT_FALSE(PLEqual(PLNumber::Make(1), kPLBooleanTrue));
}

TEST(Objects, NumbersAreReadFromTheBeginningOfATextThatHasOne) {
  // Reading stops at the first character that can't belong to the number, and the integer is cut
  // towards zero, so "-.5" gives 0. "nano" and "info" begin like the words that strtod takes for
  // NaN and infinity, but here they must give 0.
  const struct {
    const char* text;
    double real;
    int64_t integer;
  } cases[] = {{"12 pt", 12, 12}, {" +1.5", 1.5, 1}, {"-.5", -0.5, 0}, {"pt", 0, 0},  {"", 0, 0},
               {"-", 0, 0},       {"nano", 0, 0},    {"info", 0, 0},   {"-inf", 0, 0}};
  for (const auto& [text, real, integer] : cases) {
    const auto string = PLString::MakeASCII(text);
    EXPECT_EQ(PLDoubleOfText(string), real) << text;
    EXPECT_EQ(PLIntegerOfText(string), integer) << text;
  }
  EXPECT_EQ(PLDoubleOfText(kPLBooleanTrue), 1);
  // An object that has no numeric reading gives nullopt, unlike text without a number, which gives
  // 0.
  EXPECT_EQ(PLDoubleOfText(kPLNull), std::nullopt);
}

TEST(Objects, DictionariesKeepTheirOrderAndFindEveryKey) {
  PLMutableDictionary dictionary;
  for (int i = 0; i < 1000; ++i) dictionary.set(PLNumber::Make(i), PLNumber::Make(i * i));
  // This removes 0, 3, 6 and so on up to 999, which are 334 keys, and leaves 666. The others must
  // keep their order and still be found despite the gaps.
  for (int i = 0; i < 1000; i += 3) EXPECT_TRUE(dictionary.remove(PLNumber::Make(i)));
  EXPECT_EQ(dictionary.count(), 666);
  int last = -1;
  for (const auto& entry : dictionary.entries()) {
    const int key = int(PLCast<PLNumber>(entry.key)->integer());
    EXPECT_GT(key, last);
    last = key;
    EXPECT_EQ(dictionary.value<PLNumber>(PLNumber::Make(key))->integer(), key * key);
  }
  EXPECT_EQ(dictionary.value(PLNumber::Make(3)), nullptr);
}

TEST(Objects, SortingStandsAComparisonThatContradictsItself) {
  PLMutableArray array;
  for (int i = 0; i < 100; ++i) array.append(PLNumber::Make(i % 10));
  // Each element claims to come before the other, which would be undefined behaviour for
  // std::sort. No order can be expected, only that all elements survive.
  array.sort([](PLTypeRef, PLTypeRef) { return -1; });
  EXPECT_EQ(array.count(), 100);
  array.sort([](PLTypeRef a, PLTypeRef b) { return int(*PLIntegerOf(a) - *PLIntegerOf(b)); });
  // Each value from 0 to 9 occurs ten times, so index 37 holds 3.
  for (int i = 0; i < 100; ++i) EXPECT_EQ(array.at<PLNumber>(i)->integer(), i / 10);
}

struct Watched final : PLTyped<Watched> {
  static constexpr PLType kType{"Watched"};
  // The object lives on the stack, so this frees nothing. It only records whether a dying object
  // can still be retained.
  void destroy() const override { revived = retainUnlessDying(); }
  // It starts as true so that the test also fails if destroy never runs. It is mutable because
  // destroy is const.
  mutable bool revived = true;
};

TEST(Objects, AnObjectThatIsGoneIsNotRevived) {
  Watched object;
  // The new object has one reference and this adds a second, so the second release below is the
  // one that destroys it.
  EXPECT_TRUE(object.retainUnlessDying());
  object.release();
  object.release();
  EXPECT_FALSE(object.revived);
}

}  // namespace

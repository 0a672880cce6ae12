/*
 * Checks how a request is turned into an answer and how long that answer is remembered. The first
 * tests go through the public descriptor functions, which choose a way to search by the attributes
 * present. The others call the helpers beneath directly: those that reduce a request to the
 * attributes that select fonts, and TCachedRequest, which stores an answer under a request and its
 * options. Stored answers hold until the generation advances.
 */
#include <gtest/gtest.h>

#include <thread>

#include "discovery/MatchingRequest.h"
#include "discovery/RequestCaching.h"
#include "faces/FontTraits.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/system/SerialQueue.h"
#include "support/FontNames.h"
#include "support/Objects.h"

namespace {

class Matching : public testing::Test {
 protected:
  void SetUp() override { XTSetFontFolders({TEST_FONTS}); }
};

TEST_F(Matching, TakesTheRoadThatTheRequestAsksFor) {
  const auto size = PLNumber::Make(12);
  const auto bold = PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(2).get()}});
  const auto languages = PLArray::Make({PLSTR("ja")});
  // Computed rather than written out, because which font is the default is not the concern of this
  // test.
  const auto defaultFont = NameOf(TDescriptorSource().CreateDefaultDescriptor(UIFontFlag::Document));
  struct Case {
    std::vector<PLDictionary::Pair> request;
    std::string font;
    const char* why;
  };
  // The cases show which attribute leads. A size alone selects nothing and yields the default
  // font. A name may also be that of a family, so "Plain" gives Plain-Regular, or Plain-Bold with
  // the bold trait, but a PostScript name may not. A name that fits no font gives no answer
  // instead of the default, and so do two names that contradict each other.
  const Case cases[] = {
      {{}, defaultFont, "nothing is asked for"},
      {{{kQLFontSizeAttribute, size}}, defaultFont, "any font of that size"},
      {{{kQLFontNameAttribute, PLSTR("Plain-Bold")}}, "Plain-Bold", "a name"},
      {{{kQLFontPostScriptNameAttribute, PLSTR("Plain-Bold")}, {kQLFontSizeAttribute, size}},
       "Plain-Bold",
       "a name and how to use the font"},
      {{{kQLFontNameAttribute, size}, {kQLFontPostScriptNameAttribute, PLSTR("Plain-Bold")}},
       "Plain-Bold",
       "a number is no name"},
      {{{kQLFontNameAttribute, PLSTR("Nowhere")}, {kQLFontSizeAttribute, size}},
       "none",
       "no font has that name"},
      {{{kQLFontNameAttribute, PLSTR("Plain-Bold")}, {kQLFontFamilyNameAttribute, PLSTR("Upright")}},
       "none",
       "no font has both names"},
      {{{kQLFontFamilyNameAttribute, PLSTR("Plain")}, {kQLFontTraitsAttribute, bold}},
       "Plain-Bold",
       "one of a family"},
      {{{kQLFontFamilyNameAttribute, PLSTR("Plain")}, {kQLFontEnabledAttribute, size}},
       "Plain-Regular",
       "a condition that each of the family meets"},
      {{{kQLFontFamilyNameAttribute, PLSTR("Plain")},
        {kQLFontTraitsAttribute, bold},
        {kQLFontEnabledAttribute, size}},
       "Plain-Bold",
       "the same for one of them"},
      {{{kQLFontNameAttribute, PLSTR("Plain")}}, "Plain-Regular", "the name of a family"},
      {{{kQLFontNameAttribute, PLSTR("Plain")}, {kQLFontTraitsAttribute, bold}},
       "Plain-Bold",
       "one of the family with that name"},
      {{{kQLFontPostScriptNameAttribute, PLSTR("Plain")}}, "none", "a family has no PostScript name"},
      {{{kQLFontLanguagesAttribute, languages}}, defaultFont, "a language alone selects no single font"},
  };
  for (const Case& c : cases) {
    const auto descriptor = PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make(c.request)));
    EXPECT_EQ(NameOf(PLAdopt(QLFontDescriptorCreateMatchingFontDescriptor(descriptor, nullptr))), c.font)
        << c.why;
  }
}

TEST_F(Matching, PassesOnWhatTheRequestIsFor) {
  const auto attributes = PLDictionary::Make({{kQLFontNameAttribute, PLSTR("Plain-Bold")}});
  // Puts the options on the request and reads them off the font that was found, which shows
  // whether they survive the search.
  const auto isForInterface = [&](uint32_t options) {
    const auto request = PLAdopt(QLFontDescriptorCreateWithAttributesAndOptions(attributes, options));
    return QLFontDescriptorIsSystemUIFont(
        PLAdopt(QLFontDescriptorCreateMatchingFontDescriptor(request, nullptr)));
  };
  EXPECT_FALSE(isForInterface(0));
  EXPECT_TRUE(isForInterface(0x400));

  const auto family = PLAdopt(QLFontDescriptorCreateWithAttributes(
      PLDictionary::Make({{kQLFontFamilyNameAttribute, PLSTR("Plain")}})));
  // The second round may be answered from the cache, and that answer must carry the option just as
  // the first did.
  for (const char* answer : {"found", "remembered"}) {
    const auto members =
        PLAdopt(QLFontDescriptorCreateMatchingFontDescriptorsWithOptions(family, nullptr, 0x400));
    EXPECT_TRUE(QLFontDescriptorIsSystemUIFont(members->at<QLFontDescriptor>(0))) << answer;
  }
}

TEST_F(Matching, NarrowsTheRequestToWhatSelectsFonts) {
  const auto size = PLNumber::Make(12);
  const auto request = PLDictionary::Make({{kQLFontFamilyNameAttribute, PLSTR("Plain")},
                                           {kQLFontStyleNameAttribute, PLSTR("Bold")},
                                           {kQLFontSizeAttribute, size.get()}});
  // Counts the attributes left of the three. The size never selects a font, so 2 remain when
  // nothing is mandatory, whether the set is null or empty. Otherwise only mandatory ones stay:
  // style and size leave 1, size alone leaves 0.
  const auto count = [&](const PLSet* mandatory) {
    return CopyMandatoryMatchableRequest(request, mandatory)->count();
  };
  EXPECT_EQ(count(nullptr), 2);
  EXPECT_EQ(count(PLSet::Make({})), 2);
  EXPECT_EQ(count(PLSet::Make({kQLFontStyleNameAttribute, kQLFontSizeAttribute})), 1);
  EXPECT_EQ(count(PLSet::Make({kQLFontSizeAttribute})), 0);

  EXPECT_FALSE(IsOnlySearchableAttributeInRequest(request, kQLFontStyleNameAttribute));
  // The size doesn't count as searchable, so the style is the only such attribute although the
  // request has two.
  EXPECT_TRUE(IsOnlySearchableAttributeInRequest(
      PLDictionary::Make({{kQLFontSizeAttribute, size.get()}, {kQLFontStyleNameAttribute, PLSTR("Bold")}}),
      kQLFontStyleNameAttribute));
  EXPECT_FALSE(IsOnlySearchableAttributeInRequest(nullptr, kQLFontSizeAttribute));
}

TEST_F(Matching, RemembersWhatWasFoundUntilFontsChange) {
  const TDescriptorSource source;
  // A real descriptor to store. It is found by URL, so neither of the names used below has been
  // asked for yet.
  const auto plain =
      source.CopyDescriptorForFontURL(XTCopyFontWithName(PLSTR("Plain-Regular"), kXTScopeAll, 0));
  // Tells three outcomes apart: "unknown" when the cache has no answer, "none" when it remembers
  // that there is no such font, and otherwise the name of the font.
  const auto isKnown = [](const char* name, uint32_t options = 0) {
    TPLRef<QLFontDescriptor> answer;
    return TCachedRequest(PLString::MakeASCII(name), options).CopyDescriptor(answer) ? NameOf(answer)
                                                                                     : "unknown";
  };
  const auto add = [&] {
    TCachedRequest(PLSTR("Found"), 0).Add(plain);
    // The cast gives the null pointer a type, which says that a single descriptor is meant.
    // Storing null records a failed search, so that it need not be repeated.
    TCachedRequest(PLSTR("Missing"), 0).Add(static_cast<const QLFontDescriptor*>(nullptr));
  };
  EXPECT_EQ(isKnown("Found"), "unknown");
  add();
  EXPECT_EQ(isKnown("Found"), "Plain-Regular");
  EXPECT_EQ(isKnown("Missing"), "none");
  EXPECT_EQ(isKnown("Missing", kQLMatchNames), "unknown") << "another request";
  // The cache is passed over with this option, even though the same name was stored a moment ago.
  EXPECT_EQ(isKnown("Missing", kQLMatchUncached), "unknown");
  // Answers are shared between threads. The thread is joined at once, so it cannot run into the
  // changes that follow.
  std::thread([&] { EXPECT_EQ(isKnown("Missing"), "none"); }).join();

  SerialQueue queue("test");
  // Marks the queue so that code running on it gets no cached answers. The same question is
  // answered "none" outside of it.
  queue.setSpecific(&TDescriptorSource::DoNotCacheKey, &queue);
  queue.sync([&] { EXPECT_EQ(isKnown("Missing"), "unknown"); });

  // Made before the generation advances and filled after it, like a search during which the fonts
  // changed. Its answer may be out of date, so it must not be found afterwards.
  const TCachedRequest slow(PLSTR("Slow"), 0);
  TGenerationSeed::Advance();
  slow.Add(static_cast<const QLFontDescriptor*>(nullptr));
  for (const char* name : {"Found", "Missing", "Slow"}) EXPECT_EQ(isKnown(name), "unknown") << name;
}

}  // namespace

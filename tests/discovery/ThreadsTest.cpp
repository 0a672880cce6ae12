/*
 * Runs eight threads at a time against the same descriptors and caches while some of them
 * register, unregister, enable and disable fonts. The first test keeps the threads in step with
 * barriers and compares the font that each one got from a shared descriptor. The second lets them
 * run freely and uses what they find, so it can expect only lower limits where fonts may be
 * missing for a moment.
 */
#include <gtest/gtest.h>
#include <quillet/QLFontDescriptor.h>

#include <array>
#include <barrier>
#include <thread>
#include <vector>

#include "discovery/DescriptorSorting.h"
#include "platform/faceledger/FaceLedger.h"
#include "support/Objects.h"

namespace {

// All threads that need a descriptor's font for the first time get the same one, even while fonts come and
// go.
TEST(DescriptorThreads, AgreeOnTheFontOfADescriptor) {
  constexpr int kThreads = 8, kRounds = 300;
  XTSetFontFolders({"/nowhere"});
  const auto fonts = PLArray::Make({URL("file://" TEST_FONTS "/Variable.ttf").get()});
  const auto size = PLNumber::Make(12);
  const auto larger = PLDictionary::Make({{kQLFontSizeAttribute, size.get()}});

  TPLRef<QLFontDescriptor> descriptor;
  // One slot per thread, so the writes don't collide. The pointers are bare, but the descriptor
  // they came from stays in place until they have been compared.
  std::array<const TBaseFont*, kThreads> found{};
  // The first wait on end makes sure that all slots are written before any is compared. The second
  // keeps thread 0 from replacing the descriptor, and the others from writing their slots again,
  // before all have finished comparing.
  std::barrier start(kThreads), end(kThreads);
  std::vector<std::thread> threads;
  for (int t = 0; t < kThreads; ++t) {
    threads.emplace_back([&, t] {
      for (int round = 0; round < kRounds; ++round) {
        // Only thread 0 writes the shared descriptor, and it does so before the start barrier,
        // where the others wait. A new one in each round means that its font has not been looked
        // for yet.
        if (t == 0) descriptor = PLAdopt(QLFontDescriptorCreateWithNameAndSize(PLSTR("Variable-Bold"), 0));
        start.arrive_and_wait();
        // Even rounds register the font and odd ones unregister it, while the other threads are
        // already searching. The last round is 299, so the font ends up unregistered.
        if (t == 1) (round % 2 ? XTUnregisterFonts : XTRegisterFonts)(fonts, kXTScopeProcess, nullptr);
        // The copy, the variation and its hash work from the same descriptor while other threads
        // may be asking for its font for the first time.
        const auto copy = PLAdopt(QLFontDescriptorCreateCopyWithAttributes(descriptor, larger));
        const auto varied = PLAdopt(QLFontDescriptorCreateCopyWithVariation(descriptor, &kWeightAxis, 500));
        PLHash(varied);
        found[size_t(t)] = descriptor->object.GetBaseFont();
        end.arrive_and_wait();
        EXPECT_EQ(found[size_t(t)], found[0]);
        end.arrive_and_wait();
      }
    });
  }
  for (auto& thread : threads) thread.join();
}

// What a font is asked on its way to the screen.
void Use(const TBaseFont& font) {
  EXPECT_TRUE(font.CopyGraphicsFont());
  const char16_t characters[] = u"Ax";
  uint16_t glyphs[2];
  double advances[2];
  // The array also holds the terminating zero, so the count of 2 covers just the letters.
  EXPECT_EQ(font.GetGlyphsForCharacters(characters, glyphs, 2), 2);
  EXPECT_TRUE(font.GetUnscaledAdvances(glyphs, advances, AdvanceStride::Widths, 2));
  EXPECT_GT(font.GetStrikeMetrics(12, nullptr, false).ascent, 0);
}

// Everything that finds fonts, at once, while the fonts change under it.
TEST(DescriptorThreads, FindFontsWhileTheyComeAndGo) {
  constexpr int kThreads = 8, kRounds = 40;
  XTSetFontFolders({TEST_FONTS});
  const auto url = URL("file:///usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const auto fonts = PLArray::Make({url.get()});
  const auto family = PLDictionary::Make({{kQLFontFamilyNameAttribute, PLSTR("Plain")}});
  const auto traits = PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(2).get()}});
  const auto bold = PLDictionary::Make({{kQLFontTraitsAttribute, traits.get()}});

  std::vector<std::thread> threads;
  for (int t = 0; t < kThreads; ++t) {
    threads.emplace_back([&, t] {
      // Each thread has its own source, so whatever they share lies behind it.
      const TDescriptorSource source;
      for (int round = 0; round < kRounds; ++round) {
        if (t == 0) (round % 2 ? XTUnregisterFonts : XTRegisterFonts)(fonts, kXTScopeProcess, nullptr);
        if (t == 1)
          (round % 2 ? XTEnableFonts
                     : XTDisableFonts)(PLArray::Make({URL("file://" TEST_FONTS "/Optical.ttf").get()}));
        // Three ways to a font: a file that comes and goes, a named instance, and an instance
        // spelled out in the name, where 0280 is weight 640.
        for (const PLString* name :
             {PLSTR("DejaVuSans"), PLSTR("Variable-Bold"), PLSTR("Variable-Regular_wght02800000")}) {
          const auto found = source.CopyFontDescriptorPerPostScriptName(name, 0);
          // The first font may be unregistered at this moment, or not be installed on the machine,
          // so finding nothing is no error. A font that was found must remain usable even if it is
          // unregistered meanwhile.
          if (found) Use(*found->object.GetBaseFont());
        }
        // Nothing here touches the two fonts of this family, so they have to be found in every
        // round.
        EXPECT_GE(
            source.CopyDescriptorsForRequest(family, nullptr, CompareDescriptorsByTraitsAndPrecedence, 0)
                ->count(),
            2);
        EXPECT_TRUE(source.CopyDescriptorsForRequest(bold, nullptr, nullptr, 0));
        const auto all = source.CopyAllDescriptorsSorted(2);
        // A lower limit, since the exact count changes as the other threads add and disable fonts.
        EXPECT_GT(all->count(), 5);
        EXPECT_GT(PLAdopt(QLFontDescriptorsCopyAttribute(all, kQLFontNameAttribute, 2))->count(), 5);
        EXPECT_TRUE(source.CreateDefaultDescriptor(UIFontFlag::Document)->object.GetBaseFont());
      }
    });
  }
  for (auto& thread : threads) thread.join();
}

}  // namespace

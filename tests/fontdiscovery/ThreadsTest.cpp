/*
 * Lets eight threads ask one fresh descriptor for its font at the same moment, round after round,
 * and checks that they all get the same pointer. One thread makes the descriptor, another
 * registers or unregisters the font file meanwhile, and all of them also derive further
 * descriptors from it. Barriers divide each round into making, asking and comparing.
 */
#include <gtest/gtest.h>
#include <quillet/QLFontDescriptor.h>

#include <array>
#include <barrier>
#include <thread>
#include <vector>

#include "fontdiscovery/TDescriptorSource.h"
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
  std::array<const TBaseFont*, kThreads> found{};
  std::barrier start(kThreads), end(kThreads);
  std::vector<std::thread> threads;
  for (int t = 0; t < kThreads; ++t) {
    threads.emplace_back([&, t] {
      for (int round = 0; round < kRounds; ++round) {
        // A new descriptor each round has no font yet. It is made before the start barrier, so no
        // thread can still be using the old one or miss the new one.
        if (t == 0) descriptor = PLAdopt(QLFontDescriptorCreateWithNameAndSize(PLSTR("Variable-Bold"), 0));
        start.arrive_and_wait();
        // Even rounds register the file and odd ones unregister it, so the font that is found may
        // change between rounds, but not between threads.
        if (t == 1) (round % 2 ? XTUnregisterFonts : XTRegisterFonts)(fonts, kXTScopeProcess, nullptr);
        const auto copy = PLAdopt(QLFontDescriptorCreateCopyWithAttributes(descriptor, larger));
        const auto varied = PLAdopt(QLFontDescriptorCreateCopyWithVariation(descriptor, &kWeightAxis, 500));
        PLHash(varied);
        found[size_t(t)] = descriptor->object.GetBaseFont();
        // The first wait makes sure that every thread has stored its pointer before any are
        // compared; the second holds back the next descriptor until all have compared.
        end.arrive_and_wait();
        EXPECT_EQ(found[size_t(t)], found[0]);
        end.arrive_and_wait();
      }
    });
  }
  for (auto& thread : threads) thread.join();
}

}  // namespace

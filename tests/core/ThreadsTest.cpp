// Four threads at once over the same objects. The thread sanitizer says whether they may.
#include <gtest/gtest.h>
#include <quillet/QLSettings.h>

#include <thread>
#include <vector>

#include "core/Collections.h"
#include "core/TCharStreamIterator.h"
#include "core/TCharStreamPLString.h"
#include "core/TCharStreamUniChar.h"
#include "core/TPurgeableCache.h"
#include "core/TRequestCache.h"
#include "core/locale/Languages.h"

namespace {

// The emoji's surrogate pair is split between the first two pieces, at units 4 and 5, so that
// clusters and line breaks have to be worked out across a border.
constexpr std::u16string_view kPieces[] = {u"One \xD83D", u"\xDE00 fine day,\n", u"words meet."};

// Serves a piece only when asked for its first unit, which is 0, 5 or 17 in the whole text. At 28,
// the end, it returns null.
const char16_t* Provide(PLIndex index, PLIndex* count, PLDictionaryRef*, void*) {
  for (const std::u16string_view piece : kPieces) {
    if (index == 0) {
      *count = PLIndex(piece.size());
      return piece.data();
    }
    index -= PLIndex(piece.size());
  }
  return nullptr;
}

TEST(Threads, ShareStringsDictionariesStreamsAndCaches) {
  const auto key = PLString::MakeASCII("a key whose hash is not known yet");
  const auto dictionary = PLDictionary::Make({{key, PLSTR("value")}, {PLSTR("other"), kPLNull}});
  const TPurgeableCache cache("kestrelhq.Quillet.Test", 8);
  const TCharStreamUniChar chunks(Provide, nullptr, nullptr);
  const TCharStreamPLString text(key, dictionary);

  const auto work = [&](int thread) {
    for (int i = 0; i < 300; ++i) {
      const TPLRef<PLDictionary> shared = dictionary;
      // The fresh string equals the key but is not the same object, so the threads hash and
      // compare at the same time.
      EXPECT_TRUE(PLEqual(shared->value(PLString::Make(key->view())), PLSTR("value")));

      cache->set(PLNumber::Make(i % 20), shared);
      // Each thread reads at its own distance from what it writes. With 20 keys and room for 8 a
      // miss is normal, but a hit must be the dictionary.
      const auto cached = cache.RetainedValueForKey(PLNumber::Make((i + thread) % 20));
      EXPECT_TRUE(!cached || PLEqual(cached, dictionary));

      // Unit 7 follows the space after the emoji, so the break lies in the second piece.
      EXPECT_EQ(chunks.FindLineBreak({0, 8}, false, nullptr), 7);
      EXPECT_EQ(chunks.GetClusterRangeAtIndex(5, PLStringCharacterClusterType::ComposedCharacter),
                (PLRange{4, 2}));
      EXPECT_EQ(text.FindLineBreak({0, 4}, false, nullptr), 2);

      TPLRef<const PLObject> result;
      const TRequestCache requests;
      // Request caches belong to a thread, but a locale change made by one thread empties the
      // others' too, so a miss can come in any round.
      if (!requests.CopyResultForRequest(key, 0, result, nullptr))
        requests.AddResultForRequest(key, shared, 0, nullptr);
      // Each thread does this three times, thread 2 for example in rounds 2, 102 and 202.
      if (i % 100 == thread) _QLForceLocaleChange();
      EXPECT_TRUE(CopyPreferredLanguage());
    }
  };
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) threads.emplace_back(work, i);
  for (auto& thread : threads) thread.join();
  // Counted only after the joins, because until then the threads' request caches may hold the
  // dictionary as well.
  EXPECT_LE(PLGetRetainCount(dictionary), 1 + 1 + 8) << "ours, the stream's and the cache's";
}

}  // namespace

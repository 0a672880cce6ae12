// Strings and dictionaries: every font attribute and every attribute run goes through them.
#include <vector>

#include "Bench.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"

namespace {

constexpr int kRounds = 1000;

std::vector<TPLRef<PLString>> MakeKeys(int count) {
  std::vector<TPLRef<PLString>> keys;
  for (int i = 0; i < count; ++i) keys.push_back(PLFormat("kestrel.attribute.%d", i));
  return keys;
}

// Half of the questions come with the very key of the entry, as those with a constant do.
void MeasureLookUps(const char* same, const char* equal, int count) {
  const auto keys = MakeKeys(count);
  const auto equalKeys = MakeKeys(count);
  PLMutableDictionary dictionary;
  for (const auto& key : keys) dictionary.set(key, kPLBooleanTrue);

  const auto lookUp = [&](const auto& wanted) {
    for (int round = 0; round < kRounds; ++round) Use(dictionary.value(wanted[size_t(round % count)]));
  };
  Measure(same, kRounds, [&] { lookUp(keys); });
  Measure(equal, kRounds, [&] { lookUp(equalKeys); });
}

}  // namespace

int main() {
  const std::u16string_view text = u"The quick brown fox jumps over the lazy dog.";
  Measure("a string of 44 units, made and released", kRounds, [&] {
    for (int round = 0; round < kRounds; ++round) Use(PLString::Make(text));
  });
  Measure("the hash of 44 units", kRounds, [&] {
    for (int round = 0; round < kRounds; ++round) Use(PLHashUnits(text));
  });
  MeasureLookUps("a look-up among 6 entries, same key", "a look-up among 6 entries, equal key", 6);
  MeasureLookUps("a look-up among 500 entries, same key", "a look-up among 500 entries, equal key", 500);

  const auto keys = MakeKeys(6);
  Measure("a dictionary of 6 entries, made and released", kRounds, [&] {
    for (int round = 0; round < kRounds; ++round) {
      PLMutableDictionary dictionary;
      for (const auto& key : keys) dictionary.set(key, kPLBooleanTrue);
      Use(dictionary);
    }
  });
}

#include "platform/worldwise/Worldwise.h"

#include <algorithm>
#include <mutex>

namespace {

struct Known {
  std::mutex lock;
  std::vector<std::u16string> sequences;
};
Known& GetKnown() {
  static Known& known = *new Known;
  return known;
}

}  // namespace

void WWEnumerateKnownUrduSequencesInString(const PLString* string, PLRange range,
                                           const std::function<void(PLRange sequence, bool* stop)>& visit) {
  std::vector<std::u16string> sequences;
  {
    const std::lock_guard guard(GetKnown().lock);
    sequences = GetKnown().sequences;
  }
  if (sequences.empty()) return;
  std::u16string_view rest = string->view(range);
  bool stop = false;
  while (!rest.empty() && !stop) {
    const auto found = std::find_if(sequences.begin(), sequences.end(), [&](const std::u16string& sequence) {
      return rest.starts_with(sequence);
    });
    const size_t length = found == sequences.end() ? 0 : found->size();
    if (length) visit({range.end() - PLIndex(rest.size()), PLIndex(length)}, &stop);
    rest.remove_prefix(std::max(length, size_t(1)));
  }
}

void WWSetKnownUrduSequences(std::vector<std::u16string> sequences) {
  std::erase(sequences, u"");
  const std::lock_guard guard(GetKnown().lock);
  GetKnown().sequences = std::move(sequences);
}

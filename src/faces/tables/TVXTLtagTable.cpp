/*
 * Turns the tags of an 'ltag' table into a dictionary from canonical language identifier to tag
 * index.
 */
#include "faces/tables/TVXTLtagTable.h"

#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"

TPLRef<PLDictionary> TVXTLtagTable::CopyLanguageTags() const {
  constexpr size_t kMostTags = 0xFFFF;  // a selector is the index plus one
  const Header* const header = fTable.record<Header>();
  if (!header || header->version != 1) return nullptr;
  auto indices = PLMake<PLMutableDictionary>();
  const auto ranges = fTable.arrayThatFits<TagRange>(sizeof(Header), header->numTags).first(kMostTags);
  for (size_t i = 0; i < ranges.size(); ++i) {
    const auto bytes = fTable.part(ranges[i].offset, ranges[i].length).bytes();
    // A tag that is empty or can't be made canonical is passed over but still uses up its index,
    // so later tags keep their numbers.
    if (bytes.empty()) continue;
    const auto tag = PLString::MakeUTF8({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    if (const auto language = tag ? PLLocaleCreateCanonicalLanguageIdentifierFromString(tag) : nullptr)
      indices->add(language, PLNumber::Make(int32_t(i)));
  }
  return indices;
}

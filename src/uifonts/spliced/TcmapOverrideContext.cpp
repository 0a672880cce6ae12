#include "uifonts/spliced/TcmapOverrideContext.h"

#include <algorithm>

TcmapOverrideContext::TcmapOverrideContext(const PLData* data) {
  using Count = LittleEndian<uint64_t>;
  if (!data || data->bytes().size() < sizeof(Count)) return;
  const auto records = data->bytes().subspan(sizeof(Count));
  const uint64_t count = *reinterpret_cast<const Count*>(data->bytes().data());
  fRecords = {reinterpret_cast<const Record*>(records.data()),
              size_t(std::min<uint64_t>(count, records.size() / sizeof(Record)))};
}

uint16_t TcmapOverrideContext::GetMappedGlyph(char32_t character) const {
  const auto record = std::ranges::lower_bound(fRecords, uint32_t(character), {},
                                               [](const Record& each) { return uint32_t(each.character); });
  return record != fRecords.end() && record->character == uint32_t(character) ? record->glyph : uint16_t(0);
}

TPLRef<PLCharacterSet> TcmapOverrideContext::CreateCharacterSet() const {
  constexpr uint32_t kLastCodePoint = 0x10FFFF;
  const auto characters = PLMake<PLMutableCharacterSet>();
  for (const Record& record : fRecords) {
    const uint32_t character = record.character;
    if (character <= kLastCodePoint) characters->addRange(character, character);
  }
  return PLCharacterSetImmutableCopy(characters);
}

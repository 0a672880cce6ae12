/*
 * Maps the text of a URL to the base fonts that entered under it, in one multimap that lives as
 * long as the process. A single mutex is held through each method.
 */
#include "faces/TFontValidator.h"

#include <mutex>
#include <string_view>
#include <unordered_map>

#include "faces/TBaseFont.h"

namespace {

std::mutex sSpinLock;

// The texts belong to the URLs under which the fonts entered, and a font keeps its own until it leaves.
std::unordered_multimap<std::u16string_view, const TBaseFont*>& BaseFonts() {
  static auto& fonts = *new std::unordered_multimap<std::u16string_view, const TBaseFont*>;
  return fonts;
}

}  // namespace

void TFontValidator::Enter(const PLURL* url, const TBaseFont* font) {
  const std::lock_guard lock(sSpinLock);
  BaseFonts().emplace(url->string()->view(), font);
}

void TFontValidator::Leave(const PLURL* url, const TBaseFont* font) {
  const std::lock_guard lock(sSpinLock);
  const auto [first, last] = BaseFonts().equal_range(url->string()->view());
  for (auto entry = first; entry != last; ++entry) {
    // Several fonts can share a URL, so the pointer picks the entry. Erasing it ends the iterator,
    // hence the return.
    if (entry->second != font) continue;
    BaseFonts().erase(entry);
    return;
  }
}

void TFontValidator::InvalidateFonts(const PLArray* urls) {
  const std::lock_guard lock(sSpinLock);
  for (PLTypeRef url : *urls) {
    const auto [first, last] = BaseFonts().equal_range(PLCast<PLURL>(url)->string()->view());
    // The lock is still held, so MarkInvalid must not call Enter or Leave: std::mutex is not
    // recursive.
    for (auto entry = first; entry != last; ++entry) entry->second->MarkInvalid();
  }
}

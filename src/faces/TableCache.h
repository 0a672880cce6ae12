// The tables of a face: its own, and the 'morx' and 'ltag' tables that were converted for it.
#pragma once

#include <atomic>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLData.h"
#include "platform/plinth/TPublished.h"

class TBaseFont;

// Remembers which tables are missing, and keeps those that shaping needs for each run. Any thread may ask.
class TableCache {
 public:
  explicit TableCache(const TBaseFont& face) : fFace(face) {}  // which holds the cache

  bool Has(uint32_t tag) const;
  bool MayHave(uint32_t tag) const;  // false once the table is known to be missing
  TPLRef<PLData> Copy(uint32_t tag) const;
  TPLRef<PLArray> CopyTags() const;     // null for none
  void Invalidate(uint32_t tag) const;  // it counts as missing from now on

  // See TBaseFont::GetCommonTable.
  const PLData* GetCommon(uint32_t tag, uint32_t* realTag = nullptr) const;
  void SetConverted(const PLData* morx, const PLData* ltag) const;  // null: there was nothing to convert

 private:
  const PLData* LoadCommon(size_t index) const;
  void ConvertOnce() const;
  uint32_t KeepAnnex(size_t index, const PLData* data) const;  // the flag that tells it is kept, or 0
  void SetFlags(uint32_t flags) const { fFlags.fetch_or(flags, std::memory_order_release); }

  const TBaseFont& fFace;
  mutable std::atomic<uint32_t> fFlags{0};
  static constexpr size_t kCommonTables = 7;
  TPublished<TPLRef<PLData>> fCommon[kCommonTables];
};

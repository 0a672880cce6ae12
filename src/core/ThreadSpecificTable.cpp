#include "core/ThreadSpecificTable.h"

#include <pthread.h>

#include <new>
#include <optional>
#include <utility>

namespace {

// Runs when a thread ends, after the destructors of its thread_local objects: what a slot's own
// destructor reaches must not need one of those.
void DestroyTable(void* pointer) {
  auto* const table = static_cast<ThreadSpecificTable*>(pointer);
  for (auto& slot : table->slots) {
    if (const uint64_t value = std::exchange(slot.value, 0)) slot.destructor(value);
  }
  delete table;
}

std::optional<pthread_key_t> MakeKey() {
  pthread_key_t key;
  return pthread_key_create(&key, DestroyTable) == 0 ? std::optional(key) : std::nullopt;
}

}  // namespace

ThreadSpecificTable* GetTable() {
  static const std::optional<pthread_key_t> key = MakeKey();
  if (!key) return nullptr;
  if (void* const table = pthread_getspecific(*key)) return static_cast<ThreadSpecificTable*>(table);
  auto* const table = new (std::nothrow) ThreadSpecificTable;
  if (table && pthread_setspecific(*key, table) != 0) {
    delete table;
    return nullptr;
  }
  return table;
}

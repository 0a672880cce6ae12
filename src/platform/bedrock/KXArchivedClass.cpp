/*
 * Keeps the archived classes in one list behind a lock and finds them by type or by name.
 */
#include "platform/bedrock/KXArchivedClass.h"

#include <algorithm>
#include <mutex>
#include <span>
#include <vector>

namespace {

constinit std::mutex gLock;

std::vector<KXArchivedClass>& Registered() {
  static auto& classes = *new std::vector<KXArchivedClass>;
  return classes;
}

// Returns a copy made under the lock, because a later registration may move the elements of the
// vector. When several entries match, the one registered first is found.
template <class Condition>
std::optional<KXArchivedClass> Find(Condition condition) {
  std::lock_guard lock(gLock);
  const auto found = std::find_if(Registered().begin(), Registered().end(), condition);
  return found == Registered().end() ? std::nullopt : std::optional(*found);
}

}  // namespace

void KXRegisterArchivedClass(const KXArchivedClass& archivedClass) {
  std::lock_guard lock(gLock);
  Registered().push_back(archivedClass);
}

std::optional<KXArchivedClass> KXArchivedClassOfType(const PLType& type) {
  return Find([&](const KXArchivedClass& each) { return each.type == &type; });
}

std::optional<KXArchivedClass> KXArchivedClassNamed(std::string_view name) {
  return Find([&](const KXArchivedClass& each) { return each.name == name; });
}

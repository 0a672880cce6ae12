// How objects that are no plain values go into archives and come back.
#pragma once

#include <optional>
#include <string_view>

#include "platform/bedrock/KXCoder.h"

struct KXArchivedClass {
  std::string_view name;
  const PLType* type;
  void (*encode)(PLTypeRef object, KXCoder& coder);
  TPLRef<const PLObject> (*decode)(const KXCoder& coder);  // null when the values make no object
};

// To be called once for each class, before its objects are archived or read.
void KXRegisterArchivedClass(const KXArchivedClass& archivedClass);

std::optional<KXArchivedClass> KXArchivedClassOfType(const PLType& type);
std::optional<KXArchivedClass> KXArchivedClassNamed(std::string_view name);

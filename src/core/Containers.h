// Owning references to mutable containers. Reach the container's own operations with ->.
#pragma once

#include <functional>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"

// Each is made as a copy of what it is given, or empty.
struct TPLMutableArray : TPLRef<PLMutableArray> {
  explicit TPLMutableArray(const PLArray* source = nullptr) : TPLRef(PLMake<PLMutableArray>(source)) {}

  void AppendArray(const PLArray* values) { get()->append(values); }  // null adds nothing
};

struct TPLMutableDictionary : TPLRef<PLMutableDictionary> {
  explicit TPLMutableDictionary(const PLDictionary* source = nullptr)
      : TPLRef(PLMake<PLMutableDictionary>(source)) {}
};

struct TPLMutableSet : TPLRef<PLMutableSet> {
  explicit TPLMutableSet(const PLSet* source = nullptr) : TPLRef(PLMake<PLMutableSet>(source)) {}

  void AddValues(const PLArray* values);  // null adds nothing
};

struct TPLMutableCharacterSet : TPLRef<PLMutableCharacterSet> {
  explicit TPLMutableCharacterSet(const PLCharacterSet* source = nullptr)
      : TPLRef(PLMake<PLMutableCharacterSet>(source)) {}
};

// A new number object of the kind that the argument's type asks for.
struct TPLNumber : TPLRef<PLNumber> {
  using Kind = PLNumber::Kind;
  explicit TPLNumber(bool value) : TPLNumber(int(value)) {}
  explicit TPLNumber(short value) : TPLRef(PLMake<PLNumber>(Kind::Int16, int64_t(value))) {}
  explicit TPLNumber(int value) : TPLRef(PLNumber::Make(value)) {}
  explicit TPLNumber(unsigned value) : TPLRef(PLNumber::Make(value)) {}
  explicit TPLNumber(float value) : TPLRef(PLMake<PLNumber>(Kind::Float, double(value))) {}
  explicit TPLNumber(double value) : TPLRef(PLNumber::Make(value)) {}
};

// An order of objects: less than 0 when a stands before b. A plain function, because its address is
// part of the keys under which sorted answers are kept.
using PLComparatorFunction = int (*)(PLTypeRef a, PLTypeRef b, void* context);

// Takes what a function makes of each object, unless an equal one is there; null is left out.
class TPLUniqueRemappingArray {
 public:
  using Remap = std::function<TPLRef<const PLObject>(PLTypeRef)>;
  explicit TPLUniqueRemappingArray(Remap remap) : fRemap(std::move(remap)) {}

  void AppendUnique(PLTypeRef value);
  TPLRef<PLArray> array() const { return fArray; }

 private:
  Remap fRemap;
  TPLMutableArray fArray;
};

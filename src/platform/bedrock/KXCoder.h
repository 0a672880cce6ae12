// A keyed coder: the values of one object by name, on their way into an archive or out of it.
#pragma once

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"

class KXCoder {
 public:
  KXCoder() = default;
  explicit KXCoder(const PLDictionary* values) : fValues(values) {}

  void encode(const PLString* key, PLTypeRef value) {  // null is left out
    if (value) fValues.set(key, value);
  }

  PLTypeRef decode(const PLString* key) const { return fValues.value(key); }  // null when there is none
  template <class T>
  const T* decode(const PLString* key) const {  // null also when it is something else
    return fValues.value<T>(key);
  }

  const PLDictionary& values() const { return fValues; }

 private:
  PLMutableDictionary fValues;
};

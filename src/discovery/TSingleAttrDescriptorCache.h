// The calling thread's last descriptors that have one attribute more than another descriptor: the fonts
// of a text differ mostly by their size.
#pragma once

#include "core/TPerThreadLRUCache.h"
#include "discovery/TDescriptor.h"

struct TSingleAttrDescriptor {
  TPLRef<QLFontDescriptor> source;
  TPLRef<PLString> key;
  TPLRef<const PLObject> value;
  TPLRef<QLFontDescriptor> descriptor;
};

class TSingleAttrDescriptorCache
    : public TPerThreadLRUCache<TSingleAttrDescriptor, ThreadSpecificKey::SingleAttrDescriptorCache, 12> {
 public:
  // Null when it was not made before.
  TPLRef<QLFontDescriptor> CopyDescriptor(const QLFontDescriptor* source, const PLString* key,
                                          PLTypeRef value) const {
    const TSingleAttrDescriptor* known = cache().Find([&](const TSingleAttrDescriptor& entry) {
      return PLEqual(entry.key, key) && PLEqual(entry.value, value) && PLEqual(entry.source, source) &&
             HaveSameGraphicsFont(*entry.source, *source);
    });
    return known ? known->descriptor : nullptr;
  }
  void AddDescriptor(const QLFontDescriptor* source, const PLString* key, PLTypeRef value,
                     const QLFontDescriptor* descriptor) const {
    cache().Add({PLShare(source), PLShare(key), PLShare(PLObjectOf(value)), PLShare(descriptor)});
  }

 private:
  // Equal descriptors may stand for a file before and after it was replaced.
  static bool HaveSameGraphicsFont(const QLFontDescriptor& a, const QLFontDescriptor& b) {
    const TBaseFont *fontOfA = BaseFontOf(&a), *fontOfB = BaseFontOf(&b);
    return fontOfA == fontOfB ||
           (fontOfA && fontOfB && fontOfA->GetGraphicsFont() == fontOfB->GetGraphicsFont());
  }
};

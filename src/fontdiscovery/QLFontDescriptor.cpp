#include <quillet/QLFontDescriptor.h>

// Not built yet: font descriptors for programs.
PLTypeID QLFontDescriptorGetTypeID() { return 0; }
QLFontDescriptorRef QLFontDescriptorCreateWithNameAndSize(PLStringRef, double) { return nullptr; }
QLFontDescriptorRef QLFontDescriptorCreateWithAttributes(PLDictionaryRef) { return nullptr; }

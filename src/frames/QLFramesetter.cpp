// The public functions of framesetters.
#include <quillet/QLFramesetter.h>

#include "frames/TFramesetter.h"

namespace {

template <class T, class... Arguments>
QLFramesetterRef Create(Arguments... arguments) {
  return TPLBase_NEW<QLFramesetterOf<T>>(arguments...).detach();
}

}  // namespace

PLTypeID QLFramesetterGetTypeID() { return TPLTraits<TFramesetter>::kType.identifier(); }

QLFramesetterRef QLFramesetterCreateWithAttributedString(PLAttributedStringRef string) {
  return string ? Create<TFramesetterAttrString>(string) : nullptr;
}

QLFramesetterRef QLFramesetterCreateWithTypesetter(QLTypesetterRef typesetter) {
  return typesetter ? Create<TFramesetterBase>(typesetter) : nullptr;
}

QLFramesetterRef QLFramesetterCreateWithUniCharProvider(QLCharacterProvider provider,
                                                        QLCharacterRelease release, void* refCon) {
  return provider ? Create<TFramesetterUniChar>(provider, release, refCon) : nullptr;
}

QLTypesetterRef QLFramesetterGetTypesetter(QLFramesetterRef framesetter) {
  return framesetter ? framesetter->object.GetTypesetter() : nullptr;
}

QLFrameRef QLFramesetterCreateFrame(QLFramesetterRef framesetter, PLRange range, DRPathRef path,
                                    PLDictionaryRef attributes) {
  const auto resolved = framesetter && path ? framesetter->object.ResolveRange(range) : std::nullopt;
  TFramesetter::Extent extent;
  return resolved ? framesetter->object.CreateFrame(*resolved, path, attributes, extent).detach() : nullptr;
}

DRSize QLFramesetterSuggestFrameSizeWithConstraints(QLFramesetterRef framesetter, PLRange range,
                                                    PLDictionaryRef attributes, DRSize constraints,
                                                    PLRange* fitRange) {
  const auto resolved = framesetter ? framesetter->object.ResolveRange(range) : std::nullopt;
  return resolved ? framesetter->object.SuggestFrameSize(*resolved, attributes, constraints, fitRange)
                  : DRSize();
}

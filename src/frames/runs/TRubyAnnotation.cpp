#include "frames/runs/TRubyAnnotation.h"

#include <bit>

#include "core/Algorithms.h"
#include "core/Containers.h"
#include "platform/bedrock/KXArchivedClass.h"
#include "text/TRun.h"

PL_STRING_CONSTANT(kQLRubyAnnotationSizeFactorAttributeName, "QLRubyAnnotationSizeFactor");
PL_STRING_CONSTANT(kQLRubyAnnotationScaleToFitAttributeName, "QLRubyAnnotationScaleToFit");
PL_STRING_CONSTANT(kQLRubyAnnotationDrawBaseTextAttributeName, "QLRubyAnnotationDrawBaseText");

const TRubyAnnotation& TRubyAnnotation::Of(PLTypeRef value) {
  if (const auto* const annotation = PLCast<QLRubyAnnotation>(value)) return annotation->object;
  static const auto& none = *new TRubyAnnotation;
  return none;
}

void TRubyAnnotation::SetExtrasForTextAttributes() {
  if (!attributes) return;
  sizeFactor = PLDoubleOf(attributes->value(kQLRubyAnnotationSizeFactorAttributeName)).value_or(sizeFactor);
  if (PLTypeRef value = attributes->value(kQLRubyAnnotationScaleToFitAttributeName))
    scaleToFit = PLIsTrue(value);
  if (PLTypeRef value = attributes->value(kQLRubyAnnotationDrawBaseTextAttributeName))
    drawBaseText = PLIsTrue(value);
}

uint64_t TRubyAnnotation::Hash() const {
  size_t hash = STL::hash_val(uint8_t(alignment), uint8_t(overhang),
                              sizeFactor == 0 ? 0 : std::bit_cast<uint64_t>(sizeFactor));
  for (const PLString* text : texts)
    if (text) STL::hash_combine(hash, text->hash());
  if (attributedString || attributes)
    STL::hash_combine(hash, uint8_t(position),
                      attributedString ? attributedString->hash() : attributes->hash());
  return hash;
}

// --- Archives, which hold only what QLRubyAnnotationCreate takes

namespace {

std::array<const PLString*, kQLRubyPositionCount> RubyTextKeys() {
  return {PLSTR("TextBefore"), PLSTR("TextAfter"), PLSTR("TextInterCharacter"), PLSTR("TextInline")};
}

void EncodeRubyAnnotation(PLTypeRef object, KXCoder& coder) {
  const TRubyAnnotation& annotation = TRubyAnnotation::Of(object);
  coder.encode(PLSTR("Alignment"), TPLNumber(int(annotation.alignment)));
  coder.encode(PLSTR("Overhang"), TPLNumber(int(annotation.overhang)));
  coder.encode(PLSTR("SizeFactor"), TPLNumber(float(annotation.sizeFactor)));
  for (size_t i = 0; i < annotation.texts.size(); ++i) coder.encode(RubyTextKeys()[i], annotation.texts[i]);
}

TPLRef<const PLObject> DecodeRubyAnnotation(const KXCoder& coder) {
  const auto byte = [&](const PLString* key) { return uint8_t(PLIntegerOf(coder.decode(key)).value_or(0)); };
  auto texts = RubyTextKeys();
  for (const PLString*& text : texts) text = coder.decode<PLString>(text);
  return PLAdopt(QLRubyAnnotationCreate(
      QLRubyAlignment(byte(PLSTR("Alignment"))), QLRubyOverhang(byte(PLSTR("Overhang"))),
      float(PLDoubleOf(coder.decode(PLSTR("SizeFactor"))).value_or(0)), texts.data()));
}

QLRubyAnnotationRef CreateRubyAnnotation(TRubyAnnotation annotation) {
  QLRubyAnnotationGetTypeID();
  return TPLBase_NEW<QLRubyAnnotation>(std::move(annotation)).detach();
}

}  // namespace

// --- Public functions

PLTypeID QLRubyAnnotationGetTypeID() {
  static const PLTypeID identifier = [] {
    KXRegisterArchivedClass(
        {"KXRubyAnnotation", &QLRubyAnnotation::kType, EncodeRubyAnnotation, DecodeRubyAnnotation});
    return QLRubyAnnotation::kType.identifier();
  }();
  return identifier;
}

QLRubyAnnotationRef QLRubyAnnotationCreate(QLRubyAlignment alignment, QLRubyOverhang overhang,
                                           double sizeFactor, const PLStringRef texts[kQLRubyPositionCount]) {
  TRubyAnnotation annotation{alignment, overhang, sizeFactor};
  for (size_t i = 0; texts && i < annotation.texts.size(); ++i) annotation.texts[i].Retain(texts[i]);
  return CreateRubyAnnotation(std::move(annotation));
}

QLRubyAnnotationRef QLRubyAnnotationCreateWithAttributes(QLRubyAlignment alignment, QLRubyOverhang overhang,
                                                         QLRubyPosition position, PLStringRef string,
                                                         PLDictionaryRef attributes) {
  TRubyAnnotation annotation{
      .alignment = alignment, .overhang = overhang, .position = position, .attributes = PLShare(attributes)};
  if (size_t(position) < annotation.texts.size()) annotation.texts[size_t(position)].Retain(string);
  annotation.SetExtrasForTextAttributes();
  return CreateRubyAnnotation(std::move(annotation));
}

QLRubyAnnotationRef QLRubyAnnotationCreateWithAttributedString(QLRubyAlignment alignment,
                                                               QLRubyOverhang overhang,
                                                               QLRubyPosition position,
                                                               PLAttributedStringRef string) {
  TRubyAnnotation annotation{.alignment = alignment,
                             .overhang = overhang,
                             .position = position,
                             .attributedString = PLShare(string)};
  if (string && string->length() > 0) annotation.attributes.Retain(string->attributesAt(0));
  annotation.SetExtrasForTextAttributes();
  return CreateRubyAnnotation(std::move(annotation));
}

QLRubyAnnotationRef QLRubyAnnotationCreateCopy(QLRubyAnnotationRef annotation) {
  return annotation ? CreateRubyAnnotation(annotation->object) : nullptr;
}

QLRubyAlignment QLRubyAnnotationGetAlignment(QLRubyAnnotationRef annotation) {
  return annotation ? annotation->object.alignment : QLRubyAlignment::Invalid;
}

QLRubyOverhang QLRubyAnnotationGetOverhang(QLRubyAnnotationRef annotation) {
  return annotation ? annotation->object.overhang : QLRubyOverhang::Invalid;
}

double QLRubyAnnotationGetSizeFactor(QLRubyAnnotationRef annotation) {
  return annotation ? annotation->object.sizeFactor : 0;
}

PLStringRef QLRubyAnnotationGetTextForPosition(QLRubyAnnotationRef annotation, QLRubyPosition position) {
  return annotation ? annotation->object.TextFor(position) : nullptr;
}

QLLineRef QLRunCopyRubyAnnotationLineForPosition(QLRunRef run, QLRubyPosition position) {
  return run ? run->run().CopyRubyAnnotationLineForPosition(position) : nullptr;
}

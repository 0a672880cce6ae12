/*
 * Makes the platter objects of encapsulated text, gives access to their properties, and teaches
 * archives to store them. The encoders and decoders are paired by key, so a key must be the same
 * on both sides. Colours are archived as objects of their own, which is why registration covers
 * both classes. Reads and changes go through the object's locked Get() and Set().
 */
#include "platform/bedrock/KXTextEncapsulation.h"

#include <mutex>

#include "platform/bedrock/KXArchivedClass.h"
#include "platform/plinth/PLNumber.h"

namespace {

void EncodeColor(PLTypeRef object, KXCoder& coder) {
  const DRColor& color = *PLCast<DRColor>(object);
  coder.encode(PLSTR("Red"), PLNumber::Make(color.red));
  coder.encode(PLSTR("Green"), PLNumber::Make(color.green));
  coder.encode(PLSTR("Blue"), PLNumber::Make(color.blue));
  coder.encode(PLSTR("Alpha"), PLNumber::Make(color.alpha));
}

TPLRef<const PLObject> DecodeColor(const KXCoder& coder) {
  // A missing component, or one that is no number, becomes 0, so an archive without "Alpha" gives
  // a fully transparent colour.
  const auto real = [&](const PLString* key) { return PLDoubleOf(coder.decode(key)).value_or(0); };
  return PLMake<DRColor>(real(PLSTR("Red")), real(PLSTR("Green")), real(PLSTR("Blue")), real(PLSTR("Alpha")));
}

void EncodeEncapsulation(PLTypeRef object, KXCoder& coder) {
  // Get() returns a copy made under the lock, together with a reference to the colour. Another
  // thread may call Set() meanwhile: what is written here still belongs to one state, and the
  // colour stays alive until it is encoded.
  const auto [properties, color] = PLCast<KXTextEncapsulation>(object)->Get();
  coder.encode(PLSTR("Scale"), PLNumber::Make(properties.scale));
  coder.encode(PLSTR("PlatterSize"), PLNumber::Make(properties.platterSize));
  coder.encode(PLSTR("Shape"), PLNumber::Make(properties.shape));
  coder.encode(PLSTR("Style"), PLNumber::Make(properties.style));
  coder.encode(PLSTR("LineWeight"), PLNumber::Make(properties.lineWeight));
  coder.encode(PLSTR("MinimumWidth"), PLNumber::Make(properties.minimumWidth));
  coder.encode(PLSTR("Color"), color);
}

TPLRef<const PLObject> DecodeEncapsulation(const KXCoder& coder) {
  const auto integer = [&](const PLString* key) { return PLIntegerOf(coder.decode(key)).value_or(0); };
  const auto real = [&](const PLString* key) { return PLDoubleOf(coder.decode(key)).value_or(0); };
  // The create function returns a reference that its caller owns, so it is adopted here rather
  // than retained once more. The values are given by position and must follow the order of the
  // struct's fields. Absent numbers become 0.
  return PLAdopt(
      KXTextEncapsulationCreate({integer(PLSTR("Scale")), integer(PLSTR("PlatterSize")),
                                 integer(PLSTR("Shape")), integer(PLSTR("Style")), real(PLSTR("LineWeight")),
                                 real(PLSTR("MinimumWidth")), coder.decode<DRColor>(PLSTR("Color"))}));
}

}  // namespace

void KXTextEncapsulation::RegisterArchivedClass() {
  static constinit std::once_flag once;
  // Every creation comes through here, from whatever thread. call_once registers the two classes a
  // single time and makes other threads wait until that is done.
  std::call_once(once, [] {
    KXRegisterArchivedClass({"KXColor", &DRColor::kType, EncodeColor, DecodeColor});
    KXRegisterArchivedClass({"KXTextEncapsulation", &kType, EncodeEncapsulation, DecodeEncapsulation});
  });
}

KXTextEncapsulationRef KXTextEncapsulationCreate(const KXTextEncapsulationProperties& properties) {
  KXTextEncapsulation::RegisterArchivedClass();
  return PLMake<KXTextEncapsulation>(properties).detach();
}

KXTextEncapsulationProperties KXTextEncapsulationGetProperties(KXTextEncapsulationRef encapsulation) {
  return encapsulation ? encapsulation->Get().properties : KXTextEncapsulationProperties();
}

// The handle stays the same and its content is replaced as a whole, so everyone who holds this
// object sees the new properties. A null handle is ignored.
void KXTextEncapsulationSetProperties(KXTextEncapsulationRef encapsulation,
                                      const KXTextEncapsulationProperties& properties) {
  if (encapsulation) encapsulation->Set(properties);
}

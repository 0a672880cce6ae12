#include "text/TTextTab.h"

#include "platform/plinth/PLFormat.h"

PL_STRING_CONSTANT(kQLTabColumnTerminatorsAttributeName, "KXTabColumnTerminatorsAttributeName");

bool TNativeTextTab::operator==(const TNativeTextTab& other) const {
  return location == other.location && alignment == other.alignment && PLEqual(options, other.options);
}

TPLRef<PLString> TNativeTextTab::DebugDescription() const {
  static constexpr char kLetters[] = "LRCJN";
  const auto text = PLFormat("%g%c", location, kLetters[size_t(alignment)]);
  return options && options->count() ? PLFormat("%@%@", text.get(), options.get()) : text;
}

void TTextTab::SetTabRef(PLTypeRef tab) {
  *this = {};
  if (const auto* native = PLCast<QLTextTab>(tab))
    *this = {native->object.location, native->object.alignment, native->object.options};
}

// --- Public functions

PLTypeID QLTextTabGetTypeID() { return QLTextTab::kType.identifier(); }

QLTextTabRef QLTextTabCreate(QLTextAlignment alignment, double location, PLDictionaryRef options) {
  if (alignment > QLTextAlignment::Natural) return nullptr;
  return TPLBase_NEW<QLTextTab>(location, alignment, PLShare(options)).detach();
}

static TTextTab ViewOf(PLTypeRef tab) {
  TTextTab view;
  view.SetTabRef(tab);
  return view;
}
QLTextAlignment QLTextTabGetAlignment(QLTextTabRef tab) { return ViewOf(tab).alignment; }
double QLTextTabGetLocation(QLTextTabRef tab) { return ViewOf(tab).location; }
PLDictionaryRef QLTextTabGetOptions(QLTextTabRef tab) { return ViewOf(tab).options; }

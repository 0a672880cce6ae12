// The colours of text, and attribute overrides for drawing.
#include "platform/tracery/DRColor.h"
#include "text/StringAttributes.h"
#include "text/TAttributes.h"

namespace {

// Values of another kind count as none. The null object stands for the colour of the drawing context, and
// removes one among overrides.
PLTypeRef FirstColor(const PLDictionary* attributes, PLStringRef ownName, PLStringRef otherName,
                     const PLString** key = nullptr) {
  // The first name has precedence, but only with a usable value: if it holds something that is
  // neither a colour nor the null object, the second name still gets its turn.
  for (const PLString* name : {ownName, otherName}) {
    const PLTypeRef value = attributes->value(name);
    if (value != kPLNull && !PLCast<DRColor>(value)) continue;
    // Written only when a value is found. Callers that use one variable for several searches may
    // read it only after a result that isn't null.
    if (key) *key = name;
    return value;
  }
  return nullptr;
}

}  // namespace

PLTypeRef TAttributes::GetForegroundColor(const PLDictionary* attributes) {
  return FirstColor(attributes, kQLForegroundColorAttributeName, kKXColorAttributeName);
}
PLTypeRef TAttributes::GetBackgroundColor(const PLDictionary* attributes, const PLString** key) {
  return FirstColor(attributes, kQLBackgroundColorAttributeName, kKXBackgroundColorAttributeName, key);
}
PLTypeRef TAttributes::GetStrokeColor(const PLDictionary* attributes, const PLString** key) {
  return FirstColor(attributes, kQLStrokeColorAttributeName, kKXStrokeColorAttributeName, key);
}

// The order must follow QLLineDecorationType, whose values index this table as well as
// decorationStyles. The entries hold the addresses of the names rather than the names, since only
// addresses are constants that constinit accepts.
constinit const TAttributes::Decoration TAttributes::kDecorations[] = {
    {&kQLUnderlineStyleAttributeName, &kQLUnderlineColorAttributeName, &kKXUnderlineColorAttributeName,
     kHasUnderline},
    {&kQLStrikethroughStyleAttributeName, &kQLStrikethroughColorAttributeName,
     &kKXStrikethroughColorAttributeName, kHasStrikethrough}};

PLTypeRef TAttributes::GetDecorationColor(const Decoration& decoration, const PLDictionary* attributes,
                                          const PLString** key) {
  return FirstColor(attributes, *decoration.color, *decoration.otherColor, key);
}
// The null object stands for the colour of the drawing context.
PLTypeRef TAttributes::GetDecorationColor(QLLineDecorationType type) const {
  // This flag goes before everything else, even a colour that the decoration has of its own.
  if (drawing & kForegroundFromContext) return kPLNull;
  PLTypeRef color = GetDecorationColor(kDecorations[size_t(type)], fDictionary);
  // A decoration without a colour takes that of the text, which may be null or the null object.
  return color ? color : foregroundColor.get();
}

namespace {

// A copy of the dictionary that is made with the first change. The null object removes an entry.
class ChangedDictionary {
 public:
  // Keeps a reference to the caller's own pointer, which the first Set redirects to the copy.
  // Others who hold the former dictionary don't see the changes.
  explicit ChangedDictionary(TPLRef<PLDictionary>& dictionary) : fDictionary(dictionary) {}

  void Set(const PLString* key, PLTypeRef value) {
    if (!fCopy) {
      fCopy = PLMake<PLMutableDictionary>(fDictionary.get());
      // From here on both pointers name the same object, so later calls change the copy in place
      // and need no further assignment.
      fDictionary = fCopy;
    }
    if (value == kPLNull) {
      fCopy->remove(key);
    } else {
      fCopy->set(key, value);
    }
  }

 private:
  TPLRef<PLDictionary>& fDictionary;
  TPLRef<PLMutableDictionary> fCopy;
};

template <class Flags, class Flag>
void SetFlag(Flags& flags, Flag flag, bool on) {
  // The operators widen small flag types to int, hence the cast back.
  flags = Flags(on ? flags | flag : flags & ~flag);
}

}  // namespace

// Foreground colour and shadow live in members and leave the dictionary alone. The other overrides
// are written to the dictionary, from which their values are read when drawing, and where there is
// a flag or a member for them it is changed in the same step, so that the two agree.
void TAttributes::ApplyOverrides(const PLDictionary* overrides) {
  ChangedDictionary dictionary(fDictionary);
  const PLString* key = nullptr;

  if (PLTypeRef color = GetForegroundColor(overrides)) {
    // Here the null object empties the member and clears the flag, whereas the attribute handler
    // keeps it as a colour.
    foregroundColor.Retain(color == kPLNull ? nullptr : PLObjectOf(color));
    SetFlag(drawing, kHasForegroundColor, foregroundColor);
  }
  if (PLTypeRef value = overrides->value(kKXShadowAttributeName)) {
    shadow.Retain(value == kPLNull ? nullptr : PLObjectOf(value));
    SetFlag(drawing, kHasShadow, shadow);
  }

  for (const Decoration& changed : kDecorations) {
    if (PLTypeRef color = GetDecorationColor(changed, overrides, &key)) dictionary.Set(key, color);
    PLTypeRef value = overrides->value(*changed.style);
    // The null object counts as style 0. On a run with an underline, null stores 0 and clears the
    // flag, 0x0100 is stored but leaves the flag, and 1 is stored and sets it.
    const auto style = value == kPLNull ? std::optional<int64_t>(0) : PLIntegerOfText(value);
    if (!style) continue;
    // The index comes from the address of the entry, so the loop has to go by reference; a copy
    // would lie outside the table.
    EnsureRareData().decorationStyles[&changed - kDecorations] = int32_t(*style);
    // A style without a weight leaves a decoration that is there as it is.
    if (value == kPLNull || (*style & 0xFF)) SetFlag(decoration, changed.flag, value != kPLNull);
  }

  if (PLTypeRef color = GetBackgroundColor(overrides, &key)) {
    dictionary.Set(key, color);
    SetFlag(decoration, kHasBackgroundColor, color != kPLNull);
  }
  // A width that is neither a number nor the null object changes nothing.
  if (PLTypeRef width = overrides->value(kQLStrokeWidthAttributeName); width == kPLNull || NumberOf(width)) {
    dictionary.Set(kQLStrokeWidthAttributeName, width);
    SetFlag(drawing, kHasStrokeWidth, width != kPLNull);
  }
  if (PLTypeRef color = GetStrokeColor(overrides, &key)) dictionary.Set(key, color);
  if (PLTypeRef effects = overrides->value(kKXTextEffectsContextAttributeName)) {
    dictionary.Set(kKXTextEffectsContextAttributeName, effects);
    // Kept in two places, the dictionary and rareData, and the null object has to clear both.
    EnsureRareData().textEffects = effects == kPLNull ? nullptr : PLObjectOf(effects);
  }
}

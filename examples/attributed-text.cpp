// Marks words of a text with an attribute, as programs do for the library, and reads the stretches back.
#include <quillet/Quillet.h>

#include <cstdio>

int main() {
  const auto string = PLAdopt(PLStringCreateWithUTF8("Read this twice."));
  const auto emphasis = PLAdopt(PLStringCreateWithUTF8("emphasis"));
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, nullptr));
  PLAttributedStringSetAttribute(text, {5, 4}, emphasis, kPLBooleanTrue);

  PLRange stretch;
  for (PLIndex i = 0; i < PLAttributedStringGetLength(text); i = stretch.end()) {
    const bool isStrong = PLAttributedStringGetAttribute(text, i, emphasis) == kPLBooleanTrue;
    PLAttributedStringGetAttributes(text, i, &stretch);
    std::printf("%ld characters%s\n", stretch.length, isStrong ? " with emphasis" : "");
  }
}

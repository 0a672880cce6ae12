// Prints the style name of a bold font in the user's language, which takes the library's resources.
#include <quillet/Quillet.h>

#include <cstdio>

int main() {
  const auto font =
      PLAdopt(QLFontCreateWithName(PLAdopt(PLStringCreateWithUTF8("DejaVuSans-Bold")), 12, nullptr));
  char name[100];
  PLStringGetUTF8(PLAdopt(QLFontCopyLocalizedName(font, kQLFontStyleNameKey, nullptr)), name, sizeof name);
  std::puts(name);
}

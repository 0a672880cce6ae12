// Attribute sets: each stretch of a text has one, and so has each run.
#include <quillet/QLParagraphStyle.h>

#include "Bench.h"
#include "text/StringAttributes.h"
#include "text/TAttributes.h"
#include "platform/plinth/PLNumber.h"

int main() {
  constexpr long kSets = 100;
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSans"), 12, nullptr));
  const auto style = PLAdopt(QLParagraphStyleCreate(nullptr, 0));
  const auto usual = PLDictionary::Make({{kQLFontAttributeName, font},
                                         {kQLForegroundColorAttributeName, PLSTR("red")},
                                         {kQLParagraphStyleAttributeName, style},
                                         {kQLKernAttributeName, PLNumber::Make(0.5).get()},
                                         {kQLLanguageAttributeName, PLSTR("sr-Latn")}});
  const auto plain = PLDictionary::Make({{kQLFontAttributeName, font}});
  const auto tracked = PLDictionary::Make(
      {{kQLFontAttributeName, font}, {kQLTrackingAttributeName, PLNumber::Make(2.0).get()}});
  const auto vertical =
      PLDictionary::Make({{kQLFontAttributeName, font}, {kQLVerticalFormsAttributeName, kPLBooleanTrue}});

  const auto parse = [](const PLDictionary* dictionary) {
    return [dictionary] {
      for (long i = 0; i < kSets; ++i) Use(TAttributes(dictionary, nullptr, {}, false));
    };
  };
  Measure("attribute sets with a font", kSets, parse(plain));
  Measure("attribute sets with five attributes", kSets, parse(usual));
  Measure("attribute sets of tracked text, whose font has no ligatures", kSets, parse(tracked));
  Measure("attribute sets of vertical text", kSets, parse(vertical));
  const TAttributes set(usual, nullptr, {}, false);
  Measure("copies of an attribute set", kSets, [&] {
    for (long i = 0; i < kSets; ++i) Use(TAttributes(set));
  });
}

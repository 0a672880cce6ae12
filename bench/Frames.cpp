// Frames from the attributed string to the place of the last line.
#include <plinth/PLContainers.h>
#include <quillet/QLFramesetter.h>
#include <quillet/QLParagraphStyle.h>
#include <quillet/QLStringAttributes.h>
#include <quillet/QLSystemFont.h>

#include <fstream>
#include <iterator>
#include <string>

#include "Bench.h"
#include "platform/plinth/PLAttributedString.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLUnicode.h"

namespace {

// The text again and again until it has that length.
TPLRef<PLString> TextOf(const char* path, size_t length) {
  std::ifstream file(path);
  std::u16string text;
  PLDecodeUTF8(std::string(std::istreambuf_iterator<char>(file), {}), text);
  const size_t all = text.size();
  while (text.size() < length) text += text.substr(0, all);
  return PLString::Make(text);
}

DRPoint FillFrame(const PLAttributedString* text, const DRPath* path) {
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, {}, path, nullptr));
  const PLIndex last = PLArrayGetCount(QLFrameGetLines(frame)) - 1;
  DRPoint origin;
  QLFrameGetLineOrigins(frame, {last, 1}, &origin);
  return origin;
}

}  // namespace

int main() {
  constexpr size_t kLength = 20'000;
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSans"), 12, nullptr));
  const auto attributes = PLDictionary::Make({{kQLFontAttributeName, font}});
  const auto alignment = QLTextAlignment::Justified;
  const QLParagraphStyleSetting setting{QLParagraphStyleSpecifier::Alignment, sizeof alignment, &alignment};
  const auto style = PLAdopt(QLParagraphStyleCreate(&setting, 1));
  const auto ofJustified =
      PLDictionary::Make({{kQLFontAttributeName, font}, {kQLParagraphStyleAttributeName, style}});
  const auto ofTracked = PLDictionary::Make(
      {{kQLFontAttributeName, font}, {kQLTrackingAttributeName, PLNumber::Make(1.0).get()}});
  const auto column = PLAdopt(DRPathCreateWithRect({{0, 0}, {500, 1e6}}, nullptr));
  const auto page = PLAdopt(DRPathCreateWithEllipseInRect({{0, 0}, {500, 6000}}, nullptr));
  const struct {
    const char* path;
    const char* name;
  } texts[] = {{BENCH_TEXTS "/latin.txt", "Latin"}, {BENCH_TEXTS "/arabic.txt", "Arabic"}};
  for (const auto& [path, name] : texts) {
    const auto string = TextOf(path, kLength);
    const auto text = PLMake<PLAttributedString>(string.get(), attributes.get());
    const std::string of = std::string("characters of ") + name + " text ";
    Measure((of + "in a column").c_str(), string->length(), [&] { Use(FillFrame(text, column)); });
    Measure((of + "in an ellipse").c_str(), string->length(), [&] { Use(FillFrame(text, page)); });
    for (const auto& [how, spacing] : {std::pair("justified", ofJustified), {"tracked", ofTracked}}) {
      const auto spaced = PLMake<PLAttributedString>(string.get(), spacing.get());
      Measure((of + "in a column, " + how).c_str(), string->length(),
              [&] { Use(FillFrame(spaced, column)); });
    }
  }

  // A character must cost the same however long its text is.
  const struct {
    const char* path;
    const char* name;
    const char* font;
  } scripts[] = {{BENCH_TEXTS "/hindi.txt", "Hindi", "NotoSansDevanagari-Regular"},
                 {BENCH_TEXTS "/tamil.txt", "Tamil", "NotoSansTamil-Regular"},
                 {BENCH_TEXTS "/japanese.txt", "Japanese", "NotoSansCJKjp-Regular"},
                 {BENCH_TEXTS "/japanese.txt", "Japanese interface", nullptr},
                 {BENCH_TEXTS "/thai.txt", "Thai", "NotoSansThai-Regular"},
                 {BENCH_TEXTS "/persian.txt", "Nastaliq", "NotoNastaliqUrdu-Regular"}};
  for (const auto& [path, name, fontName] : scripts) {
    const auto ownFont = PLAdopt(fontName ? QLFontCreateWithName(PLString::MakeASCII(fontName), 12, nullptr)
                                          : QLFontCreateUIFontForLanguage(kQLUIFontSystem, 12, nullptr));
    const auto inOwnFont = PLDictionary::Make({{kQLFontAttributeName, ownFont}});
    const std::string of = std::string("characters of ") + name + " text in a ";
    const auto text = PLMake<PLAttributedString>(TextOf(path, kLength).get(), inOwnFont.get());
    Measure((of + "column").c_str(), text->length(), [&] { Use(FillFrame(text, column)); });
    const auto longText = PLMake<PLAttributedString>(TextOf(path, 8 * kLength).get(), inOwnFont.get());
    MeasureFirst((of + "long column").c_str(), longText->length(), [&] { Use(FillFrame(longText, column)); });
  }
}

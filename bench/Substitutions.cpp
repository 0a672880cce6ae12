// Ligatures and composed letters of plain Latin text, in glyphs that are there already.
#include <fstream>
#include <vector>

#include "Bench.h"
#include "platform/plinth/PLURL.h"
#include "text/glue/TRunGlue.h"
#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"

namespace {

// Each byte of a line becomes one UTF-16 unit and each line end a space, which fits ASCII text
// only. The file has to hold at least `length` characters, since the face is asked for that many.
std::vector<uint16_t> LatinGlyphs(const TBaseFont& face, size_t length) {
  std::ifstream file(BENCH_TEXTS "/latin.txt");
  std::u16string text;
  for (std::string line; text.size() < length && std::getline(file, line); text += u' ')
    text.append(line.begin(), line.end());
  std::vector<uint16_t> glyphs(length);
  face.GetGlyphsForCharacters(text.data(), glyphs.data(), long(length));
  return glyphs;
}

}  // namespace

int main() {
  const auto url = PLURL::MakeWithPath("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const auto face = PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
  const auto font =
      TPLBase_NEW<QLFont>(TPLBase_NEW<QLFontDescriptor>(face.get()).get(), 12.0, nullptr, nullptr);
  const OTL::GDEF gdef(TableView(face->GetCommonTable(Tag("GDEF"))));
  const OTL::GSUB gsub({.face = face.get()}, TableView(face->GetCommonTable(Tag("GSUB"))), gdef, Tag("latn"),
                       0);

  // Both sizes run the same lambda. The length is also the count given to Measure, so that the two
  // results can be compared character by character.
  for (const long length : {80L, 10'000L}) {
    const auto original = LatinGlyphs(*face, size_t(length));
    std::vector<uint16_t> glyphs;
    std::vector<DRSize> advances(original.size());
    const std::string what = "characters in a text of " + std::to_string(length);
    const auto substitute = [&] {
      // The lookups replace glyphs in place, so each pass has to start from the untouched ones;
      // otherwise the second would find its ligatures formed already. The copy comes before the
      // view, which holds a pointer into this vector.
      glyphs = original;
      TRunGlue view(font, glyphs.data(), advances.data(), length, 0, nullptr, nullptr);
      OTL::PresentGlyphs coverage;
      view.DetermineCoverage(&coverage);
      OTL::GlyphLookups plan;
      plan.SetLookupsInRange(gsub.LookupsOf({Tag("ccmp"), Tag("liga")}), {0, -1});
      SyncState sync;
      gsub.ApplyLookups(view, 1, plan, sync);
      Use(sync);
    };
    Measure(what.c_str(), length, substitute);
  }
}

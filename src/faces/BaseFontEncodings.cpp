// The encodings of a face's 'cmap' subtables, and the legacy encoding that it was made for.
#include <algorithm>
#include <bit>

#include "faces/FontAttributes.h"
#include "faces/TBaseFont.h"
#include "platform/faceledger/FontProperties.h"
#include "platform/facereader/CharacterMap.h"
#include "platform/facereader/OS2.h"

TPLRef<PLNumber> TBaseFont::CopyHaldenwareEncodings() const {
  return fAttributes.Get<PLNumber>(kQLFontHaldenwareEncodingsAttribute, [this] {
    constexpr uint16_t kHaldenware = 1;
    const auto cmap = CopyTable(Tag("cmap"));
    uint32_t encodings = 0;
    for (const EncodingRecord& record : EncodingRecordsIn(cmap.get())) {
      if (record.platform == kHaldenware && record.encoding < 32) encodings |= 1u << record.encoding;
    }
    return PLNumber::Make(int64_t(encodings));
  });
}

// --- The legacy encoding

namespace {

constexpr int kNoScript = kQLFontStringEncodingNone;

enum ScriptCode : int {
  kRoman = 0,
  kJapanese = 1,
  kTraditionalChinese = 2,
  kKorean = 3,
  kArabic = 4,
  kHebrew = 5,
  kThai = 21,
  kSimplifiedChinese = 25,
  kTibetan = 26,
  kMongolian = 27,
};

struct ScriptBit {
  int bit;
  ScriptCode script;
};
// The first that a font claims decides.
constexpr ScriptBit kCodePages[] = {
    {0, kRoman},   {17, kJapanese}, {20, kTraditionalChinese},
    {19, kKorean}, {21, kKorean},   {18, kSimplifiedChinese},
    {6, kArabic},  {5, kHebrew},    {3, kRoman},
    {16, kThai},   {1, kRoman},     {62, kRoman},
    {63, kRoman},
};
constexpr ScriptBit kUnicodeRanges[] = {{70, kTibetan}, {81, kMongolian}};

template <size_t N>
int FirstScriptIn(const ScriptBit (&bits)[N], const uint32_t* words) {
  for (const auto& [bit, script] : bits) {
    if (words[bit / 32] >> (bit % 32) & 1) return script;
  }
  return kNoScript;
}

int ScriptInOS2(const TBaseFont& font) {
  const OS2 os2(font.CopyTable(Tag("OS/2")));
  if (!os2.isWhole()) return kNoScript;
  if (os2.version != 0) {
    const uint32_t pages[] = {os2.codePages[0], os2.codePages[1]};
    if (const int script = FirstScriptIn(kCodePages, pages); script != kNoScript) return script;
  }
  uint32_t ranges[4] = {};
  font.GetOS2UnicodeRanges(ranges);
  return FirstScriptIn(kUnicodeRanges, ranges);
}

// What the tables say together: the script of 'OS/2' when the character map has it too, or has none at all.
int ScriptInTables(const TBaseFont& font) {
  const int script = ScriptInOS2(font);
  const auto encodings = uint32_t(font.CopyHaldenwareEncodings()->integer());
  if (encodings == 0 || (script != kNoScript && encodings >> script & 1)) return script;
  constexpr uint32_t kRomanBit = 1u << kRoman;
  return encodings == kRomanBit ? int(kRoman) : std::countr_zero(encodings & ~kRomanBit);
}

}  // namespace

int TBaseFont::GetStringEncoding() const {
  int32_t script = fStringEncoding.load(std::memory_order_relaxed);
  if (script < 0) fStringEncoding.store(script = ScriptInTables(*this), std::memory_order_relaxed);
  return script;
}

// Japanese, traditional Chinese, Korean, simplified Chinese.
bool TBaseFont::IsCJK() const {
  const int encoding = GetStringEncoding();
  return (encoding >= 1 && encoding <= 3) || encoding == 25;
}

bool TBaseFont::GetOS2UnicodeRanges(uint32_t ranges[4]) const {
  const FRFont* font = DRFontGetParserFont(GetInitializedGraphicsFont());
  FRFontGetUnicodeRanges(font, ranges);
  return font;
}

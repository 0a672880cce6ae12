// The encodings of a face's character map, and the old one that it was made for.
#include <algorithm>
#include <array>

#include "fontdiscovery/FontAttributes.h"
#include "fonts/face/OS2.h"
#include "fonts/face/TBaseFont.h"
#include "platform/faceledger/FontProperties.h"

namespace {

struct EncodingRecord {  // of the 'cmap' table
  BE16 platform;
  BE16 encoding;
  BE32 offset;
};
static_assert(sizeof(EncodingRecord) == 8);

Array<EncodingRecord> EncodingRecordsIn(TableView cmap) {
  return cmap.arrayThatFits<EncodingRecord>(4, cmap.u16(2));
}

// How well a subtable serves for Unicode text; 0 is best.
constexpr int kNotUnicode = 6;
int UnicodeClassOf(const EncodingRecord& record) {
  constexpr uint16_t kUnicode = 0, kWindows = 3;
  const uint16_t encoding = record.encoding;
  if (record.platform == kWindows) return encoding == 10 ? 0 : encoding == 1 ? 2 : kNotUnicode;
  if (record.platform != kUnicode || encoding == 5 || encoding == 6) return kNotUnicode;
  return encoding >= 3 ? 1 : 5 - encoding;
}

}  // namespace

int TBaseFont::GetUnicodeEncoding() const {
  if (const int known = fUnicodeEncoding.load(std::memory_order_relaxed)) return known;
  const auto cmap = CopyTable(Tag("cmap"));
  const auto records = EncodingRecordsIn(cmap.get());
  int best = kNotUnicode, encoding = 0;
  for (size_t i = 0; i < records.size(); ++i) {
    const int unicodeClass = UnicodeClassOf(records[i]);
    if (unicodeClass == kNotUnicode || unicodeClass > best) continue;
    best = unicodeClass;
    encoding = int(i) + 1;
  }
  fUnicodeEncoding.store(encoding, std::memory_order_relaxed);
  return encoding;
}

TPLRef<PLNumber> TBaseFont::CopyHaldenwareEncodings() const {
  if (const auto known = CopyAttributeInternal(kQLFontHaldenwareEncodingsAttribute))
    return PLShare(PLCast<PLNumber>(known));
  constexpr uint16_t kMacintosh = 1;
  const auto cmap = CopyTable(Tag("cmap"));
  uint32_t encodings = 0;
  for (const EncodingRecord& record : EncodingRecordsIn(cmap.get())) {
    if (record.platform == kMacintosh && record.encoding < 32) encodings |= 1u << record.encoding;
  }
  const auto number = PLNumber::Make(int64_t(encodings));
  SetAttributeInternal(number, kQLFontHaldenwareEncodingsAttribute);
  return number;
}

// --- The old encoding

namespace {

constexpr int kNoScript = 0x100;

enum ScriptCode : int {
  kRoman,
  kJapanese,
  kTraditionalChinese,
  kKorean,
  kArabic,
  kHebrew,
  kGreek,
  kCyrillic,
  kDevanagari = 9,
  kGurmukhi,
  kGujarati,
  kOriya,
  kBengali,
  kTamil,
  kTelugu,
  kKannada,
  kMalayalam,
  kSinhalese,
  kBurmese,
  kKhmer,
  kThai,
  kLaotian,
  kGeorgian,
  kArmenian,
  kSimplifiedChinese,
  kTibetan,
  kMongolian,
  kGeez,
  kSlavic,
  kVietnamese,
};

// As the font parser's metadata spell them.
constexpr std::pair<std::u16string_view, ScriptCode> kScriptNames[] = {
    {u"Latin", kRoman},
    {u"Japanese", kJapanese},
    {u"Chinese-Traditional", kTraditionalChinese},
    {u"Korean", kKorean},
    {u"Arabic", kArabic},
    {u"Hebrew", kHebrew},
    {u"Greek", kGreek},
    {u"Cyrillic", kCyrillic},
    {u"Devanagari", kDevanagari},
    {u"Gurmikhi", kGurmukhi},
    {u"Gujarati", kGujarati},
    {u"Oriya", kOriya},
    {u"Bengali", kBengali},
    {u"Tamil", kTamil},
    {u"Telugu", kTelugu},
    {u"Kannada", kKannada},
    {u"Malayalam", kMalayalam},
    {u"Sinhalese", kSinhalese},
    {u"Burmese", kBurmese},
    {u"Khmer", kKhmer},
    {u"Thai", kThai},
    {u"Laotian", kLaotian},
    {u"Georgian", kGeorgian},
    {u"Armenian", kArmenian},
    {u"Chinese-Simplified", kSimplifiedChinese},
    {u"Tibetan", kTibetan},
    {u"Mongolian", kMongolian},
    {u"Geez", kGeez},
    {u"Slavic", kSlavic},
    {u"Vietnamese", kVietnamese},
    {u"Sindhi", kArabic},
};

int ScriptInMetadata(const PLDictionary* metadata) {
  const auto* name =
      metadata ? metadata->value<PLString>(PLSTR("MTD_Typeface_Repertoire_PrimaryScript")) : nullptr;
  if (!name) return kNoScript;
  for (const auto& [known, script] : kScriptNames) {
    if (name->view() == known) return script;
  }
  return kNoScript;
}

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
  constexpr size_t kCodePagesAt = 78;
  const OS2 os2(font.CopyTable(Tag("OS/2")));
  if (os2.size() < kCodePagesAt) return kNoScript;
  if (os2.u16(0) != 0 && os2.holds(kCodePagesAt, 8)) {
    const uint32_t pages[] = {os2.u32(kCodePagesAt), os2.u32(kCodePagesAt + 4)};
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
  if (const auto known = PLIntegerOf(CopyAttributeInternal(kQLFontStringEncodingAttribute)))
    return int(*known);
  int script = int(PLIntegerOf(CopyXTPropertyValue(kXTFontPropertyStringEncoding)).value_or(-1));
  if (script == -1) script = ScriptInMetadata(CopyMetadata(false));
  if (script == kNoScript) script = ScriptInTables(*this);
  SetAttributeInternal(PLNumber::Make(int32_t(script)), kQLFontStringEncodingAttribute);
  return script;
}

TPLRef<PLNumber> TBaseFont::CopyStringEncoding() const {
  return PLNumber::Make(int64_t(GetStringEncoding()));
}

/*
 * Turns font files and font data into a FaceSource made of fontconfig records. ReadFontFile checks
 * the first bytes, then reads and parses the whole file; the two in-memory entries wrap their
 * fonts and share ReadInMemoryFonts. Both paths get each record from RecordOf and take all or
 * nothing: one font without a record makes the whole source fail.
 */
#include "platform/faceledger/FontFileReader.h"

#include <fontconfig/fcfreetype.h>

#include <algorithm>

#include "platform/faceledger/FontLocation.h"
#include "platform/facereader/FontFile.h"
#include "platform/system/Files.h"

namespace {

// The same record as fontconfig makes of an installed font, but under the name that the library reads.
FcPattern* RecordOf(const FRFont& font, const std::string& file, const PLString* postScriptName) {
  FT_Library library;
  // A font without a PostScript name gets no record, which in turn fails its whole file or data.
  if (!postScriptName || FT_Init_FreeType(&library) != 0) return nullptr;
  FcPattern* record = nullptr;
  FT_Face face;
  const auto bytes = font.file->bytes.bytes();
  // FreeType does not copy these bytes, so they must outlive the face. The font holds them, and
  // the face is closed before this function returns.
  if (FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(bytes.data()), FT_Long(bytes.size()),
                         FT_Long(font.faceIndex), &face) == 0) {
    record = FcFreeTypeQueryFace(face, FcText(file), font.faceIndex, nullptr);
    FT_Done_Face(face);
  }
  FT_Done_FreeType(library);
  if (!record) return nullptr;
  // Adding to a pattern appends to the values already there, and a plain look-up takes the first.
  // Without the deletion fontconfig's own name would still be the one found.
  FcPatternDel(record, FC_POSTSCRIPT_NAME);
  FcPatternAddString(record, FC_POSTSCRIPT_NAME, FcText(postScriptName->utf8()));
  FcPatternDel(record, FC_VARIABLE);
  FcPatternAddBool(record, FC_VARIABLE, !font.axes.empty());
  return record;
}

using Bytes = std::span<const std::byte>;

bool StartsWithAny(Bytes bytes, std::initializer_list<std::string_view> starts) {
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  return std::ranges::any_of(starts, [&](auto start) { return text.starts_with(start); });
}

bool IsType1(Bytes bytes) { return StartsWithAny(bytes, {"%!PS-AdobeFont", "%!FontType", "\x80\x01"}); }

bool StartsLikeAFont(Bytes bytes) {
  // The first start needs its length spelled out: it begins with a zero byte, so as a plain C
  // string it would be empty, and every file starts with an empty string.
  return IsType1(bytes) || StartsWithAny(bytes, {{"\0\1\0\0", 4}, "OTTO", "true", "ttcf", "typ1"});
}

QLFontManagerError ErrorFor(const std::error_code& failure) {
  if (failure == std::errc::permission_denied) return kQLFontManagerErrorNoAccess;
  const bool isMissing =
      failure == std::errc::no_such_file_or_directory || failure == std::errc::not_a_directory;
  return isMissing ? kQLFontManagerErrorFileMissing : kQLFontManagerErrorNotAFont;
}

std::shared_ptr<const FaceSource> ReadInMemoryFonts(std::vector<TPLRef<DRFont>> fonts, const PLData* data) {
  const auto records = MakeRecords();
  for (const auto& font : fonts) {
    const std::string location = FontLocationOf(DRFontCopyInMemoryURL(font)).file;
    if (location.empty() || !font->parserFont) return nullptr;
    FcPattern* const record = RecordOf(*font->parserFont, location, font->postScriptName);
    if (!record) return nullptr;
    // The set owns the record from here on.
    FcFontSetAdd(records.get(), record);
  }
  auto source = std::make_shared<const FaceSource>(records, std::move(fonts), data);
  return source->faces().empty() ? nullptr : source;
}

}  // namespace

FontFileContents ReadFontFile(const std::string& path) {
  // The longest start looked for, "%!PS-AdobeFont", has 14 characters, so 16 bytes are enough to
  // turn away other files before up to 1 GiB is read.
  constexpr size_t kLongestStart = 16, kLargestFile = 1 << 30;
  std::error_code failure;
  const auto start = ReadStartOfFile(path, kLongestStart, failure);
  if (failure) return {nullptr, ErrorFor(failure)};
  if (!StartsLikeAFont(start)) return {nullptr, kQLFontManagerErrorNotAFont};
  const auto data = PLMake<PLData>(ReadFile(path, failure, kLargestFile));
  if (failure) return {nullptr, ErrorFor(failure)};

  const auto records = MakeRecords();
  // Type 1 has no tables that could be checked: FreeType reads it whole.
  const auto fonts =
      IsType1(start) ? FRFontCreateFontsWithData(data) : FRFontCreateMemorySafeFontsFromData(data);
  for (const auto& font : fonts) {
    if (FcPattern* record = RecordOf(*font, path, FRFontCopyPostScriptName(font))) {
      FcFontSetAdd(records.get(), record);
    }
  }
  auto faces = std::make_shared<const FaceSource>(records);
  // Fonts that got no record were skipped above and show up here as a difference in number: a
  // collection of four fonts with three faces counts as damaged, and so does a file in which the
  // parser found none.
  const bool isWhole = !fonts.empty() && faces->faces().size() == fonts.size();
  return isWhole ? FontFileContents{faces} : FontFileContents{nullptr, kQLFontManagerErrorDamagedFont};
}

std::shared_ptr<const FaceSource> ReadFontData(const PLData* data) {
  std::vector<TPLRef<DRFont>> fonts;
  for (const auto& font : FRFontCreateMemorySafeFontsFromData(data)) {
    fonts.push_back(DRFontCreateWithParserFont(font));
  }
  return ReadInMemoryFonts(std::move(fonts), data);
}

std::shared_ptr<const FaceSource> ReadInMemoryFont(const DRFont* font) {
  return font ? ReadInMemoryFonts({PLShare(font)}, nullptr) : nullptr;
}

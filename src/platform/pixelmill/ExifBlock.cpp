// An Exif block is a TIFF file without pixels: directories (IFDs) of tagged fields, in either byte order.
#include <algorithm>
#include <cmath>

#include "platform/pixelmill/ImageMetadata.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"

namespace {

// Unsigned rationals are only read; SignedRational() writes the signed kind.
enum FieldType : uint16_t { kASCIIField = 2, kLongField = 4, kRationalField = 5, kSignedRationalField = 10 };
// The byte order marks are "MM" and "II". Both their bytes are equal, so they can be compared
// before the byte order is known.
constexpr uint16_t kBigEndianMark = 0x4D4D, kLittleEndianMark = 0x4949, kTIFFMark = 42;
constexpr uint16_t kExifDirectoryTag = 0x8769;
// A field has a tag and a type of 2 bytes each, a count of 4, and 4 bytes for the value or its
// offset.
constexpr size_t kTIFFHeaderSize = 8, kFieldSize = 12, kInlineValueSize = 4;

struct KnownField {
  uint16_t tag;
  // The address, as the constant itself is defined elsewhere and has no value yet when these
  // tables are compiled.
  const PLStringRef* key;
};
// TIFF wants the tags of a directory in ascending order, and FieldsOf() keeps the order of this
// table. The tag of the Exif directory, added last, is higher than all of these.
constexpr KnownField kTIFFFields[] = {{0x010D, &kDRImagePropertyTIFFDocumentName},
                                      {0x010E, &kDRImagePropertyTIFFImageDescription},
                                      {0x011E, &kDRImagePropertyTIFFXPosition},
                                      {0x011F, &kDRImagePropertyTIFFYPosition},
                                      {0x0131, &kDRImagePropertyTIFFSoftware}};
constexpr KnownField kExifFields[] = {{0xA420, &kDRImagePropertyExifImageUniqueID}};

// --- Writing

std::string BigEndianBytes(size_t value, size_t width) {
  // Highest byte first; what exceeds the width is dropped. 0x8769 in 2 bytes gives 0x87, 0x69.
  std::string bytes;
  while (width-- > 0) bytes += char(value >> 8 * width);
  return bytes;
}

struct FieldToWrite {
  uint16_t tag;
  FieldType type;
  std::string value;
};

// Positions may be negative, so they are signed.
std::string SignedRational(double value) {
  // The denominator grows tenfold up to a million while the numerator still fits 32 bits: 12.5
  // becomes 12500000/1000000, but 5000 stops at 500000000/100000. Larger values are clamped. NaN
  // becomes 0/0, which ValueOf() reads as no value.
  double denominator = std::isnan(value) ? 0 : 1;
  while (denominator && denominator < 1e6 && std::abs(value) * denominator < INT32_MAX / 10)
    denominator *= 10;
  const double numerator =
      denominator ? std::clamp<double>(std::round(value * denominator), -INT32_MAX, INT32_MAX) : 0;
  return BigEndianBytes(uint32_t(int32_t(numerator)), 4) + BigEndianBytes(size_t(denominator), 4);
}

std::vector<FieldToWrite> FieldsOf(const PLDictionary* values, std::span<const KnownField> known) {
  std::vector<FieldToWrite> fields;
  if (!values) return fields;
  for (const auto& [tag, key] : known) {
    // TIFF counts the closing null as part of the text, so it belongs to the value.
    if (const auto* text = values->value<PLString>(*key))
      fields.push_back({tag, kASCIIField, text->utf8() + '\0'});
    if (const auto* number = values->value<PLNumber>(*key))
      fields.push_back({tag, kSignedRationalField, SignedRational(number->real())});
  }
  return fields;
}

// The directory for that offset in the block, and after it the values that are too long for their fields.
std::string DirectoryAt(size_t offset, const std::vector<FieldToWrite>& fields) {
  std::string directory = BigEndianBytes(fields.size(), 2), values;
  // Values follow the field count, the fields and the link to a next directory. For one field at
  // offset 8 they begin at 8 + 2 + 12 + 4 = 26.
  const size_t valuesOffset = offset + directory.size() + fields.size() * kFieldSize + sizeof(uint32_t);
  for (const auto& [tag, type, value] : fields) {
    directory += BigEndianBytes(tag, 2) + BigEndianBytes(type, 2) +
                 BigEndianBytes(type == kASCIIField ? value.size() : 1, 4);
    if (value.size() <= kInlineValueSize) {
      directory += value + std::string(kInlineValueSize - value.size(), '\0');
    } else {
      directory += BigEndianBytes(valuesOffset + values.size(), 4);
      // Padded because TIFF wants values at even offsets; the count in the field leaves the
      // padding out.
      values += value + std::string(value.size() % 2, '\0');
    }
  }
  return directory + BigEndianBytes(0, 4) + values;  // no directory is next
}

// --- Reading

class ExifReader {
 public:
  explicit ExifReader(TableView block) : fBlock(block), fIsLittleEndian(block.u16(0) == kLittleEndianMark) {}

  bool IsExif() const { return (fIsLittleEndian || fBlock.u16(0) == kBigEndianMark) && U16(2) == kTIFFMark; }
  size_t FirstDirectory() const { return U32(4); }
  size_t DirectoryIn(size_t directory, uint16_t tag) const {  // 0 for none
    const size_t field = FindField(directory, tag);
    return field ? U32(field + kValueAt) : 0;
  }
  TPLRef<PLDictionary> Values(size_t directory, std::span<const KnownField> known) const {
    const auto values = PLMake<PLMutableDictionary>();
    for (const auto& [tag, key] : known) {
      const size_t field = FindField(directory, tag);
      if (const auto value = field ? ValueOf(field) : nullptr) values->set(*key, value);
    }
    return values;
  }

 private:
  static constexpr size_t kTypeAt = 2, kCountAt = 4, kValueAt = 8;  // in a field

  uint16_t U16(size_t at) const {
    // The view reads big-endian, so a little-endian number has to be swapped back.
    return fIsLittleEndian ? __builtin_bswap16(fBlock.u16(at)) : fBlock.u16(at);
  }
  uint32_t U32(size_t at) const {
    return fIsLittleEndian ? __builtin_bswap32(fBlock.u32(at)) : fBlock.u32(at);
  }

  // Zero can mean none because the header lies there. A directory of 0 finds nothing, so a missing
  // Exif directory leads to an empty dictionary.
  size_t FindField(size_t directory, uint16_t tag) const {  // 0 for none
    // The count comes from the file but is at most 65535, and reads past the block give 0, which
    // is none of the known tags.
    for (size_t i = 0; directory && i < U16(directory); ++i) {
      const size_t field = directory + sizeof(uint16_t) + i * kFieldSize;
      if (U16(field) == tag) return field;
    }
    return 0;
  }

  TPLRef<const PLObject> ValueOf(size_t field) const {
    const size_t type = U16(field + kTypeAt), count = U32(field + kCountAt), offset = U32(field + kValueAt);
    if (type == kASCIIField) {
      // Up to 4 bytes of text stand in the field itself, longer text at the offset. A stretch that
      // leaves the block comes back empty and gives no value.
      const auto bytes = fBlock.part(count <= kInlineValueSize ? field + kValueAt : offset, count).bytes();
      const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
      return text.empty() ? nullptr : PLString::MakeUTF8(text.substr(0, text.find('\0')));
    }
    if (type != kRationalField && type != kSignedRationalField) return nullptr;
    const auto term = [&](size_t at) {
      return type == kRationalField ? double(U32(at)) : double(int32_t(U32(at)));
    };
    // This is also 0 when the offset leads outside the block, so such a field is skipped as well.
    const double denominator = term(offset + sizeof(uint32_t));
    return denominator != 0 ? PLNumber::Make(term(offset) / denominator) : nullptr;
  }

  TableView fBlock;
  bool fIsLittleEndian;
};

}  // namespace

std::string WriteExifBlock(const PLDictionary& properties) {
  auto fields = FieldsOf(properties.value<PLDictionary>(kDRImagePropertyTIFFDictionary), kTIFFFields);
  // The offset of the Exif directory depends on the size of this one. An empty value and the final
  // 4 bytes both fit in the field, so the directory can be measured first and filled in after.
  // Without TIFF values the offset is 8 + 18 = 26.
  fields.push_back({kExifDirectoryTag, kLongField, ""});
  const size_t exifOffset = kTIFFHeaderSize + DirectoryAt(kTIFFHeaderSize, fields).size();
  fields.back().value = BigEndianBytes(exifOffset, 4);
  return BigEndianBytes(kBigEndianMark, 2) + BigEndianBytes(kTIFFMark, 2) +
         BigEndianBytes(kTIFFHeaderSize, 4) + DirectoryAt(kTIFFHeaderSize, fields) +
         DirectoryAt(exifOffset,
                     FieldsOf(properties.value<PLDictionary>(kDRImagePropertyExifDictionary), kExifFields));
}

void ReadExifBlock(TableView block, PLMutableDictionary& properties) {
  const ExifReader reader(block);
  if (!reader.IsExif()) return;
  const size_t first = reader.FirstDirectory();
  // Once the block proves to be Exif, both dictionaries are set, even if no known field was found.
  properties.set(kDRImagePropertyTIFFDictionary, reader.Values(first, kTIFFFields));
  properties.set(kDRImagePropertyExifDictionary,
                 reader.Values(reader.DirectoryIn(first, kExifDirectoryTag), kExifFields));
}

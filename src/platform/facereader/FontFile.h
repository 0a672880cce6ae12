// A font file's bytes, shared by every font made from it, and the table directories of its faces.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/facereader/CharacterMap.h"
#include "platform/facereader/TableView.h"
#include "platform/plinth/TPublished.h"

struct TableRecord {
  BE32 tag;
  BE32 checksum;
  BE32 offset;
  BE32 length;
};
static_assert(sizeof(TableRecord) == 16);

// One face of a file: what is the same at all variation coordinates.
struct FaceTables {
  TableView file;
  std::vector<TableRecord> directory;  // empty for formats without tables, such as Type 1
  unsigned glyphCount = 0;
  unsigned unitsPerEm = 1000;

  TableView table(uint32_t tag) const;  // empty when the face has none
  const CharacterMap& characters() const;
  const GlyphCharacters& glyphCharacters() const;  // the same, backwards

 private:
  TPublished<std::unique_ptr<const CharacterMap>> fCharacters;
  TPublished<std::unique_ptr<const GlyphCharacters>> fGlyphCharacters;
};

struct FontFile final : PLTyped<FontFile> {
  static constexpr PLType kType{"FontFile"};

  // Null when the file cannot be read, is cut short or is no font. An unchanged file that is still
  // in use is not read again.
  static TPLRef<FontFile> Open(const std::string& path);
  static TPLRef<FontFile> MakeWithData(const PLData* data);
  static void PurgeCache(const std::string* path);  // null: every file
  // How often a file could not be opened though it is there, for want of file descriptors or memory.
  static uint32_t CountOfRefusals();
  ~FontFile();

  // False for two files that stood under one path, one after the other.
  bool isSameVersion(const FontFile& other) const;

  const std::string path;  // "" for data
  const TableView bytes;
  std::vector<std::unique_ptr<const FaceTables>> faces;

 private:
  struct Origin;  // which file it was, and as of when
  FontFile(std::string path, TableView bytes, std::unique_ptr<const Origin> origin,
           TPLRef<const PLData> data);
  bool readFaces();

  const std::unique_ptr<const Origin> fOrigin;  // null for data
  const TPLRef<const PLData> fData;
};

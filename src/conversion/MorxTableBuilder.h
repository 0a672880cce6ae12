// Writes a 'morx' table, version 3, from chains of finished subtables.
#pragma once

#include "conversion/MorxSubtableBuilder.h"

class TBaseFont;
struct OTFeaturesMap;

struct MortFeatureEntry {
  uint16_t type;
  uint16_t setting;
  uint32_t enableFlags;
  uint32_t disableFlags;  // the flags that are kept
};

class MorxChainBuilder {
 public:
  // False when the builder has no subtable to give.
  template <class Builder>
  bool Append(const Builder& builder, ConversionLimits& limits) {
    return Append(builder.CreateSubtableData(), builder.Bitmap(), limits);
  }
  // Gives each of these types, which have entries, one for its default setting that turns the others off.
  void AddNoEffectExclusiveFeatures(std::span<const uint16_t> types);

  struct Size {
    uint64_t total;  // a multiple of 4
    size_t padding;
  };
  Size TotalSize(size_t glyphCount) const;
  void AppendTo(TableBytes& table, size_t glyphCount) const;

  uint32_t defaultFlags = 0;
  TInlineVector<MortFeatureEntry, 30> features;

 private:
  struct Subtable {
    TPLRef<PLData> data;
    CoverageBitmap bitmap;
  };
  bool Append(TPLRef<PLData> data, const CoverageBitmap& bitmap, ConversionLimits& limits);

  std::vector<Subtable> fSubtables;
};

class MorxTableBuilder {
 public:
  // The lookups of the map, which this uses up; the map gets the languages that the chains name. False when a
  // lookup can't be converted (GSUBConversion.cpp).
  bool From(const TBaseFont& font, TableView gsub, OTFeaturesMap& map, ConversionLimits& limits);
  // One chain that shapes Arabic with the glyphs of U+FB50 to U+FEFC (ArabicConversion.cpp).
  bool FromArabicPresentationForms(const TBaseFont& font);

  void Append(MorxChainBuilder chain) { fChains.push_back(std::move(chain)); }
  TPLRef<PLData> CreateTableData(size_t glyphCount) const;  // null when it is too long

 private:
  std::vector<MorxChainBuilder> fChains;
};

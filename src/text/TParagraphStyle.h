// Paragraph styles, and how layout reads them.
#pragma once

#include <quillet/QLParagraphStyle.h>

#include <memory>
#include <optional>

#include "core/TPLBase.h"
#include "platform/plinth/PLArray.h"

// The settings of a style. Most styles say nothing of indents or spaces: those stand in packs of their own.
class TNativeParagraphStyle {
 public:
  struct IndentPack {
    double firstLineHeadIndent = 0;
    double headIndent = 0;
    double tailIndent = 0;
  };
  struct SpacePack {
    double lineHeightMultiple = 0;
    double maximumLineHeight = 0;
    double minimumLineHeight = 0;
    double lineSpacingAdjustment = 0;
    double maximumLineSpacing = 10'000'000;
    double minimumLineSpacing = 0;
    double paragraphSpacing = 0;
    double paragraphSpacingBefore = 0;
  };

  // Of a new style. They say that they align text to the left, but take either direction as it is.
  static const PLArray* DefaultTabStops();

  TNativeParagraphStyle();
  TNativeParagraphStyle(const TNativeParagraphStyle& other);  // without packs that say nothing
  TNativeParagraphStyle& operator=(const TNativeParagraphStyle&) = delete;

  const IndentPack& Indents() const { return fIndents ? *fIndents : kNoIndents; }
  const SpacePack& Spaces() const { return fSpaces ? *fSpaces : kNoSpaces; }

  void Set(const QLParagraphStyleSetting& setting);
  bool GetValueForSpecifier(QLParagraphStyleSpecifier specifier, size_t size, void* buffer) const;

  // Packs are equal bit by bit, and a missing one differs from one that says nothing.
  bool operator==(const TNativeParagraphStyle& other) const;
  uint64_t Hash() const;
  TPLRef<PLString> DebugDescription() const;

  double defaultTabInterval = 0;
  TPLRef<PLArray> tabStops;  // may be null
  QLLineBreakMode lineBreakMode = QLLineBreakMode::WordWrapping;
  QLTextAlignment alignment = QLTextAlignment::Natural;
  QLWritingDirection baseWritingDirection = QLWritingDirection::Natural;
  QLCompositionLanguage compositionLanguage = QLCompositionLanguage::Unset;
  uint64_t lineBoundsOptions = 0;

 private:
  static const IndentPack kNoIndents;
  static const SpacePack kNoSpaces;

  void SetLength(QLParagraphStyleSpecifier specifier, double length);
  std::optional<double> GetLength(QLParagraphStyleSpecifier specifier) const;  // none for what is no length

  std::unique_ptr<IndentPack> fIndents;
  std::unique_ptr<SpacePack> fSpaces;
};

template <>
struct TPLTraits<TNativeParagraphStyle> {
  static constexpr PLType kType{"QLParagraphStyle"};
  static constexpr TPLForwards kForwards{.equality = true, .hash = true, .description = true};
};
struct QLParagraphStyle final : TPLBase<TNativeParagraphStyle> {
  using TPLBase::TPLBase;
};

// The style of a text as its attributes have it. The text keeps the style alive.
class TParagraphStyle {
 public:
  explicit TParagraphStyle(const QLParagraphStyle& style) : fStyle(&style.object) {}

  QLTextAlignment GetAlignment() const { return fStyle->alignment; }
  QLLineBreakMode GetLineBreakMode() const { return fStyle->lineBreakMode; }
  QLWritingDirection GetBaseWritingDirection() const { return fStyle->baseWritingDirection; }
  QLCompositionLanguage GetCompositionLanguage() const { return fStyle->compositionLanguage; }
  uint64_t GetLineBoundsOptions() const { return fStyle->lineBoundsOptions; }
  const PLArray* GetTabStops() const { return fStyle->tabStops; }
  double GetDefaultTabInterval() const { return fStyle->defaultTabInterval; }

  double GetFirstLineHeadIndent() const { return fStyle->Indents().firstLineHeadIndent; }
  double GetHeadIndent() const { return fStyle->Indents().headIndent; }
  double GetTailIndent() const { return fStyle->Indents().tailIndent; }

  double GetLineHeightMultiple() const { return fStyle->Spaces().lineHeightMultiple; }
  double GetMaximumLineHeight() const { return fStyle->Spaces().maximumLineHeight; }
  double GetMinimumLineHeight() const { return fStyle->Spaces().minimumLineHeight; }
  double GetLineSpacingAdjustment() const { return fStyle->Spaces().lineSpacingAdjustment; }
  double GetMaximumLineSpacing() const { return fStyle->Spaces().maximumLineSpacing; }
  double GetMinimumLineSpacing() const { return fStyle->Spaces().minimumLineSpacing; }
  double GetParagraphSpacing() const { return fStyle->Spaces().paragraphSpacing; }
  double GetParagraphSpacingBefore() const { return fStyle->Spaces().paragraphSpacingBefore; }

 private:
  const TNativeParagraphStyle* fStyle;
};

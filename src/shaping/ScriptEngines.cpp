// Dispatches to the shaping engine of each script, and tells which features then apply to all glyphs.
#include "core/TCharStreamIterator.h"
#include "core/locale/Scripts.h"
#include "shaping/TOpenTypeMorph.h"
#include "shaping/engines/hangul/HangulShapingEngine.h"
#include "shaping/engines/indic/IndicShapingEngine.h"
#include "shaping/engines/joining/JoiningScriptShapingEngine.h"
#include "shaping/engines/khmer/KhmerShapingEngine.h"
#include "shaping/engines/myanmar/MyanmarShapingEngine.h"
#include "shaping/engines/thai/ThaiShapingEngine.h"
#include "shaping/engines/universal/UniversalShapingEngine.h"

namespace {

EngineFeatures RequiredFeatures(const uint32_t* tags, uint32_t off = 0) {
  EngineFeatures features{.off = off, .areRequired = true};
  for (size_t i = 0; tags && tags[i] && i + 1 < features.on.size(); ++i) features.on[i] = tags[i];
  return features;
}

}  // namespace

bool TOpenTypeMorph::HasShapingEngine() const {
  switch (fSystem.script) {
    case USCRIPT_ARABIC:
    case USCRIPT_SYRIAC:
      return true;  // for glyphs in any order
    case USCRIPT_ARMENIAN:
    case USCRIPT_CHEROKEE:
    case USCRIPT_COMMON:
    case USCRIPT_CYRILLIC:
    case USCRIPT_GEORGIAN:
    case USCRIPT_GREEK:
    case USCRIPT_HAN:
    case USCRIPT_HEBREW:
    case USCRIPT_KATAKANA_OR_HIRAGANA:
    case USCRIPT_LATIN:
    case USCRIPT_OGHAM:
    case USCRIPT_RUNIC:
      return false;
    case USCRIPT_HANGUL:
    case USCRIPT_KHMER:
    case USCRIPT_LAO:
    case USCRIPT_MYANMAR:
    case USCRIPT_THAI:
      return fHasPlainOrder;
    default:
      return fHasPlainOrder &&
             UniversalClassTable::FirstBlockForScript(ScriptTagForScriptCode(fSystem.script));
  }
}

// Fonts that ignore scripts have Tai Tham, Thai and Lao in text of none.
void TOpenTypeMorph::ReorderMarks(SyncState& sync) {
  const bool isOfAnyScript = fSystem.script == USCRIPT_INVALID_CODE;
  if (!fHasPlainOrder || !fText || !(isOfAnyScript || fSystem.script == USCRIPT_LANNA)) return;
  sync.changed |= UniversalShapingEngine::MoveSakots(*fText, fGlyphs);
  constexpr char16_t kThaiSaraAm = 0x0E33, kLaoAm = 0x0EB3;
  const auto contains = [&](char16_t vowel) {
    return isOfAnyScript && TCharStreamIterator(*fText).Contains(fGlyphs.CharRange(), vowel);
  };
  if (contains(kThaiSaraAm)) sync.changed |= ThaiShapingEngine(*fText, fGlyphs).ApplyScriptShaping();
  if (contains(kLaoAm)) sync.changed |= LaoShapingEngine(*fText, fGlyphs).ApplyScriptShaping();
}

EngineFeatures TOpenTypeMorph::FeaturesWithoutEngine() const {
  const bool isHanOrKana = fSystem.script == USCRIPT_HAN || fSystem.script == USCRIPT_KATAKANA_OR_HIRAGANA;
  // Fonts for code draw the whole of "=>" with its second glyph, back over the first: the wrong way here.
  const bool isRightToLeftSigns = fSystem.script == USCRIPT_COMMON && fGlyphs.Direction() < 0;
  return {.off = (isHanOrKana && fHasPlainOrder) || isRightToLeftSigns ? Tag("calt") : 0};
}

EngineFeatures TOpenTypeMorph::ApplyShapingEngine(OTL::GlyphLookups& plan, SyncState& sync) {
  if (!HasShapingEngine()) return FeaturesWithoutEngine();
  switch (fSystem.script) {
    case USCRIPT_ARABIC:
      return ShapeArabic(plan, sync);
    case USCRIPT_SYRIAC:
      if (fText) NoteStretching(SyriacShapingEngine(*fText, fGlyphs).ApplyScriptShaping(fGSUB, plan), sync);
      return {};
    case USCRIPT_KHMER:
      return ShapeKhmer(plan, sync);
    case USCRIPT_THAI:
      if (fText) sync.changed |= ThaiShapingEngine(*fText, fGlyphs).ApplyScriptShaping();
      return {};
    case USCRIPT_LAO:
      if (fText) sync.changed |= LaoShapingEngine(*fText, fGlyphs).ApplyScriptShaping();
      return {};
    case USCRIPT_BENGALI:
    case USCRIPT_DEVANAGARI:
    case USCRIPT_GUJARATI:
    case USCRIPT_GURMUKHI:
    case USCRIPT_KANNADA:
    case USCRIPT_MALAYALAM:
    case USCRIPT_ORIYA:
    case USCRIPT_TAMIL:
    case USCRIPT_TELUGU:
      // Fonts with a version 3 tag ('dev3') are made for the universal shaping engine.
      if (fGlyphs.Direction() < 0 || (fGSUB.VersionedScriptTag() & 0xFF) >= '3')
        return ShapeUniversally(plan, sync);
      if (fText) ShapeIndic(plan, sync);
      return {};
    case USCRIPT_MYANMAR:
      return ShapeMyanmar(plan, sync);
    case USCRIPT_HANGUL:
      if (fText && fGlyphs.Direction() > 0)
        sync.changed |= HangulShapingEngine(*fText, fGlyphs).SetFeatures(fGSUB, plan);
      return {.off = Tag("calt")};
    default:
      return ShapeUniversally(plan, sync);
  }
}

void TOpenTypeMorph::NoteStretching(bool isStretching, SyncState& sync) {
  fIsStretching = isStretching;
  sync.changed = true;  // also without stretching, since the engine drops marks that the font lacks
}

EngineFeatures TOpenTypeMorph::ShapeArabic(OTL::GlyphLookups& plan, SyncState& sync) {
  const uint32_t* features = nullptr;
  if (fText)
    NoteStretching(ArabicShapingEngine(*fText, fGlyphs).ApplyScriptShaping(fGSUB, plan, features), sync);
  return RequiredFeatures(features);
}

EngineFeatures TOpenTypeMorph::ShapeKhmer(OTL::GlyphLookups& plan, SyncState& sync) {
  constexpr uint32_t kPresentation[] = {Tag("pres"), Tag("blws"), Tag("abvs"), Tag("psts"), Tag("clig"), 0};
  if (fText) {
    KhmerShapingEngine engine(*fText, fGlyphs);
    sync.changed |= engine.ApplyScriptShaping();
    engine.TieSyllables();
    SetLookups(engine.Features(), plan);
    plan.SortLookups();
    fGSUB.ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync);
    plan.clear();
  }
  return RequiredFeatures(kPresentation, Tag("liga"));
}

void TOpenTypeMorph::ShapeIndic(OTL::GlyphLookups& plan, SyncState& sync) {
  constexpr OTL::FeatureTags kPresentation = {Tag("pres"), Tag("abvs"), Tag("blws"), Tag("psts"),
                                              Tag("haln")};
  IndicShapingEngine engine(*fText, fGlyphs, *GetStaticIndicClassTable(fSystem.script), fGSUB);
  sync.changed |= engine.ApplyScriptShaping();
  SetLookups(engine.Features(), plan);
  engine.ApplyLookups(plan, sync);
  plan.clear();
  if (fSystem.script == USCRIPT_BENGALI) SetInitLookups(plan);
  if (engine.MovesGlyphs()) SetPresentationLookups(kPresentation, plan);
}

EngineFeatures TOpenTypeMorph::ShapeMyanmar(OTL::GlyphLookups& plan, SyncState& sync) {
  if (!fText || !fGSUB.VersionedScriptTag()) return {.on = {Tag("clig"), Tag("liga")}, .areRequired = true};
  sync.changed |= MyanmarShapingEngine(*fText, fGlyphs).ApplyScriptShaping(fGSUB, plan);
  return {.on = {Tag("pres"), Tag("abvs"), Tag("blws"), Tag("psts")}};
}

EngineFeatures TOpenTypeMorph::ShapeUniversally(OTL::GlyphLookups& plan, SyncState& sync) {
  const auto classes = UniversalClassTable::ClassTableForScript(ScriptTagForScriptCode(fSystem.script));
  if (!fText || !classes || fGSUB.ScriptTag() == Tag("DFLT")) return {};
  sync.changed |= UniversalShapingEngine(*fText, fGlyphs, *classes).ApplyScriptShaping(fGSUB, plan);
  return {.on = {Tag("abvs"), Tag("blws"), Tag("haln"), Tag("pres"), Tag("psts")}};
}

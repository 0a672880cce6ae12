// Shapes and positions a client's glyph arrays, without a line.
#include <quillet/QLFontShaping.h>

#include <cmath>

#include "core/TCharStreamUTF16.h"
#include "core/ThreadStack.h"
#include "platform/system/SerialQueue.h"
#include "positioning/kerning/TKerningEngine.h"
#include "shaping/TShapingEngine.h"
#include "shaping/marks/TCombiningEngine.h"

namespace {

constexpr DRSize kInfinite{INFINITY, INFINITY};

SerialQueue& GetShapingGlyphsQueue() {
  static SerialQueue& queue = *new SerialQueue("kestrelhq.Quillet.InitShapingGlyphs");
  return queue;
}

void InitShapingGlyphsOnQueue(QLFontRef font, SerialQueue& queue) {
  queue.async([font = PLShare(font)] { font->object.InitShapingGlyphs(); });
}

class ClientGlyphs {
 public:
  ClientGlyphs(QLFontRef font, uint16_t* glyphs, DRSize* advances, PLIndex count,
               DRPoint* positions = nullptr, PLIndex* stringIndices = nullptr)
      : view(font, glyphs, advances, count, stringIndices ? *stringIndices : 0, positions, stringIndices),
        fType(font->object.GetBaseFont()->GetShapingType()) {
    view.DetermineCoverage(&fCoverage);
  }
  ClientGlyphs(const ClientGlyphs&) = delete;
  ClientGlyphs& operator=(const ClientGlyphs&) = delete;

  // Fonts find out in the background which glyphs they can change. As long as nobody knows, all text is
  // shaped.
  bool Shape(const PLString* language, const TCharStream* text) {
    const TFont& font = view.Font();
    const bool knowsGlyphs = font.HasShapingGlyphs();
    if (knowsGlyphs && !font.NeedsShapingForGlyphs(view.WindowAt(0).glyphs, view.length(), language))
      return true;
    if (!knowsGlyphs) InitShapingGlyphsOnQueue(view.FontHandle(), GetShapingGlyphsQueue());
    return TShapingEngine::ShapeGlyphs(view, fType, language, &fSystem.emplace(), text);
  }

  bool Position(const PLString* language, const TCharStream* text, uint32_t options) {
    return TKerningEngine::PositionGlyphs(view, fType, fSystem ? &*fSystem : nullptr, language, text,
                                          options);
  }

  TRunGlue view;

 private:
  const ShapingType fType;
  std::optional<ScriptAndLangSys> fSystem;  // as shaping took them
  OTL::PresentGlyphs fCoverage;
};

}  // namespace

DRSize QLFontShapeGlyphs(QLFontRef font, uint16_t* glyphs, DRSize* advances, DRPoint* positions,
                         PLIndex* stringIndices, const char16_t* characters, PLIndex count, uint32_t options,
                         PLStringRef language, const QLFontResizeGlyphs& resize) {
  const bool isSound = FontWithFace(font) && glyphs && advances && positions && stringIndices && characters;
  if (!isSound || !resize || count < 1 || !StackHasAvailable(kStackOfShaping)) return {};
  const TCharStreamUTF16 text(characters, count, *stringIndices);
  ClientGlyphs client(font, glyphs, advances, count, positions, stringIndices);
  client.view.resizeCallback = [&](PLRange change, auto*&... arrays) {
    resize(change.location, change.length, &arrays...);
    return true;
  };
  if (options & kQLFontShapingCombinesMarks) {
    client.view.InitPropertiesForCombining(text);
    TCombiningEngine marks(client.view, text);
    marks.ComposeSyllables();
    marks.ResolveCombiningMarks(options & kQLFontShapingRightToLeft);
  }
  if (options & kQLFontShapingRightToLeft) client.view.ReorderGlyphs();
  if (client.Shape(language, &text)) client.Position(language, &text, options);
  return client.view.initialAdvance;
}

bool QLFontTransformGlyphs(QLFontRef font, uint16_t* glyphs, DRSize* advances, PLIndex count,
                           uint32_t options) {
  if (!FontWithFace(font) || !glyphs || !advances) return false;
  if (count < 1) return true;
  if (!StackHasAvailable(kStackOfShaping)) return false;
  ClientGlyphs client(font, glyphs, advances, count);
  const bool isPositioned = !options || options & kQLFontTransformApplyPositioning;
  if ((!options || options & kQLFontTransformApplyShaping) && !client.Shape(nullptr, nullptr)) return false;
  client.view.initialAdvance.width = INFINITY;  // nobody would see it
  return !isPositioned || client.Position(nullptr, nullptr, kQLFontShapingAppliesKerning);
}

DRSize QLFontTransformGlyphsWithLanguage(QLFontRef font, uint16_t* glyphs, DRSize* advances, PLIndex count,
                                         uint32_t options, PLStringRef language,
                                         const QLFontResizeGlyphsAndAdvances& resize) {
  if (!FontWithFace(font) || !glyphs || !advances || count < 1 || !StackHasAvailable(kStackOfShaping))
    return {};
  ClientGlyphs client(font, glyphs, advances, count);
  client.view.resizeCallback = [&](PLRange change, uint16_t*& movedGlyphs, DRSize*& movedAdvances,
                                   auto&&...) {
    if (resize) resize(change.location, change.length, &movedGlyphs, &movedAdvances);
    return bool(resize);
  };
  const bool isShaped = !options || options & kQLFontTransformApplyShaping;
  if (isShaped && !client.Shape(language, nullptr)) return resize ? client.view.initialAdvance : kInfinite;
  const bool isPositioned = !options || options & kQLFontTransformApplyPositioning;
  if (isPositioned && !client.Position(language, nullptr, kQLFontShapingAppliesKerning)) return kInfinite;
  return client.view.initialAdvance;
}

#include "frames/LineTruncation.h"

#include "core/TCharStreamPLString.h"
#include "core/ThreadSettings.h"
#include "frames/TTruncator.h"
#include "layout/typesetting/TTypesetter.h"

namespace {

TPLRef<QLLine> Finish(TPLRef<QLLine> line) {
  if (line->object.RunCount() == 0) return nullptr;
  line->object.UpdateWidth(0);
  return ExternalizeLine(std::move(line));
}

}  // namespace

TPLRef<QLLine> CreateTruncatedLine(const QLLine* line, double width, QLLineTruncationType type,
                                   const QLLine* token, const TLine::TokenHandler& handler) {
  if (!line || !(width > 0)) return nullptr;
  if (width + LineBreakEpsilon() >= line->object.Width()) return PLShare(line);
  auto truncated = TPLBase_NEW<QLLine>(line->object.SharedStream());
  if (!truncated) return nullptr;
  truncated->object.SetTruncationInfo(width, type, token, handler);
  TTruncator(*line, truncated->object).Truncate(width, type, token, handler);
  return Finish(std::move(truncated));
}

TPLRef<QLLine> CreateLineWithEllipsis(const QLLine* line, PLRange range, double width) {
  auto truncated = line ? TPLBase_NEW<QLLine>(line->object.SharedStream()) : nullptr;
  if (!truncated) return nullptr;
  TTruncator(*line, truncated->object).AppendToken(range, width);
  return Finish(std::move(truncated));
}

QLLineRef QLLineCreateTruncatedLine(QLLineRef line, double width, QLLineTruncationType type,
                                    QLLineRef token) {
  TPLRef<const QLLine> shown(token);
  if (!shown) shown = TPLBase_NEW<QLLine>(std::make_shared<TCharStreamPLString>(PLSTR(""), nullptr));
  if (!shown || shown->object.Width() > width) return nullptr;
  return CreateTruncatedLine(line, width, type, shown, {}).detach();
}

QLLineRef QLLineCreateTruncatedLineWithTokenHandler(QLLineRef line, double width, QLLineTruncationType type,
                                                    const QLLineTruncationTokenHandler& handler) {
  return CreateTruncatedLine(line, width, type, nullptr, handler).detach();
}

QLLineRef QLLineCreateTruncatedLineWithTokenCallback(QLLineRef line, double width, QLLineTruncationType type,
                                                     QLLineTruncationTokenCallback callback, void* refCon) {
  QLLineTruncationTokenHandler handler;
  if (callback) {
    handler = [=](QLLineRef source, PLRange* range, PLDictionaryRef attributes) {
      return callback(source, range->location, range->length, attributes, refCon);
    };
  }
  return CreateTruncatedLine(line, width, type, nullptr, handler).detach();
}

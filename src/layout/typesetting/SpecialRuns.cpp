#include "layout/typesetting/SpecialRuns.h"

// Not built yet: runs of run delegates, emoji images, metrics delegates, ruby, digits side by side and
// encapsulated text, in this order. Their text is laid out like any other.
TPLRef<QLRun> CreateSpecialRun(const QLRun&, bool) { return nullptr; }
TPLRef<QLRun> CreateTateChuYokoRun(const QLRun&) { return nullptr; }
TPLRef<QLRun> CreateRubyRun(const QLRun&, bool) { return nullptr; }

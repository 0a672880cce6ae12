// What the passes over some text tell each other.
#pragma once

struct SyncState {
  bool changed = false;  // whether any pass changed a glyph or its place
};

// The state that the shaping and positioning passes over a text share.
#pragma once

struct SyncState {
  bool changed = false;  // whether any pass substituted or moved a glyph
};

// Static trace probes of the provider "Quillet", with which a font's author can watch the state machines:
//   bpftrace -p PID -e 'usdt:*:Quillet:morph_subtable_process_result { printf("%s", str(arg0)); }'
// A tracer raises the semaphore of a probe, and only then are its arguments made.
#pragma once

#include <string>

#include "text/glue/TRunGlue.h"

#if __has_include(<sys/sdt.h>)
#define _SDT_HAS_SEMAPHORES 1
#define SDT_USE_VARIADIC
#include <sys/sdt.h>

#define FOR_EACH_MORPH_PROBE(X)                                                      \
  X(morph_chain)    /* index, count */                                               \
  X(morph_subtable) /* index, count */                                               \
  X(morph_subtable_skipped)                                                          \
  X(morph_subtable_process)        /* type */                                        \
  X(morph_subtable_process_result) /* all glyphs */                                  \
  X(morph_rearrangement_state)     /* state, glyph, class, new state, flags, verb */ \
  X(morph_contextual_state)        /* the same five, mark index, current index */    \
  X(morph_contextual_substitution) /* "mark" or "current", old glyph, new glyph */   \
  X(morph_ligature_state)          /* the same five, entry index */                  \
  X(morph_ligature)                                                                  \
  X(morph_ligature_action) /* glyph, component index, ligature index, glyph now */   \
  X(morph_ligature_action_end)                                                       \
  X(morph_insertion_state) /* the same five, current index, marked index */

#define DECLARE_MORPH_SEMAPHORE(name) \
  extern "C" __attribute__((visibility("hidden"))) volatile unsigned short Quillet_##name##_semaphore;
FOR_EACH_MORPH_PROBE(DECLARE_MORPH_SEMAPHORE)

#define MORPH_PROBE_ENABLED(name) (Quillet_##name##_semaphore != 0)
#define FIRE_MORPH_PROBE(name, ...) STAP_PROBEV(Quillet, name __VA_OPT__(, ) __VA_ARGS__)
#else
inline void IgnoreProbeArguments(const auto&...) {}
#define MORPH_PROBE_ENABLED(name) false
#define FIRE_MORPH_PROBE(name, ...) IgnoreProbeArguments(__VA_ARGS__)
#endif

#define MORPH_PROBE(name, ...)                           \
  do {                                                   \
    if (MORPH_PROBE_ENABLED(name)) [[unlikely]]          \
      FIRE_MORPH_PROBE(name __VA_OPT__(, ) __VA_ARGS__); \
  } while (false)

// "36/A", or only the number of a glyph without a name; "DEL" for a deleted one. Never inlined: the compiler
// can't see that a tracer reads the text, and might not write it.
[[gnu::noinline]] std::string GlyphName(const TFont& font, uint16_t glyph);
[[gnu::noinline]] std::string GlyphNames(TRunGlue& glyphs);  // a line for each

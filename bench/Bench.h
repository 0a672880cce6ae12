// Counts instructions instead of seconds: the same program gives the same numbers on a busy machine too.
// `./dev bench` runs the programs of this folder under callgrind; run by itself a program counts nothing.
#pragma once

#include <valgrind/callgrind.h>

#include <cstdio>

// Keeps the compiler from leaving out work whose result nobody reads.
template <class T>
void Use(const T& value) {
  asm volatile("" : : "g"(&value) : "memory");
}

// Runs the work twice and counts the second time, so that what is made on first use stays out.
// One run does `units` units of work: look-ups, characters, lines.
template <class Work>
void Measure(const char* what, long units, Work work) {
  work();
  CALLGRIND_ZERO_STATS;
  CALLGRIND_TOGGLE_COLLECT;
  work();
  CALLGRIND_TOGGLE_COLLECT;
  char label[200];
  std::snprintf(label, sizeof label, "%ld %s", units, what);
  CALLGRIND_DUMP_STATS_AT(label);
}

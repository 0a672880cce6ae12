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

// Counts the work of a single run, with all that is made on first use. One run does so many units of work,
// and `what` names one of them: "a look-up among 6 entries".
template <class Work>
void MeasureFirst(const char* what, long units, Work work) {
  CALLGRIND_ZERO_STATS;
  CALLGRIND_TOGGLE_COLLECT;
  work();
  CALLGRIND_TOGGLE_COLLECT;
  char label[200];
  std::snprintf(label, sizeof label, "%ld %s", units, what);
  CALLGRIND_DUMP_STATS_AT(label);
}

// Counts a second run, when all that is made on first use is there.
template <class Work>
void Measure(const char* what, long units, Work work) {
  work();
  MeasureFirst(what, units, work);
}

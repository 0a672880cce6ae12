// Cairo 1.16 loses memory of its own on some paths. The leak checker ignores what is allocated while this
// lives.
#pragma once

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
using KnownCairoLeak = __lsan::ScopedDisabler;
#else
struct [[maybe_unused]] KnownCairoLeak {};
#endif

/*
 * Measures the room between the current frame and the lowest address of the thread's stack, which
 * is remembered per thread once it is known.
 */
#include "core/ThreadStack.h"

#include <pthread.h>

#include <cstdint>

namespace {

uintptr_t LowestAddress() {
  pthread_attr_t attributes;
  if (pthread_getattr_np(pthread_self(), &attributes) != 0) return 0;
  void* lowest = nullptr;
  size_t size = 0;
  pthread_attr_getstack(&attributes, &lowest, &size);
  pthread_attr_destroy(&attributes);
  return reinterpret_cast<uintptr_t>(lowest);
}

}  // namespace

bool StackHasAvailable(size_t bytes) {
  static thread_local uintptr_t lowest = 0;  // asking the system takes some 30 µs on the main thread
  if (!lowest) lowest = LowestAddress();
  const auto here = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
  // With here at 0x9000 and lowest at 0x1000, 0x8000 bytes are left, and asking for exactly 0x8000
  // gives false.
  return here - lowest > bytes;
}

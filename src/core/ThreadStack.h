// How much of the calling thread's stack is left.
#pragma once

#include <cstddef>

// Whether more than this many bytes are left below the current frame. Deep recursions and large
// buffers on the stack ask first.
bool StackHasAvailable(size_t bytes);

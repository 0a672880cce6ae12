/*
 * Formats a message and hands it to the sink, or to standard error when none is set.
 */
#include "platform/plinth/PLLog.h"

#include <cstdio>
#include <memory>
#include <mutex>

#include "platform/plinth/PLFormat.h"

namespace {

using Sink = std::function<void(PLLogLevel, const std::string&)>;

constinit std::mutex gSinkLock;

std::shared_ptr<const Sink>& CurrentSink() {
  static auto& sink = *new std::shared_ptr<const Sink>;
  return sink;
}

}  // namespace

void PLLog(PLLogLevel level, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  std::string message = PLFormatArguments(format, arguments)->utf8();
  va_end(arguments);

  // This copy keeps the sink alive if another thread replaces it meanwhile, and calling it without
  // the lock lets a sink log or set a sink itself.
  std::shared_ptr<const Sink> sink;
  {
    std::lock_guard lock(gSinkLock);
    sink = CurrentSink();
  }
  if (sink) {
    (*sink)(level, message);
  } else if (level < PLLogLevel::Debug) {
    message += '\n';
    std::fwrite(message.data(), 1, message.size(), stderr);  // in one piece, so that threads don't mix
  }
}

void PLLogSetSink(Sink sink) {
  std::lock_guard lock(gSinkLock);
  // An empty function is stored as null, which PLLog tests for.
  CurrentSink() = sink ? std::make_shared<const Sink>(std::move(sink)) : nullptr;
}

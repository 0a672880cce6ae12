// Calls a function on a queue when a time has passed: once, or again and again.
#pragma once

#include <functional>
#include <memory>

#include "platform/system/SerialQueue.h"

class QueueTimer {
 public:
  using Duration = SerialQueue::Clock::duration;

  QueueTimer(SerialQueue& queue, std::function<void()> handler);
  QueueTimer(const QueueTimer&) = delete;
  QueueTimer& operator=(const QueueTimer&) = delete;
  ~QueueTimer() { cancel(); }

  // Counts from now, in place of what was set before. Without an interval the timer fires once.
  void start(Duration first, Duration interval = Duration::zero());

  // A time that comes while the timer is suspended is made up for, once, when it is resumed.
  void suspend();
  void resume();  // as often as it was suspended

  // For good. A call that is under way goes on to its end.
  void cancel();

 private:
  struct State;
  std::shared_ptr<State> fState;
};

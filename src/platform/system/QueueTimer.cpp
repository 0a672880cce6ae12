#include "platform/system/QueueTimer.h"

#include <algorithm>
#include <mutex>
#include <utility>

struct QueueTimer::State : std::enable_shared_from_this<State> {
  using Clock = SerialQueue::Clock;

  State(SerialQueue& queue, std::function<void()> handler)
      : queue(queue), handler(std::make_shared<const std::function<void()>>(std::move(handler))) {}

  SerialQueue& queue;
  std::mutex lock;
  std::shared_ptr<const std::function<void()>> handler;  // null when cancelled
  Duration interval{};
  unsigned start = 0;  // tells the firings that belong to an earlier start
  unsigned suspensions = 0;
  bool missed = false;

  void schedule(Clock::time_point time) {
    queue.asyncAt(time, [weak = weak_from_this(), start = start, time] {
      if (const auto state = weak.lock()) state->fire(start, time);
    });
  }

  void fire(unsigned ofStart, Clock::time_point time) {
    std::shared_ptr<const std::function<void()>> called;
    {
      std::lock_guard guard(lock);
      if (!handler || ofStart != start) return;
      if (suspensions > 0) {
        missed = true;
        return;
      }
      if (interval > Duration::zero()) {
        const auto passed = std::max(Clock::now() - time, Duration::zero()) / interval;
        schedule(time + (passed + 1) * interval);  // the times that passed meanwhile are not made up for
      }
      called = handler;
    }
    (*called)();
  }
};

QueueTimer::QueueTimer(SerialQueue& queue, std::function<void()> handler)
    : fState(std::make_shared<State>(queue, std::move(handler))) {}

void QueueTimer::start(Duration first, Duration interval) {
  std::lock_guard guard(fState->lock);
  if (!fState->handler) return;
  ++fState->start;
  fState->interval = interval;
  fState->missed = false;
  fState->schedule(State::Clock::now() + first);
}

void QueueTimer::suspend() {
  std::lock_guard guard(fState->lock);
  ++fState->suspensions;
}

void QueueTimer::resume() {
  std::lock_guard guard(fState->lock);
  if (fState->suspensions == 0 || --fState->suspensions > 0) return;
  if (std::exchange(fState->missed, false)) fState->schedule(State::Clock::now());
}

void QueueTimer::cancel() {
  std::shared_ptr<const std::function<void()>>
      handler;  // freed after unlocking: it may hold this timer's owner
  std::lock_guard guard(fState->lock);
  handler = std::exchange(fState->handler, nullptr);
}

#include "platform/system/SerialQueue.h"

#include <unistd.h>

#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

#include "platform/system/SignalsBlocked.h"

// The queues whose work the thread is doing, innermost first.
struct SerialQueue::Frame {
  explicit Frame(const SerialQueue* queue) : queue(queue), outer(current) { current = this; }
  ~Frame() { current = outer; }

  static bool Has(const SerialQueue* queue) {
    for (const Frame* frame = current; frame; frame = frame->outer) {
      if (frame->queue == queue) return true;
    }
    return false;
  }

  const SerialQueue* const queue;
  const Frame* const outer;
  static thread_local constinit const Frame* current;
};
thread_local constinit const SerialQueue::Frame* SerialQueue::Frame::current = nullptr;

// Every piece of work draws a number and runs when that number is called.
struct SerialQueue::State {
  using Lock = std::unique_lock<std::mutex>;
  struct Job {
    uint64_t number;
    std::function<void()> work;
  };

  const pid_t process = getpid();
  std::mutex mutex;
  std::condition_variable changed;
  uint64_t drawn = 0;
  uint64_t called = 0;
  std::deque<Job> jobs;  // for the worker
  std::multimap<Clock::time_point, std::function<void()>> later;
  std::thread worker;
  bool working = false;

  void awaitTurn(Lock& lock, uint64_t number) {
    changed.wait(lock, [&] { return called == number; });
  }
  void endTurn() {
    ++called;
    changed.notify_all();
  }

  void add(std::function<void()> work) { jobs.push_back({drawn++, std::move(work)}); }

  // False when the system gives no thread.
  bool ensureWorker(const SerialQueue* queue) {
    if (working) return true;
    const SignalsBlocked blocked;
    const auto previous = std::make_shared<std::thread>(std::move(worker));  // may still be ending
    try {
      worker = std::thread([this, queue, previous] {
        run(queue);
        if (previous->joinable()) previous->join();
      });
      working = true;
    } catch (const std::system_error&) {
      worker = std::move(*previous);
    }
    return working;
  }

  void run(const SerialQueue* queue) {
    Lock lock(mutex);
    for (;;) {
      while (!later.empty() && later.begin()->first <= Clock::now()) {
        add(std::move(later.extract(later.begin()).mapped()));
      }
      if (!jobs.empty()) {
        runFirst(lock, queue);
      } else if (!later.empty()) {
        changed.wait_until(lock, Clock::time_point(later.begin()->first));
      } else {
        break;
      }
    }
    working = false;
    changed.notify_all();
  }

  void runFirst(Lock& lock, const SerialQueue* queue) {
    Job job = std::move(jobs.front());
    jobs.pop_front();
    awaitTurn(lock, job.number);
    lock.unlock();
    {
      const Frame frame(queue);
      job.work();
      job.work = nullptr;  // what it held is let go of as part of the work
    }
    lock.lock();
    endTurn();
  }
};

SerialQueue::SerialQueue(std::string label) : fLabel(std::move(label)), fState(new State) {}

SerialQueue::~SerialQueue() {
  State& own = state();
  decltype(own.later) dropped;
  {
    State::Lock lock(own.mutex);
    dropped.swap(own.later);
    own.changed.notify_all();
  }
  drain();
  delete &own;
}

// A forked process has none of the threads, so it goes on with an empty queue. The old state is left as it
// is: its lock may be held for ever.
SerialQueue::State& SerialQueue::state() {
  State* current = fState.load(std::memory_order_acquire);
  if (current->process == getpid()) return *current;
  auto* fresh = new State;
  if (fState.compare_exchange_strong(current, fresh, std::memory_order_acq_rel)) return *fresh;
  delete fresh;
  return *current;
}

void SerialQueue::sync(const std::function<void()>& work) {
  if (Frame::Has(this)) return work();
  struct Turn {  // ends also when the work throws
    explicit Turn(State& state) : state(state) {
      State::Lock lock(state.mutex);
      state.awaitTurn(lock, state.drawn++);
    }
    ~Turn() {
      State::Lock lock(state.mutex);
      state.endTurn();
    }
    State& state;
  };
  const Turn turn(state());
  const Frame frame(this);
  work();
}

void SerialQueue::async(std::function<void()> work) {
  State& own = state();
  State::Lock lock(own.mutex);
  if (own.ensureWorker(this)) {
    own.add(std::move(work));
    own.changed.notify_all();
  } else {
    lock.unlock();
    sync(work);
  }
}

void SerialQueue::asyncAt(Clock::time_point time, std::function<void()> work) {
  State& own = state();
  State::Lock lock(own.mutex);
  own.later.emplace(time, std::move(work));
  own.ensureWorker(this);
  own.changed.notify_all();
}

void SerialQueue::drain() {
  if (Frame::Has(this)) return;
  State& own = state();
  std::thread ended;
  {
    State::Lock lock(own.mutex);
    own.changed.wait(lock, [&] { return own.called == own.drawn && (!own.working || !own.later.empty()); });
    if (!own.working) ended = std::move(own.worker);
  }
  if (ended.joinable()) ended.join();
}

void* SerialQueue::Specific(const void* key) {
  for (const Frame* frame = Frame::current; frame; frame = frame->outer) {
    for (const auto& [name, value] : frame->queue->fSpecifics) {
      if (name == key) return value;
    }
  }
  return nullptr;
}

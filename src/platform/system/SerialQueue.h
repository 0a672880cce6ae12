// A serial queue: tasks run one at a time, in order.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <string>
#include <utility>
#include <vector>

class SerialQueue {
 public:
  using Clock = std::chrono::steady_clock;

  explicit SerialQueue(std::string label);
  SerialQueue(const SerialQueue&) = delete;
  SerialQueue& operator=(const SerialQueue&) = delete;
  ~SerialQueue();  // waits for the work that was given, and drops what was set for later

  // Runs the work on the calling thread, when all earlier work is done. Work that is itself on this
  // queue need not wait for its own end: it runs at once.
  void sync(const std::function<void()>& work);
  // Runs the work later on a thread of the queue's own, which lives only while there is something to do:
  // nothing is left of it when the program forks or unloads the library.
  void async(std::function<void()> work);
  void asyncAt(Clock::time_point time, std::function<void()> work);
  void drain();  // returns when nothing is left to do but what was set for later

  // A mark that work on this queue can see: the value is not null only on the thread that runs it.
  // Set it before the queue is used.
  void setSpecific(const void* key, void* value) { fSpecifics.emplace_back(key, value); }
  static void* Specific(const void* key);

 private:
  struct State;
  struct Frame;
  State& state();

  const std::string fLabel;
  std::vector<std::pair<const void*, void*>> fSpecifics;
  std::atomic<State*> fState;
};

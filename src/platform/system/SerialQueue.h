// Work done one piece at a time, in order.
#pragma once

#include <functional>
#include <memory>
#include <string>

class SerialQueue {
 public:
  explicit SerialQueue(std::string label);
  ~SerialQueue();  // waits for the work that was given

  // Runs the work on the calling thread, when all earlier work is done.
  void sync(const std::function<void()>& work);
  // Runs the work later on the queue's own thread, which starts with the first such call.
  void async(std::function<void()> work);
  void drain();  // returns when nothing is left to do

  // A mark that work on this queue can see: the value is not null only on the thread that runs it.
  void setSpecific(const void* key, void* value);
  static void* Specific(const void* key);

  const std::string& label() const;

 private:
  struct State;
  std::unique_ptr<State> fState;
};

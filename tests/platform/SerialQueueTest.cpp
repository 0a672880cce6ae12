/*
 * Checks that a queue does one piece of work at a time and in order, whether the caller waits for
 * it or not, and then what happens when it ends, nests, throws or is forked. Timers put their work
 * on such a queue, and semaphores carry each firing back to the test. Time limits are used mainly
 * to show that nothing more happens.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <semaphore>
#include <thread>

#include "platform/system/QueueTimer.h"
#include "platform/system/SerialQueue.h"

namespace {

using namespace std::chrono_literals;

TEST(SerialQueue, FourThreadsTakeTurnsInTheirOrder) {
  SerialQueue queue("test");
  int running = 0, count = 0;  // unguarded: the queue is what keeps them right
  std::vector<int> last(4, -1);
  std::vector<std::thread> threads;
  for (int thread = 0; thread < 4; ++thread) {
    threads.emplace_back([&, thread] {
      for (int i = 0; i < 500; ++i) {
        // Takes thread and i by value, since with async the work may run after the loop has gone
        // on.
        const auto work = [&, thread, i] {
          EXPECT_EQ(++running, 1);
          EXPECT_EQ(last[size_t(thread)], i - 1);
          last[size_t(thread)] = i;
          ++count;
          --running;
        };
        i % 3 ? queue.async(work) : queue.sync(work);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  // The joined threads have handed in their work, but some of it may still be waiting.
  queue.drain();
  EXPECT_EQ(count, 2000);
}

TEST(SerialQueue, WorkIsDoneBeforeTheQueueEnds) {
  int done = 0;
  {
    // The end of the block waits for running work and for what that work adds, so 2 are done. The
    // piece due in an hour is dropped.
    SerialQueue queue("test");
    queue.async([&] {
      std::this_thread::sleep_for(5ms);
      queue.async([&] { ++done; });
      ++done;
    });
    queue.asyncAt(SerialQueue::Clock::now() + 1h, [&] { ++done; });
  }
  EXPECT_EQ(done, 2);
}

TEST(SerialQueue, WorkSeesTheMarksOfItsQueues) {
  static const char key = 0;
  int mark = 0;
  SerialQueue marked("marked"), plain("plain");
  marked.setSpecific(&key, &mark);
  EXPECT_EQ(SerialQueue::Specific(&key), nullptr);
  plain.sync([&] { EXPECT_EQ(SerialQueue::Specific(&key), nullptr); });
  bool reached = false;
  marked.sync([&] {
    // The mark is visible through the chain of waiting queues, but not in a new thread that the
    // work starts.
    plain.sync([&] { EXPECT_EQ(SerialQueue::Specific(&key), &mark); });
    std::thread([&] { EXPECT_EQ(SerialQueue::Specific(&key), nullptr); }).join();
    marked.sync([&] { reached = true; });
  });
  marked.async([&] { EXPECT_EQ(SerialQueue::Specific(&key), &mark); });
  marked.drain();
  EXPECT_TRUE(reached) << "work that waits for its own queue must not hang";
  // The exception reaches the caller, and the queue must still be usable afterwards.
  EXPECT_THROW(marked.sync([] { throw 1; }), int);
  marked.sync([&] { EXPECT_EQ(SerialQueue::Specific(&key), &mark); });
}

TEST(SerialQueue, AForkedProcessGoesOnWithAnEmptyQueue) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "the thread sanitizer allows no threads after a fork";
#endif
  SerialQueue queue("test");
  std::binary_semaphore started(0), finish(0);
  queue.async([&] {
    started.release();
    finish.acquire();
  });
  // The first work is now held in the middle, so the fork happens while the queue is busy.
  started.acquire();
  const pid_t child = fork();
  if (child == 0) {
    // A child that hangs is ended by the signal, and WIFEXITED is then false.
    alarm(10);
    int done = 0;
    queue.async([&] { ++done; });
    queue.sync([&] { ++done; });
    queue.drain();
    // Leaves at once, without destructors or the rest of the tests. A count of 2 means that the
    // parent's work was not done again.
    _exit(done);
  }
  finish.release();
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFEXITED(status));
  EXPECT_EQ(WEXITSTATUS(status), 2);
}

TEST(QueueTimer, FiresAgainAndAgainOnItsQueueUntilItIsCancelled) {
  SerialQueue queue("test");
  std::counting_semaphore<> fired(0);
  const auto start = SerialQueue::Clock::now();
  QueueTimer timer(queue, [&] { fired.release(); });
  timer.start(20ms, 10ms);
  for (int i = 0; i < 3; ++i) fired.acquire();
  // Firings are due after 20, 30 and 40 ms.
  EXPECT_GE(SerialQueue::Clock::now() - start, 40ms);
  // On the queue itself no firing can be under way. Those counted before are cleared next.
  queue.sync([&] { timer.cancel(); });
  while (fired.try_acquire()) continue;
  EXPECT_FALSE(fired.try_acquire_for(30ms));
  timer.start(0ms);
  EXPECT_FALSE(fired.try_acquire_for(10ms)) << "a cancelled timer stays so";
}

TEST(QueueTimer, MakesUpOnceForTheTimeThatItWasSuspended) {
  SerialQueue queue("test");
  std::counting_semaphore<> fired(0);
  QueueTimer timer(queue, [&] { fired.release(); });
  // Suspensions are counted, so one resume is not enough. The time that passes meanwhile yields a
  // single firing.
  timer.suspend();
  timer.suspend();
  timer.start(5ms);
  EXPECT_FALSE(fired.try_acquire_for(30ms));
  timer.resume();
  EXPECT_FALSE(fired.try_acquire_for(10ms));
  timer.resume();
  fired.acquire();
  EXPECT_FALSE(fired.try_acquire_for(20ms));

  timer.start(1h);
  timer.start(5ms);  // takes the place of the hour
  fired.acquire();
  EXPECT_FALSE(fired.try_acquire_for(20ms));
}

}  // namespace

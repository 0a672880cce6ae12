// Signals are for the program's own threads. Those that the library starts while this lives get none.
#pragma once

#include <pthread.h>
#include <signal.h>

class SignalsBlocked {
 public:
  SignalsBlocked() {
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &fBefore);
  }
  ~SignalsBlocked() { pthread_sigmask(SIG_SETMASK, &fBefore, nullptr); }
  SignalsBlocked(const SignalsBlocked&) = delete;
  SignalsBlocked& operator=(const SignalsBlocked&) = delete;

 private:
  sigset_t fBefore;
};

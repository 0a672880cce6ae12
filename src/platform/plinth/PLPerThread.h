// Costly helpers that may not be shared, such as ICU's: one for each thread, made on first use.
#pragma once

#include <pthread.h>

// The object ends by a key and not by a thread_local's destructor: those run first, and what other
// keys free at a thread's end may come here again. Then it is made and freed once more.
template <class T>
T& PLPerThread() {
  static constinit thread_local T* object = nullptr;
  if (!object) {
    static const pthread_key_t key = [] {
      pthread_key_t made{};
      pthread_key_create(&made, [](void*) {
        delete object;
        object = nullptr;
      });
      return made;
    }();
    object = new T;
    pthread_setspecific(key, object);
  }
  return *object;
}

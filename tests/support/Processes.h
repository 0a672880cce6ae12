// Work that another process does.
#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <functional>

// False when the work fails, or does not end by returning or with exit(0).
inline bool InAnotherProcess(const std::function<bool()>& work) {
  const pid_t child = fork();
  if (child == 0) _exit(work() ? 0 : 1);
  int status = -1;
  waitpid(child, &status, 0);
  return status == 0;
}

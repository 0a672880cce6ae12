// Tells other processes of the user that something changed, and nothing more: a file whose date they look at.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

class KXTrigger {
 public:
  explicit KXTrigger(const std::string& name);

  void fire() const;
  // Whether any process, this one included, has fired since this was last asked. Also true when there is
  // no place for the file, so that no change goes unseen.
  bool fired();

 private:
  int64_t date() const;  // 0 when it never fired

  std::string fPath;  // empty when there is no place for the file
  std::atomic<int64_t> fSeen;
};

// Owns a part that many objects do without, and copies it with the object.
#pragma once

#include <memory>

template <class T>
class TCopiedPtr : public std::unique_ptr<T> {
 public:
  TCopiedPtr() = default;
  TCopiedPtr(std::unique_ptr<T> part) : std::unique_ptr<T>(std::move(part)) {}
  TCopiedPtr(const TCopiedPtr& other) : std::unique_ptr<T>(other ? std::make_unique<T>(*other) : nullptr) {}
  TCopiedPtr(TCopiedPtr&&) noexcept = default;
  TCopiedPtr& operator=(TCopiedPtr other) noexcept {
    this->swap(other);
    return *this;
  }

  T& Ensure() {
    if (!*this) this->reset(new T);
    return **this;
  }
};

#pragma once

#include <atomic>
#include <memory>

// Data derived from an object's definition, made on first use and read by any number of threads from then on. When two
// threads make it at once, one result is kept and the other dropped.
template <class T>
class VekPublished {
 public:
  VekPublished() = default;
  VekPublished(const VekPublished&) = delete;
  VekPublished& operator=(const VekPublished&) = delete;
  ~VekPublished() { delete data_.load(std::memory_order_relaxed); }

  const T* Peek() const { return data_.load(std::memory_order_acquire); }  // null before the first use
  template <class Make>                                                    // Make returns a std::unique_ptr<T>
  const T& Get(Make&& make) const {
    if (const T* known = Peek()) [[likely]]
      return *known;
    std::unique_ptr<const T> fresh = make();
    const T* expected = nullptr;
    if (data_.compare_exchange_strong(expected, fresh.get(), std::memory_order_acq_rel)) return *fresh.release();
    return *expected;
  }
  // Takes the data out, so that the next use makes it anew; the caller decides how long readers may still need it.
  std::unique_ptr<const T> Take() const {
    return std::unique_ptr<const T>(data_.exchange(nullptr, std::memory_order_acq_rel));
  }
  // The same for outdated data. Of several threads that notice it, one gets the data, and none takes out newer ones.
  std::unique_ptr<const T> Take(const T* outdated) const {
    const bool isThere = data_.compare_exchange_strong(outdated, nullptr, std::memory_order_acq_rel);
    return std::unique_ptr<const T>(isThere ? outdated : nullptr);
  }

 private:
  mutable std::atomic<const T*> data_{nullptr};
};

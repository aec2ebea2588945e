#pragma once

#include <memory>
#include <new>
#include <type_traits>
#include <vector>

#include "VekPages.h"

// A list that grows without moving what it holds, a page at a time.
template <class T>
class VekPageList {
 public:
  T& operator[](size_t i) { return pages_[i / kOnPage].get()[i % kOnPage]; }
  const T& operator[](size_t i) const { return pages_[i / kOnPage].get()[i % kOnPage]; }
  size_t size() const { return size_; }
  T& Add() {
    if (size_ == pages_.size() * kOnPage) pages_.push_back(Page(static_cast<T*>(VekTakePage())));
    return *new (&(*this)[size_++]) T;
  }

 private:
  static constexpr size_t kOnPage = kVekPage / sizeof(T);
  static_assert(kOnPage > 0 && std::is_trivially_destructible_v<T>);
  struct Return {
    void operator()(T* page) const noexcept { VekReturnPage(page); }
  };
  using Page = std::unique_ptr<T, Return>;
  std::vector<Page> pages_;
  size_t size_ = 0;
};

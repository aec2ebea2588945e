#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

class VekGeometry;

// Objects by tag, for 32-bit tags that grow without end while most objects are short-lived. Readers take no lock and
// never see a table move; tables whose objects are all gone are used again, so memory follows the living objects.
class VekTagIndex {
 public:
  void Insert(uint32_t tag, VekGeometry* object) {
    Find(tag, true)->objects[tag % kLeaf].store(object, std::memory_order_release);
  }
  void Remove(uint32_t tag) {
    Leaf* const leaf = Find(tag, false);
    leaf->objects[tag % kLeaf].store(nullptr, std::memory_order_release);
    if (leaf->left.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
    const std::lock_guard guard(growing_);  // every tag of the table was given and removed
    middles_[tag / (kLeaf * kMiddle)].load()->leaves[tag / kLeaf % kMiddle].store(nullptr, std::memory_order_release);
    spare_.push_back(leaf);
  }
  VekGeometry* At(uint32_t tag) const {
    const Middle* const middle = middles_[tag / (kLeaf * kMiddle)].load(std::memory_order_acquire);
    const Leaf* const leaf = middle ? middle->leaves[tag / kLeaf % kMiddle].load(std::memory_order_acquire) : nullptr;
    return leaf ? leaf->objects[tag % kLeaf].load(std::memory_order_acquire) : nullptr;
  }
  // The first object with a tag in [from, end); its tag is put into `from`. Null when there is none.
  VekGeometry* Next(uint64_t& from, uint64_t end) const {
    while (from < end) {
      const Middle* const middle = middles_[from / (kLeaf * kMiddle)].load(std::memory_order_acquire);
      if (!middle) {
        from = (from / (kLeaf * kMiddle) + 1) * (kLeaf * kMiddle);
        continue;
      }
      const Leaf* const leaf = middle->leaves[from / kLeaf % kMiddle].load(std::memory_order_acquire);
      if (!leaf) {
        from = (from / kLeaf + 1) * kLeaf;
        continue;
      }
      if (VekGeometry* const object = leaf->objects[from % kLeaf].load(std::memory_order_acquire)) return object;
      ++from;
    }
    return nullptr;
  }

 private:
  static constexpr uint64_t kLeaf = 1 << 10, kMiddle = 1 << 11, kTop = 1 << 11;
  struct Leaf {
    std::atomic<VekGeometry*> objects[kLeaf] = {};
    std::atomic<uint32_t> left{kLeaf};  // tags that were not removed yet, or not given
  };
  struct Middle {
    std::atomic<Leaf*> leaves[kMiddle] = {};
  };

  Leaf* Find(uint32_t tag, bool make) {
    std::atomic<Middle*>& middle = middles_[tag / (kLeaf * kMiddle)];
    Middle* const found = middle.load(std::memory_order_acquire);
    Leaf* const leaf = found ? found->leaves[tag / kLeaf % kMiddle].load(std::memory_order_acquire) : nullptr;
    return leaf || !make ? leaf : Grow(tag);
  }
  Leaf* Grow(uint32_t tag) {
    const std::lock_guard guard(growing_);
    std::atomic<Middle*>& middle = middles_[tag / (kLeaf * kMiddle)];
    if (!middle.load()) {
      ownedMiddles_.push_back(std::make_unique<Middle>());
      middle.store(ownedMiddles_.back().get(), std::memory_order_release);
    }
    std::atomic<Leaf*>& slot = middle.load()->leaves[tag / kLeaf % kMiddle];
    if (Leaf* const leaf = slot.load()) return leaf;  // another thread was faster
    Leaf* leaf = nullptr;
    if (spare_.empty()) {
      ownedLeaves_.push_back(std::make_unique<Leaf>());
      leaf = ownedLeaves_.back().get();
    } else {
      leaf = spare_.back();
      spare_.pop_back();
      leaf->left.store(kLeaf);
    }
    slot.store(leaf, std::memory_order_release);
    return leaf;
  }

  std::atomic<Middle*> middles_[kTop] = {};
  std::mutex growing_;
  std::vector<std::unique_ptr<Middle>> ownedMiddles_;
  std::vector<std::unique_ptr<Leaf>> ownedLeaves_;
  std::vector<Leaf*> spare_;
};

#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <map>
#include <thread>
#include <vector>

class VekGeometry;

// The objects of a container in the order of their tags. Memory follows the living objects, however many short-lived
// ones were made between them; making and removing at the end, as working geometry does, costs a few instructions.
// Safe between threads.
class VekTagIndex {
 public:
  // Sets `tag`, which belongs to the object, to the next one; to 0 when all 2^32 - 1 are used up.
  // `run`: the run that made the object, or 0.
  void Append(VekGeometry* object, uint32_t& tag, uint32_t run) {
    const Guard guard(busy_);
    if (next_ != 0) entries_.push_back({next_, run, object});
    tag = next_;
    if (next_ != 0) ++next_;
  }
  // With a tag that is free, in any order.
  void Insert(uint32_t tag, VekGeometry* object) {
    const Guard guard(busy_);
    if (entries_.empty() || entries_.back().tag < tag)
      entries_.push_back({tag, 0, object});
    else
      late_[tag] = object;
    if (tag >= next_ && next_ != 0) next_ = tag + 1;
  }
  void Remove(uint32_t tag) {
    const Guard guard(busy_);
    if (!late_.empty() && late_.erase(tag) > 0) return;
    if (!entries_.empty() && entries_.back().tag == tag) {
      entries_.pop_back();
      for (; !entries_.empty() && !entries_.back().object; --dead_) entries_.pop_back();
      return;
    }
    const size_t i = Search(tag);
    if (i == entries_.size() || entries_[i].tag != tag) return;
    entries_[i] = {tag, 1, nullptr};
    if (++dead_ * 2 > entries_.size() && dead_ > 64) {
      std::erase_if(entries_, [](const Entry& entry) { return !entry.object; });
      dead_ = 0;
    }
  }
  VekGeometry* Find(uint32_t tag) {
    const Guard guard(busy_);
    if (!late_.empty())
      if (const auto late = late_.find(tag); late != late_.end()) return late->second;
    const size_t i = Search(tag);
    return i < entries_.size() && entries_[i].tag == tag ? entries_[i].object : nullptr;
  }
  VekGeometry* After(uint32_t tag) {  // the object with the next higher tag, null after the last
    const Guard guard(busy_);
    if (!late_.empty()) Merge();
    size_t i = hint_;  // a walk goes on where it stood
    if (i >= entries_.size() || entries_[i].tag != tag) i = tag == 0 ? 0 : Search(tag);
    while (i < entries_.size() && (entries_[i].tag <= tag || !entries_[i].object)) {
      const size_t start = i;
      while (i < entries_.size() && !entries_[i].object) i += entries_[i].run;
      if (i == start)
        ++i;
      else
        entries_[start].run = static_cast<uint32_t>(i - start);
    }
    if (i == entries_.size()) return nullptr;
    hint_ = i;
    return entries_[i].object;
  }
  // The last object below a tag that a run has made, from `first` on; null without one. `tag` becomes its tag.
  VekGeometry* FindMadeBefore(uint32_t& tag, uint32_t first, uint32_t run) {
    const Guard guard(busy_);
    for (size_t i = Search(tag); i-- > 0 && entries_[i].tag >= first;)
      if (entries_[i].run == run && entries_[i].object) {
        tag = entries_[i].tag;
        return entries_[i].object;
      }
    return nullptr;
  }
  // Calls visit(object) for each object, in the order of the tags. None is removed meanwhile.
  template <class Visit>
  void VisitAll(Visit&& visit) {
    const Guard guard(busy_);
    if (!late_.empty()) Merge();
    for (const Entry& entry : entries_)
      if (entry.object) visit(entry.object);
  }
  uint32_t GetNextTag() {
    const Guard guard(busy_);
    return next_;
  }
  void Reserve(uint32_t next) {  // later objects get no tag below it
    const Guard guard(busy_);
    if (next_ != 0 && next > next_) next_ = next;
  }

 private:
  struct Entry {
    uint32_t tag, run;    // of a removed one: how many entries from here on are known to be removed, too
    VekGeometry* object;  // null: removed
  };
  class Guard {
   public:
    explicit Guard(std::atomic_flag& flag) : flag_(flag) {
      for (int turns = 0; flag_.test_and_set(std::memory_order_acquire);)
        while (flag_.test(std::memory_order_relaxed))
          if (++turns > 100) std::this_thread::yield();
    }
    ~Guard() { flag_.clear(std::memory_order_release); }

   private:
    std::atomic_flag& flag_;
  };

  void Merge() {
    std::vector<Entry> all;
    all.reserve(entries_.size() + late_.size());
    auto next = late_.begin();
    for (const Entry& entry : entries_) {
      for (; next != late_.end() && next->first < entry.tag; ++next) all.push_back({next->first, 0, next->second});
      if (entry.object) all.push_back(entry);
    }
    for (; next != late_.end(); ++next) all.push_back({next->first, 0, next->second});
    entries_.swap(all);
    late_.clear();
    dead_ = 0;
  }
  size_t Search(uint32_t tag) const {  // the first entry that does not lie below
    const auto below = [](const Entry& entry, uint32_t value) { return entry.tag < value; };
    return static_cast<size_t>(std::lower_bound(entries_.begin(), entries_.end(), tag, below) - entries_.begin());
  }

  std::atomic_flag busy_ = ATOMIC_FLAG_INIT;
  std::vector<Entry> entries_;  // in the order of their tags
  std::map<uint32_t, VekGeometry*>
      late_;  // came below the last entry, as files may bring them; merged by the next walk
  size_t dead_ = 0, hint_ = 0;
  uint32_t next_ = 1;
};

#pragma once

#include <cstddef>
#include <unordered_set>
#include <vector>

#include "PelmoraExport.h"

class PELMORA_EXPORT VekOzmHashTableBase {
 public:
  static unsigned HashKeyFunction(unsigned key);  // spreads neighbouring keys over all bits
};

// A set of pointers that is walked in the order of insertion. Owns nothing.
class PELMORA_EXPORT VekOzmHashTable : public VekOzmHashTableBase {
 public:
  explicit VekOzmHashTable(int sizeHint = 0);
  int Insert(void* item);  // 1 when it is new, 0 for a repeat, which is dropped
  int Size() const { return static_cast<int>(items_.size()); }
  void* Get(int i) const;  // 0 to Size() - 1; null outside

 private:
  std::vector<void*> items_;
  std::unordered_set<void*> known_;
};

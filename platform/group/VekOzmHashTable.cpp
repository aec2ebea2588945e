#include "VekOzmHashTable.h"

unsigned VekOzmHashTableBase::HashKeyFunction(unsigned key) {
  key = (key ^ (key >> 16)) * 0x7feb352du;
  key = (key ^ (key >> 15)) * 0x846ca68bu;
  return key ^ (key >> 16);
}

VekOzmHashTable::VekOzmHashTable(int sizeHint) {
  if (sizeHint <= 0) return;
  items_.reserve(static_cast<size_t>(sizeHint));
  known_.reserve(static_cast<size_t>(sizeHint));
}

int VekOzmHashTable::Insert(void* item) {
  if (!known_.insert(item).second) return 0;
  items_.push_back(item);
  return 1;
}

void* VekOzmHashTable::Get(int i) const { return i >= 0 && i < Size() ? items_[static_cast<size_t>(i)] : nullptr; }

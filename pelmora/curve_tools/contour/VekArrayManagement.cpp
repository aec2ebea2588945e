/*
 * Doubles arrays of short, int, double and pointer elements through one template. Array and
 * capacity change only once the larger, zeroed array exists, so a failed allocation leaves them as
 * they were.
 */
#include "pelmora/curve_tools/VekArrayManagement.h"

#include <algorithm>
#include <limits>
#include <new>

#include "VekResourceError.h"

template <class T>
void VekArrayManagement::Grow(T*& array, int& capacity, int copy) const {
  // A capacity of 0 counts as 1 and gives room for 2, with nothing copied or freed.
  const int before = std::max(capacity, 1);
  T* const larger =
      before <= std::numeric_limits<int>::max() / 2 ? new (std::nothrow) T[2 * static_cast<size_t>(before)]() : nullptr;
  if (!larger) (new VekResourceError(0x20001))->Throw(__FILE__, __LINE__);
  T* const former = capacity > 0 ? array : nullptr;
  if (former && copy) std::copy_n(former, before, larger);
  // Up to inlineCapacity_ elements the former array is not freed here.
  if (before > inlineCapacity_) delete[] former;
  array = larger;
  capacity = 2 * before;
}

void VekArrayManagement::GrowShortArray(short*& array, int& capacity, int copy) const { Grow(array, capacity, copy); }
void VekArrayManagement::GrowIntArray(int*& array, int& capacity, int copy) const { Grow(array, capacity, copy); }
int VekArrayManagement::GrowDoubleArray(double*& array, int& capacity, int copy) const {
  Grow(array, capacity, copy);
  return capacity;
}
void VekArrayManagement::GrowPointerArray(void**& array, int& capacity, int copy) const { Grow(array, capacity, copy); }

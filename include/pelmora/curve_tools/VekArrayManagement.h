#pragma once

#include "pelmora/framework/VekConfigurationRef.h"

// Enlarges arrays whose first elements are stored inside their owner. Up to the inline capacity, an array belongs to
// the owner. Longer arrays are allocated here, and freed here when they are replaced; the owner frees the last one.
class PELMORA_EXPORT VekArrayManagement {
 public:
  VekArrayManagement(VekSoftwareConfiguration* configuration, int inlineCapacity)
      : configuration_(configuration), inlineCapacity_(inlineCapacity) {}

  // Replace the array by one of twice the capacity (2 if it was 0), and update the capacity. The elements are copied
  // unless `copy` is 0. Without memory, VekResourceError is raised, and the array does not change.
  void GrowShortArray(short*& array, int& capacity, int copy) const;
  void GrowIntArray(int*& array, int& capacity, int copy) const;
  int GrowDoubleArray(double*& array, int& capacity, int copy) const;  // returns the new capacity
  void GrowPointerArray(void**& array, int& capacity, int copy) const;

 private:
  template <class T>
  void Grow(T*& array, int& capacity, int copy) const;
  VekConfigurationRef configuration_;
  int inlineCapacity_;
};

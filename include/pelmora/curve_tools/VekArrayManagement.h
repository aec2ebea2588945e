#pragma once

#include "pelmora/framework/VekConfigurationRef.h"

// Doubles arrays that start inside their owner. An array of up to the inline capacity belongs to the owner; longer ones
// are allocated here, and freed when they are replaced. The owner frees the last one.
class PELMORA_EXPORT VekArrayManagement {
 public:
  VekArrayManagement(VekSoftwareConfiguration* configuration, int inlineCapacity)
      : configuration_(configuration), inlineCapacity_(inlineCapacity) {}

  // Replace the array by one of twice the capacity (of 2 for none), with the elements when `copy` is not 0, and update
  // the capacity. Without memory: VekResourceError, and the array stays.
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

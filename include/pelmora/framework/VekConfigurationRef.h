/*
 * Ties a configuration's reference count to an object's lifetime: construction and copying add a
 * reference, destruction releases it, and assignment swaps one for another.
 */
#pragma once

#include "VekSoftwareConfiguration.h"

// One counted reference to a configuration, which may be null.
class VekConfigurationRef {
 public:
  explicit VekConfigurationRef(VekSoftwareConfiguration* configuration = nullptr) : configuration_(configuration) {
    VekSoftwareConfigurationAddRef(&configuration_, this);
  }
  VekConfigurationRef(const VekConfigurationRef& other) : VekConfigurationRef(other.configuration_) {}
  ~VekConfigurationRef() { VekSoftwareConfigurationRelease(configuration_, this); }
  VekConfigurationRef& operator=(const VekConfigurationRef& other) {
    // Saved because the next line overwrites the pointer that the release needs.
    VekSoftwareConfiguration* former = configuration_;
    configuration_ = other.configuration_;
    VekSoftwareConfigurationAddRef(&configuration_, this);  // first: both may be the same
    VekSoftwareConfigurationRelease(former, this);
    return *this;
  }
  // Adds no reference, so the caller's pointer is covered only until this object is destroyed or
  // reassigned.
  VekSoftwareConfiguration* Get() const { return configuration_; }

 private:
  VekSoftwareConfiguration* configuration_;
};

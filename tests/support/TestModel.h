#pragma once

#include "VekGeoFactory.h"
#include "VekOzmContainer.h"
#include "VekSoftwareConfiguration.h"

// A container of geometry at a scale, and a configuration of the newest level. Tests derive from it to add their curves
// and surfaces.
struct TestModel {
  explicit TestModel(double scale = 1) : s(scale), factory(VekCreateOzmContainer(1e-3 * scale)) {}
  TestModel(const TestModel&) = delete;
  TestModel& operator=(const TestModel&) = delete;
  ~TestModel() {
    VekCloseOzmContainer(factory);
    VekSoftwareConfigurationRelease(newest, nullptr);
  }

  const double s;
  VekGeoFactory* const factory;
  VekSoftwareConfiguration* const newest = VekCreateSoftwareConfiguration();
};

/*
 * Moves single geometry objects through streams for a task and holds a counted reference to its
 * configuration. The factory is merely remembered, not released here.
 */
#include "VekMProcTaskContainerOzm.h"

#include "VekGeometry.h"
#include "VekOzmStream.h"
#include "VekSoftwareConfiguration.h"

VekMProcTaskContainerOzm::~VekMProcTaskContainerOzm() { VekSoftwareConfigurationRelease(configuration_, this); }

void VekMProcTaskContainerOzm::Release() { delete this; }

void VekMProcTaskContainerOzm::WriteGeometry(VekGeometry* geometry, VekOzmStream& stream) {
  stream.WriteGeometryZ9(&geometry, 1);
}

VekGeometry* VekMProcTaskContainerOzm::ReadGeometry(VekOzmStream& stream) {
  VekGeometry* geometry = nullptr;
  stream.ReadGeometryZ9(&geometry, 1);
  // The first container stays: later readings, or a factory set beforehand, are not replaced.
  if (!factory_) factory_ = stream.GetFactory();
  return geometry;
}

void VekMProcTaskContainerOzm::SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) {
  VekSoftwareConfiguration* former = configuration_;
  configuration_ = configuration;
  // Counting the new reference before dropping the former keeps the object alive when the same
  // configuration is set again.
  VekSoftwareConfigurationAddRef(&configuration_, this);
  VekSoftwareConfigurationRelease(former, this);
}

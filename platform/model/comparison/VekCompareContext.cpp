/*
 * Keeps the software configuration and the tolerance of a comparison, and writes and reads them.
 * The constructor takes a reference to the configuration and the destructor gives it back.
 */
#include "VekCompareContext.h"

#include "VekOzmStream.h"
#include "VekSoftwareConfiguration.h"

VekCompareContext::VekCompareContext(VekSoftwareConfiguration* configuration, double tolerance)
    : configuration_(configuration), tolerance_(tolerance) {
  VekSoftwareConfigurationAddRef(&configuration_, this);
}
VekCompareContext::~VekCompareContext() { VekSoftwareConfigurationRelease(configuration_, this); }

// UnStream reads in this same order: flag, configuration if there is one, tolerance. Change both
// together.
void VekCompareContext::Stream(VekOzmStream& stream) const {
  stream.WriteBoolean(configuration_ != nullptr, "HasConfig");
  if (configuration_) stream.WriteConfig(configuration_, "SoftwareConfiguration");
  stream.WriteDouble(tolerance_, "Tolerance");
}

void VekCompareContext::UnStream(VekGeoFactory*, VekOzmStream& stream) {
  const bool hasConfiguration = stream.Read<bool>();
  VekSoftwareConfigurationRelease(configuration_, this);
  // Without this, a record that has no configuration would leave the released pointer to be
  // released again by the destructor.
  configuration_ = nullptr;
  if (hasConfiguration) {
    configuration_ = VekCreateSoftwareConfiguration();
    stream.ReadConfig(configuration_);
  }
  stream.ReadDouble(tolerance_);
}

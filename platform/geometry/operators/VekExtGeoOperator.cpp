/*
 * Keeps an operator's configuration reference and replay data, and gives them up when the record
 * is destroyed.
 */
#include "VekExtGeoOperator.h"

#include "VekExtOzmReplay.h"
#include "VekOzmOperator.h"
#include "VekOzmOutput.h"
#include "VekOzmScaleValue.h"
#include "VekSoftwareConfiguration.h"

VekExtGeoOperator::~VekExtGeoOperator() {
  // Without a discard function the manager is only borrowed, and stays.
  if (scaleManager_ && discard_) discard_(scaleManager_);
  VekSoftwareConfigurationRelease(configuration_, this);
}

void VekExtGeoOperator::SetConfig(VekOzmOperator* op, VekSoftwareConfiguration* configuration, short threshold) {
  // A level equal to the threshold is enough: 3 passes a threshold of 3, 2 does not.
  if (!op || !configuration || GetOzmLevel(configuration, "VekExtGeoOperator::SetConfig") < threshold) return;
  VekExtGeoOperator* extension = op->RequireExtensible();
  VekSoftwareConfiguration* former = extension->configuration_;
  // The new reference is counted before the former one is released, so setting the same
  // configuration again cannot drop its last reference in between.
  extension->configuration_ = configuration;
  VekSoftwareConfigurationAddRef(&extension->configuration_, extension);
  VekSoftwareConfigurationRelease(former, extension);
}

void VekExtGeoOperator::StreamConfig(VekSoftwareConfiguration* configuration, VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration, stream);
}

bool VekExtGeoOperator::IsReplayedAtScale() const { return replay_ && IsOzmScaleValue_Activated(); }

void VekExtGeoOperator::Report(VekOzmOutput& out) const {
  out << (IsAGeoOperator() ? "geometric operator" : "operator") << (replay_ ? ", replayed" : "")
      << (scaleManager_ ? ", with scale manager" : "");
}

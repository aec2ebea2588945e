#include "VekSoftwareConfiguration.h"

#include "VekGetDeployedConfiguration.h"
#include "VekOzmVersionLevels.h"

VekSoftwareConfiguration* VekCreateSoftwareConfiguration(int) { return new VekSoftwareConfiguration; }

void VekSoftwareConfigurationAddRef(VekSoftwareConfiguration** slot, const void*) noexcept {
  if (slot && *slot) (*slot)->references_.fetch_add(1, std::memory_order_relaxed);
}

void VekSoftwareConfigurationRelease(VekSoftwareConfiguration* configuration, const void*) noexcept {
  if (configuration && configuration->references_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete configuration;
}

void VekSetOzmLevel(VekSoftwareConfiguration* configuration, short level) noexcept {
  if (configuration) configuration->level_ = level;
}

VekSoftwareConfiguration* VekGetDeployedConfiguration(VekSoftwareConfiguration* configuration) noexcept {
  const bool deploys = GetOzmLevel(configuration, "VekGetDeployedConfiguration") >=
                       VekOzmVersionLevel_AllOzm_DeploySoftwareConfigurationZ9;
  return deploys ? configuration : nullptr;
}

#include "VekSoftwareConfiguration.h"

#include <algorithm>
#include <functional>
#include <iterator>

#include "VekGetDeployedConfiguration.h"
#include "VekOzmVersionLevels.h"

// Recorded levels refer to the thresholds: one that is added goes into a gap, and none may change its place. Level 1 is
// older than all, the newest level passes every threshold but "never", which is the last.
static_assert(std::ranges::adjacent_find(VekOzmVersionLevels, std::greater_equal()) == std::end(VekOzmVersionLevels));
static_assert(VekOzmVersionLevels[0] > 1 && std::end(VekOzmVersionLevels)[-2] < VekOzmGetBuildLevel() &&
              std::end(VekOzmVersionLevels)[-1] > VekOzmGetBuildLevel());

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

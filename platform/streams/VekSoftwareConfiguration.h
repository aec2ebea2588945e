#pragma once

#include <atomic>

#include "PelmoraExport.h"

// Defines which version of the operators' behaviour a caller wants, by its level; null means the oldest version.
// Operators compare it with the thresholds of VekOzmVersionLevels.h. Reference counted, also between threads.
class PELMORA_EXPORT VekSoftwareConfiguration {
 public:
  VekSoftwareConfiguration(const VekSoftwareConfiguration&) = delete;
  VekSoftwareConfiguration& operator=(const VekSoftwareConfiguration&) = delete;

 private:
  VekSoftwareConfiguration() noexcept = default;
  ~VekSoftwareConfiguration() = default;
  friend VekSoftwareConfiguration* VekCreateSoftwareConfiguration(int);
  friend void VekSoftwareConfigurationAddRef(VekSoftwareConfiguration**, const void*) noexcept;
  friend void VekSoftwareConfigurationRelease(VekSoftwareConfiguration*, const void*) noexcept;
  friend void VekSetOzmLevel(VekSoftwareConfiguration*, short) noexcept;
  friend short GetOzmLevel(const VekSoftwareConfiguration*, const char*) noexcept;

  std::atomic<int> references_{1};
  short level_ = 12000;
};

// Creates a configuration of the newest level, with one reference for the caller. The argument has no effect.
PELMORA_EXPORT VekSoftwareConfiguration* VekCreateSoftwareConfiguration(int origin = 0);
// Adds a reference to the configuration in the slot. Both may be null; the holder is only named in leak reports.
PELMORA_EXPORT void VekSoftwareConfigurationAddRef(VekSoftwareConfiguration** slot, const void* holder) noexcept;
PELMORA_EXPORT void VekSoftwareConfigurationRelease(VekSoftwareConfiguration* configuration,
                                                    const void* holder) noexcept;
// An explicit level, for hosts and tests; set it before the configuration is shared.
PELMORA_EXPORT void VekSetOzmLevel(VekSoftwareConfiguration* configuration, short level) noexcept;

// The level; 0 without a configuration, so that every decision takes its oldest branch. Free to call in loops.
inline short GetOzmLevel(const VekSoftwareConfiguration* configuration, const char* /*site*/) noexcept {
  return configuration ? configuration->level_ : 0;
}

// The level of the running platform, the newest one: above every named threshold except 32000, which means "never".
constexpr short VekOzmGetBuildLevel() { return 12000; }

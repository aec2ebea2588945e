#pragma once

#include "PelmoraExport.h"

class VekSoftwareConfiguration;

// Returns the configuration for nested calls: the given one from the level on at which it is passed on, else null.
PELMORA_EXPORT VekSoftwareConfiguration* VekGetDeployedConfiguration(VekSoftwareConfiguration* configuration) noexcept;

// Corrections of old release branches that the levels have taken over: 0.
constexpr int VosselHFR16SP4(const VekSoftwareConfiguration*) { return 0; }
constexpr int DRAVIK_HFR16SP4(const VekSoftwareConfiguration*) { return 0; }
constexpr int DRAVIK_HFR16SP9(const VekSoftwareConfiguration*) { return 0; }

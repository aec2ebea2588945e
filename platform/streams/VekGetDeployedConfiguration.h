#pragma once

#include "PelmoraExport.h"

class VekSoftwareConfiguration;

// The configuration to hand to nested calls: the one given from the level on at which it is passed down, else null.
PELMORA_EXPORT VekSoftwareConfiguration* VekGetDeployedConfiguration(VekSoftwareConfiguration* configuration) noexcept;

// Corrections of old release branches that the levels have taken over: 0.
constexpr int VosselHFR16SP4(const VekSoftwareConfiguration*) { return 0; }
constexpr int DRAVIK_HFR16SP4(const VekSoftwareConfiguration*) { return 0; }
constexpr int DRAVIK_HFR16SP9(const VekSoftwareConfiguration*) { return 0; }

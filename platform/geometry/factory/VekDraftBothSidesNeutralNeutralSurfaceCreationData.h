#pragma once

#include "VekDraftBothSidesSurfaceCreationData.h"

// A draft on both sides between two neutral curves.
struct PELMORA_EXPORT VekDraftBothSidesNeutralNeutralSurfaceCreationData : VekDraftBothSidesSurfaceCreationData {
  VekDraftBothSidesNeutralNeutralSurfaceCreationData() { kind = 3; }
};

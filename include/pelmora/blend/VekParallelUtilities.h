#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekConnect;
class VekTolerance;

// Helpers for parallels of several guides that follow each other on one surface.
struct PELMORA_EXPORT VekParallelUtilities {
  // Trims two parallels at their common end when at least one of them runs back there, because the guides bend too
  // sharply. Removes the pieces that run back, and ends the next ones where they cross. Returns S_OK, or E_FAIL,
  // without a change, when they do not meet, neither runs back, or they do not cross.
  static int SmoothenConnectPieces(VekConnect* first, VekConnect* second, const VekTolerance& tolerance);
};

#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekConnect;
class VekTolerance;

// For parallels of guides that follow one another on one surface.
struct PELMORA_EXPORT VekParallelUtilities {
  // Where the parallels meet, one of them at least runs back, for the guides bend too sharply there. The pieces that do
  // are removed, and those behind them end where they cross. S_OK; E_FAIL, and nothing changes, when the parallels do
  // not meet within the tolerance's resolution, or run back nowhere, or do not cross.
  static int SmoothenConnectPieces(VekConnect* first, VekConnect* second, const VekTolerance& tolerance);
};

#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekConnect;
class VekTolerance;

// For parallels of guides that follow one another on one surface.
struct PELMORA_EXPORT VekParallelUtilities {
  // Trims two parallels that meet where at least one runs back, because the guides bend too sharply. The pieces that
  // run back are removed, and the next ones end where they cross. S_OK; E_FAIL, and nothing changes, when the parallels
  // do not meet within the tolerance's resolution, or run back nowhere, or do not cross.
  static int SmoothenConnectPieces(VekConnect* first, VekConnect* second, const VekTolerance& tolerance);
};

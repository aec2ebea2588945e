#pragma once

#include <vector>

#include "PelmoraExport.h"
#include "VekCrvLimits.h"
#include "VekCrvParam.h"

class VekCurve;
class VekGeoFactory;
class VekSoftwareConfiguration;

// An end of one of two curves that lies on the other one.
struct VekEndOnCurve {
  VekCrvParam on[2];    // the place on each curve
  double distance = 0;  // between both places
};

struct VekEndsOnCurvesOptions {
  bool matchesEnds = true;   // matches ends that coincide, wherever else the curves come close
  bool keepsNearer = false;  // also searches the farther place when an end lies on both ends of the other curve
  bool findsAll = false;     // finds all places for each end, as a curve may pass the same point several times
};

// Finds the ends of two stretches that lie on the other stretch, within a tolerance. Those of the first curve come
// first, in their order, then those of the second curve that were not matched yet. An end that lies on both ends of a
// closed curve is listed twice in succession. By newer rules, slightly more than the tolerance is allowed.
PELMORA_EXPORT std::vector<VekEndOnCurve> VekFindEndsOnCurves(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekCurve* const curves[2],
                                                              const VekCrvLimits limits[2], double tolerance,
                                                              VekEndsOnCurvesOptions options = {});

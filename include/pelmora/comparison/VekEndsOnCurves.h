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
  double distance = 0;  // between them
};

struct VekEndsOnCurvesOptions {
  bool matchesEnds = true;   // ends that lie together are matched, wherever else the curves come near
  bool keepsNearer = false;  // when an end lies on both ends of the other curve, the farther one is still searched for
  bool findsAll = false;     // every place of every end: a curve may come back to where it has been
};

// Returns the ends of two stretches that lie on the other stretch within a tolerance: first those of the first curve,
// in their order, then those of the second that none was matched with. An end that lies on both ends of a closed curve
// comes twice in a row. Newer inclusions allow for a little more than the tolerance.
PELMORA_EXPORT std::vector<VekEndOnCurve> VekFindEndsOnCurves(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekCurve* const curves[2],
                                                              const VekCrvLimits limits[2], double tolerance,
                                                              VekEndsOnCurvesOptions options = {});

#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCurve;
class VekMathFunctionX;
class VekMathInterval;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// The parameters (t, s) at which two curves cross within a distance, for callers who need neither points nor shared
// stretches. Places where curves only touch do not count, except between a line and a circle. The set is emptied first.

// Curves given by their coordinates, over ranges. Returns 1 when it finds any pair. `n1`, `n2` and `withMidpoints` have
// no effect.
PELMORA_EXPORT int FastIntersectionCrvCrv(VekSoftwareConfiguration* configuration,
                                          const VekMathFunctionX* const first[3],
                                          const VekMathFunctionX* const second[3], const double onFirst[2],
                                          const double onSecond[2], int n1, int n2, double distance,
                                          const VekTolerance& tolerance, VekMathSetOfPointsND& pairs,
                                          int withMidpoints);
PELMORA_EXPORT void FastIntersectionCrvCrvTol(VekSoftwareConfiguration* configuration, VekCurve* first,
                                              const VekCrvLimits& onFirst, VekCurve* second,
                                              const VekCrvLimits& onSecond, double distance,
                                              const VekTolerance& tolerance, VekMathSetOfPointsND& pairs);

// Goes from (t, s) to the next place where the curves are nearest to each other, within both ranges. False, and t and s
// untouched, when there is none or they are not closer than the distance there.
PELMORA_EXPORT bool VekMinimizeCurveCurveDistance(VekSoftwareConfiguration* configuration, const VekCurve* first,
                                                  const VekCurve* second, const VekMathInterval& onFirst,
                                                  const VekMathInterval& onSecond, double distance,
                                                  const VekTolerance& tolerance, double& t, double& s);

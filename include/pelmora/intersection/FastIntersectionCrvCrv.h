#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCurve;
class VekMathFunctionX;
class VekMathInterval;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// These functions find the parameters (t, s) at which two curves cross within a distance, for callers who need neither
// points nor shared stretches. Curves that only touch give none, except a line and a circle. The set is emptied first.

// For curves given by their coordinate functions, over ranges. Returns 1 when it finds any pair. `n1`, `n2` and
// `withMidpoints` have no effect.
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

// Goes from (t, s) to the next local minimum of the distance between the curves, within both ranges. Returns false,
// with unchanged t and s, when there is none, or when the curves are not closer there than `distance`.
PELMORA_EXPORT bool VekMinimizeCurveCurveDistance(VekSoftwareConfiguration* configuration, const VekCurve* first,
                                                  const VekCurve* second, const VekMathInterval& onFirst,
                                                  const VekMathInterval& onSecond, double distance,
                                                  const VekTolerance& tolerance, double& t, double& s);

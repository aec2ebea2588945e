#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCurve;
class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekTolerance;

enum VekContextExtrapolDiagnostic {
  ContextExtrapol_NotDone = 1,
  ContextExtrapol_First,
  ContextExtrapol_Second,
  ContextExtrapol_Third,
  ContextExtrapol_FirstSecond,
  ContextExtrapol_FirstThird,
  ContextExtrapol_SecondThird,
  ContextExtrapol_NotNeeded,  // both places are inside
  ContextExtrapol_Curve,
  ContextExtrapol_Surface,
  ContextExtrapol_FirstCurve,
  ContextExtrapol_SecondCurve
};

// A march along two elements (curves or surfaces) has reached the end of one of them. This function lengthens that one
// in place, so that the march can go on: as far as the other element reaches, and 20 % more.
//
// `working` limits are those within which the caller marches; `maximal` limits are the present ones of the geometry. An
// element is lengthened when its place lies on a border of its maximal limits while the other place is inside its
// working limits. `point` holds the parameters of both elements, those of a curve before those of a surface.
// `direction` is the tangent of the march there, in either sense. After an extension it points outwards;
// VekIsDirectionReversed finds out whether to reverse further components.
PELMORA_EXPORT VekContextExtrapolDiagnostic VekContextExtrapol(VekGeoFactory*, VekCurve*, const VekCrvLimits& working1,
                                                               const VekCrvLimits& maximal1, VekCurve*,
                                                               const VekCrvLimits& working2,
                                                               const VekCrvLimits& maximal2, const double point[2],
                                                               double direction[2], VekSoftwareConfiguration*);
PELMORA_EXPORT VekContextExtrapolDiagnostic VekContextExtrapol(VekGeoFactory*, VekSurface*,
                                                               const VekSurLimits& working1,
                                                               const VekSurLimits& maximal1, VekSurface*,
                                                               const VekSurLimits& working2,
                                                               const VekSurLimits& maximal2, const double point[4],
                                                               double direction[4], VekSoftwareConfiguration*);
PELMORA_EXPORT VekContextExtrapolDiagnostic VekContextExtrapol(VekGeoFactory*, VekSurface*,
                                                               const VekSurLimits& workingS,
                                                               const VekSurLimits& maximalS, VekCurve*,
                                                               const VekCrvLimits& workingC,
                                                               const VekCrvLimits& maximalC, const double wuv[3],
                                                               double direction[3], VekSoftwareConfiguration*);
// Compares the surfaces in pairs, and lengthens one or two. The seventh component is reversed with the others.
PELMORA_EXPORT VekContextExtrapolDiagnostic VekContextExtrapol(
    VekGeoFactory*, VekSurface*, const VekSurLimits& working1, const VekSurLimits& maximal1, VekSurface*,
    const VekSurLimits& working2, const VekSurLimits& maximal2, VekSurface*, const VekSurLimits& working3,
    const VekSurLimits& maximal3, const double point[6], double direction[7], VekSoftwareConfiguration*);

// Returns whether VekContextExtrapol has reversed a direction: compares its first `known` components before and after
// the call. The caller must then reverse all other components.
inline bool VekIsDirectionReversed(const double* before, const double* after, int known) {
  for (int i = 0; i < known; ++i)
    if (before[i] != after[i]) return true;
  return false;
}

// Returns the distance from (x, y) along (dx, dy) to the border of a rectangle; negative from outside.
PELMORA_EXPORT double DistancePointDomain(double x, double y, double dx, double dy, double xMin, double yMin,
                                          double xMax, double yMax, const VekTolerance&);

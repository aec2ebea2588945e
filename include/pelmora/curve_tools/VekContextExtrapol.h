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

// Lengthens one of two elements in place when a march on both has come to its end, so that the march can go on: as far
// as the other element gives room, and 20 % more.
//
// `working` limits are those within which the caller marches, `maximal` ones those that the geometry has at present. An
// element grows when its place lies on a border of the latter while the other place is inside its working limits. The
// place holds the parameters of the elements one after the other, a curve's before a surface's. The direction is the
// tangent of the march there; it may run either way, and points out of the border when something has grown: all
// components given here may be negated for that. A caller whose tangent has more asks VekIsDirectionReversed.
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
// Pair by pair; one or two surfaces grow. The seventh component of the direction only follows the others.
PELMORA_EXPORT VekContextExtrapolDiagnostic VekContextExtrapol(
    VekGeoFactory*, VekSurface*, const VekSurLimits& working1, const VekSurLimits& maximal1, VekSurface*,
    const VekSurLimits& working2, const VekSurLimits& maximal2, VekSurface*, const VekSurLimits& working3,
    const VekSurLimits& maximal3, const double point[6], double direction[7], VekSoftwareConfiguration*);

// Whether an extrapolation turned a direction of which it was given a copy of the first `known` components: the caller
// then negates all of its own.
inline bool VekIsDirectionReversed(const double* before, const double* after, int known) {
  for (int i = 0; i < known; ++i)
    if (before[i] != after[i]) return true;
  return false;
}

// Returns the distance from (x, y) along (dx, dy) to the border of a rectangle; negative from outside.
PELMORA_EXPORT double DistancePointDomain(double x, double y, double dx, double dy, double xMin, double yMin,
                                          double xMax, double yMax, const VekTolerance&);

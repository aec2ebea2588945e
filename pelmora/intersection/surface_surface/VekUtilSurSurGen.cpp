#include "pelmora/intersection/VekUtilSurSurGen.h"

#include <algorithm>
#include <cmath>

#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

bool VekUtilSurSurGen::Test4dDataForPLinePCircle(VekSoftwareConfiguration* configuration, double resolution,
                                                 const VekTolerance& tolerance, const VekMathSetOfPointsND* points,
                                                 VekSurface* first, VekSurface* second, bool allowsRevolution,
                                                 bool& found, bool& isCircleOnSecond, VekSurParam& lineStart,
                                                 VekSurParam& lineEnd, VekSurParam& circleStart, VekSurParam& circleEnd,
                                                 VekSurParam& centre, double& radius, double& startAngle,
                                                 double& endAngle, bool& isTorusMeridian, bool& isGreatCircle,
                                                 short frontier, const VekMathVector* direction) {
  found = isCircleOnSecond = isTorusMeridian = isGreatCircle = false;
  if (!points || !first || !second) {
    VekOzmnull();
    return false;
  }
  if (resolution < 0 || points->GetDimension() != 4 || points->GetNumberOfPoints() < 2) return false;
  VekSurSurResultCurve curve(first->GetFactory(), configuration, first, second, new VekMathSetOfPointsND(*points),
                             VekIntersectionSurSurGen::CurveMarched, nullptr, nullptr);
  int side;
  double place[2], size, angles[2];
  if (!curve.GetCircle(side, place, size, angles[0], angles[1]) || frontier == side) return true;
  VekSurface* const surfaces[2] = {first, second};
  const VekSurface *const plane = surfaces[side], *const other = surfaces[1 - side];
  if (!allowsRevolution && !other->GetBasicSurface()->IsATypeOf(VekCylinder::kType)) return true;
  VekSurParam starts[2], ends[2];
  curve.GetExtremityParams(starts, ends);
  VekMathVector normal;
  plane->EvalNormal(starts[side], normal);
  if (direction && !direction->IsOrthogonal(normal)) return true;

  found = true, isCircleOnSecond = side == 1;
  lineStart = starts[1 - side], lineEnd = ends[1 - side];
  circleStart = starts[side], circleEnd = ends[side];
  centre = plane->CreateParam(place[0], place[1]);
  radius = size;
  startAngle = std::min(angles[0], angles[1]), endAngle = std::max(angles[0], angles[1]);
  const double turns = std::floor(startAngle / Vek2PI + tolerance.RelativeEpsilon()) * Vek2PI;
  startAngle = std::max(startAngle - turns, 0.), endAngle -= turns;
  const bool isMeridian = std::fabs(lineStart.GetParamU() - lineEnd.GetParamU()) <= tolerance.Epsg();
  isTorusMeridian = isMeridian && other->GetBasicSurface()->IsATypeOf(VekTorus::kType);
  isGreatCircle = isMeridian && other->GetBasicSurface()->IsATypeOf(VekSphere::kType);
  return true;
}

bool VekUtilSurSurGen::Test4dDataForTwoPLines(VekSoftwareConfiguration* configuration, const VekTolerance&,
                                              const VekMathSetOfPointsND* params, const VekMathSetOfPointsND* points,
                                              const VekMathSetOfPointsND* firstDerivatives,
                                              const VekMathSetOfPointsND* secondDerivatives, VekSurface* first,
                                              VekSurface* second, VekFunctionIntersectionSurSur*, bool& found,
                                              VekSurParam& start1, VekSurParam& end1, VekSurParam& start2,
                                              VekSurParam& end2) {
  found = false;
  if (!params || !points || !firstDerivatives || !secondDerivatives || !first || !second) {
    VekOzmnull();
    return false;
  }
  const int n = points->GetNumberOfPoints();
  if (n < 2 || params->GetDimension() != 1 || params->GetNumberOfPoints() != n) return false;
  for (const VekMathSetOfPointsND* set : {points, firstDerivatives, secondDerivatives})
    if (set->GetDimension() != 4 || set->GetNumberOfPoints() != n) return false;
  VekSurSurResultCurve curve(first->GetFactory(), configuration, first, second, new VekMathSetOfPointsND(*points),
                             VekIntersectionSurSurGen::CurveMarched, nullptr, nullptr);
  found = curve.IsPLinePLine();
  if (!found) return true;
  VekSurParam starts[2], ends[2];
  curve.GetExtremityParams(starts, ends);
  start1 = starts[0], end1 = ends[0], start2 = starts[1], end2 = ends[1];
  return true;
}

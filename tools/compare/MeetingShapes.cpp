/*
 * Builds lines, planes, curves, edges and moved copies that meet a given surface or curve. Most
 * start from one place of the surface with its tangent and normal, and the round's number picks
 * the variant. Places and directions are asked for as they were drawn, through helpers that know
 * how a shape's parameters were changed, so the same spot is hit when a surface runs backwards or
 * begins elsewhere. A derived shape therefore has to be registered with those helpers before more
 * is drawn on it.
 */
#include "MeetingShapes.h"

#include <cmath>

#include "VekCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekMergedCurve.h"
#include "VekOffsetSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSurface.h"
#include "VekTransfoManager.h"

static const double kReach = 60_mm;  // of lines, to both sides

Foothold::Foothold(const Round& round, const VekSurface& surface)
    : at(round.number % 2 ? GetParamAt(surface, 0.5, 0.25) : GetParamAt(surface, 0.37, 0.61)),
      place(surface.EvalPoint(at)) {
  VekMathVector alongV;
  EvalFirstDeriv(surface, at, along, alongV);
  along.Normalize();
  // alongV keeps its own length and may slant to `along`, so the product has length 1 only after
  // the last line.
  normal = (along ^ alongV) * Description::Get().GetSense();
  normal.Normalize();
}

VekCurve* MakeLineThrough(const Round& round, const VekSurface& surface) {
  const Foothold foot(round, surface);
  // The angle to the normal is 0, 45, about 63 or about 72 degrees. `way` is not normalised: with
  // a factor of 3 it is about 3.16 long, and the line reaches some 190 mm to both sides.
  const VekMathVector way = foot.normal + foot.along * (round.number % 4);
  return round.factory->CreateLine(foot.place - way * kReach, foot.place + way * kReach);
}

VekCurve* MakeTangent(const Round& round, const VekSurface& surface) {
  const Foothold foot(round, surface);
  return round.factory->CreateLine(foot.place - foot.along * kReach, foot.place + foot.along * kReach);
}

VekCurve* MakeIsoCurve(const Round& round, const VekSurface& surface) {
  // Rounds 0 and 1 hold the first drawn direction fixed, rounds 2 and 3 the second. The curve runs
  // along the other one, 3 - drawn, and RunAlong has to be told that one.
  const int drawn = 1 + round.number / 2 % 2;
  VekCurve* const iso =
      surface.CreateIsoParametricCurve(GetDirection(surface, drawn), Foothold(round, surface).at, round.factory);
  if (iso) RunAlong(*iso, surface, 3 - drawn);
  return iso;
}

VekPlane* MakePlaneThrough(const Round& round, const VekSurface& surface) {
  const Foothold foot(round, surface);
  return round.factory->CreatePlane(VekMathPlane(foot.place, foot.along, foot.normal));
}

VekPlane* MakeTouchingPlane(const Round& round, const VekSurface& surface) {
  const Foothold foot(round, surface);
  // The product is square to the normal and to the tangent, so both axes lie in the tangent plane.
  return round.factory->CreatePlane(
      VekMathPlane(foot.place, foot.along, (foot.normal ^ foot.along) * Description::Get().GetSense()));
}

template <class Shape>
static Shape* Copy(const Round& round, const Shape* shape, const VekMathVector& by) {
  VekTransfoManager copies(VekMathTransformation(VekMath3x3Matrix(), by), round.factory, VekTransfoManager::kCopy,
                           nullptr);
  copies.Add(shape);
  copies.Run();
  const auto copy = static_cast<Shape*>(copies.ReadImage(shape));
  // Without this, GetParamAt would take the copy for a shape with unchanged parameters and find
  // other places on it than on the original.
  SetParametersOf(copy, shape, by);
  return copy;
}

VekCurve* MakeCopy(const Round& round, const VekCurve* curve, const VekMathVector& by) {
  return Copy(round, curve, by);
}

VekSurface* MakeCopy(const Round& round, const VekSurface* surface, const VekMathVector& by) {
  return Copy(round, surface, by);
}

VekPCurve* MakeLineOn(const Round& round, VekSurface* surface) {
  // Every fourth round keeps v at 0.5; the others slant from v = 0.2 to v = 0.8.
  const double skew = round.number % 4 ? 0.3 : 0;
  const double from[] = {0.1, 0.5 - skew}, to[] = {0.9, 0.5 + skew};
  return DrawLine(surface, from, to);
}

VekEdgeCurve* Join(const Round& round, VekPCurve* first, VekPCurve* second, double gap) {
  VekMathSetOfPointsND pairs(2);
  // Ties the two lines together at both ends: each pair holds a parameter of the first and the one
  // of the second at the same ratio.
  for (const double ratio : {0., 1.}) {
    const double pair[] = {GetParamAt(*first, ratio).GetParam(), GetParamAt(*second, ratio).GetParam()};
    pairs.AddPoint(pair);
  }
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(round.factory)
      ->CreateMergedCurve(first, first->GetLimits(), second, second->GetLimits(), pairs, gap);
}

VekEdgeCurve* MakeEdge(const Round& round, VekSurface* surface) {
  const double gap = round.number % 2 ? 0.01_mm : 0.0002_mm;
  VekSurface* const beside = VekGeoFactoryProtected::GetFactoryProtectedInterface(round.factory)
                                 ->CreateOffsetSurface(gap * GetSide(*surface), surface, surface->GetLimits());
  // Has to come before the line on `beside` is drawn, or the two lines could run differently.
  SetParametersOf(beside, surface);
  return Join(round, MakeLineOn(round, surface), MakeLineOn(round, beside), gap);
}

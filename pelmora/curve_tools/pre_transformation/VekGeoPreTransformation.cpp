/*
 * Looks for a turn of the (u, v) parameters that makes the box around the ends of the given curves
 * small, and builds the surface in the turned parameters. RunOperator picks the angle from the
 * curve ends, then hands the inverse turn to CreateTurnedPlane or CreateTurned. map_ leads from
 * old parameters to new ones, toOld back again. A null result_ is an ordinary outcome: not turning
 * was as good, there was nothing to turn, or the surface does not reach far enough.
 */
#include "pelmora/curve_tools/VekGeoPreTransformation.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathTransformation1D.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekProcSurface.h"
#include "VekProcSurfaceLinear2D.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/CurveToolsFactories.h"

VekGeoPreTransformation* CreateGeoPreTransformation(VekGeoFactory* factory, const VekSurface* surface, int n,
                                                    const VekPCurve* const* curves, const VekCrvLimits* limits,
                                                    VekMathNonLinearTransformation* unused, VekSkillValue skill) {
  return VekFinishOperator(
      new VekGeoPreTransformation(factory, const_cast<VekSurface*>(surface), n, curves, limits, unused), skill);
}

VekGeoPreTransformation::VekGeoPreTransformation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekSurface* surface, int n, const VekPCurve* const* curves,
                                                 const VekCrvLimits* limits, VekMathNonLinearTransformation*)
    : VekGeoOperator(factory), configuration_(configuration), surface_(surface) {
  // Without curves the vectors stay empty, and RunOperator then ends with a null result_.
  if (n <= 0) return;
  if (VekReportIf(!curves || !limits)) return;
  curves_.assign(curves, curves + n);
  limits_.assign(limits, limits + n);
}

namespace {

// The smallest rectangle that holds directions of turned points.
struct Extent {
  // Reversed infinities let the first Add set both bounds without a special case.
  double low[2] = {HUGE_VAL, HUGE_VAL}, high[2] = {-HUGE_VAL, -HUGE_VAL};
  void Add(const VekMathPoint2D& p) {
    for (const int k : {0, 1}) low[k] = std::min(low[k], p[k]), high[k] = std::max(high[k], p[k]);
  }
  double GetArea() const { return (high[0] - low[0]) * (high[1] - low[1]); }
};

// The vector part brings the centre back to itself: a quarter turn takes centre (1, 0) to (0, 1),
// so (1, -1) is added. Opposite angles about one centre therefore give inverse maps, on which
// RunOperator relies for toOld.
VekMathTransformation2D RotationAbout(const VekMathPoint2D& centre, double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  const VekMath2x2Matrix turn(c, -s, s, c);
  const VekMathVector2D to(centre[0], centre[1]);
  return {turn, to - turn * to};
}

VekMathPoint2D EvalUV(const VekPCurve& curve, double t) {
  const VekSurParam at = curve.GetSurParam(curve.CreateParam(t));
  return {at.GetParamU(), at.GetParamV()};
}

// The box of a curve in the new parameters.
VekSurLimits GetBox(VekGeoFactory* factory, VekSurface* surface, const VekPCurve& curve, const VekCrvLimits& limits,
                    const VekMathTransformation2D& map) {
  VekSurLimits box;
  VekMathTransformation1D along;
  if (VekPCurve* const image = curve.CreateTransformed(factory, surface, map, along)) {
    // The image may have a parametrization of its own, so the limits go through along first; min
    // and max restore their order should it run backwards.
    const double ends[] = {along.Apply(limits.GetLowParam()), along.Apply(limits.GetHighParam())};
    image->GetBoxUV(VekCrvLimits(std::min(ends[0], ends[1]), std::max(ends[0], ends[1]), image->GetParamReference()),
                    box);
    factory->Remove(image);
  } else {
    // Without an image the box of the old curve is turned as a whole, which can give more than the
    // box of the turned curve.
    curve.GetBoxUV(limits, box);
    box.ApplyTransformation2D(map);
  }
  return box;
}

}  // namespace

int VekGeoPreTransformation::RunOperator() {
  result_ = nullptr, map_ = VekMathTransformation2D();
  if (VekReportMissing(GetFactory(), surface_) || surface_->IsATypeOf(VekProcSurface::kType)) return 0;
  std::vector<VekMathPoint2D> ends;
  VekMathVector2D sum(0, 0);
  for (size_t i = 0; i < curves_.size(); ++i) {
    if (VekReportMissing(curves_[i])) return 0;
    for (const VekCrvParam& end : {limits_[i].GetLow(), limits_[i].GetHigh()}) {
      ends.push_back(EvalUV(*curves_[i], end.GetParam()));
      sum += VekMathVector2D(ends.back()[0], ends.back()[1]);
    }
  }
  if (ends.empty()) return 0;
  const VekMathPoint2D centre = VekMathPoint2D(0, 0) + sum * (1. / static_cast<double>(ends.size()));

  double angle = 0, best = HUGE_VAL;
  // Ten turns from -90 to -9 degrees in steps of 9, then no turn. A quarter turn merely swaps the
  // sides of the box, so a wider range would bring nothing new. Ends (0, 0) and (1, 1) span area 1
  // unturned but 0 at k = 5, which is -45 degrees.
  for (int k = 0; k <= 10; ++k) {
    // The literal 0 keeps rounding out, as the test of angle against 0 below is exact. Coming
    // last, it also wins a tie, and the surface is then left as it is.
    const double turned = k == 10 ? 0 : -VekPIBY2 + k * VekPI / 20;
    const VekMathTransformation2D map = RotationAbout(centre, turned);
    Extent extent;
    for (const VekMathPoint2D& end : ends) extent.Add(map * end);
    const double area = extent.GetArea();
    // When areas differ by rounding only, as those of a line may, the later one counts.
    const double size = std::max(extent.high[0] - extent.low[0], extent.high[1] - extent.low[1]);
    if (area < best + GetModelTolerance().RelativeEpsilon() * size * size) best = area, angle = turned;
  }
  if (angle == 0) return 0;
  // Set before the surface is built and kept if CreateTurned gives up, so map_ is to be read
  // together with a non-null result_.
  map_ = RotationAbout(centre, angle);
  const VekMathTransformation2D toOld = RotationAbout(centre, -angle);
  result_ = surface_->GetBasicSurface()->IsATypeOf(VekPlane::kType) ? CreateTurnedPlane(toOld) : CreateTurned(toOld);
  return 0;
}

// A plane is linear in its parameters, so three points fix the turned one: the new origin and a
// step along both new axes, evaluated on surface_ at the matching old parameters.
VekSurface* VekGeoPreTransformation::CreateTurnedPlane(const VekMathTransformation2D& toOld) const {
  const auto at = [&](double u, double v) {
    const VekMathPoint2D old = toOld * VekMathPoint2D(u, v);
    return surface_->EvalPoint(surface_->CreateParam(old[0], old[1]));
  };
  const VekMathPoint origin = at(0, 0);
  const double unit = GetModelTolerance().Scale();
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory())
      ->CreatePlane(origin, at(unit, 0) - origin, at(0, unit) - origin);
}

VekSurface* VekGeoPreTransformation::CreateTurned(const VekMathTransformation2D& toOld) const {
  const double epsilon = GetModelTolerance().Epsg();
  VekSurLimits wanted;
  for (size_t i = 0; i < curves_.size(); ++i)
    wanted.AddInside(GetBox(GetFactory(), surface_, *curves_[i], limits_[i], map_));
  VekSurLimits old = wanted;
  old.ApplyTransformation2D(toOld);
  // old is a box around a turned box and so larger than the curves need: a unit square turned by
  // 45 degrees takes a side of 1.41. If surface_ does not cover it, no surface is made.
  if (!surface_->GetLimits().IsContaining(old, epsilon)) return nullptr;
  // The unique_ptr owns the definition until the factory returns a surface, so the early return
  // below frees it.
  auto definition = std::make_unique<VekProcSurfaceLinear2D>(surface_, toOld, old);
  VekSurface* const turned =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory())->CreateProcSurface(definition.get());
  if (!turned) return nullptr;
  definition.release();  // the factory has taken it
  double u0, v0, u1, v1;
  wanted.GetExtremities(u0, v0, u1, v1);
  // Cuts the surface back to the joint box of the curves; the limits must carry the reference of
  // the new surface, not that of surface_.
  turned->SetLimits(VekSurLimits(u0, v0, u1, v1, turned->GetParamReference()));
  return turned;
}

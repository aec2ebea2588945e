/*
 * Finds the places on a curve where its tangent is parallel to a given direction, in either sense.
 * RunOperator first asks FindNormal for the plane of the curve, then Search goes arc by arc: in a
 * plane it solves for tangents perpendicular to one vector, in space it minimises a function and
 * tests the angle. On newer levels AddEnds then tests both ends. The parameters gather in points_,
 * and current_ is the cursor that NextPoint moves and the getters read. SetLimits and a new run
 * reset both.
 */
#include "pelmora/comparison/VekExtractSameTangentVORNE.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "MinimizeFunctionX.h"
#include "SolveFunctionX.h"
#include "VekArcParts.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekLocked.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSearchAttributes.h"
#include "VekToleranceOf.h"
#include "pelmora/comparison/VekCurveAffineSupport.h"
#include "pelmora/distance/VekEquationExtractSameTangent.h"
#include "pelmora/distance/VekEquationExtractSameTangent3D.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

VEK_CLASS_RECORD(VekExtractSameTangent, VekOzmOperator)

VekExtractSameTangentVORNE::VekExtractSameTangentVORNE(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       VekCurve* curve, const VekMathDirection& direction)
    : VekExtractSameTangent(factory),
      curve_(curve),
      direction_(direction),
      tolerance_(VekToleranceOf(factory).Resolution()),
      configuration_(configuration) {
  if (!VekReportMissing(factory, curve)) curve->GetLimits().GetExtremities(low_, high_);
}

VekExtractSameTangentVORNE::~VekExtractSameTangentVORNE() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

void VekExtractSameTangentVORNE::SetLimits(const VekCrvLimits& limits) {
  // The points belong to the old limits, so they are dropped until the next run.
  points_.clear();
  current_ = -1;
  limits.GetExtremities(low_, high_);
}

bool VekExtractSameTangentVORNE::NextPoint() {
  // After the last point the cursor goes back to -1: with two points the calls give true, true,
  // false, and the next one starts again at the first.
  if (++current_ >= GetNumberOfPoints()) current_ = -1;
  return current_ >= 0;
}

void VekExtractSameTangentVORNE::GetParam(VekCrvParam& param) const {
  if (current_ < 0) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextPoint", "GetParam");
  param = points_[current_];
}

VekPointOnCurve* VekExtractSameTangentVORNE::GetPointOnCurve() {
  if (current_ < 0) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "PointOnCurve", "GetPointOnCurve");
  return GetFactory()->CreatePointOnCurve(points_[current_], curve_);
}

VekCartesianPoint* VekExtractSameTangentVORNE::GetCartesianPoint() {
  if (current_ < 0) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "CartesianPoint", "GetCartesianPoint");
  return GetFactory()->CreateCartesianPoint(curve_->EvalPoint(points_[current_]));
}

int VekExtractSameTangentVORNE::RunOperator() {
  points_.clear();
  current_ = -1;
  diagnostic_ = 0;
  if (VekReportMissing(GetFactory(), curve_)) return 0;
  VekRequireFinite(*this, "VekCrvParam", low_, high_);
  const short level = GetOzmLevel(configuration_.Get(), "VekExtractSameTangentVORNE::Run3D");
  VekMathVector normal;
  // False means a straight line along the direction: every place is a solution, so none is listed
  // and diagnostic_ is 1.
  if (!FindNormal(level, normal)) {
    diagnostic_ = 1;
    return 0;
  }
  if (isIn3D_) {
    Search(nullptr);
  } else {
    // This vector lies in the plane at right angles to the direction: normal (0,0,1) and direction
    // (1,0,0) give (0,1,0). A direction along the normal gives nearly zero, and the run ends
    // without points, diagnostic_ still 0.
    VekMathVector across = normal ^ direction_;
    if (across.Norm() <= GetModelTolerance().AngleEpsilon()) return 0;
    across.Normalize();
    Search(&across);
  }
  if (level >= VekOzmVersionLevel_SameTan_AdmisSolution) AddEnds();
  return 0;
}

bool VekExtractSameTangentVORNE::FindNormal(short level, VekMathVector& normal) {
  const VekCurve* known = curve_;
  // An edge curve hides the kind of its reference curve; that one may be null, which the next test
  // covers.
  if (known->IsATypeOf(VekEdgeCurve::kType)) known = static_cast<const VekEdgeCurve*>(known)->GetRefCurve();
  if (known && known->IsATypeOf(VekPCurve::kType)) {
    const VekSurface* surface = static_cast<const VekPCurve*>(known)->GetSurface();
    // A line on a plane has the same tangent direction everywhere, so the test at low_ holds for
    // the whole curve.
    if (surface->IsATypeOf(VekPlane::kType) && known->IsATypeOf(VekPLine::kType) &&
        GetSine(low_) <= GetModelTolerance().AngleEpsilon())
      return false;
    if (!surface->IsATypeOf(VekPlane::kType)) surface = surface->GetBasicSurface();
    if (surface && surface->IsATypeOf(VekPlane::kType)) {
      VekMathPlane plane;
      static_cast<const VekPlane*>(surface)->GetPlane(plane);
      normal = plane.GetNormal();
      return true;
    }
  }
  if (isIn3D_) return true;  // no plane is needed
  // A curve can be plane within the given limits and leave the plane elsewhere; newer levels look
  // at the searched part alone.
  const VekCrvLimits limits =
      level >= VekOzmVersionLevel_SameTan_CrvLimInCrvAffSupp ? VekCrvLimits(low_, high_, 1) : curve_->GetLimits();
  const std::unique_ptr<VekCurveAffineSupport> support(
      VekCreateCurveAffineSupport(GetFactory(), configuration_.Get(), curve_, limits, VekSkillRunNow));
  if (support->GetDimension() != 2)
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "VekExtractSameTangent", "VekCurve");
  VekMathPlane plane;
  support->GetPlane(plane);
  normal = plane.GetNormal();
  return true;
}

// In a plane the tangent is perpendicular to `across`; without it, it is parallel to the direction in space.
void VekExtractSameTangentVORNE::Search(const VekMathVector* across) {
  const VekTolerance& tolerance = GetModelTolerance();
  const VekLocked<const VekCurve> lock(curve_);
  const VekSearchAttributes search(tolerance, 0);
  // The largest sine accepted in the spatial search, a length tolerance over the model scale:
  // 0.001 over 1000 gives 0.000001. Newer levels also cap it by the angular tolerance.
  double sine = tolerance_ / tolerance.Scale();
  if (GetOzmLevel(configuration_.Get(), "VekExtractSameTangentVORNE::Run3D") >=
      VekOzmVersionLevel_ExtractSameTangent_Filter)
    sine = std::min(sine, tolerance.AngularTolerance());
  const bool isClosed = curve_->IsClosed() != 0;
  const std::vector<VekArcPart> parts = VekGetArcParts(*curve_, VekCrvLimits(low_, high_, 1));
  // Places of the first and the latest accepted point, against which a new one is compared; not
  // set until points_ has an entry.
  VekMathPoint first, last;
  VekMathSetOfPointsND roots(1);
  for (const auto& [arc, from, to] : parts) {
    CheckInterrupt(arc - parts.front().arc, static_cast<int>(parts.size()));
    const VekMathInterval domain(from, to);
    if (across) {
      const std::unique_ptr<VekMathFunctionX> equation(
          VekEquationExtractSameTangent::Create(configuration_.Get(), *across, curve_, arc));
      // Rounding can put a solution where two arcs meet just beyond the end of either.
      const double before = arc == parts.front().arc ? 0 : tolerance.Epsg(),
                   behind = arc == parts.back().arc ? 0 : tolerance.Epsg();
      SolveFunctionX(*equation, VekMathInterval(from - before, to + behind), roots, &search.list, 1,
                     configuration_.Get());
    } else {
      const std::unique_ptr<VekMathFunctionX> equation(
          VekEquationExtractSameTangent3D::Create(configuration_.Get(), direction_, curve_, arc));
      // A minimum need not be a solution, so the sine is tested below; an arc whose search fails
      // is passed over.
      if (MinimizeFunctionX(*equation, domain, roots, &search.list, configuration_.Get()) != VekMathOK) continue;
    }
    for (int i = 0; i < roots.GetNumberOfPoints(); ++i) {
      // Brings a root from the widened margin back into the arc for which CreateParam makes the
      // parameter.
      const double root = std::clamp(roots[i][0], from, to);
      const VekCrvParam param = curve_->CreateParam(root, arc);
      // At an end of the arc the curve may only approach a solution beyond.
      const bool isAtEnd = std::min(root - from, to - root) <= tolerance.Epsg();
      if (!across && GetSine(param) > (isAtEnd ? std::min(sine, tolerance.AngleEpsilon()) : sine)) continue;
      const VekMathPoint point = curve_->EvalPoint(param);
      // Two arcs meet there, or the curve closes.
      if (!points_.empty() &&
          (point.DistanceTo(last) <= tolerance.Resolution() ||
           (isClosed && arc == parts.back().arc && point.DistanceTo(first) <= tolerance.Resolution())))
        continue;
      if (points_.empty()) first = point;
      last = point;
      points_.push_back(param);
    }
  }
}

// Rounding can hide a solution at an end from the solver.
void VekExtractSameTangentVORNE::AddEnds() {
  const VekTolerance& tolerance = GetModelTolerance();
  // Ends found here are appended, so points_ need not follow the order along the curve.
  for (const VekCrvParam& end : {low_, high_}) {
    if (GetSine(end) > tolerance.AngleEpsilon()) continue;
    const VekMathPoint place = curve_->EvalPoint(end);
    // Compares places as well as parameters: on a closed curve both ends can be one point, and the
    // second is then left out.
    if (std::none_of(points_.begin(), points_.end(), [&](const VekCrvParam& known) {
          return std::fabs(known - end) < tolerance.Epsg() ||
                 curve_->EvalPoint(known).DistanceTo(place) < tolerance.Resolution();
        }))
      points_.push_back(end);
  }
}

double VekExtractSameTangentVORNE::GetSine(const VekCrvParam& param) const {
  const VekMathVector tangent = curve_->EvalFirstDeriv(param);
  const double speed = tangent.Norm();
  // With direction (1,0,0) and tangent (3,4,0) the cross product has length 4 and the speed is 5,
  // so the sine is 0.8. A zero derivative has no direction and counts as 1, at right angles, so it
  // is not taken for a solution.
  return speed > 0 ? (direction_ ^ tangent).Norm() / speed : 1;
}

VekExtractSameTangent* CreateExtractSameTangentVORNE(VekGeoFactory* factory, const VekCurve* curve,
                                                     const VekMathDirection& direction, VekSkillValue skill,
                                                     VekSoftwareConfiguration* configuration) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return VekFinishOperator<VekExtractSameTangent>(
      new VekExtractSameTangentVORNE(factory, configuration, const_cast<VekCurve*>(curve), direction), skill);
}

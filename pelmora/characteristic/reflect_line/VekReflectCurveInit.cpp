/*
 * Finds the places on an edge curve where the normal of a surface has a given angle to a
 * direction. Run picks the curve that the edge has on this surface, searches it between the two
 * end points and keeps the parameters found. NextPoint and GetPointOnEdgeCurve then walk through
 * them, and a point is created only when it is asked for. Each run drops the results of the one
 * before.
 */
#include "pelmora/characteristic/VekReflectCurveInit.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCrvLimits.h"
#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekEquationReflectCurveInitX.h"
#include "VekExtractDirSearch.h"
#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekMathDirection.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekResultCursor.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekIsGiven.h"

namespace {

// States the condition for the search: normal times direction equals the cosine of the angle.
// Curve and tolerance are held by reference, so they have to outlive it.
class NormalAtAngle : public VekDirRelation {
 public:
  NormalAtAngle(VekSoftwareConfiguration* configuration, const VekPCurve& curve, const VekTolerance& tolerance,
                const VekMathVector& direction, double angle)
      : configuration_(configuration), curve_(curve), tolerance_(tolerance), direction_(direction), angle_(angle) {}
  // Each arc has its own functions for u and v, so each needs an equation of its own. The caller
  // owns it.
  std::unique_ptr<VekMathFunctionX> CreateEquation(int arc) const override {
    const VekMathFunctionX *u, *v;
    const VekMathFunctionXY* xyz[3];
    curve_.GetArcEquationUV(arc, u, v);
    curve_.GetSurface()->GetEquation(xyz[0], xyz[1], xyz[2]);
    return std::make_unique<VekEquationReflectCurveInitX>(configuration_, xyz, u, v, direction_, angle_, tolerance_);
  }
  std::optional<Look> LookAt(const VekCrvParam& param) const override {
    VekMathVector normal;
    const VekSurParam place = curve_.GetSurParam(param);
    if (!curve_.GetSurface()->EvalNormal(place, normal)) return std::nullopt;
    // Zero where the angle is met. For 60 degrees the cosine is 0.5, so a product of 0.7 gives
    // 0.2.
    return Look{normal, {normal * direction_ - std::cos(angle_), 0, 0}};
  }

 private:
  VekSoftwareConfiguration* const configuration_;
  const VekPCurve& curve_;
  const VekTolerance& tolerance_;
  const VekMathVector direction_;
  const double angle_;
};

}  // namespace

VekReflectCurveInit::VekReflectCurveInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekEdgeCurve* edgeCurve, VekPointOnEdgeCurve* firstPoint,
                                         VekPointOnEdgeCurve* lastPoint, VekSurface* surface,
                                         const VekMathDirection& direction, double angle)
    : VekOzmOperator(factory),
      configuration_(configuration),
      edgeCurve_(edgeCurve),
      ends_{firstPoint, lastPoint},
      surface_(surface),
      direction_(direction),
      angle_(angle) {}

// Returns 0 in every case, also when input is missing or no curve lies on the surface. Then there
// are just no points.
int VekReflectCurveInit::Run() {
  params_.clear(), points_.clear();
  BeginningPoint();
  if (VekReportIf(!GetFactory() || !VekIsGiven(edgeCurve_) || !VekIsGiven(surface_) || !ends_[0] || !ends_[1]))
    return 0;
  VekEdgeCurveIterator curves(edgeCurve_);
  curves.SetType(VekPCurve::kType);
  curves.SetMandatorySurface(surface_);
  curve_ = static_cast<VekPCurve*>(curves.Next());
  VekCrvParam low, high;
  if (!curve_ || !ends_[0]->GetParam(curve_, low) || !ends_[1]->GetParam(curve_, high)) return 0;
  // The end points may stand against the sense of the curve, while the search goes upwards. Ends
  // at 8 and 2 are searched from 2 to 8, and places at 3 and 5 are turned to 5, 3 below, to run
  // from the first point to the last.
  const bool isReversed = low > high;
  if (isReversed) std::swap(low, high);

  const VekLocked<const VekCurve> lock(curve_);
  const VekTolerance& tolerance = GetModelTolerance();
  // Squared below: an angular tolerance of 0.01 allows a deviation of about 0.0001, but never less
  // than AngleEpsilon.
  const double sine = std::sin(tolerance.AngularTolerance());
  std::vector<VekCrvLimits> stretches;
  VekExtractDirSearch(configuration_.Get(), *curve_, tolerance,
                      NormalAtAngle(configuration_.Get(), *curve_, tolerance, direction_, angle_),
                      {.minLength = 0, .deviation = std::max(sine * sine, tolerance.AngleEpsilon()), .valuePower = 0})
      .Run(low, high, params_, stretches);
  if (isReversed) std::reverse(params_.begin(), params_.end());
  points_.assign(params_.size(), nullptr);
  return 0;
}

uchar VekReflectCurveInit::NextPoint() { return VekGoOn(current_, GetNumberOfPoints()); }

// Null before the first NextPoint and behind the last point. Asking again at the same place gives
// the same point.
VekPointOnEdgeCurve* VekReflectCurveInit::GetPointOnEdgeCurve() {
  if (current_ < 0 || current_ >= GetNumberOfPoints()) return nullptr;
  const size_t i = static_cast<size_t>(current_);
  if (!points_[i]) points_[i] = GetFactory()->CreatePointOnEdgeCurve(curve_, params_[i], edgeCurve_);
  return points_[i];
}

/*
 * Carries a parameter curve from its own surface to a target surface, optionally through a 2D
 * transformation or a map of the plane. Run tries the most faithful way first: a copy of the same
 * kind, then a NURBS curve with moved control points, and last an approximation within the
 * tolerance. A map goes straight to the approximation. Options have to be set before Run, and the
 * result and exactness flag read after it.
 */
#include "VekCloneAndMovePCurveCx2.h"

#include <cmath>

#include "VekCloneManager.h"
#include "VekFactoryTools.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekKnotVector.h"
#include "VekMappedCoordinateX.h"
#include "VekMathInterval.h"
#include "VekMathTransfo2DFunctionX.h"
#include "VekOzmObjectBuilder.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSurfaceDomainTools.h"
#include "VekTolerance.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"

VekCloneAndMovePCurve* CreateCloneAndMovePCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                const VekPCurve* curve, const VekCrvLimits& limits,
                                                const VekSurface* target, double tolerance) {
  if (VekReportMissing(factory, curve, target)) return nullptr;
  return new VekCloneAndMovePCurveCx2(factory, configuration, const_cast<VekPCurve*>(curve), limits,
                                      const_cast<VekSurface*>(target), tolerance);
}
VekCloneAndMovePCurve* CreateCloneAndMovePCurve(VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                                                const VekCrvLimits& limits, const VekSurface* target,
                                                double tolerance) {
  if (VekReportMissing(curve, target)) return nullptr;
  return new VekCloneAndMovePCurveCx2(nullptr, configuration, const_cast<VekPCurve*>(curve), limits,
                                      const_cast<VekSurface*>(target), tolerance);
}

// The platform's function of its own name calls this one.
static VekCloneAndMovePCurve* Build(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* curve,
                                    const VekCrvLimits& limits, VekSurface* target, double tolerance) {
  return CreateCloneAndMovePCurve(factory, configuration, curve, limits, target, tolerance);
}
// Initialising this constant runs the registration as a side effect; its value does not matter.
static const bool isRegistered = [] {
  VekOzmObjectBuilder builder;
  builder.cloneAndMovePCurve = &Build;
  VekRegisterOzmObjectBuilder(builder);
  return true;
}();

VekCloneAndMovePCurveCx2::VekCloneAndMovePCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekPCurve* curve, const VekCrvLimits& limits, VekSurface* target,
                                                   double tolerance)
    : configuration_(configuration),
      curve_(curve),
      limits_(limits),
      target_(target),
      factory_(factory),
      tolerance_(tolerance) {}

int VekCloneAndMovePCurveCx2::Run() {
  // Below this level a copy with changed parameters still counts as exact, as if
  // AllowReparameterisation had been called.
  if (GetOzmLevel(configuration_.Get(), "VekCloneAndMovePCurveCx2::Initialize") <
      VekOzmVersionLevel_CloneAndMovePCurve_SameParameterisation)
    mayReparametrise_ = true;
  if (!factory_ && target_) factory_ = target_->GetFactory();
  // A missing factory or source surface gives 1. After that, 0 means success and a failure carries
  // the code of the approximation.
  if (!factory_ || !curve_->GetSurface()) return 1;
  if (!mapping_ && Clone()) return 0;
  if (!mapping_ && Rebuild()) return 0;
  return Approximate();
}

// --- The same kind of curve

bool VekCloneAndMovePCurveCx2::Clone() {
  if (!IsInTarget() || HasDegenerateArc(curve_->GetKnotVector())) return false;
  if (!transformation_) {
    if (!isSimulation_) {
      VekCloneManager manager(factory_, VekCloneManagerDuplicate, configuration_.Get());
      // Naming the target as the image of the source surface makes the copied curve refer to it
      // rather than to a duplicate of that surface.
      manager.Add(curve_->GetSurface(), target_);
      manager.Add(curve_);
      manager.Run();
      result_ = static_cast<VekPCurve*>(manager.ReadImage(curve_));
    }
    // A simulation creates nothing on this path and reports success once the checks above have
    // passed.
    return isExact_ = isSimulation_ || result_;
  }
  VekMathTransformation1D change;
  VekPCurve* const made = curve_->CreateTransformed(factory_, target_, *transformation_, change);
  if (!made) return false;
  double low, high;
  curve_->GetLimits().GetExtremities(low, high);
  const double epsilon = factory_->GetToleranceObject().Epsg();
  // Both ends are compared: a change from t to 2t on 0 to 1 leaves low at 0 but takes high to 2.
  const bool isChanged = std::fabs(change.Apply(low) - low) > epsilon || std::fabs(change.Apply(high) - high) > epsilon;
  isExact_ = !isChanged || mayReparametrise_;
  // The curve had to be made to learn the change of its parameters, so it is removed again when
  // refused or only simulated.
  if (!isExact_ || isSimulation_) {
    factory_->Remove(made);
    return isExact_;
  }
  // Kept only for a real change, so that GetParameterTransformation otherwise returns false and
  // leaves its argument alone.
  if (isChanged) change_ = change;
  // The current limits follow those of the curve.
  made->SetLimits(VekCrvLimits(made->CreateParam(change.Apply(low)), made->CreateParam(change.Apply(high)), 1));
  result_ = made;
  return true;
}

bool VekCloneAndMovePCurveCx2::GetParameterTransformation(VekMathTransformation1D& change) const {
  if (change_) change = *change_;
  return change_.has_value();
}

// Whether the image of the curve lies where the target may be used. Lines and planes are endless.
bool VekCloneAndMovePCurveCx2::IsInTarget() const {
  if ((target_->IsATypeOf(VekPlane::kType) && !targetLimits_) || curve_->IsATypeOf(VekPLine::kType)) return true;
  VekSurLimits allowed = target_->GetLimits();
  if (targetLimits_ && allowed.SetToIntersection(*targetLimits_) != 0) return false;
  const auto isInside = [&](VekSurLimits box) {
    if (transformation_) box.ApplyTransformation2D(*transformation_);
    return allowed.IsContaining(box, factory_->GetToleranceObject().Epsg()) != 0;
  };
  // The cheap test comes first: if the whole source surface fits, so does its curve. Failing that,
  // or after SetExactBoxCheck, the box of the curve itself decides.
  if (!checksBox_ && isInside(curve_->GetSurface()->GetLimits())) return true;
  VekSurLimits box;
  const VekCrvLimits limits = curve_->GetLimits();
  VekExactUVBox(curve_, limits.GetLow(), limits.GetHigh(), box, nullptr);
  return isInside(box);
}

// Whether an arc shrinks to a point on the target.
bool VekCloneAndMovePCurveCx2::HasDegenerateArc(const VekKnotVector* knots) const {
  if (!knots || knots->GetNumberOfKnots() < 3) return false;
  const auto at = [&](double t) {
    const VekSurParam place = curve_->GetSurParam(curve_->CreateParam(t));
    double u, v;
    place.GetParams(u, v);
    const VekMathPoint2D moved = transformation_ ? *transformation_ * VekMathPoint2D(u, v) : VekMathPoint2D(u, v);
    return target_->EvalPoint(target_->CreateParam(moved[0], moved[1]));
  };
  const double resolution = factory_->GetResolution();
  for (int i = 1; i < knots->GetNumberOfKnots(); ++i) {
    const double from = knots->GetKnots()[i - 1], to = knots->GetKnots()[i];
    const VekMathPoint a = at(from), b = at(to);
    if (a.DistanceTo(b) >= resolution) continue;
    // Coinciding ends may belong to a closed loop, so the middle decides. With the ends together
    // and the middle 10 away the sum is 20 and the arc is kept; with a sum of 0 it is degenerate.
    const VekMathPoint middle = at((from + to) / 2);
    if (a.DistanceTo(middle) + middle.DistanceTo(b) < resolution) return true;
  }
  return false;
}

// --- The same control points

bool VekCloneAndMovePCurveCx2::Rebuild() {
  if (!curve_->IsATypeOf(VekPNurbs::kType) && !curve_->IsATypeOf(VekPSpline::kType)) return false;
  const VekCrvLimits maximal = curve_->GetMaxLimits();
  // The limits may overshoot the curve by the tolerance. The intersection below trims that
  // overshoot before the form is built.
  if (!maximal.IsContaining(limits_, factory_->GetToleranceObject().Epsg())) return false;
  VekCrvLimits stretch(limits_);
  stretch.SetToIntersection(maximal);
  VekFrFNurbsMultiForm form(configuration_.Get(), curve_, &stretch, factory_->GetToleranceObject());
  if (HasDegenerateArc(form.GetKnotVector())) return false;
  // A NURBS curve follows an affine map of its control points, so the knots can stay. Control
  // points count from 1, and without a transformation the loop does nothing.
  for (int i = 1; transformation_ && i <= form.GetNumberOfCPs(); ++i) {
    VekMathPoint pole;
    form.GetOneControlPoint(i, 1, pole);
    const VekMathPoint2D moved = *transformation_ * VekMathPoint2D(pole[0], pole[1]);
    form.SetOneControlPoint(i, 1, VekMathPoint(moved[0], moved[1], 0));
  }
  result_ = form.ConvertToPNurbs(factory_, target_);
  return result_ != nullptr;
}

// --- A curve within the tolerance

int VekCloneAndMovePCurveCx2::Approximate() {
  const VekMathFunctionX *u, *v;
  curve_->GetEquationUV(u, v);
  // Owns the moved functions. It is declared before the approximation that reads them, so it is
  // destroyed after it.
  std::unique_ptr<const VekMathFunctionX> moved[2];
  if (mapping_ || transformation_) {
    for (const int k : {0, 1}) {
      // The map wins when a transformation is set as well.
      if (mapping_)
        moved[k] = std::make_unique<VekMappedCoordinateX>(*mapping_, *u, *v, k);
      else
        moved[k] = std::make_unique<VekMathTransfo2DFunctionX>(*transformation_, u, v, k);
    }
    // Replaced only after the loop, since each coordinate needs both original functions.
    u = moved[0].get(), v = moved[1].get();
  }
  double low, high;
  limits_.GetExtremities(low, high);
  // Created without running, so that the settings below are in place before Run.
  const std::unique_ptr<VekFrFApproxCurve> op(VekCreateFrFApproxCurve(
      factory_, configuration_.Get(), u, v, VekMathInterval(low, high), target_, tolerance_, VekSkillUnrun));
  op->SetInternalMinLength(factory_->GetResolution());
  op->SetMaximumNumberOfSegments(0);  // the oldest rules have too few for long curves
  if (isToleranceInSpace_) op->SetToleranceIn3D();
  const int code = op->Run();
  if (code == 0) result_ = static_cast<VekPCurve*>(op->GetCurve());
  return code;
}

#include "VekConstantFilletInit.h"

#include <algorithm>

#include "SolveFunctionX.h"
#include "VekConstantFilletInitFunctionX.h"
#include "VekConstantFilletInitSystem.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekPlane.h"
#include "VekTolerance.h"

VekConstantFilletInit::VekConstantFilletInit(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                                             const VekSurLimits& limits, const VekBlendSide& second, double radius1,
                                             double radius2)
    : VekConnectInit(3, configuration),
      first_(first),
      limits_(limits),
      second_(second),
      radii_{radius1, radius2},
      distance_(first.GetSide() * radius1),
      system_(std::make_unique<VekConstantFilletInitSystem>(configuration, first, second, radius1, radius2,
                                                            first.GetSurface()->GetToleranceObject())) {}

VekConstantFilletInit::~VekConstantFilletInit() = default;

void VekConstantFilletInit::SetLine(const VekSupportLine& onSecond) {
  line_ = onSecond;
  system_->SetLine(line_);
}

VekMathIntervalND VekConstantFilletInit::GetDomain() const {
  double bounds[6];
  limits_.GetExtremities(bounds[0], bounds[2], bounds[1], bounds[3]);
  bounds[4] = line_.low, bounds[5] = line_.high;
  return VekMathIntervalND(3, bounds);
}

// False where the ball stays in one place while a contact moves all along the line, or all across the other support, as
// in a rounding of the ball's own radius: then places come in whole stretches, and no blend begins at any of them.
bool VekConstantFilletInit::MayStartOnLine() const {
  constexpr int kSteps = 4;
  constexpr double kStill = 1e-7;  // speed of the centre as a part of that of the contact
  double low[2], high[2], fastest[3] = {0, 0, 0};
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int i = 0; i <= kSteps; ++i) {
    for (int j = 0; j <= kSteps; ++j) {
      const double uv[2] = {low[0] + (high[0] - low[0]) * i / kSteps, low[1] + (high[1] - low[1]) * j / kSteps};
      const VekBlendContact contact = first_.Eval(uv, true);
      fastest[0] = std::max(fastest[0], (contact.Pu + contact.Nu * distance_).Norm() / contact.Pu.Norm());
      fastest[1] = std::max(fastest[1], (contact.Pv + contact.Nv * distance_).Norm() / contact.Pv.Norm());
    }
    VekMathVector contact, centre;
    system_->EvalMotion(line_.low + (line_.high - line_.low) * i / kSteps, contact, centre);
    fastest[2] = std::max(fastest[2], centre.Norm() / contact.Norm());
    if (*std::min_element(fastest, fastest + 3) > kStill) return true;
  }
  return false;
}

void VekConstantFilletInit::Run() {
  points_.Reset();
  if (!MayStartOnLine()) return;
  if (first_.GetSurface()->GetBasicSurface()->IsATypeOf(VekPlane::kType)) return RunOnPlane();
  system_->Solve(GetDomain(), points_);
  SearchBeyondPoles();
}

// A place on a pole is a whole line of solutions, behind which the search may lose others: those on the other half of
// the support are searched by themselves.
void VekConstantFilletInit::SearchBeyondPoles() {
  const VekMathIntervalND domain = GetDomain();
  for (int i = 0; i < points_.GetNumberOfPoints(); ++i) {
    const double* const x = points_[i];
    const VekBlendContact contact = first_.Eval(x, false);
    if (contact.isRegular) continue;
    const int k = contact.Pu.SquareNorm() < contact.Pv.SquareNorm() ? 1 : 0;  // across the pole
    const double middle = domain.GetInterval(k).Middle();
    VekMathIntervalND other = domain;
    x[k] > middle ? other.SetMax(k, middle) : other.SetMin(k, middle);
    VekMathSetOfPointsND beyond(3);
    system_->Solve(other, beyond);
    points_.AddSet(beyond, 0);
    return;
  }
}

// On a plane one equation is left, whose roots are all found.
void VekConstantFilletInit::RunOnPlane() {
  const VekSurface& plane = *first_.GetSurface();
  const VekTolerance& tolerance = plane.GetToleranceObject();
  const double corner[2] = {limits_.GetLow().GetParamU(), limits_.GetLow().GetParamV()};
  const VekBlendContact anywhere = first_.Eval(corner, false);
  const VekConstantFilletInitFunctionX height(*system_, anywhere.N, anywhere.P * anywhere.N + distance_, tolerance);
  VekMathSetOfPointsND roots(1);
  SolveFunctionX(height, VekMathInterval(line_.low, line_.high), roots, nullptr, 1, configuration_);
  while (roots.Next()) {
    double uvw[3];
    roots.GetPoint(&uvw[2]);
    const VekMathVector foot = system_->EvalCentre(uvw[2], nullptr) - anywhere.N * distance_;
    VekSurParam param;
    if (!plane.InvertPoint(VekMathPoint(foot[0], foot[1], foot[2]), limits_, param)) continue;
    param.GetParams(uvw[0], uvw[1]);
    points_.AddPoint(uvw);
  }
}

bool VekConstantFilletInit::Reconverge(double* uvw) {
  // A blend that grazes the line may miss it by less than the tolerance. A ball smaller or larger by that amount
  // crosses it.
  constexpr double kMiss = 0.01;
  const VekTolerance& tolerance = first_.GetSurface()->GetToleranceObject();
  for (const double change : {0., -kMiss * tolerance.Resolution(), kMiss * tolerance.Resolution()}) {
    double x[3] = {uvw[0], uvw[1], uvw[2]};
    VekConstantFilletInitSystem other(configuration_, first_, second_, radii_[0] + change, radii_[1] + change,
                                      tolerance);
    other.SetCurve(line_.u, line_.v);
    if (!other.SolveSafeNewton(GetDomain(), x)) continue;
    std::copy_n(x, 3, uvw);
    return true;
  }
  return false;
}

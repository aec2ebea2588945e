/*
 * Sets up the equations whose solutions (u, v, w) pair a place of a curve with its projection on a
 * surface, either perpendicular or along a direction, for solvers and marching. A solver's
 * coordinates are multiplied by units_ to give parameters, so derivatives carry these factors as
 * well. Eval gets points and derivatives through the virtual EvalPlaces, which either asks
 * separate coordinate functions or, in OfGeometry, evaluates surface and curve at once. The makers
 * at the end choose between both; SetUnits and SetPatches change what later evaluations see.
 */
#include "pelmora/projection/VekProjCrvSurSystem.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <type_traits>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGivenArray.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathBasisFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathVector.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekSoftwareConfiguration.h"
#include "VekSteadyTangents.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/intersection/VekMeantShape.h"

namespace {

constexpr double kAhead = 0.9238795325112867;  // cosine of 22.5 degrees between a tangent and the curve's parameter

}  // namespace

VekProjCrvSurSystem::VekProjCrvSurSystem(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* x,
                                         const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                                         const VekMathFunctionX* cx, const VekMathFunctionX* cy,
                                         const VekMathFunctionX* cz, const VekTolerance& tolerance)
    : VekMathImplicitSystem(configuration, 3, tolerance),
      s_{x, y, z},
      c_{cx, cy, cz},
      squareNull_(tolerance.SquareScale() * tolerance.RelativeEpsilon()),
      reducesSteps_(GetOzmLevel(configuration, "VekProjCrvSurSystem::ValidateNextPoint") >=
                    VekOzmVersionLevel_ProjectionCrvSur_ReduceStepMarching) {
  if (VekTolerance_IsScaleNeeded(tolerance)) SetScaleOption(VekMathAttrScaleOption(1, 1));
}

// Null leaves the units as they were.
void VekProjCrvSurSystem::SetUnits(const double units[3]) {
  units ? static_cast<void>(std::copy_n(units, 3, units_)) : VekOzmnull();
}

// The range to which OfGeometry clamps the patch it has located, so that a parameter on the border
// between two patches is evaluated on the one inside the limits.
void VekProjCrvSurSystem::SetPatches(const VekSurLimits& limits) {
  const VekSurParam &low = limits.GetLow(), &high = limits.GetHigh();
  firstPatch_[0] = low.GetPatchU(), firstPatch_[1] = low.GetPatchV();
  lastPatch_[0] = high.GetPatchU(), lastPatch_[1] = high.GetPatchV();
}

// A system can be built without surface or curve. Evaluations ask here first and then return
// zeros, leaving a given matrix untouched.
bool VekProjCrvSurSystem::IsComplete() const {
  const bool isComplete = s_[0] && s_[1] && s_[2] && c_[0] && c_[1] && c_[2];
  if (!isComplete) VekOzmnull();
  return isComplete;
}

void VekProjCrvSurSystem::Eval(const double* x, double* f) { Eval(x, f, nullptr); }

void VekProjCrvSurSystem::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  double f[2];
  if (J) Eval(x, f, J);
}

// Fills s with the point, then the derivatives by u, v, uu, uv and vv, as far as the order goes,
// and c with the point and, if asked, the slope. The steady tangents are left to the override in
// OfGeometry.
void VekProjCrvSurSystem::EvalPlaces(double u, double v, double w, int order, bool slope, Places& at) const {
  constexpr int kOptions[3] = {VekEvalValue, VekEvalUpToFirst, VekEvalUpToSecond};
  for (int i = 0; i < 3; ++i) {
    s_[i]->Eval(u, v, kOptions[order], &at.s[0][i], &at.s[1][i], &at.s[2][i], &at.s[3][i], &at.s[4][i], &at.s[5][i]);
    c_[i]->Eval(w, VekEvalValue | (slope ? VekEvalFirst : 0), &at.c[0][i], &at.c[1][i], nullptr);
  }
}

// The residuals are (C - S) * Su and (C - S) * Sv, both zero where the line from the surface to
// the curve is perpendicular to the surface. Their Jacobian contains second derivatives, hence the
// order 2 with a matrix and 1 without.
void VekProjCrvSurSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  f[0] = f[1] = 0;
  if (!IsComplete()) return;
  const auto [hu, hv, hw] = units_;
  Places at;
  EvalPlaces(x[0] * hu, x[1] * hv, x[2] * hw, J ? 2 : 1, J != nullptr, at);
  // Each row may use a steady tangent instead of the surface's own. That is why uv and vu are
  // summed separately: they agree when both rows use the surface's own tangents, but need not
  // otherwise.
  const auto &a = at.isSteady[0] ? at.steady[0] : at.s, &b = at.isSteady[1] ? at.steady[1] : at.s;
  double uu = 0, uv = 0, vu = 0, vv = 0, tu = 0, tv = 0;
  for (int i = 0; i < 3; ++i) {
    // For S = (u, v, 0), C = (w, 0, 1) and units of 1, the place u = 1, v = 0, w = 3 gives d = (2,
    // 0, 1) and f = (2, 0). With uu = -1 a Newton step in u adds 2 and lands on the foot u = 3.
    const double d = at.c[0][i] - at.s[0][i], pu = at.s[1][i] * hu, pv = at.s[2][i] * hv, ct = at.c[1][i] * hw;
    const double au = a[1][i] * hu, bv = b[2][i] * hv;
    f[0] += d * au, f[1] += d * bv;
    uu += d * a[3][i] * hu * hu - pu * au, uv += d * a[4][i] * hu * hv - pv * au;
    vu += d * b[4][i] * hu * hv - pu * bv, vv += d * b[5][i] * hv * hv - pv * bv;
    tu += ct * au, tv += ct * bv;
  }
  if (!J) return;
  J->SetCoef(0, 0, uu), J->SetCoef(0, 1, uv), J->SetCoef(0, 2, tu);
  J->SetCoef(1, 0, vu), J->SetCoef(1, 1, vv), J->SetCoef(1, 2, tv);
}

// The residual is compared with the change that a small step makes, so that knots from 0 to 1 are as good as lengths.
bool VekProjCrvSurSystem::IsNull(const double*, const double* f, double& norm, const VekMathNxNFullMatrix* J) {
  // There are two thresholds. Below the tighter one the norm is also set to 0, which tells the
  // caller that nothing is left to gain; between both the residual is accepted but its norm is
  // kept. Without a matrix the sum stays 1 and the comparison is absolute.
  norm = f[0] * f[0] + f[1] * f[1];
  double sum = 1;
  for (int i = 0; i < 2 && J; ++i)
    for (int k = 0; k < 3; ++k) sum += J->GetCoef(i, k) * J->GetCoef(i, k);
  if (norm <= tolerance_->SquareRelativeEpsilon() * sum * tolerance_->SquareScale()) {
    norm = 0;
    return true;
  }
  return norm <= sum * squareNull_;
}

// Whether most of the motion in space is the curve's.
bool VekProjCrvSurSystem::RunsAhead(const double* x, const double* tangent) const {
  // A missing function counts with slope 1, so the test also works on an incomplete system.
  double speeds[3] = {};  // squared
  for (int i = 0; i < 3; ++i) {
    double p, pu = 1, pv = 1;
    if (s_[i])
      s_[i]->Eval(x[0] * units_[0], x[1] * units_[1], VekEvalUpToFirst, &p, &pu, &pv, nullptr, nullptr, nullptr);
    const double ct = (c_[i] ? c_[i]->EvalFirstDeriv(x[2] * units_[2]) : 1) * units_[2];
    pu *= units_[0], pv *= units_[1];
    speeds[0] += pu * pu, speeds[1] += pv * pv, speeds[2] += ct * ct;
  }
  double all = 0;
  for (int k = 0; k < 3; ++k) all += tangent[k] * tangent[k] * speeds[k];
  // Both sides are squared, so the curve needs more than about 0.854 of the sum. The tangent (0.3,
  // 0, 0.95) with equal speeds gives 0.9025 / 0.9925 = 0.91 and passes; with a surface twice as
  // fast along u it is 0.9025 / 1.2625 = 0.71 and fails. A tangent of almost no length counts as
  // ahead.
  return all <= tolerance_->RelativeEpsilon() || tangent[2] * tangent[2] * speeds[2] > kAhead * kAhead * all;
}

// Returning true accepts the step. The test rejects steps whose end tangents do not fit a single
// arc over the chord, and it is only applied where at least one tangent runs mainly along the
// curve's parameter.
bool VekProjCrvSurSystem::ValidateNextPoint(const double* x1, const double* x2, const double* T1, const double* T2) {
  if (!reducesSteps_ || (std::fabs(T1[2]) <= kAhead && std::fabs(T2[2]) <= kAhead)) return true;
  // The tangent closer to the curve's parameter decides, together with the point it belongs to.
  const bool isFirst = std::fabs(T1[2]) > std::fabs(T2[2]);
  if (!RunsAhead(isFirst ? x1 : x2, isFirst ? T1 : T2)) return true;
  // With a coordinate held on a bound the step is accepted without looking at its shape.
  if (std::any_of(onBound_, onBound_ + 3, [](int isHeld) { return isHeld != 0; })) return true;
  const VekMathVector chord(x2[0] - x1[0], x2[1] - x1[1], x2[2] - x1[2]), start(T1);
  VekMathVector normal = start ^ chord, end(T2);
  const VekMathVector turn = normal;
  // The chord follows the first tangent, so the two span no plane. Leaving here also keeps
  // Normalize from a vector of length zero.
  if (turn.SquareNorm() <= tolerance_->SquareEpsg()) return true;
  normal.Normalize();
  end = end - (end * normal) * normal;  // in the plane of the first tangent and the chord
  const VekMathVector back = end ^ chord;
  const double isFlat = tolerance_->RelativeEpsilon(), length = chord.SquareNorm();
  if (end.SquareNorm() <= isFlat || back.SquareNorm() <= std::max(isFlat * length, tolerance_->SquareEpsg()))
    return true;
  // On one arc the tangents lie on opposite sides of the chord. For the chord (1, 0) and the start
  // (1, 1), the end (1, -1) gives a turn of -1 and a back of 1, which is accepted; the end (1, 1)
  // gives -1 twice, an S-shape, which is rejected. The first condition rejects a march that has
  // turned back along the chord.
  return (end * chord) * (start * chord) >= -length * isFlat && turn * back <= tolerance_->SquareEpsg();
}

VekMathInterval VekProjCrvSurSystem::GetParams(const VekMathIntervalND& box, int k) const {
  return VekMathInterval(units_[k] * box.GetMin(k), units_[k] * box.GetMax(k));
}

// Bounds both residuals over a whole box, as low and high of the first, then of the second. A
// range without 0 shows that the box holds no solution. The surface's own tangents are used here,
// never the steady ones.
void VekProjCrvSurSystem::EvalIntervals(const VekMathIntervalND& box, double out[4]) const {
  std::fill_n(out, 4, 0.);
  if (!IsComplete()) return;
  VekMathInterval sums[2];
  const VekMathInterval u = GetParams(box, 0), v = GetParams(box, 1), w = GetParams(box, 2);
  for (int i = 0; i < 3; ++i) {
    const VekMathInterval d = c_[i]->Eval(w) - s_[i]->Eval(u, v, *tolerance_);
    const VekMathInterval du = s_[i]->EvalFirstDerivX(u, v, *tolerance_),
                          dv = s_[i]->EvalFirstDerivY(u, v, *tolerance_);
    // The first term is assigned, not added, so the sum does not depend on what a new interval
    // holds.
    sums[0] = i ? sums[0] + d * du : d * du, sums[1] = i ? sums[1] + d * dv : d * dv;
  }
  // The unit of the tangent is applied last. Low and high keep their order only for positive
  // units.
  for (int r = 0; r < 2; ++r) out[2 * r] = units_[r] * sums[r].GetMin(), out[2 * r + 1] = units_[r] * sums[r].GetMax();
}

// --- Along a direction

VekDirProjCrvSurSystem::VekDirProjCrvSurSystem(VekSoftwareConfiguration* configuration, const double D[3],
                                               const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                               const VekMathFunctionXY* z, const VekMathFunctionX* cx,
                                               const VekMathFunctionX* cy, const VekMathFunctionX* cz,
                                               const VekTolerance& tolerance)
    : VekProjCrvSurSystem(configuration, x, y, z, cx, cy, cz, tolerance), orthogonal_{} {
  // The two chosen rows are independent, because both contain the largest component.
  D = VekGivenArray(D);
  // Looks for the largest component by size; of equal ones the first is taken.
  int k = 0;
  for (int i = 1; i < 3; ++i)
    if (std::fabs(D[i]) > std::fabs(D[k])) k = i;
  // Both rows of a case are perpendicular to D. D = (0, 0, 2) selects the last case with the rows
  // (2, 0, 0) and (0, 2, 0), which compare x and y and ignore the height. The rows are not
  // normalized, so the residuals grow with the length of D.
  const double rows[3][2][3] = {
      {{-D[1], D[0], 0}, {-D[2], 0, D[0]}}, {{D[1], -D[0], 0}, {0, -D[2], D[1]}}, {{D[2], 0, -D[0]}, {0, D[2], -D[1]}}};
  std::copy_n(&rows[k][0][0], 6, &orthogonal_[0][0]);
}

// The residuals are the two rows times C - S, which vanish when C - S is parallel to the
// direction. No tangent takes part in them, so the Jacobian needs first derivatives only, one
// order less than in the base class.
void VekDirProjCrvSurSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  f[0] = f[1] = 0;
  if (!IsComplete()) return;
  Places at;
  EvalPlaces(x[0] * units_[0], x[1] * units_[1], x[2] * units_[2], J ? 1 : 0, J != nullptr, at);
  double rows[2][3] = {};
  for (int i = 0; i < 3; ++i)
    for (int r = 0; r < 2; ++r) {
      const double a = orthogonal_[r][i];
      f[r] += a * (at.c[0][i] - at.s[0][i]);
      rows[r][0] -= a * at.s[1][i] * units_[0], rows[r][1] -= a * at.s[2][i] * units_[1];
      rows[r][2] += a * at.c[1][i] * units_[2];
    }
  for (int r = 0; r < 2 && J; ++r)
    for (int k = 0; k < 3; ++k) J->SetCoef(r, k, rows[r][k]);
}

// Unlike in the base class the sums are not multiplied by units: these residuals contain no
// derivative, and GetParams has already converted the box.
void VekDirProjCrvSurSystem::EvalIntervals(const VekMathIntervalND& box, double out[4]) const {
  std::fill_n(out, 4, 0.);
  if (!IsComplete()) return;
  VekMathInterval sums[2];
  for (int i = 0; i < 3; ++i) {
    const VekMathInterval d =
        c_[i]->Eval(GetParams(box, 2)) - s_[i]->Eval(GetParams(box, 0), GetParams(box, 1), *tolerance_);
    for (int r = 0; r < 2; ++r) sums[r] = i ? sums[r] + orthogonal_[r][i] * d : orthogonal_[r][i] * d;
  }
  for (int r = 0; r < 2; ++r) out[2 * r] = sums[r].GetMin(), out[2 * r + 1] = sums[r].GetMax();
}

// --- Makers

namespace {

// The functions of a missing surface or curve stay null, which is what IsComplete looks for.
struct Coordinates {
  const VekMathFunctionXY* s[3] = {};
  const VekMathFunctionX* c[3] = {};
  Coordinates(const VekSurface* surface, const VekCurve* curve) {
    if (surface) surface->GetEquation(s[0], s[1], s[2]);
    if (curve) curve->GetEquation(c[0], c[1], c[2]);
  }
};

// Evaluates all coordinates at once, each with a single evaluation where the functions take three.
template <class System>
class OfGeometry : public System {
 public:
  template <class... Arguments>
  OfGeometry(const VekSurface& surface, const VekCurve& curve, const Arguments&... arguments)
      : System(arguments...), surface_(surface), curve_(curve) {
    // Only the perpendicular system multiplies by tangents, so the one along a direction leaves
    // steady_ null.
    if constexpr (std::is_same_v<System, VekProjCrvSurSystem>)
      steady_ = VekSteadyTangents::Create(*surface.GetBasicSurface());
  }
  const VekSteadyTangents* GetSteadyTangents() const override { return steady_.get(); }

 private:
  void EvalPlaces(double u, double v, double w, int order, bool slope, typename System::Places& at) const override {
    int patch[2], arc;
    double jet[3 * VekJetSize(2)], local, rows[6];
    // Locate may choose the patch behind a limit. If the last patch is 3 and a parameter on its
    // upper border is located in 4, the clamp brings it back to 3.
    surface_.GetParamReference()->Locate(u, v, patch[0], patch[1]);
    for (const int k : {0, 1}) patch[k] = std::clamp(patch[k], this->firstPatch_[k], this->lastPatch_[k]);
    if (this->shape_)
      this->shape_->EvalJet(patch[0], patch[1], u, v, order, jet);
    else
      surface_.EvalJet(patch[0], patch[1], u, v, order, jet);
    // The jet holds three coordinates per term, and the factors turn its terms into the
    // derivatives that Eval expects. They must be copied out before the steady tangents below
    // reuse the same buffer.
    for (int k = 0; k < VekJetSize(order); ++k)
      for (int i = 0; i < 3; ++i) at.s[k][i] = kVekJetFactor[k] * jet[3 * k + i];
    for (int r = 0; r < 2 && steady_; ++r) {
      at.isSteady[r] = steady_->StandsStill(r, patch[0], patch[1]);
      if (!at.isSteady[r]) continue;
      steady_->EvalJet(r, patch[0], patch[1], u, v, order, jet);
      for (int k = 0; k < VekJetSize(order); ++k)
        for (int i = 0; i < 3; ++i) at.steady[r][k][i] = kVekJetFactor[k] * jet[3 * k + i];
    }
    curve_.GetParamReference()->Locate(w, arc, local);
    // The option 3 asks for point and slope, 1 for the point alone. The rows follow each other as
    // in c, so one copy fills both.
    curve_.EvalLocal(arc, local, slope ? 3 : 1, rows);
    std::copy_n(rows, slope ? 6 : 3, &at.c[0][0]);
  }

  // Surface and curve are borrowed and must outlive the system.
  const VekSurface& surface_;
  const VekCurve& curve_;
  std::shared_ptr<const VekSteadyTangents> steady_;
};

// Without surface or curve the plain system is made, since OfGeometry holds references to both.
template <class System, class... Arguments>
System* Make(const VekSurface* surface, const VekCurve* curve, const Arguments&... arguments) {
  if (surface && curve) return new OfGeometry<System>(*surface, *curve, arguments...);
  return new System(arguments...);
}

const VekTolerance& GetToleranceFor(const VekSurface* surface, const VekCurve* curve) {
  return surface ? surface->GetToleranceObject() : curve ? curve->GetToleranceObject() : VekGetDefaultTolerance();
}

// C'(t) * D: null where the curve runs across the direction.
class VekFunctionX : public VekMathBasisFunctionX {
 public:
  // The coordinate functions are borrowed from the curve, which must outlive this function and its
  // duplicates, whereas the direction is kept as a vector of its own.
  VekFunctionX(const VekCurve& curve, const double direction[3])
      : VekMathBasisFunctionX(curve.GetToleranceObject(), 1), direction_(direction) {
    curve.GetEquation(c_[0], c_[1], c_[2]);
  }
  const char* IsA() const override { return "VekFunctionX"; }
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  // The value is already a first derivative of the curve, so each derivative of this function asks
  // the curve for one order more.
  double Eval(const double& t) const override { return Sum(t, 1); }
  double EvalFirstDeriv(const double& t) const override { return Sum(t, 2); }
  VekMathFunctionX* Duplicate() const override { return new VekFunctionX(*this); }

 private:
  double Sum(double t, int order) const {
    double sum = 0;
    for (int i = 0; i < 3; ++i)
      sum += direction_[i] * (order == 1 ? c_[i]->EvalFirstDeriv(t) : c_[i]->EvalSecondDeriv(t));
    return sum;
  }
  const VekMathFunctionX* c_[3];
  const VekMathVector direction_;
};

}  // namespace

// Surface and curve may be missing: the result is then a system whose residuals are zero. The
// caller owns it.
VekProjCrvSurSystem* VekCreateProjCrvSurSystem(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                               const VekCurve* curve) {
  surface = VekGivenOrNull(surface), curve = VekGivenOrNull(curve);
  const Coordinates f(surface, curve);
  return Make<VekProjCrvSurSystem>(surface, curve, configuration, f.s[0], f.s[1], f.s[2], f.c[0], f.c[1], f.c[2],
                                   GetToleranceFor(surface, curve));
}

// A missing direction gives null, as the rows cannot be built without it, whereas a missing
// surface or curve is accepted as above.
VekProjCrvSurSystem* VekCreateDirProjCrvSurSystem(VekSoftwareConfiguration* configuration, const double direction[3],
                                                  const VekSurface* surface, const VekCurve* curve) {
  if (VekReportMissingItems(3, direction)) return nullptr;
  surface = VekGivenOrNull(surface), curve = VekGivenOrNull(curve);
  const Coordinates f(surface, curve);
  return Make<VekDirProjCrvSurSystem>(surface, curve, configuration, direction, f.s[0], f.s[1], f.s[2], f.c[0], f.c[1],
                                      f.c[2], GetToleranceFor(surface, curve));
}

// Here the curve is required too, because the constructor reads its equation at once. The caller
// owns the result.
VekMathFunctionX* VekCreateCurveTangentDotFunction(const VekCurve* curve, const double direction[3]) {
  if (VekReportMissing(curve) || VekReportMissingItems(3, direction)) return nullptr;
  return new VekFunctionX(*curve, direction);
}

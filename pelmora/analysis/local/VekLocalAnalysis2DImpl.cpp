/*
 * Computes the local geometry of a surface at one parameter from its first and second derivatives.
 * Callers set bits in requested_, and RunOperator fills the matching fields of values_, evaluating
 * the surface no further than these need. The derivatives are kept in at_ with their order in
 * order_, and computed_ holds what need not be worked out again. A new parameter or a changed
 * surface resets this state. Singular places are treated apart: principal curvatures are taken
 * beside them, and projections give zero.
 */
#include "pelmora/analysis/VekLocalAnalysis2DImpl.h"

#include <algorithm>
#include <cmath>

#include "VekMathCurvature.h"
#include "VekMathInputError.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekIsGiven.h"

VekLocalAnalysis2DImpl::VekLocalAnalysis2DImpl(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                               const VekSurParam& param)
    : VekOzmOperator(surface ? surface->GetFactory() : nullptr),
      surface_(surface),
      param_(param),
      configuration_(configuration) {}

// The old numbers stay in values_, but with computed_ at 0 they no longer count as done.
void VekLocalAnalysis2DImpl::SetParam(const VekSurParam& param) {
  param_ = param;
  requested_ = computed_ = 0;
  order_ = 0;
}

void VekLocalAnalysis2DImpl::ForgetFormerShape() {
  if (!VekIsGiven(surface_) || surface_->GetChangeCounter() == changes_) return;
  changes_ = surface_->GetChangeCounter();
  SetParam(VekSurParam(param_));
}

void VekLocalAnalysis2DImpl::Request(unsigned quantities) {
  requested_ |= quantities;
  Run();
}

const VekLocalAnalysis2DImpl::Values& VekLocalAnalysis2DImpl::GetAlongDirection(double du, double dv) {
  // This must come before Request: for a changed surface it clears requested_ and would wipe out
  // the new bit.
  ForgetFormerShape();
  direction_.SetCoord(du, dv);
  Request(kAlongDirection);
  return values_;
}

const VekLocalAnalysis2DImpl::Values& VekLocalAnalysis2DImpl::GetProjection(const VekMathVector& vector) {
  ForgetFormerShape();
  vector_ = vector;
  Request(kProjection);
  return values_;
}

int VekLocalAnalysis2DImpl::IsARegularParam() {
  ForgetFormerShape();
  const Derivatives& d = GetDerivatives(1);
  return ::IsARegularParam(d.Su, d.Sv);
}

void VekLocalAnalysis2DImpl::Evaluate(const VekSurParam& param, int order, Derivatives& d) const {
  VekSurEvalLocal local;
  surface_->Eval(param,
                 order == 1 ? VekSurEvalCommand::EvalFirstDeriv
                            : VekSurEvalCommand::EvalFirstDeriv | VekSurEvalCommand::EvalSecondDeriv,
                 local);
  local.GetFirstDeriv(d.Su, d.Sv);
  if (order > 1) local.GetSecondDeriv(d.Suu, d.Suv, d.Svv);
}

const VekLocalAnalysis2DImpl::Derivatives& VekLocalAnalysis2DImpl::GetDerivatives(int order) {
  if (!VekIsGiven(surface_)) {
    VekOzmnull();
    at_ = Derivatives();
  } else if (order_ < order) {
    Evaluate(param_, order, at_);
    order_ = order;
  }
  return at_;
}

// Where a border has shrunk to a point, or nearly so, the formulas of curvature divide noise by noise. So the
// derivatives are taken one resolution off every border that holds the place.
VekLocalAnalysis2DImpl::Derivatives VekLocalAnalysis2DImpl::GetDerivativesForCurvature() {
  const Derivatives& d = GetDerivatives(2);
  const double su = d.Su.SquareNorm(), sv = d.Sv.SquareNorm();
  // The limit is on squares, so a tangent less than a millionth as long as the other counts as
  // shrunk: lengths 1 and 1e-7 give 1e-14 against 1e-12.
  if (!VekIsGiven(surface_) || (::IsARegularParam(d.Su, d.Sv) && std::min(su, sv) >= 1e-12 * std::max(su, sv)))
    return d;
  const VekTolerance& tolerance = surface_->GetToleranceObject();
  const double near = tolerance.Epsg(), step = tolerance.Resolution();
  double low[2], high[2], place[2] = {param_.GetParamU(), param_.GetParamV()};
  surface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  bool isMoved = false;
  const auto leaveBorder = [&](int i) {
    // Where parameters run from 0 to 1, the step is a small part of their range.
    const double inside = std::min(step, 1e-3 * (high[i] - low[i]));
    if (std::fabs(place[i] - low[i]) < near)
      place[i] = low[i] + inside;
    else if (std::fabs(place[i] - high[i]) < near)
      place[i] = high[i] - inside;
    else
      return;
    isMoved = true;
  };
  leaveBorder(0), leaveBorder(1);
  // A singular place away from the borders is left along v, downwards, but not below the lower
  // limit.
  if (!isMoved) place[1] = std::max(place[1] - step, low[1]);
  VekSurParam beside = param_;
  beside.SetParam(place[0], place[1]);
  Derivatives moved;
  Evaluate(beside, 2, moved);
  return moved;
}

int VekLocalAnalysis2DImpl::RunOperator() {
  if (VekReportIf(!VekIsGiven(surface_))) return 0;
  if (Needs(kFirstForm)) {
    const Derivatives& d = GetDerivatives(1);
    FirstFundamentalForm(d.Su, d.Sv, values_.firstForm[0], values_.firstForm[1], values_.firstForm[2]);
  }
  if (Needs(kSecondForm)) {
    const Derivatives& d = GetDerivatives(2);
    double* const form = values_.secondForm;
    if (SecondFundamentalForm(d.Su, d.Sv, d.Suu, d.Suv, d.Svv, form[0], form[1], form[2]) != 0) {
      // The bit is taken back before the error is raised. Otherwise later runs at this place would
      // try the form again and fail for requests that have nothing to do with it.
      requested_ &= ~kSecondForm;
      VekOzmThrowFunction(new VekMathInputError(0x20005u), __FILE__, __LINE__);
    }
  }
  if (Needs(kGaussian)) {
    const Derivatives& d = GetDerivatives(2);
    values_.gaussian = GaussianCurvature(d.Su, d.Sv, d.Suu, d.Suv, d.Svv);
  }
  if (Needs(kMean)) {
    const Derivatives& d = GetDerivatives(2);
    values_.mean = MeanCurvature(d.Su, d.Sv, d.Suu, d.Suv, d.Svv);
  }
  if (Needs(kMinMax | kDirections)) {
    const Derivatives d = GetDerivativesForCurvature();
    VekMathDirection2D directions[2];
    // The maximum comes first in this call, while the arrays keep the minimum at 0 and the maximum
    // at 1.
    ComputePrincipalCurvatures(d.Su, d.Sv, d.Suu, d.Suv, d.Svv, values_.minMax[1], directions[1], values_.minMax[0],
                               directions[0]);
    for (const int i : {0, 1}) {
      directions[i].GetCoord(values_.directions2D[i]);
      VekMathVector inSpace = d.Su * directions[i][0] + d.Sv * directions[i][1];
      inSpace.Normalize();
      inSpace.GetCoord(values_.directions3D[i]);
    }
    computed_ |= kMinMax | kDirections;
  }
  // These two depend on a direction or vector that may differ at the next call, so they are worked
  // out at each run that has their bit and are kept out of computed_ below.
  if (requested_ & kAlongDirection) ComputeAlongDirection();
  if (requested_ & kProjection) Project();
  computed_ |= requested_ & ~(kAlongDirection | kProjection);
  return 0;
}

void VekLocalAnalysis2DImpl::ComputeAlongDirection() {
  const Derivatives& d = GetDerivatives(2);
  const VekTolerance& tolerance = surface_->GetToleranceObject();
  const VekMathVector alongU = d.Su * direction_[0], alongV = d.Sv * direction_[1], tangent = alongU + alongV;
  // A direction is null when it is tiny compared with its parts. So short directions are accepted as well as long ones.
  const double size = std::max(alongU.SquareNorm(), alongV.SquareNorm());
  // Where Su equals Sv, the direction (1, -1) gives a zero tangent although its parts are not
  // small. Such a direction, or a failing NormalCurvature, yields the substitute below, which
  // depends on the tolerance alone.
  if (tangent.SquareNorm() <= tolerance.RelativeEpsilon() * size ||
      NormalCurvature(d.Su, d.Sv, d.Suu, d.Suv, d.Svv, direction_, values_.alongDirection) != 0)
    values_.alongDirection = 1 / (tolerance.RelativeEpsilon() * tolerance.Scale());
}

void VekLocalAnalysis2DImpl::Project() {
  values_.projected[0] = values_.projected[1] = 0;
  values_.isRegular = IsARegularParam();
  if (values_.isRegular == 0) return;
  // Least squares through the normal: no difference of nearly equal products, as the determinant of the first form is.
  const VekMathVector cross = at_.Su ^ at_.Sv;
  const double square = cross.SquareNorm();
  // Crossing with Sv removes the part along Sv, and the product with cross removes the part along
  // the normal. For Su = (2, 0, 0), Sv = (0, 1, 0) and the vector (4, 3, 5), cross is (0, 0, 2)
  // and square is 4, so the results are 8 / 4 = 2 and 12 / 4 = 3.
  values_.projected[0] = (vector_ ^ at_.Sv) * cross / square;
  values_.projected[1] = (at_.Su ^ vector_) * cross / square;
}

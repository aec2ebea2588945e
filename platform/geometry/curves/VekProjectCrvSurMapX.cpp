#include "VekProjectCrvSurMapX.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekMathDirection.h"
#include "VekPCurve.h"
#include "VekProjectInDirectionCrvSurMapX.h"

VekProjectCrvSurMapX::VekProjectCrvSurMapX(const VekCurve* curve, const VekCrvLimits& onCurve,
                                           const VekPCurve* projection, const VekCrvLimits& onProjection,
                                           double maxDistance, int n, const double* curveParams,
                                           const double* projectionParams, int mode, VekSoftwareConfiguration*)
    : VekProjectCrvSurMapX(curve, onCurve, projection, onProjection, nullptr, maxDistance, n, curveParams,
                           projectionParams, mode) {}

VekProjectCrvSurMapX::VekProjectCrvSurMapX(const VekCurve* curve, const VekCrvLimits& onCurve,
                                           const VekPCurve* projection, const VekCrvLimits& onProjection,
                                           const VekMathVector* direction, double maxDistance, int n,
                                           const double* curveParams, const double* projectionParams, int mode)
    : VekMapX(const_cast<VekCurve*>(curve), onCurve, const_cast<VekPCurve*>(projection), onProjection, 0, 1),
      alongDirection_(direction != nullptr),
      maxDistance_(maxDistance),
      mode_(mode) {
  if (!curve || !projection) VekGeometricObjectsInputError::Raise("A projection needs its two curves");
  if (direction) {
    direction_ = *direction;
    direction_.Normalize();
  }
  for (int i = 0; i < n; ++i) pairs_.push_back({curveParams[i], projectionParams[i]});
  std::sort(pairs_.begin(), pairs_.end(), [](const Pair& a, const Pair& b) { return a.t < b.t; });
  pairs_.erase(std::unique(pairs_.begin(), pairs_.end(), [](const Pair& a, const Pair& b) { return a.t == b.t; }),
               pairs_.end());
  if (pairs_.size() < 2)
    pairs_ = {{onCurve.GetLowParam(), onProjection.GetLowParam()},
              {onCurve.GetHighParam(), onProjection.GetHighParam()}};
  orientation_ = pairs_.back().w > pairs_.front().w ? 1 : pairs_.back().w < pairs_.front().w ? -1 : 0;
}

VekMapX* VekProjectCrvSurMapX::Duplicate() const { return new VekProjectCrvSurMapX(*this); }

void VekProjectCrvSurMapX::GetDataRange(double& low, double& high) const {
  low = pairs_.front().t, high = pairs_.back().t;
}

VekMapX::Value VekProjectCrvSurMapX::Map(double t, int order) const {
  const VekCurve *const curve = GetMadeRef(), *const projection = GetMadeCurve();
  const auto next =
      std::upper_bound(pairs_.begin() + 1, pairs_.end() - 1, t, [](double x, const Pair& pair) { return x < pair.t; });
  const Pair &a = next[-1], &b = *next;
  const double share = (t - a.t) / (b.t - a.t), reach = 0.5 * std::fabs(b.w - a.w);
  const bool isInside = t > a.t && t < b.t;
  double w = a.w + share * (b.w - a.w);
  if (t == a.t) w = a.w;
  if (t == b.t) w = b.w;
  if (orientation_ == 0) return {w, 0, 0};

  VekMathPoint p;
  VekMathVector c1;
  curve->Eval(curve->CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &p, &c1);
  const auto across = [&](const VekMathVector& v) { return alongDirection_ ? v - (v * direction_) * direction_ : v; };
  c1 = across(c1);
  // The foot: where what separates the two points has no part along the projection's tangent.
  VekMathVector q1, q2, apart;
  double slope = 1;
  bool isBracketed = false;  // then the foot need not be the nearest point: it may be the farthest one, too
  bool isFarthest = false;   // it is, beyond the pairs
  const auto look = [&](double x) {
    VekMathPoint q;
    projection->Eval(projection->CreateParam(x), VekCrvEvalCommand::EvalUpToSecondDerivative, &q, &q1, &q2);
    q1 = across(q1), q2 = across(q2), apart = across(q - p);
    const double squareSpeed = q1 * q1;
    slope = squareSpeed + apart * q2;
    if (!isBracketed && !isFarthest && !(slope > 0.1 * squareSpeed)) slope = squareSpeed;
    return apart * q1;
  };
  if (t != a.t && t != b.t) {
    const double low = std::min(a.w, b.w) - (isInside ? 0 : 2 * reach),
                 high = std::max(a.w, b.w) + (isInside ? 0 : 2 * reach);
    double from = low, to = high, atFrom = 0;
    // Pairs are not exact: the foot of a place beside one may lie just beyond it.
    for (const double beyond : {0., 0.01 * (high - low)}) {
      if (!isInside || isBracketed) break;
      from = low - beyond, to = high + beyond;
      atFrom = look(from);
      isBracketed = atFrom * look(to) < 0;
    }
    // Newton's method between two places with different signs, and halvings where it leaves them.
    for (int i = 0; i < 100 && isBracketed; ++i) {
      const double f = look(w);
      if (f == 0) break;
      (f * atFrom > 0 ? from : to) = w;
      double better = slope != 0 ? w - f / slope : from;
      if (!(better > from && better < to) || i % 8 == 7) better = 0.5 * (from + to);
      const double step = std::fabs(better - w);
      w = better;
      if (step <= 4e-16 * (std::fabs(w) + high - low)) break;
    }
    if (isBracketed) w = std::clamp(w, low, high);
    bool isDone = isBracketed;
    if (!isBracketed) {
      isFarthest = true;
      const double ends[2] = {isInside ? low : w, isInside ? high : w};
      double slopes[2], values[2];
      for (const int i : {0, 1}) values[i] = std::fabs(look(ends[i])), slopes[i] = slope;
      isFarthest = slopes[0] < 0 && slopes[1] < 0;
      // From a farthest foot all ways lead down, to other feet: it is at the end beyond which it lies.
      if (isFarthest && isInside) w = ends[values[0] < values[1] ? 0 : 1], isDone = true;
    }
    for (int i = 0; i < 50 && !isDone; ++i) {
      const double f = look(w);
      if (f == 0 || (slope < 0) != isFarthest || slope == 0) break;
      const double better = std::clamp(w - f / slope, low, high), step = std::fabs(better - w);
      w = better;
      if (step <= 4e-16 * (std::fabs(w) + high - low)) break;
    }
  }
  if (order == 0) return {w, 0, 0};
  look(w);
  const double dw =
      slope > 0 || ((isBracketed || isFarthest) && slope < 0) ? (c1 * q1) / slope : (b.w - a.w) / (b.t - a.t);
  if (order == 1) return {w, dw, 0};
  // The second derivative of an implicit function of third derivatives: by a difference of the first.
  const double h = 1e-4 * (b.t - a.t);
  return {w, dw, (Map(t + h, 1).dw - Map(t - h, 1).dw) / (2 * h)};
}

VekProjectInDirectionCrvSurMapX::VekProjectInDirectionCrvSurMapX(
    const VekCurve* curve, const VekCrvLimits& onCurve, const VekPCurve* projection, const VekCrvLimits& onProjection,
    const VekMathDirection& direction, double maxDistance, int n, const double* curveParams,
    const double* projectionParams, int mode, VekSoftwareConfiguration*)
    : VekProjectCrvSurMapX(curve, onCurve, projection, onProjection, &direction, maxDistance, n, curveParams,
                           projectionParams, mode) {}

VekMapX* VekProjectInDirectionCrvSurMapX::Duplicate() const { return new VekProjectInDirectionCrvSurMapX(*this); }

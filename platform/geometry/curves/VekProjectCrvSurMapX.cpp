#include "VekProjectCrvSurMapX.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekGeometricObjectsInputError.h"
#include "VekMathDirection.h"
#include "VekPCurve.h"
#include "VekProjectInDirectionCrvSurMapX.h"

namespace {

// The foot of a point on a curve: where what separates the two has no part along the curve's tangent. With a direction
// only what lies across it counts.
class Foot {
 public:
  Foot(const VekCurve& curve, const VekMathPoint& point, const VekMathVector* direction)
      : curve_(curve), point_(point), direction_(direction) {}

  // Moves w to the foot between two parameters of the curve, or near them when the point lies beyond both.
  void Find(double a, double b, bool isInside, double& w) {
    const double beyond = isInside ? 0 : 2 * (0.5 * std::fabs(b - a));
    const double low = std::min(a, b) - beyond, high = std::max(a, b) + beyond;
    if (isInside && FindBetween(low, high, w)) return;
    isFarthest_ = true;
    const double ends[2] = {isInside ? low : w, isInside ? high : w};
    double slopes[2], values[2];
    for (const int i : {0, 1}) values[i] = std::fabs(Eval(ends[i])), slopes[i] = slope_;
    isFarthest_ = slopes[0] < 0 && slopes[1] < 0;
    // From a farthest foot all ways lead down, to other feet: it is at the end beyond which it lies.
    if (isFarthest_ && isInside) {
      w = ends[values[0] < values[1] ? 0 : 1];
      return;
    }
    for (int i = 0; i < 50; ++i) {
      const double f = Eval(w);
      if (f == 0 || (slope_ < 0) != isFarthest_ || slope_ == 0) break;
      const double better = std::clamp(w - f / slope_, low, high), step = std::fabs(better - w);
      w = better;
      if (step <= 4e-16 * (std::fabs(w) + high - low)) break;
    }
  }

  // How fast the foot at w moves when the point does so with the given speed. Nothing where that is not defined.
  std::optional<double> EvalSpeed(double w, const VekMathVector& ofPoint) {
    Eval(w);
    if (!(slope_ > 0 || ((isBracketed_ || isFarthest_) && slope_ < 0))) return std::nullopt;
    return (GetPartAcross(ofPoint) * first_) / slope_;
  }

 private:
  VekMathVector GetPartAcross(const VekMathVector& v) const {
    return direction_ ? v - (v * *direction_) * *direction_ : v;
  }

  // Zero at a foot. Also sets the slope of that function.
  double Eval(double w) {
    VekMathPoint q;
    VekMathVector second;
    curve_.Eval(curve_.CreateParam(w), VekCrvEvalCommand::EvalUpToSecondDerivative, &q, &first_, &second);
    first_ = GetPartAcross(first_), second = GetPartAcross(second);
    const VekMathVector apart = GetPartAcross(q - point_);
    const double squareSpeed = first_ * first_;
    slope_ = squareSpeed + apart * second;
    if (!isBracketed_ && !isFarthest_ && !(slope_ > 0.1 * squareSpeed)) slope_ = squareSpeed;
    return apart * first_;
  }

  // Newton's method between two places with different signs, and halvings where it leaves them. False without such.
  bool FindBetween(double low, double high, double& w) {
    double from = low, to = high, atFrom = 0;
    // The ends are not exact: the foot of a place beside one may lie just beyond it.
    for (const double beyond : {0., 0.01 * (high - low)}) {
      if (isBracketed_) break;
      from = low - beyond, to = high + beyond;
      atFrom = Eval(from);
      isBracketed_ = atFrom * Eval(to) < 0;
    }
    if (!isBracketed_) return false;
    for (int i = 0; i < 100; ++i) {
      const double f = Eval(w);
      if (f == 0) break;
      (f * atFrom > 0 ? from : to) = w;
      double better = slope_ != 0 ? w - f / slope_ : from;
      if (!(better > from && better < to) || i % 8 == 7) better = 0.5 * (from + to);
      const double step = std::fabs(better - w);
      w = better;
      if (step <= 4e-16 * (std::fabs(w) + high - low)) break;
    }
    w = std::clamp(w, low, high);
    return true;
  }

  const VekCurve& curve_;
  const VekMathPoint point_;
  const VekMathVector* const direction_;
  VekMathVector first_;  // of the curve, where it was evaluated last
  double slope_ = 1;
  bool isBracketed_ = false;  // then the foot need not be the nearest point: it may be the farthest one, too
  bool isFarthest_ = false;   // it is, beyond the given parameters
};

}  // namespace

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
  const double share = (t - a.t) / (b.t - a.t);
  double w = a.w + share * (b.w - a.w);
  if (t == a.t) w = a.w;
  if (t == b.t) w = b.w;
  if (orientation_ == 0) return {w, 0, 0};

  VekMathPoint p;
  VekMathVector c1;
  curve->Eval(curve->CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &p, &c1);
  Foot foot(*projection, p, alongDirection_ ? &direction_ : nullptr);
  if (t != a.t && t != b.t) foot.Find(a.w, b.w, t > a.t && t < b.t, w);
  if (order == 0) return {w, 0, 0};
  const double dw = foot.EvalSpeed(w, c1).value_or((b.w - a.w) / (b.t - a.t));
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

#include "VekLedSpline.h"

#include <algorithm>
#include <cmath>

#include "VekFindFoot.h"
#include "VekGetLeastStep.h"
#include "VekMathInterruption.h"
#include "VekMathVector.h"
#include "VekPSpline.h"
#include "VekQuinticMiddle.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

constexpr double kNoPlane = 1e-12;  // squared sine between the derivatives: there is no tangent plane
constexpr double kFoot = 1e-6;      // tolerances: the foot is found when it moves by less
constexpr double kSameRate = 1e-6;  // curves that share their parameter run as fast as each other, but for this
constexpr double kRest = 1e-9;      // of the way: nothing is left to go

}  // namespace

// The foot of the leader's point, from a place near it, and its derivatives.
bool VekLedSpline::Project(double t, Place& place) const {
  const VekSurface& surface = *spline.GetSurface();
  VekMathPoint point;
  VekMathVector along, bend;
  leader.Eval(leader.CreateParam(t), VekCrvEvalCommand::EvalUpToSecondDerivative, &point, &along, &bend);
  constexpr int kMostSteps = 20;
  for (int step = 0; step < kMostSteps; ++step) {
    const VekSurParam at = surface.CreateParam(place.uv[0], place.uv[1]);
    VekMathVector u, v, uu, uv, vv;
    surface.EvalFirstDeriv(at, u, v);
    const double a = u * u, b = u * v, c = v * v, determinant = a * c - b * b;
    if (!(determinant > kNoPlane * a * c)) return false;
    const auto split = [&](const VekMathVector& w, double* out) {  // its part in the tangent plane
      out[0] = ((u * w) * c - (v * w) * b) / determinant, out[1] = ((v * w) * a - (u * w) * b) / determinant;
    };
    const VekMathVector miss = point - surface.EvalPoint(at);
    double move[2];
    split(miss, move);
    for (int k = 0; k < 2; ++k) place.uv[k] += move[k];
    if ((u * move[0] + v * move[1]).Norm() > kFoot * tolerance) continue;
    surface.EvalSecondDeriv(at, uu, uv, vv);
    split(along, place.d1);
    const double* d = place.d1;
    split(bend - uu * (d[0] * d[0]) - uv * (2 * d[0] * d[1]) - vv * (d[1] * d[1]), place.d2);
    return miss.Norm() <= gap;
  }
  return false;
}

std::vector<VekLedSpline::Node> VekLedSpline::Find(bool atHighEnd, double near, double target) const {
  const VekSplineData& data = spline.GetData();
  const int end = atHighEnd ? data.GetNumberOfNodes() - 1 : 0;
  Node last;
  last.param = data.params[end];
  for (int k = 0; k < 2; ++k)
    last.uv[k] = data.points[2 * end + k], last.d1[k] = data.d1[2 * end + k], last.d2[k] = data.d2[2 * end + k];
  const VekCrvParam endParam = spline.CreateParam(last.param);
  const VekMathPoint endPoint = spline.EvalPoint(endParam);
  double t = VekFindFoot(leader, endPoint, near, -HUGE_VAL, HUGE_VAL, spline.GetToleranceObject().MinLength());
  std::vector<Node> nodes;
  if (endPoint.DistanceTo(leader.EvalPoint(leader.CreateParam(t))) > gap || (target - t) * (target - near) <= 0)
    return nodes;
  // Both parameters run in proportion, as they do at the end.
  const VekMathVector slope = leader.EvalFirstDeriv(leader.CreateParam(t));
  double rate = spline.EvalFirstDeriv(endParam) * slope / (slope * slope);  // of the leader's
  if (std::fabs(std::fabs(rate) - 1) < kSameRate) rate = std::copysign(1., rate);
  if (rate == 0 || !std::isfinite(rate) || (rate * (target - t) > 0) != atHighEnd) return nodes;

  const VekSurface& surface = *spline.GetSurface();
  Place foot{{last.uv[0], last.uv[1]}, {}, {}};
  if (!Project(t, foot)) return nodes;
  // The spline may end beside the place that follows from the leader. Its first new part leads it back.
  double beside = surface.EvalPoint(surface.CreateParam(foot.uv[0], foot.uv[1])).DistanceTo(spline.EvalPoint(endParam));
  const double whole = target - t, start = t, origin = last.param;
  const double least = VekGetLeastStep(std::fabs(whole), tolerance / slope.Norm());
  double step = whole / 2;
  while ((target - t) / whole > kRest) {
    VekMathInterruption::Check();
    if (std::fabs(step) > std::fabs(target - t)) step = target - t;
    const auto find = [&](double share, Place& place) {
      const double h = share * step * rate;
      for (int k = 0; k < 2; ++k) place.uv[k] = last.uv[k] + last.d1[k] * h + last.d2[k] * h * h / 2;
      return Project(t + share * step, place);
    };
    Place middle, next;
    bool isGood = find(0.5, middle) && find(1, next);
    Node node;
    if (isGood) {
      node.param = origin + (t + step - start) * rate;
      const double h = node.param - last.param;
      double between[2], turn[2];
      for (int k = 0; k < 2; ++k) {
        node.uv[k] = next.uv[k], node.d1[k] = next.d1[k] / rate, node.d2[k] = next.d2[k] / (rate * rate);
        const VekQuinticMiddle arc(h, last.uv[k], last.d1[k], last.d2[k], node.uv[k], node.d1[k], node.d2[k]);
        between[k] = arc.value, turn[k] = arc.slope - middle.d1[k] / rate;
      }
      const VekSurParam at = surface.CreateParam(middle.uv[0], middle.uv[1]);
      VekMathVector u, v;
      surface.EvalFirstDeriv(at, u, v);
      const double away =
          surface.EvalPoint(at).DistanceTo(surface.EvalPoint(surface.CreateParam(between[0], between[1])));
      isGood = VekGetStray(h, away, (u * turn[0] + v * turn[1]).Norm()) <= tolerance + beside / 2;
    }
    if (isGood) {
      nodes.push_back(node);
      last = node, t += step, step *= 2, beside = 0;
    } else {
      step /= 2;
      if (std::fabs(step) < least) break;
    }
  }
  return nodes;
}

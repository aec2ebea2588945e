#include "VekIntersectionMarch.h"

#include <algorithm>
#include <cmath>

#include "VekGetLeastStep.h"
#include "VekMathInterruption.h"
#include "VekMathPoint.h"
#include "VekMathSmallLinear.h"
#include "VekQuinticMiddle.h"
#include "VekSmoothEdge.h"
#include "VekSurface.h"

namespace {

constexpr double kOnBoth = 1e-6;  // tolerances: a point that misses the surfaces by less is on both
constexpr double kRest = 1e-9;    // of the way: nothing is left to go

VekMathVector ToVector(const double* v) { return {v[0], v[1], v[2]}; }

}  // namespace

// Moves the four parameters until both surfaces have the same point in the plane through `point` across `along`.
bool VekIntersectionMarch::Converge(Node& node, const double point[3], const double along[3]) const {
  for (int step = 0; step < 12; ++step) {
    VekMathPoint p[2];
    VekMathVector u[2], v[2];
    for (int k = 0; k < 2; ++k) {
      const VekSurParam place = surfaces[k]->CreateParam(node.uv[2 * k], node.uv[2 * k + 1]);
      surfaces[k]->EvalPoint(place, p[k]);
      surfaces[k]->EvalFirstDeriv(place, u[k], v[k]);
    }
    double matrix[16], right[4];
    for (int c = 0; c < 3; ++c) {
      const double row[] = {u[0][c], v[0][c], -u[1][c], -v[1][c]};
      std::copy(row, row + 4, matrix + 4 * c);
      right[c] = p[1][c] - p[0][c];
    }
    const VekMathVector normal = ToVector(along);
    const double row[] = {u[0] * normal, v[0] * normal, 0, 0};
    std::copy(row, row + 4, matrix + 12);
    right[3] = (VekMathPoint(point[0], point[1], point[2]) - p[0]) * normal;
    const double miss = p[0].DistanceTo(p[1]) + std::fabs(right[3]);
    VekMathSmallLu lu;
    double move[4];
    if (!lu.Factor(4, matrix)) return false;
    lu.Solve(right, move);
    for (int k = 0; k < 4; ++k) node.uv[k] += move[k];
    if (miss < kOnBoth * tolerance) return true;
  }
  return false;
}

// The derivatives of all four parameters along the common curve, run at that speed on the side of `along`.
bool VekIntersectionMarch::Derive(Node& node, const double along[3], double speed) const {
  VekMathVector u[2], v[2], uu[2], uv[2], vv[2], normal[2];
  for (int k = 0; k < 2; ++k) {
    const VekSurParam place = surfaces[k]->CreateParam(node.uv[2 * k], node.uv[2 * k + 1]);
    surfaces[k]->EvalFirstDeriv(place, u[k], v[k]);
    surfaces[k]->EvalSecondDeriv(place, uu[k], uv[k], vv[k]);
    normal[k] = u[k] ^ v[k];
    if (!(normal[k].Norm() > 0)) return false;
    normal[k] = normal[k] * (1 / normal[k].Norm());
  }
  VekMathVector tangent = normal[0] ^ normal[1];
  const double sine = tangent.Norm();
  if (sine < VekTangentSine) return false;
  tangent = tangent * ((tangent * ToVector(along) < 0 ? -speed : speed) / sine);
  // A vector in a tangent plane as a combination of the two derivatives there.
  const auto split = [&](int k, const VekMathVector& w, double* out) {
    const double a = u[k] * u[k], b = u[k] * v[k], c = v[k] * v[k], det = a * c - b * b;
    out[0] = ((u[k] * w) * c - (v[k] * w) * b) / det, out[1] = ((v[k] * w) * a - (u[k] * w) * b) / det;
  };
  VekMathVector bend[2];
  for (int k = 0; k < 2; ++k) {
    double* d = node.d1 + 2 * k;
    split(k, tangent, d);
    bend[k] = uu[k] * (d[0] * d[0]) + uv[k] * (2 * d[0] * d[1]) + vv[k] * (d[1] * d[1]);
  }
  // The second derivative in space: its part along each normal is known, and it has none along the tangent.
  const double cosine = normal[0] * normal[1], p = bend[0] * normal[0], q = bend[1] * normal[1];
  const double square = 1 - cosine * cosine;
  const VekMathVector second = normal[0] * ((p - cosine * q) / square) + normal[1] * ((q - cosine * p) / square);
  for (int k = 0; k < 2; ++k) split(k, second - bend[k], node.d2 + 2 * k);
  return true;
}

// How far apart the two splines are between neighbouring nodes.
double VekIntersectionMarch::MeasureGap(const Node& a, const Node& b) const {
  const double h = b.param - a.param;
  VekMathPoint at[2];
  VekMathVector slopes[2];
  for (int side = 0; side < 2; ++side) {
    const auto getMiddle = [&](int k) {
      return VekQuinticMiddle(h, a.uv[k], a.d1[k], a.d2[k], b.uv[k], b.d1[k], b.d2[k]);
    };
    const auto u = getMiddle(2 * side), v = getMiddle(2 * side + 1);
    const VekSurParam param = surfaces[side]->CreateParam(u.value, v.value);
    VekMathVector su, sv;
    surfaces[side]->EvalFirstDeriv(param, su, sv);
    at[side] = surfaces[side]->EvalPoint(param), slopes[side] = su * u.slope + sv * v.slope;
  }
  return VekGetStray(h, at[0].DistanceTo(at[1]), (slopes[0] - slopes[1]).Norm());
}

std::vector<VekIntersectionMarch::Node> VekIntersectionMarch::Run(const Node& start, double sign, double length) const {
  std::vector<Node> nodes;
  Node last = start;
  VekMathVector u, v;
  surfaces[0]->EvalFirstDeriv(surfaces[0]->CreateParam(start.uv[0], start.uv[1]), u, v);
  VekMathVector tangent = u * start.d1[0] + v * start.d1[1];
  const double speed = tangent.Norm();
  if (!(speed > 0)) return nodes;
  double done = 0, step = length;
  const double least = VekGetLeastStep(length, tolerance);
  while (length - done > kRest * length) {
    VekMathInterruption::Check();
    step = std::min(step, length - done);
    const VekMathVector along = tangent * (sign / speed);
    const VekMathPoint here = surfaces[0]->EvalPoint(surfaces[0]->CreateParam(last.uv[0], last.uv[1]));
    const VekMathPoint target = here + along * step;
    const double point[] = {target[0], target[1], target[2]}, direction[] = {along[0], along[1], along[2]};
    const double forwards[] = {tangent[0], tangent[1], tangent[2]};
    Node next = last;
    const double h = sign * step / speed;
    for (int k = 0; k < 4; ++k) next.uv[k] += last.d1[k] * h + last.d2[k] * h * h / 2;
    bool isGood = Converge(next, point, direction) && Derive(next, forwards, speed);
    if (isGood) {  // the parameter follows the length of the way: the chord, and what its ends' slopes add to it
      const VekMathPoint there = surfaces[0]->EvalPoint(surfaces[0]->CreateParam(next.uv[0], next.uv[1]));
      surfaces[0]->EvalFirstDeriv(surfaces[0]->CreateParam(next.uv[0], next.uv[1]), u, v);
      const VekMathVector slope = u * next.d1[0] + v * next.d1[1];
      const double chord = here.DistanceTo(there), turn = (slope - tangent).Norm() / speed;
      next.param = last.param + sign * chord * (1 + turn * turn / 24) / speed;
      // The rest of a short way can be so small that rounding leaves the point where it is.
      isGood = chord > 0.5 * step && turn < 0.5 && MeasureGap(last, next) <= tolerance;
      if (isGood) {
        nodes.push_back(next);
        last = next, tangent = slope, done += chord;
        step *= 2;
        continue;
      }
    }
    step /= 2;
    if (step < least) break;
  }
  return nodes;
}

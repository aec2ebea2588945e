/*
 * Solves for the places where two parametric surfaces meet, as three coordinate differences in the
 * four unknowns (u1, v1, u2, v2). Where the normals differ enough, the curve has one tangent.
 * Where they agree, both surfaces are written as heights over their common tangent plane, and the
 * directions in which the difference of these heights vanishes to second or third order are the
 * tangents of the branches. The same height difference tells touching from crossing and gives the
 * curvature of branches at a saddle. Asking for tangents also sets the classification, which
 * describes the latest such call.
 */
#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

#include "VekBasicTypes.h"
#include "VekBisect.h"
#include "VekGivenArray.h"
#include "VekMathConstants.h"
#include "VekMathCurvature.h"
#include "VekMathFunctionXY.h"
#include "VekMathIntervalND.h"
#include "VekMathJets.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekMathSystemSpecialPoints.h"
#include "VekMathSystemSpecialPointsConeApex.h"
#include "VekMathVector.h"
#include "VekMathVector2D.h"
#include "VekOzmnull.h"
#include "VekPassedPatches.h"
#include "VekStepArc.h"
#include "VekTolerance.h"

namespace {

// Below this sine between the normals the direction of the intersection is made of rounding errors of its points.
constexpr double kSingularSine = 1e-4;
// Ten times the default singular sine, so the neighbourhood is noticed before the singular place
// itself. SetAngularTolForIsSingular does not move this bound.
constexpr double kNearSingularSine = 1e-3;
// A normal shorter than this part of the product of its tangents' squares has lost all digits.
constexpr double kLostNormal = 1e-10;

// Curvatures of located contacts are exact to about this part of the larger one.
constexpr double kAgree = 1e-4;

// Point and first derivatives of one surface.
struct Tangents {
  VekMathVector u, v;
  VekMathVector GetNormal() const {  // of unit length, or null
    VekMathVector n = u ^ v;
    // Compared with the larger square and not the product of lengths, so that a nearly vanished
    // tangent counts as a lost normal too. Callers recognize the loss by a null vector.
    const double length = n.Norm(), scale = std::max(u.SquareNorm(), v.SquareNorm());
    return length > kLostNormal * scale ? n * (1 / length) : VekMathVector(0, 0, 0);
  }
};

Tangents EvalTangentsOf(const VekMathFunctionXY* const xyz[3], const double* uv) {
  // A jet of first order holds nine numbers: the place, the derivative by u, then the one by v.
  double jet[9];
  VekMathJet::Of(xyz, uv[0], uv[1], 1, jet);
  return {VekMathVector(jet + 3), VekMathVector(jet + 6)};
}

// (a, b) with a u + b v = w as far as the plane of u and v allows. False where they don't span one.
bool Solve2D(const Tangents& t, const VekMathVector& w, double ab[2]) {
  // With u = (2, 0, 0), v = (0, 1, 0) and w = (3, 4, 5), n is (0, 0, 2) and its square 4, which
  // gives a = 6 / 4 = 1.5 and b = 16 / 4 = 4. The 5 along the normal drops out. The result is left
  // alone when the tangents span no plane.
  const VekMathVector n = t.u ^ t.v;
  const double square = n.SquareNorm(), scale = std::max(t.u.SquareNorm(), t.v.SquareNorm());
  if (!(square > kLostNormal * kLostNormal * scale * scale)) return false;
  ab[0] = ((w ^ t.v) * n) / square;
  ab[1] = ((t.u ^ w) * n) / square;
  return true;
}

}  // namespace

// A tolerance epsSol that is not positive falls back to the general one. Tolerances are kept
// squared, since the tests compare squared distances. The functions are kept as pointers and must
// outlive this object.
VekFunctionIntersectionSurSur::VekFunctionIntersectionSurSur(VekSoftwareConfiguration* configuration,
                                                             const VekMathFunctionXY* const first[3],
                                                             const VekMathFunctionXY* const second[3],
                                                             double equalPoints, double epsSol,
                                                             const VekTolerance& tolerance)
    : VekMathImplicitSystem(configuration, 4, tolerance),
      squareEpsSol_(epsSol > 0 ? epsSol * epsSol : tolerance.SquareEpsg()),
      squareEqualPoints_(equalPoints * equalPoints),
      singularSine_(kSingularSine) {
  std::copy_n(VekGivenArray(first), 3, equations_[0]);
  std::copy_n(VekGivenArray(second), 3, equations_[1]);
}

void VekFunctionIntersectionSurSur::Eval(const double* x, double* f) {
  double p[3], q[3];
  VekMathJet::Of(equations_[0], x[0], x[1], 0, p);
  VekMathJet::Of(equations_[1], x[2], x[3], 0, q);
  for (int i = 0; i < 3; ++i) f[i] = p[i] - q[i];
}

void VekFunctionIntersectionSurSur::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  double p[9], q[9];
  VekMathJet::Of(equations_[0], x[0], x[1], 1, p);
  VekMathJet::Of(equations_[1], x[2], x[3], 1, q);
  for (int i = 0; i < 3; ++i) {
    f[i] = p[i] - q[i];
    // GetRounding needs the largest coordinate met so far, and only this overload collects it,
    // with or without J. One surface is enough, since on the curve both are at nearly the same
    // place.
    farthest_ = std::max(farthest_, std::fabs(p[i]));
    if (!J) continue;
    // The residual is first minus second, so the columns of the second surface are negative.
    J->SetCoef(i, 0, p[3 + i]), J->SetCoef(i, 1, p[6 + i]), J->SetCoef(i, 2, -q[3 + i]), J->SetCoef(i, 3, -q[6 + i]);
  }
}

void VekFunctionIntersectionSurSur::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  double f[3];
  Eval(x, f, J);
}

void VekFunctionIntersectionSurSur::EvalHessian(const double* x, double* H) {
  // Three symmetric matrices of 4 by 4, one for each coordinate. No term holds parameters of both
  // surfaces, so the blocks that mix them stay 0.
  std::fill(H, H + 48, 0.);
  for (int i = 0; i < 3; ++i, H += 16) {
    double uu, uv, vv;
    equations_[0][i]->Eval(x[0], x[1], VekEvalSecond, nullptr, nullptr, nullptr, &uu, &uv, &vv);
    H[0] = uu, H[1] = H[4] = uv, H[5] = vv;
    equations_[1][i]->Eval(x[2], x[3], VekEvalSecond, nullptr, nullptr, nullptr, &uu, &uv, &vv);
    H[10] = -uu, H[11] = H[14] = -uv, H[15] = -vv;
  }
}

bool VekFunctionIntersectionSurSur::IsNull(const double* x, double& norm) {
  double f[3];
  Eval(x, f);
  return IsNull(x, f, norm, nullptr);
}

bool VekFunctionIntersectionSurSur::IsNull(const double*, const double* f, double& norm, const VekMathNxNFullMatrix*) {
  norm = f[0] * f[0] + f[1] * f[1] + f[2] * f[2];
  // Below the smallest length the norm is reported as exactly 0, so that leftover rounding does
  // not look like an error still to be reduced. Between that and the solution tolerance the true
  // square is returned.
  if (norm <= tolerance_->SquareMinLength()) {
    norm = 0;
    return true;
  }
  return norm <= squareEpsSol_;
}

double VekFunctionIntersectionSurSur::GetRounding() const {
  constexpr double kOperations = 8;  // of each coordinate, on both surfaces
  // For coordinates up to 1000 this is about 1.8e-12. Before the first evaluation with derivatives
  // it rests only on the starting value of farthest_.
  return kOperations * DBL_EPSILON * farthest_;
}

bool VekFunctionIntersectionSurSur::EqualPoints(const double* x, const double* y) {
  // Places must agree in the parameters, too: the two sides of a seam are two places.
  double places[2][3], others[2][3], square = 0;
  for (int side = 0; side < 2; ++side) {
    VekMathJet::Of(equations_[side], x[2 * side], x[2 * side + 1], 0, places[side]);
    VekMathJet::Of(equations_[side], y[2 * side], y[2 * side + 1], 0, others[side]);
  }
  // Each solution has a slightly different point on either surface, so the middles of the two are
  // compared. The sum of both differences is twice the distance, hence the quarter on the square.
  for (int i = 0; i < 3; ++i) {
    const double middle = places[0][i] - others[0][i] + (places[1][i] - others[1][i]);
    square += 0.25 * middle * middle;
  }
  if (square > squareEqualPoints_) return false;
  // A step between two close places of one branch is as long as its image; across a seam it is much longer. Half way,
  // a surface with even folds may come back there.
  constexpr double kShare = 0.4713;
  for (int side = 0; side < 2; ++side) {
    // On a closed tube, u = 0 and the full period give one place, but a point 0.4713 of the way
    // between them lies across the tube, and the two count as different. The limit is twice the
    // distance allowed for equal points.
    double between[3], away = 0;
    VekMathJet::Of(equations_[side], std::lerp(x[2 * side], y[2 * side], kShare),
                   std::lerp(x[2 * side + 1], y[2 * side + 1], kShare), 0, between);
    for (int i = 0; i < 3; ++i) away += (between[i] - places[side][i]) * (between[i] - places[side][i]);
    if (away > 4 * squareEqualPoints_) return false;
  }
  return true;
}

// The direction of the edge of a cusp, where a surface has no normal. Null at a pole, where the surface does not bend
// away. Where control points are one, it leaves the edge with a derivative as high as they are many: three are seen
// from here, more from farther off.
VekMathVector VekFunctionIntersectionSurSur::EvalCuspEdge(int side, const double* x) const {
  const VekMathFunctionXY* const* const xyz = equations_[side];
  const double* const uv = x + 2 * side;
  const Tangents t = EvalTangentsOf(xyz, uv);
  // The longer tangent is taken as the edge. If both vanish, no direction can be told and the
  // result is null.
  const bool isU = t.u.SquareNorm() > t.v.SquareNorm();
  const VekMathVector edge = isU ? t.u : t.v;
  const double square = edge.SquareNorm(), speed = std::sqrt(square);
  if (!(square > 0)) return VekMathVector(0, 0, 0);
  // The step along which the surface has no speed, and how the surface bends along it.
  const double along = -((isU ? t.v : t.u) * edge) / square, step[2] = {isU ? along : 1, isU ? 1 : along};
  VekMathVector bend, twist;
  for (int i = 0; i < 3; ++i) {
    double uu, uv2, vv, uuu, uuv, uvv, vvv;
    xyz[i]->Eval(uv[0], uv[1], VekEvalSecond, nullptr, nullptr, nullptr, &uu, &uv2, &vv);
    xyz[i]->EvalAllThirdDerivs(uv[0], uv[1], uuu, uuv, uvv, vvv);
    // Second and third derivatives along the step of no speed. If either is noticeable the surface
    // leaves the edge there, which makes it a cusp and not a pole.
    bend[i] = step[0] * step[0] * uu + 2 * step[0] * step[1] * uv2 + step[1] * step[1] * vv;
    twist[i] = step[0] * step[0] * (step[0] * uuu + 3 * step[1] * uuv) +
               step[1] * step[1] * (3 * step[0] * uvv + step[1] * vvv);
  }
  constexpr double kLeastBend = 1e-9;  // a curvature
  const double scale = tolerance_->Scale();
  if (bend.Norm() * scale > kLeastBend * square || twist.Norm() * scale * scale > kLeastBend * square * speed)
    return edge / speed;
  if (!domain_) return VekMathVector(0, 0, 0);
  constexpr double kFar = 0.3;  // of the way to the farther end
  // Walks in the parameter in which the surface stands still, toward the farther end of its range.
  // In a range from 0 to 10, a place at 2 is compared with 2 + 0.3 * 8 = 4.4. If that is the same
  // point in space, the surface has shrunk to a pole.
  const int k = isU ? 1 : 0;
  const VekMathInterval range = domain_->GetInterval(2 * side + k);
  double here[3], there[3], far[2] = {uv[0], uv[1]}, away = 0;
  far[k] = std::lerp(uv[k], uv[k] < range.Middle() ? range.GetMax() : range.GetMin(), kFar);
  VekMathJet::Of(xyz, uv[0], uv[1], 0, here), VekMathJet::Of(xyz, far[0], far[1], 0, there);
  for (int i = 0; i < 3; ++i) away += (there[i] - here[i]) * (there[i] - here[i]);
  return away > squareEqualPoints_ ? edge / speed : VekMathVector(0, 0, 0);
}

double VekFunctionIntersectionSurSur::ComputeSine(const double* x, double* cosine) const {
  const VekMathVector n1 = EvalTangentsOf(equations_[0], x).GetNormal();
  const VekMathVector n2 = EvalTangentsOf(equations_[1], x + 2).GetNormal();
  // The cosine is 0 where a normal is lost, because that normal is then null.
  if (cosine) *cosine = n1 * n2;
  // On its edge a cusp has one direction left. Where that crosses the other surface the curve is regular.
  if (n1.SquareNorm() == 0) return std::fabs(EvalCuspEdge(0, x) * n2);
  // The product of the edge with the other normal is the sine of the angle between the edge and
  // the other tangent plane. With both normals lost, the branch above has already returned 0,
  // which counts as singular.
  if (n2.SquareNorm() == 0) return std::fabs(EvalCuspEdge(1, x) * n1);
  return (n1 ^ n2).Norm();
}

int VekFunctionIntersectionSurSur::IsSingularPoint(const double* x) { return ComputeSine(x) <= singularSine_; }
int VekFunctionIntersectionSurSur::IsSingularPoint(const VekMathVector& n1, const VekMathVector& n2) const {
  constexpr double kLeastSquare = 1e-20;
  const double squares[2] = {n1.SquareNorm(), n2.SquareNorm()};
  // Takes normals of any length: the sine is compared through squares, which saves the roots. Too
  // short a normal counts as singular, since its direction means nothing.
  return squares[0] < kLeastSquare || squares[1] < kLeastSquare ||
         (n1 ^ n2).SquareNorm() <= singularSine_ * singularSine_ * squares[0] * squares[1];
}
int VekFunctionIntersectionSurSur::IsInSingularNeighbourhood(const double* x) {
  return ComputeSine(x) <= kNearSingularSine;
}

void VekFunctionIntersectionSurSur::SetAngularTolForIsSingular(double sine) {
  // Zero or a negative value leaves the present limit in force.
  if (sine > 0) singularSine_ = sine;
}

void VekFunctionIntersectionSurSur::GetEquations(const VekMathFunctionXY* equations[6]) const {
  for (int i = 0; i < 6; ++i) equations[i] = equations_[i / 3][i % 3];
}

void VekFunctionIntersectionSurSur::BuildSingularSystem(VekIntSurSurSingularSystemType type, const double* value,
                                                        const double* axis) {
  // A cone apex can't be set up without its value and its axis; then the system set before stays
  // as it was.
  if (type == ConeApex && !(value && axis)) {
    VekOzmnull();
    return;
  }
  // The cast gives both branches of the choice one type, without which it would not compile.
  SetSingularSystem(type == ConeApex
                        ? static_cast<VekMathSystem*>(new VekMathSystemSpecialPointsConeApex(
                              configuration_, *tolerance_, equations_[0], equations_[1], *value, axis))
                        : new VekMathSystemSpecialPoints(configuration_, *tolerance_, equations_[0], equations_[1]));
}

VekMathDiagnostic VekFunctionIntersectionSurSur::EvalTangents(const double* x, int& n, double* tangents,
                                                              int forceSingular) {
  n = 1;
  classification_ = Regular;
  // The single tangent is tried first, unless the caller forces the other way. If it can't be
  // found although the place looks regular, the contact analysis takes over. That can write up to
  // three tangents of four numbers, so the array needs room for twelve.
  if (!forceSingular && !IsSingularPoint(x) && EvalTangent(x, tangents) == VekMathOK) return VekMathOK;
  return EvalSingularTangents(x, tangents, n);
}

// --- Where the surfaces touch

bool VekFunctionIntersectionSurSur::ValidateNextPoint(const double* x1, const double* x2, const double* T1,
                                                      const double* T2) {
  if (!patches_) return true;
  const VekStepArc arc(x1, x2, T1, T2);
  for (const auto& patch : patches_->Find(1, arc)) {
    double x[4], jets[2][9], closed[16], step[4] = {}, gap = 0;
    for (int k = 0; k < 4; ++k) x[k] = arc(k, patch.middle);
    for (const int side : {0, 1}) VekMathJet::Of(equations_[side], x[2 * side], x[2 * side + 1], 1, jets[side]);
    // Sets up one Newton step that closes the gap at the middle of the patch. Three rows make the
    // places meet; the fourth holds the step at right angles to the chord, so that it measures how
    // far the curve lies beside the arc and not a shift along it.
    for (int i = 0; i < 3; ++i) {
      step[i] = jets[1][i] - jets[0][i], gap += step[i] * step[i];
      closed[4 * i] = jets[0][3 + i], closed[4 * i + 1] = jets[0][6 + i];
      closed[4 * i + 2] = -jets[1][3 + i], closed[4 * i + 3] = -jets[1][6 + i];
    }
    if (gap <= squareEqualPoints_) continue;  // arcs find that
    std::copy_n(arc.chord, 4, closed + 12);
    VekMathSmallLu lu;
    constexpr double kLostRank = 1e-6, kMost = 30, kMostOfPatch = 0.05;  // the second in resolutions
    // A nearly dependent matrix means the surfaces are close to tangent there, and the arc can't
    // be trusted to stay on its branch.
    if (!lu.Factor(4, closed) || lu.PivotRatio() <= kLostRank) return false;
    lu.Solve(step, step);
    // Parameter steps are turned into lengths in space on each surface, and the larger of the two
    // counts.
    double way = 0, length = 0;
    for (const int side : {0, 1}) {
      const double* const d = jets[side] + 3;
      const auto measure = [&](const double* s) {
        return std::hypot(d[0] * s[0] + d[3] * s[1], d[1] * s[0] + d[4] * s[1], d[2] * s[0] + d[5] * s[1]);
      };
      way = std::max(way, measure(step + 2 * side)), length = std::max(length, measure(arc.chord + 2 * side));
    }
    // With equal points at 0.001, a patch length of 0.5 and a chord of length 1, the limits are
    // 0.03 and 0.025, so the curve may lie at most 0.025 beside the arc.
    if (way > std::min(kMost * std::sqrt(squareEqualPoints_), kMostOfPatch * patch.length * length)) return false;
  }
  return true;
}

// Both surfaces as heights over their common tangent plane, along one direction of it: h(s) = h2 s^2 / 2 + h3 s^3 / 6.
struct VekFunctionIntersectionSurSur::Contact {
  VekMathVector e1, e2, normal;
  struct Side {
    Tangents first;
    double second[3][3], third[4][3];
  } sides[2];

  // Gathers derivatives up to third order and the common frame. It fails where either surface has
  // no normal, and then the frame is not set and must not be used.
  bool Fill(const VekMathFunctionXY* const equations[2][3], const double* x) {
    VekMathVector normals[2];
    for (int k = 0; k < 2; ++k) {
      Side& s = sides[k];
      const double u = x[2 * k], v = x[2 * k + 1];
      s.first = EvalTangentsOf(equations[k], x + 2 * k);
      for (int i = 0; i < 3; ++i) {
        equations[k][i]->Eval(u, v, VekEvalSecond, nullptr, nullptr, nullptr, &s.second[0][i], &s.second[1][i],
                              &s.second[2][i]);
        equations[k][i]->EvalAllThirdDerivs(u, v, s.third[0][i], s.third[1][i], s.third[2][i], s.third[3][i]);
      }
      normals[k] = s.first.GetNormal();
      if (normals[k].SquareNorm() == 0) return false;
    }
    // The second normal is first turned to the side of the first, otherwise opposite normals would
    // cancel. Heights of both surfaces are measured along this one normal, so they can be
    // subtracted.
    normal = normals[0] + normals[1] * (normals[0] * normals[1] < 0 ? -1 : 1);
    normal.Normalize();
    e1 = sides[0].first.u - normal * (sides[0].first.u * normal);
    e1.Normalize();
    e2 = normal ^ e1;
    return true;
  }

  VekMathVector GetDirection(double a, double b) const { return e1 * a + e2 * b; }

  void EvalHeights(int side, const VekMathVector& d, double& h2, double& h3) const {
    const Side& s = sides[side];
    double w[2], w2[2];
    h2 = h3 = 0;
    // Without a solution the heights stay 0.
    if (!Solve2D(s.first, d, w)) return;
    const auto second = [&](const double* p, const double* q) {
      VekMathVector r(0, 0, 0);
      for (int i = 0; i < 3; ++i)
        r[i] =
            s.second[0][i] * p[0] * q[0] + s.second[1][i] * (p[0] * q[1] + p[1] * q[0]) + s.second[2][i] * p[1] * q[1];
      return r;
    };
    const VekMathVector bend = second(w, w);
    h2 = bend * normal;
    // Following the direction with constant parameter speed would drift sideways. The parameters
    // get the second derivative w2 that cancels this drift, and its product with the bend adds the
    // second term of h3. A sphere of radius 2 gives an h2 of size 1/2 and an h3 of 0 in each
    // direction.
    if (!Solve2D(s.first, bend * -1., w2)) return;  // what keeps the way over the plane straight
    VekMathVector twist(0, 0, 0);
    for (int i = 0; i < 3; ++i)
      twist[i] = w[0] * w[0] * (s.third[0][i] * w[0] + 3 * s.third[1][i] * w[1]) +
                 w[1] * w[1] * (3 * s.third[2][i] * w[0] + s.third[3][i] * w[1]);
    h3 = twist * normal + 3 * (second(w, w2) * normal);
  }
};

VekMathDiagnostic VekFunctionIntersectionSurSur::EvalSingularTangents(const double* x, double* tangents, int& n) {
  // Set beforehand, so that a place without normals returns no tangents and no class.
  n = 0;
  classification_ = Unclassified;
  return EvalContactTangents(x, tangents, n);
}

// How the height of the first surface over the second one changes around a place where they have a common normal, by
// the derivatives along four directions: these give the forms of second and third order.
struct VekFunctionIntersectionSurSur::Parting {
  static constexpr double kHalf = 0.70710678118654752440;
  double h2[4], h3[4], bend = 0, twist = 0;
  double mean, spread, phase;  // the second derivatives reach from mean - spread to mean + spread, which lies at phase
  double flat;                 // smaller ones are none

  Parting(const Contact& contact, const VekTolerance& tolerance) {
    static constexpr double directions[4][2] = {{1, 0}, {0, 1}, {kHalf, kHalf}, {kHalf, -kHalf}};
    // Four directions are enough: the axes give the pure terms of the forms, the two diagonals the
    // mixed ones.
    for (int i = 0; i < 4; ++i) {
      const VekMathVector d = contact.GetDirection(directions[i][0], directions[i][1]);
      double a2, a3, b2, b3;
      contact.EvalHeights(0, d, a2, a3), contact.EvalHeights(1, d, b2, b3);
      h2[i] = a2 - b2, h3[i] = a3 - b3;
      bend = std::max({bend, std::fabs(a2), std::fabs(b2)}), twist = std::max({twist, std::fabs(a3), std::fabs(b3)});
    }
    // What counts as no difference grows with the bends of the surfaces themselves, since
    // subtracting large, nearly equal curvatures leaves their errors. The second bound holds where
    // both are flat.
    flat = std::max(kAgree * bend, tolerance.AngleEpsilon() / tolerance.Scale() * 1e-3);
    // Along the diagonals the form is (A + C) / 2 plus or minus B, so half their difference is B.
    // A height difference of a^2 - b^2 has A = 2, C = -2 and B = 0, hence mean 0, spread 2 and
    // phase 0.
    const double A = h2[0], C = h2[1], B = 0.5 * (h2[2] - h2[3]);  // A a^2 + 2 B a b + C b^2
    mean = 0.5 * (A + C), spread = std::hypot(0.5 * (A - C), B), phase = 0.5 * std::atan2(B, 0.5 * (A - C));
  }
};

VekFunctionIntersectionSurSur::VekSurSurMeeting VekFunctionIntersectionSurSur::JudgeMeeting(const double* x,
                                                                                            const double* beside) {
  Contact contact;
  double f[3];
  constexpr double kOneNormal = 0.01;  // a sine; beside an apex there is none
  // The gap belongs to x, but the derivatives may be taken beside it, where x itself has no usable
  // normal.
  if (!beside) beside = x;
  if (!contact.Fill(equations_, beside) || ComputeSine(beside) > kOneNormal) return Apart;
  Eval(x, f);
  const Parting parting(contact, *tolerance_);
  // The signed height of the first surface over the second, and the two extreme bends of that
  // height.
  const double gap = contact.normal * VekMathVector(f[0], f[1], f[2]),
               bends[2] = {parting.mean - parting.spread, parting.mean + parting.spread};
  const double least = std::max(parting.flat, kAgree * (std::fabs(parting.mean) + parting.spread));
  bool isBeside = false;
  // Along a direction the height is gap + bend * s^2 / 2. It returns to 0 only if the two signs
  // differ, at s^2 = -2 gap / bend, and this must be farther off than equal points are. A gap of
  // 0.0001 and a bend of -2 give s = 0.01.
  for (const double bend : bends)  // they cross where the gap is closed again
    isBeside |= gap * bend < 0 && std::fabs(bend) > least && 2 * std::fabs(gap / bend) > squareEqualPoints_;
  if (isBeside) return CrossingBeside;
  // Bends of both signs make a saddle, whose zero lines are two crossing branches. This is asked
  // after the test above, because a saddle with an open gap has its crossing beside the place.
  if (bends[0] < -least && bends[1] > least) return CrossingHere;
  return gap * gap <= squareEqualPoints_ ? Touching : Apart;
}

double VekFunctionIntersectionSurSur::MeasureToCrossing(const double* x, const double* beside) {
  Contact contact;
  double f[3];
  if (!contact.Fill(equations_, beside ? beside : x)) return 0;
  Eval(x, f);
  const Parting parting(contact, *tolerance_);
  // Takes the stronger of the two extreme bends, along which a crossing would be nearest. If that
  // bend opens the gap further, the result is 0, even where the weaker one would close it.
  const double gap = contact.normal * VekMathVector(f[0], f[1], f[2]),
               bend = parting.mean < 0 ? parting.mean - parting.spread : parting.mean + parting.spread;
  return gap * bend < 0 && std::fabs(bend) > parting.flat ? std::sqrt(-2 * gap / bend) : 0;
}

double VekFunctionIntersectionSurSur::EvalRidge(const double* x, double* tangent) {
  Contact contact;
  if (!contact.Fill(equations_, x)) return 0;
  const Parting parting(contact, *tolerance_);
  constexpr double kFarLess = 0.05;
  // A ridge bends strongly across and hardly along. With mean 1 and spread 0.98 these are 1.98 and
  // 0.02, and 0.02 is below 0.05 * 1.98 = 0.099, so it is one.
  const double across = std::fabs(parting.mean) + parting.spread,
               along = std::fabs(std::fabs(parting.mean) - parting.spread);
  if (across <= parting.flat || along > kFarLess * across) return 0;
  // The phase belongs to the larger second derivative. With a positive mean that is the bend
  // across, so the ridge runs a quarter turn away.
  const double angle = parting.mean > 0 ? parting.phase + VekPIBY2 : parting.phase;
  return Compute4DTangentFrom3DTangent(contact.GetDirection(std::cos(angle), std::sin(angle)), x, tangent) ? along : 0;
}

// The angles at which mean + spread * cos(2 (angle - phase)) vanishes, none to two over half a turn. Where it only
// comes down to zero, there is one.
static std::vector<double> FindZeros(double mean, double spread, double phase) {
  // Near equality the two zeros merge, and rounding would decide between none and two. This is
  // therefore asked before the other cases.
  if (std::fabs(std::fabs(mean) - spread) <= kAgree * (std::fabs(mean) + spread))
    return {mean > 0 ? phase + VekPIBY2 : phase};
  if (spread < std::fabs(mean)) return {};
  // The zeros lie evenly to both sides of the phase. With mean 0, spread 2 and phase 0 they are at
  // plus and minus 45 degrees.
  const double half = 0.5 * std::acos(std::clamp(-mean / spread, -1., 1.));
  return {phase + half, phase - half};
}

static constexpr double kCube = 0.35355339059327376220;  // of the sine of 45 degrees

// The same for a form of third order in the sine and cosine of the angle: one to three. Those at which it keeps its
// sign may be left out.
template <class Form>
static std::vector<double> FindZerosOfThirdOrder(const Form& form, bool onlyChanges) {
  // It is odd, so it changes its sign over half a turn. Without that zero, a form of second order remains.
  constexpr double kStart = 1e-3;
  // The form has opposite signs at both ends of the half turn, so bisection must meet a change of
  // sign. The small offset at the start is also the lower end of the range for the results.
  const double atStart = form(kStart),
               zero = VekBisect(kStart, kStart + VekPI, [&](double angle) { return atStart * form(angle) > 0; }).inside;
  // Measured from the zero, the form is sin * (c0 cos^2 + c1 cos sin + c2 sin^2). Its values at
  // plus and minus 45 and at 90 degrees give these three coefficients.
  const double plus = form(zero + 0.5 * VekPIBY2) / kCube, minus = form(zero - 0.5 * VekPIBY2) / kCube,
               c2 = form(zero + VekPIBY2), c1 = 0.5 * (plus + minus), c0 = 0.5 * (plus - minus) - c2;
  std::vector<double> zeros{zero};
  constexpr double kOneDirection = 0.01;
  const double half = 0.5 * (c0 - c2);
  const std::vector<double> others =
      FindZeros(0.5 * (c0 + c2), std::hypot(half, 0.5 * c1), 0.5 * std::atan2(0.5 * c1, half));
  // A direction found again within 0.01 of the first zero is dropped. A single remaining zero is a
  // double one, where the form keeps its sign, so it goes too when only changes are wanted.
  for (const double angle : others)
    if (std::fabs(std::sin(angle)) > kOneDirection && !(onlyChanges && others.size() == 1))
      zeros.push_back(zero + angle - std::floor((zero + angle - kStart) / VekPI) * VekPI);
  // Brings the angles, all within one half turn, into rising order.
  std::sort(zeros.begin(), zeros.end());
  return zeros;
}

VekMathDiagnostic VekFunctionIntersectionSurSur::EvalContactTangents(const double* x, double* tangents, int& n) {
  // Finds the tangents at a contact by the lowest order in which the surfaces differ. It adds to n
  // and does not reset it, so callers must pass 0. The array needs room for three tangents of four
  // numbers.
  Contact contact;
  if (!contact.Fill(equations_, x)) return VekMathNullVector;
  const Parting parting(contact, *tolerance_);
  std::vector<double> found;
  if (std::fabs(parting.mean) + parting.spread > parting.flat) {
    // Second derivatives of one sign: the surfaces touch in a point alone.
    found = FindZeros(parting.mean, parting.spread, parting.phase);
    static constexpr int kinds[] = {Isolated, OneTangent, TwoTangents};
    classification_ = kinds[found.size()];
  } else {
    // a^3, a^2 b, a b^2, b^3
    const double c0 = parting.h3[0], c3 = parting.h3[1], plus = parting.h3[2] / kCube, minus = parting.h3[3] / kCube;
    const double c1 = 0.5 * (plus - minus) - c3, c2 = 0.5 * (plus + minus) - c0;
    const double size = std::max({std::fabs(c0), std::fabs(c1), std::fabs(c2), std::fabs(c3)});
    classification_ = HigherOrder;
    // The surfaces agree through third order. That is a result and not a failure: no tangents, the
    // class HigherOrder, and OK.
    if (!(size > std::max(kAgree * parting.twist, parting.flat * parting.flat))) return VekMathOK;
    found = FindZerosOfThirdOrder(
        [&](double angle) {
          const double a = std::cos(angle), b = std::sin(angle);
          return a * a * (c0 * a + c1 * b) + b * b * (c2 * a + c3 * b);
        },
        !findsContacts_);
    // Relies on the classes for one, two and three tangents having consecutive values.
    classification_ = OneTangent + static_cast<int>(found.size()) - 1;
  }
  // A direction that can't be expressed in the parameters of both surfaces is skipped, so n can be
  // smaller than the class says.
  for (const double angle : found)
    if (Compute4DTangentFrom3DTangent(contact.GetDirection(std::cos(angle), std::sin(angle)), x, tangents + 4 * n)) ++n;
  return VekMathOK;
}

bool VekFunctionIntersectionSurSur::IsASaddlePoint(const double* x, const double* tangent, double* curvature) {
  // True only for exactly two tangents. The call also replaces the classification, as any search
  // for tangents does. A curvature that can't be computed is returned as zeros and does not change
  // the answer.
  double tangents[12];
  int n = 0;
  Contact contact;
  if (!contact.Fill(equations_, x) || EvalContactTangents(x, tangents, n) != VekMathOK ||
      classification_ != TwoTangents)
    return false;
  if (tangent && curvature && !ComputeIntersectionCurvature(contact, tangent, curvature)) std::fill_n(curvature, 4, 0.);
  return true;
}

// A branch leaves its tangent d sideways so that the surfaces stay equally high: of the difference of the heights,
// Q2 / 2 + Q3 / 6, the terms of third order vanish when Q2(d, bend) = -Q3(d) / 3.
bool VekFunctionIntersectionSurSur::ComputeIntersectionCurvature(const Contact& contact, const double* tangent,
                                                                 double* second) const {
  const Tangents& first = contact.sides[0].first;
  // The tangent comes in parameters. Its image on the first surface is laid into the common plane
  // and made of unit length, so the second derivatives below are by length in space.
  VekMathVector d = first.u * tangent[0] + first.v * tangent[1];
  d = d - contact.normal * (d * contact.normal);
  if (!(d.SquareNorm() > 0)) return false;
  d.Normalize();
  const VekMathVector across = contact.normal ^ d;
  constexpr double kHalf = 0.70710678118654752440;
  const VekMathVector directions[3] = {d, (d + across) * kHalf, (d - across) * kHalf};
  double h2[2][3], h3[2][3];
  for (int side = 0; side < 2; ++side)
    for (int i = 0; i < 3; ++i) contact.EvalHeights(side, directions[i], h2[side][i], h3[side][i]);
  // The mixed term of the height difference along the tangent and across it, from the two
  // diagonals. At 0 the branch has no definite sideways bend, and there is no result.
  const double mixed = 0.5 * ((h2[0][1] - h2[1][1]) - (h2[0][2] - h2[1][2]));
  if (mixed == 0) return false;
  // The sideways part keeps the heights equal to third order; the part along the normal is the
  // mean bend of both surfaces, which agree along a true tangent.
  const VekMathVector bend =
      across * ((h3[1][0] - h3[0][0]) / (3 * mixed)) + contact.normal * (0.5 * (h2[0][0] + h2[1][0]));
  // The space curve bends partly because the surface does. What remains after taking that off must
  // come from second derivatives of the parameters.
  for (int side = 0; side < 2; ++side) {
    const Contact::Side& s = contact.sides[side];
    double w[2];
    if (!Solve2D(s.first, d, w)) return false;
    VekMathVector rest = bend;
    for (int i = 0; i < 3; ++i)
      rest[i] -= s.second[0][i] * w[0] * w[0] + 2 * s.second[1][i] * w[0] * w[1] + s.second[2][i] * w[1] * w[1];
    if (!Solve2D(s.first, rest, second + 2 * side)) return false;
  }
  return true;
}

void VekFunctionIntersectionSurSur::ComputeCurvaturesAlongDirection(const double* x, const double* directions,
                                                                    double curvatures[2]) {
  VekMathVector normals[2];
  for (int k = 0; k < 2; ++k) {
    const Tangents t = EvalTangentsOf(equations_[k], x + 2 * k);
    VekMathVector uu, uv, vv;
    for (int i = 0; i < 3; ++i)
      equations_[k][i]->Eval(x[2 * k], x[2 * k + 1], VekEvalSecond, nullptr, nullptr, nullptr, &uu[i], &uv[i], &vv[i]);
    normals[k] = t.GetNormal();
    const VekMathVector2D direction(directions + 2 * k);
    // Where no curvature can be computed, 0 stands in for it.
    if (NormalCurvature(t.u, t.v, uu, uv, vv, direction, curvatures[k]) != S_OK) curvatures[k] = 0;
  }
  // Measures both curvatures from the side of the first normal, so that equal signs mean bending
  // the same way.
  if (normals[0] * normals[1] < 0) curvatures[1] = -curvatures[1];
}

// --- Tangents in space and in the parameter planes

bool VekFunctionIntersectionSurSur::Compute4DTangentFrom3DTangent(const VekMathVector& tangent, const double* x,
                                                                  double* unitTangent) {
  double square = 0;
  for (int k = 0; k < 2; ++k) {
    // Both halves are solved for the same vector in space, so they move at the same speed there;
    // only their common length is then set to 1. Scaling each half by itself would break that. On
    // failure the array may be partly written.
    if (!Solve2D(EvalTangentsOf(equations_[k], x + 2 * k), tangent, unitTangent + 2 * k)) return false;
    square += unitTangent[2 * k] * unitTangent[2 * k] + unitTangent[2 * k + 1] * unitTangent[2 * k + 1];
  }
  if (!(square > 0)) return false;
  for (int k = 0; k < 4; ++k) unitTangent[k] /= std::sqrt(square);
  return true;
}

bool VekFunctionIntersectionSurSur::Compute3DTangentFrom4DTangent(const double* x, const double* tangent,
                                                                  VekMathVector& unitTangent) {
  VekMathVector sides[2];
  for (short k = 0; k < 2; ++k)
    if (!Compute3DTangentFrom2DTangent(k, x + 2 * k, tangent + 2 * k, sides[k], true)) return false;
  // The two images differ slightly off the exact solution, so their unit directions are averaged.
  unitTangent = sides[0] + sides[1];
  const double length = unitTangent.Norm();
  if (!(length > tolerance_->AngleEpsilon())) return false;  // they run against each other
  unitTangent *= 1 / length;
  return true;
}

bool VekFunctionIntersectionSurSur::Compute2DTangentFrom3DTangent(short side, const VekMathVector& tangent,
                                                                  const double* uv, double* duv) {
  return (side == 0 || side == 1) && Solve2D(EvalTangentsOf(equations_[side], uv), tangent, duv);
}

bool VekFunctionIntersectionSurSur::Compute3DTangentFrom2DTangent(short side, const double* uv, const double* duv,
                                                                  VekMathVector& tangent, bool normalize) {
  if (side != 0 && side != 1) return false;
  const Tangents t = EvalTangentsOf(equations_[side], uv);
  tangent = t.u * duv[0] + t.v * duv[1];
  const double length = tangent.Norm();
  // A step whose image is shorter than the smallest length has no direction worth keeping, even if
  // it is not to be normalized.
  if (length < tolerance_->MinLength()) return false;
  if (normalize) tangent *= 1 / length;
  return true;
}

void VekFunctionIntersectionSurSur::ComputeNormalsAnd3DTangent(const double* x, VekMathVector& firstNormal,
                                                               VekMathVector& secondNormal, VekMathVector& tangent,
                                                               VekMathVector& su1, VekMathVector& sv1,
                                                               VekMathVector& su2, VekMathVector& sv2) {
  const Tangents first = EvalTangentsOf(equations_[0], x), second = EvalTangentsOf(equations_[1], x + 2);
  su1 = first.u, sv1 = first.v, su2 = second.u, sv2 = second.v;
  // These normals are not of unit length. The tangent shrinks with the sine between them and is
  // null where the surfaces touch, so callers must not take it as a direction there.
  firstNormal = su1 ^ sv1, secondNormal = su2 ^ sv2;
  tangent = firstNormal ^ secondNormal;
}

short VekFunctionIntersectionSurSur::FindBestTangentIndex(const double* reference, const double* tangents, int n,
                                                          bool& hasSameDirection, bool mustBeAligned) const {
  // Stays true when no index is returned, so the index has to be looked at first.
  hasSameDirection = true;
  if (n < 1 || n > 3 || ComputeScalarProductND(4, reference, reference) < tolerance_->SquareRelativeEpsilon())
    return -1;
  double products[3] = {};
  // The sign does not matter for the choice. Products of 0.2 and -0.9 select index 1 with
  // hasSameDirection false, and the caller has to turn that tangent round. For unit vectors the
  // alignment limit means at most 60 degrees off.
  for (int i = 0; i < n; ++i) products[i] = ComputeScalarProductND(4, reference, tangents + 4 * i);
  const int best = ComputeIndexMaxAbsValue(static_cast<short>(n), products);
  constexpr double kAligned = 0.5;
  if (mustBeAligned && std::fabs(products[best]) < kAligned) return -1;
  hasSameDirection = products[best] > 0;
  return static_cast<short>(best);
}

bool VekFunctionIntersectionSurSur::Transfer2DTangent(short from, const double* x, const VekMathVector2D& tangent,
                                                      double other[2]) {
  // Goes through space: the image of the tangent on one surface is solved for on the other. `from`
  // must be 0 or 1, as it is not checked.
  const Tangents here = EvalTangentsOf(equations_[from], x + 2 * from);
  return Solve2D(EvalTangentsOf(equations_[1 - from], x + 2 * (1 - from)), here.u * tangent[0] + here.v * tangent[1],
                 other);
}

bool VekFunctionIntersectionSurSur::Transfer2DCurvature(short from, const double* x, const double* tangent,
                                                        const VekMathVector2D& second, double other[2]) {
  const Tangents here = EvalTangentsOf(equations_[from], x + 2 * from);
  // Along the curve both surfaces must have the same second derivative in space. The first-order
  // part of the known side plus its bend, less the bend of the other, is what the unknown second
  // derivatives must produce. The tangent needs both halves at one common speed.
  VekMathVector rest = here.u * second[0] + here.v * second[1];
  for (int k = 0; k < 2; ++k) {
    const double du = tangent[2 * k], dv = tangent[2 * k + 1], sign = k == from ? 1 : -1;
    for (int i = 0; i < 3; ++i) {
      double uu, uv, vv;
      equations_[k][i]->Eval(x[2 * k], x[2 * k + 1], VekEvalSecond, nullptr, nullptr, nullptr, &uu, &uv, &vv);
      rest[i] += sign * (uu * du * du + 2 * uv * du * dv + vv * dv * dv);
    }
  }
  return Solve2D(EvalTangentsOf(equations_[1 - from], x + 2 * (1 - from)), rest, other);
}

int VekFunctionIntersectionSurSur::ComputeIndexMaxAbsValue(short n, const double* values) {
  // Takes one to three values and returns -1 otherwise. Among equal sizes the last one wins.
  if (n < 1 || n > 3) return -1;
  int best = 0;
  for (int i = 1; i < n; ++i)
    if (std::fabs(values[i]) >= std::fabs(values[best])) best = i;
  return best;
}

double VekFunctionIntersectionSurSur::ComputeScalarProductND(int n, const double* a, const double* b) {
  double sum = 0;
  for (int i = 0; i < n; ++i) sum += a[i] * b[i];
  return sum;
}

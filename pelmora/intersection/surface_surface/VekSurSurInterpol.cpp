/*
 * Fits quintic arcs to a marched intersection of two surfaces and measures how well they follow
 * it. The base class drives the interpolation, while the methods here supply derivatives, errors
 * and extra places to test. Six equations serve them throughout, three coordinates for each
 * surface, with the first two unknowns for one and the last two for the other. In the plain case
 * small linear systems are solved directly, and the base class takes over where these are close to
 * singular. After a successful run the arcs are sampled once more, which decides isGood_.
 */
#include "pelmora/intersection/VekSurSurInterpol.h"

#include <algorithm>
#include <cmath>
#include <typeinfo>

#include "VekMathHermite.h"
#include "VekMathJets.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathSmallLinear.h"
#include "VekPassedPatches.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"

namespace {

// Whether the system says nothing but that both surfaces have one place.
bool IsPlain(const VekMathImplicitSystem* system) {
  // The exact type is compared, because a derived system may add conditions that the shortcuts for
  // the plain case would ignore. Null counts as not plain.
  return system && typeid(*system) == typeid(VekFunctionIntersectionSurSur);
}

const VekPassedPatches* GetPatches(const VekMathImplicitSystem* system) {
  return IsPlain(system) ? static_cast<const VekFunctionIntersectionSurSur*>(system)->GetPatches() : nullptr;
}

}  // namespace

VekSurSurInterpol::VekSurSurInterpol(int dimension, VekSoftwareConfiguration* configuration,
                                     VekFunctionIntersectionSurSur* system, const VekMathIntervalND& domain,
                                     double squareTol, double squareMaxDeviation, const VekTolerance& tolerance)
    : VekMathCleverInterpol(configuration, dimension, system, domain, squareTol, squareMaxDeviation, tolerance),
      isPlain_(dimension == 4 && IsPlain(system)),
      patches_(isPlain_ ? GetPatches(system) : nullptr) {
  system->GetEquations(equations_);
}

VekSurSurInterpol::VekSurSurInterpol(VekSoftwareConfiguration* configuration, VekMathImplicitSystem* system,
                                     const VekMathFunctionXY* const equations[6], const VekMathIntervalND& domain,
                                     double squareTol, double squareMaxDeviation, const VekTolerance& tolerance)
    : VekMathCleverInterpol(configuration, 4, system, domain, squareTol, squareMaxDeviation, tolerance),
      isPlain_(IsPlain(system)),
      patches_(GetPatches(system)) {
  std::copy_n(equations, 6, equations_);
}

void VekSurSurInterpol::SetQualityMode(unsigned char on) {
  // The limits are passed as squares of lengths: a resolution of 0.001 gives 2.5e-7 in the loose
  // mode and 1e-10 in the strict one.
  const double square = tolerance_->SquareResolution();
  constexpr double kLoose = 0.5, kStrict = 0.01;  // in resolutions
  constexpr int kMorePlaces = 2;
  if (on)
    SetIncreaseQualityControl(kLoose * kLoose * square, square, kLoose, kMorePlaces);
  else
    SetIncreaseQualityControl(kStrict * kStrict * square, square, 0, 0);
}

int VekSurSurInterpol::Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params,
                           VekMathSetOfPointsND& values, VekMathSetOfPointsND& firstDerivs,
                           VekMathSetOfPointsND& secondDerivs) {
  // Arcs are mostly longer than steps of the march. Where surfaces touch over an area there is no curve to follow.
  constexpr int kMostArcs = 500, kMostOfStep = 20;
  // A track of 100 points allows 2500 arcs.
  mostArcs_ = kMostArcs + kMostOfStep * track.GetNumberOfPoints();
  const int answer = VekMathCleverInterpol::Run(track, params, values, firstDerivs, secondDerivs);
  // The answer does not tell whether this last check failed; only isGood_ does. The check is
  // skipped after a failed run.
  isGood_ = answer == 0 && IsInterpolationOK(params, values, firstDerivs, secondDerivs);
  return answer;
}

bool VekSurSurInterpol::IsInterpolationOK(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                          const VekMathSetOfPointsND& firstDerivs,
                                          const VekMathSetOfPointsND& secondDerivs) {
  constexpr double kSurely = 0.5;  // of the square: between the places that were seen, arcs err more
  // Half of the square is about 0.71 of the permitted distance. Errors below that are accepted
  // without sampling.
  if (GetMaxError() <= kSurely * squareMaxDev_) return true;
  constexpr int kSamples = 8;
  for (int i = 0; i + 1 < params.GetNumberOfPoints(); ++i) {
    const double length = params[i + 1][0] - params[i][0];
    // Has to precede EvalQuintic for each arc, as that is given only a length along the current
    // one.
    ComputeQuintic(values[i], firstDerivs[i], secondDerivs[i], values[i + 1], firstDerivs[i + 1], secondDerivs[i + 1],
                   length);
    // The knots themselves are left out: an arc of length 4 is tested at 0.5, 1 and so on up to
    // 3.5.
    for (int k = 1; k < kSamples; ++k) {
      double x[4];
      EvalQuintic(length * k / kSamples, x);
      if (GetSquareGap(x) > squareMaxDev_) return false;
    }
  }
  return true;
}

double VekSurSurInterpol::GetSquareGap(const double* X) const {
  double places[2][3];
  for (int side = 0; side < 2; ++side)
    VekMathJet::Of(equations_ + 3 * side, X[2 * side], X[2 * side + 1], 0, places[side]);
  return VekMathPoint(places[0]).SquareDistanceTo(VekMathPoint(places[1]));
}

// Measured in space, so that the units of the knots do not matter. The way to the true curve is so short that its
// length follows from the tangents at its start.
double VekSurSurInterpol::Quality(const double* X) {
  // Here only the gap between the surfaces counts, without a search for the true curve.
  if (isFlat_) return GetSquareGap(X);
  double step[VekMathImplicitSystem::kMaxUnknowns], jets[2][9], square = 0, error = 0;
  for (int side = 0; side < 2; ++side)
    VekMathJet::Of(equations_ + 3 * side, X[2 * side], X[2 * side + 1], 1, jets[side]);
  for (int k = 0; k < 3; ++k) square += (jets[0][k] - jets[1][k]) * (jets[0][k] - jets[1][k]);
  // The direct solution needs the jets alone. Offset serves other systems, and places where
  // GetStep finds the matrix nearly singular.
  if (!isPlain_ || !GetStep(jets, step)) Offset(X, step);  // the surfaces remember the place
  for (int side = 0; side < 2; ++side) {
    double way = 0;
    for (int k = 0; k < 3; ++k) {
      // The step in parameters times the tangents gives the way in space, on either surface; the
      // longer one counts.
      const double part = step[2 * side] * jets[side][3 + k] + step[2 * side + 1] * jets[side][6 + k];
      way += part * part;
    }
    error = std::max(error, way);
  }
  // What ownGap_ covers is taken off before squaring. A gap of 5 with ownGap_ 2 leaves 9, so that
  // a squared way of 16 would decide.
  const double gap = std::max(std::sqrt(square) - ownGap_, 0.);
  return std::max(gap * gap, error);
}

// The way to the true curve across the arc, whose point and tangents on both surfaces are given.
bool VekSurSurInterpol::GetStep(const double jets[2][9], double* step) const {
  // The first three rows ask that the linearised surfaces meet after the step, hence the
  // difference of their places on the right.
  double closed[16], f[4] = {};
  for (int i = 0; i < 3; ++i) {
    closed[4 * i] = jets[0][3 + i], closed[4 * i + 1] = jets[0][6 + i];
    closed[4 * i + 2] = -jets[1][3 + i], closed[4 * i + 3] = -jets[1][6 + i];
    f[i] = jets[1][i] - jets[0][i];
  }
  // The fourth row, with 0 on the right, keeps the step perpendicular to the tangent in the
  // weights squares_. Without it the step could slide along the curve. derivs_ is read here, so it
  // must already belong to this place.
  for (size_t k = 0; k < 4; ++k) closed[12 + k] = squares_[k] * derivs_[k];
  VekMathSmallLu lu;
  constexpr double kLostRank = 1e-6;
  // Where the tangent planes nearly coincide the rows become dependent, and a solution would be
  // mostly noise.
  if (!lu.Factor(4, closed) || lu.PivotRatio() <= kLostRank) return false;
  lu.Solve(f, step);
  return true;
}

// The surfaces know their second derivatives. Where these may not say enough, differences look around the place.
void VekSurSurInterpol::ComputeDataAtPoint(double* X, double* dX, double* d2X) {
  if (!isPlain_) return VekMathCleverInterpol::ComputeDataAtPoint(X, dX, d2X);
  // Differentiating the equality of both places twice gives a linear system for the second
  // derivatives. Its matrix holds the tangents, its right side the curvature terms along dX, which
  // must hold the tangent of the curve beforehand.
  double closed[16], rhs[4] = {}, turns[3][4];
  for (int side = 0; side < 2; ++side) {
    double jet[18];
    const double sign = side == 0 ? 1 : -1, a = dX[2 * side], b = dX[2 * side + 1];
    VekMathJet::Of(equations_ + 3 * side, X[2 * side], X[2 * side + 1], 2, jet);
    for (int i = 0; i < 3; ++i) {
      double *const row = closed + 4 * i + 2 * side, *const turn = turns[i] + 2 * side;
      row[0] = sign * jet[3 + i], row[1] = sign * jet[6 + i];
      // How the two tangents of the surface change along dX. With a = 1, b = 2 and second
      // derivatives 3, 1 and 2 in one coordinate both are 5, and the right side loses 1 * 5 + 2 *
      // 5 = 15.
      turn[0] = sign * (a * jet[9 + i] + b * jet[12 + i]), turn[1] = sign * (a * jet[12 + i] + b * jet[15 + i]);
      rhs[i] -= a * turn[0] + b * turn[1];
    }
  }
  // The second derivative is to be perpendicular to the tangent in the same weights, so rhs[3]
  // stays 0.
  for (size_t k = 0; k < 4; ++k) closed[12 + k] = squares_[k] * dX[k];
  bool isClear = true;
  for (int i = 0; i < 3; ++i) {
    double* const row = closed + 4 * i;
    const double square = VekMathDot(4, row, row), factor = 1 / std::sqrt(square);
    // A row must be over ten times as long as its change over one difference step; otherwise the
    // tangents vary too much there to rely on this place alone.
    isClear = isClear && square > 100 * differenceStep_ * differenceStep_ * VekMathDot(4, turns[i], turns[i]);
    // Rows of unit length keep the pivot ratio from depending on the size of the coordinates'
    // derivatives. A zero row has already cleared isClear, so its infinite factor is not used.
    for (int k = 0; k < 4; ++k) row[k] *= factor;
    rhs[i] *= factor;
  }
  VekMathSmallLu lu;
  if (isClear && lu.Factor(4, closed) && lu.PivotRatio() >= 1e-4) {
    lu.Solve(rhs, d2X);
    // A longer second derivative is not accepted, and the base class computes it instead.
    if (VekMathDot(4, d2X, d2X) <= maxSquareSecondDeriv_) return;
  }
  VekMathCleverInterpol::ComputeDataAtPoint(X, dX, d2X);
}

// Even places miss what lies in a short patch.
void VekSurSurInterpol::UpdateSamplingForQualityCheck(int, const double*, const double*, const double*, const double*,
                                                      const double*, const double*, double length,
                                                      VekMathSetOfPointsND& samples) {
  if (!patches_) return;
  const auto eval = [&](int k, double s) { return VekMathEvalQuintic(&quintic_[6 * static_cast<size_t>(k)], s); };
  for (const auto& patch : patches_->Find(length, eval)) {
    // Samples are fractions of the arc: a middle at 3 on a length of 4 becomes 0.75.
    const double ratio = patch.middle / length;
    samples.AddPoint(&ratio);
  }
}

void VekSurSurInterpol::Get3DPosition(const double* X, VekMathPoint& point) {
  double place[3];
  // The first surface alone gives the place, so it can differ from the second by the gap between
  // them.
  VekMathJet::Of(equations_, X[0], X[1], 0, place);
  point.SetCoord(place);
}

double VekSurSurInterpol::GetSquare3DDistance(const double* x1, const double* x2, double*&, double*&, unsigned char,
                                              unsigned char) {
  double most = 0;
  for (int side = 0; side < 2; ++side) {
    double places[2][3];
    VekMathJet::Of(equations_ + 3 * side, x1[2 * side], x1[2 * side + 1], 0, places[0]);
    VekMathJet::Of(equations_ + 3 * side, x2[2 * side], x2[2 * side + 1], 0, places[1]);
    // The larger distance counts, since two places may lie close on one surface and apart on the
    // other.
    most = std::max(most, VekMathPoint(places[0]).SquareDistanceTo(VekMathPoint(places[1])));
  }
  return most;
}

#include "pelmora/intersection/VekSurSurInterpol.h"

#include <algorithm>
#include <cmath>

#include "VekMathJets.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"

VekSurSurInterpol::VekSurSurInterpol(int dimension, VekSoftwareConfiguration* configuration,
                                     VekFunctionIntersectionSurSur* system, const VekMathIntervalND& domain,
                                     double squareTol, double squareMaxDeviation, const VekTolerance& tolerance)
    : VekMathCleverInterpol(configuration, dimension, system, domain, squareTol, squareMaxDeviation, tolerance) {
  system->GetEquations(equations_);
}

VekSurSurInterpol::VekSurSurInterpol(VekSoftwareConfiguration* configuration, VekMathImplicitSystem* system,
                                     const VekMathFunctionXY* const equations[6], const VekMathIntervalND& domain,
                                     double squareTol, double squareMaxDeviation, const VekTolerance& tolerance)
    : VekMathCleverInterpol(configuration, 4, system, domain, squareTol, squareMaxDeviation, tolerance) {
  std::copy_n(equations, 6, equations_);
}

void VekSurSurInterpol::SetQualityMode(unsigned char on) {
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
  const int answer = VekMathCleverInterpol::Run(track, params, values, firstDerivs, secondDerivs);
  isGood_ = answer == 0 && IsInterpolationOK(params, values, firstDerivs, secondDerivs);
  return answer;
}

bool VekSurSurInterpol::IsInterpolationOK(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                          const VekMathSetOfPointsND& firstDerivs,
                                          const VekMathSetOfPointsND& secondDerivs) {
  if (GetMaxError() <= squareMaxDev_) return true;
  constexpr int kSamples = 8;
  for (int i = 0; i + 1 < params.GetNumberOfPoints(); ++i) {
    const double length = params[i + 1][0] - params[i][0];
    ComputeQuintic(values[i], firstDerivs[i], secondDerivs[i], values[i + 1], firstDerivs[i + 1], secondDerivs[i + 1],
                   length);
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

// Measured in space, so that the units of the knots do not matter.
double VekSurSurInterpol::Quality(const double* X) {
  const double error = GetSquareSpaceError(X);  // needs the tangents, too, and the surfaces remember the place
  const double gap = std::max(std::sqrt(GetSquareGap(X)) - ownGap_, 0.);
  return std::max(gap * gap, error);
}

void VekSurSurInterpol::Get3DPosition(const double* X, VekMathPoint& point) {
  double place[3];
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
    most = std::max(most, VekMathPoint(places[0]).SquareDistanceTo(VekMathPoint(places[1])));
  }
  return most;
}

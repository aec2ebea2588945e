#include "pelmora/intersection/VekSurSurInterpol.h"

#include <algorithm>
#include <cmath>

#include "VekMathFunctionXY.h"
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
  VekMathPoint p[2];
  for (int side = 0; side < 2; ++side)
    for (int i = 0; i < 3; ++i) p[side][i] = equations_[3 * side + i]->Eval(X[2 * side], X[2 * side + 1]);
  return p[0].SquareDistanceTo(p[1]);
}

// In space, so that knots from 0 to 1 are as good as lengths.
double VekSurSurInterpol::Quality(const double* X) {
  const double gap = std::max(std::sqrt(GetSquareGap(X)) - ownGap_, 0.);
  return std::max(gap * gap, GetSquareSpaceError(X));
}

void VekSurSurInterpol::Get3DPosition(const double* X, VekMathPoint& point) {
  for (int i = 0; i < 3; ++i) point[i] = equations_[i]->Eval(X[0], X[1]);
}

double VekSurSurInterpol::GetSquare3DDistance(const double* x1, const double* x2, double*&, double*&, unsigned char,
                                              unsigned char) {
  double most = 0;
  for (int side = 0; side < 2; ++side) {
    double square = 0;
    for (int i = 0; i < 3; ++i) {
      const VekMathFunctionXY* f = equations_[3 * side + i];
      const double d = f->Eval(x1[2 * side], x1[2 * side + 1]) - f->Eval(x2[2 * side], x2[2 * side + 1]);
      square += d * d;
    }
    most = std::max(most, square);
  }
  return most;
}

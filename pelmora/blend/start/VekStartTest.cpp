#include "VekStartTest.h"

#include <algorithm>
#include <cmath>

#include "VekBlendSides.h"
#include "VekConnectEquation.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekSurface.h"
#include "VekTolerance.h"

VekStartTest::VekStartTest(VekConnectEquation& equation, const VekBlendSides& sides, const VekTolerance& tolerance)
    : equation_(equation), sides_(sides), tolerance_(tolerance), dimension_(equation.GetNumberOfUnknowns()) {}

bool VekStartTest::HasRegularNormals(const double* x) const {
  for (int i = 0; i < sides_.GetNumber(); ++i) {
    const VekSurface* const surface = sides_[i].GetSurface();
    const double* const uv = x + sides_.GetParam(i);
    VekMathVector Su, Sv;
    if (!surface) continue;
    surface->EvalFirstDeriv(surface->CreateParam(uv[0], uv[1]), Su, Sv);
    if ((Su ^ Sv).Norm() <= tolerance_.RelativeEpsilon() * std::max(Su.SquareNorm(), Sv.SquareNorm())) return false;
  }
  return true;
}

bool VekStartTest::IsTouching(const double* x) const {
  constexpr double kLeastSine = 1e-3;
  for (int i = 0; i < 2; ++i) {
    const VekBlendSide& other = sides_[1 - i];
    VekSurParam there;
    if (!other.GetSurface()->InvertPoint(VekMathPoint() + sides_.EvalPoint(i, x), there)) continue;
    const double uv[2] = {there.GetParamU(), there.GetParamV()};
    if ((sides_[i].EvalNormal(x + 2 * i) ^ other.EvalNormal(uv)).Norm() < kLeastSine) return true;
  }
  return false;
}

// The march's own test for singular places depends on rounding there. Here the equations are compared with the speeds
// of the contacts.
bool VekStartTest::HasDirection(const double* x, bool mayBeNarrow) const {
  constexpr double kLeast = 1e-7;
  constexpr double kClear = 10;  // times what the place may be off
  VekMathNxNFullMatrix J(dimension_);
  equation_.EvalJacobian(x, &J);
  double speeds[kVekUnknowns], rows[kVekUnknowns * kVekUnknowns], values[kVekUnknowns],
      directions[kVekUnknowns * kVekUnknowns];
  sides_.FindSpeeds(x, dimension_, speeds);
  for (int row = 0; row + 1 < dimension_; ++row)
    for (int k = 0; k < dimension_; ++k) rows[row * dimension_ + k] = J.GetCoef(row, k) / speeds[k];
  VekMathSmallSvd(dimension_ - 1, dimension_, rows, values, directions);
  const double least = values[dimension_ - 2];
  const double width = (sides_.EvalPoint(0, x) - sides_.EvalPoint(1, x)).Norm();
  return least > kLeast * values[0] && (mayBeNarrow || least * width > kClear * tolerance_.Epsg()) &&
         !IsDoubleRoot(x, speeds, directions, least);
}

// A ball that just fits touches along a line on which the equation has a double root. Beside it, rounding makes two
// roots of one. There, within a resolution, the curvature of the equation outweighs its slope. `slope`: its slope in
// the last but one of the directions; the last one leads along the blend.
bool VekStartTest::IsDoubleRoot(const double* x, const double* speeds, const double* directions, double slope) const {
  const double step = tolerance_.Resolution();
  double bend = 0;
  for (const double part : {0., 1., -1.}) {
    double f[2][kVekUnknowns], square = 0;
    bool isSmooth = true;  // what lies behind a crease is another equation
    for (const int side : {0, 1}) {
      double y[kVekUnknowns];
      for (int k = 0; k < dimension_; ++k) {
        const double* const row = directions + k * dimension_ + dimension_ - 2;
        y[k] = x[k] + (side ? -step : step) * (row[0] + part * row[1]) / (std::hypot(1, part) * speeds[k]);
      }
      isSmooth = isSmooth && !equation_.IsCreaseBetween(x, y);
      equation_.Eval(y, f[side]);
    }
    if (!isSmooth) continue;
    for (int k = 0; k + 1 < dimension_; ++k) square += 0.25 * std::pow(f[0][k] + f[1][k], 2);
    bend = std::max(bend, std::sqrt(square));
  }
  return !(slope * step > 2 * bend);
}

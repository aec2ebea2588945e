#include "TouchingFaces.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "MakeKnots.h"
#include "Questions.h"
#include "SplineSurface.h"
#include "VekCylinder.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"

static const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

static VekPlane* MakePlane(const Round& round, const VekMathVector& u, const VekMathVector& v, double lowU,
                           double highU, double lowV, double highV) {
  VekPlane* const plane = round.factory->CreatePlane(VekMathPlane(VekMathPoint(), u, v));
  plane->SetLimits(VekSurLimits(lowU, lowV, highU, highV, plane->GetParamReference()));
  return plane;
}

FacePair MakeSmoothNeighbours(const Round& round) {
  OrdinaryShapes pick(round.factory, static_cast<unsigned>(round.number));
  const double size = 10 * (pick.Integer(0, 2) ? pick.Integer(1, 5) : pick.Integer(10, 30)),
               bend = pick.Integer(-2, 2) / 4., waves = pick.Integer(0, 3);
  // By how much the faces miss each other: across the border, in height, and in waves along it.
  const double gap = pick.Integer(-1, 1) * 3e-4, step = pick.Integer(-1, 1) * 2e-4, off = pick.Integer(0, 2) * 5e-5;
  const int places = pick.Integer(12, 20);
  enum Kind { kFloor, kPipe, kLand, kRounding, kKinds };
  const int kind = round.number % kKinds;
  if (kind == kRounding) {  // around an upright pipe
    const auto getPlace = [=](double u, double v) {
      const double turn = 2 * u - 1, opening = v * VekPIBY2,
                   radius = size * (1.05 - 0.05 * std::cos(opening)) + off * std::cos(waves * VekPI * u);
      return VekMathPoint(radius * std::cos(turn), radius * std::sin(turn),
                          size * (0.25 * std::sin(2 * turn) + 0.05 * std::sin(opening)));
    };
    return {round.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, -size), -kX, -kY, kZ), size, 0, 2 * size, 0,
                                          Vek2PI),
            MakeSplineSurface(round.factory, getPlace, 2 * size, 0.1 * size, 40, 20)};
  }

  // The border is x = 0. There the second face has the height, the slope and the bend of the first one.
  const auto getHeight = [=](double x, double y) {
    const double wave = bend * (y + 0.1 * std::sin(3 * y));
    return kind == kLand ? std::cos(x + 1) / 4 + y * wave : x * x * x * wave;
  };
  const auto makeFace = [&](double start, double height, int n) {
    const auto getPlace = [=](double u, double v) {
      const double x = start + size * u, z = height + size * getHeight(x / size, v);
      return kind == kPipe ? VekMathPoint(x, (size + z) * std::cos(v), (size + z) * std::sin(v))
                           : VekMathPoint(x, size * v, z);
    };
    return MakeSplineSurface(round.factory, getPlace, size, size, n, n);
  };
  VekSurface* const second = makeFace(gap, step, places);
  if (kind == kFloor) return {MakePlane(round, kX, kY, -size, 0, 0, size), second};
  if (kind == kLand) return {makeFace(-size, 0, 20), second};
  return {round.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kY, kZ, kX), size, -size, 0, 0, 1), second};
}

// Uniform knots for `poles` control points.
static VekKnotVector MakeEvenKnots(int degree, int poles) {
  std::vector<double> knots;
  for (int i = 0; i <= poles - degree; ++i) knots.push_back(10 * i);
  return MakeKnots(degree, knots);
}

FacePair MakeLandWithPlots(const Round& round) {
  OrdinaryShapes pick(round.factory, static_cast<unsigned>(round.number));
  const int degree = pick.Integer(1, 3), n = degree + pick.Integer(5, 9), m = degree + pick.Integer(5, 9);
  enum Land { kSlope, kWavySlope, kHill, kRough };
  const int land = pick.Integer(kSlope, kRough);
  const auto getHeight = [&](int i, int j) -> double {
    if (land == kSlope) return i - n / 2;
    if (land == kWavySlope) return j - m / 2 + pick.Integer(-1, 1);
    return land == kHill ? n / 2 - std::hypot(i - n / 2, j - m / 2) : pick.Integer(-5, 5);
  };
  VekMathGridOfPoints poles(n, m);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < m; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, getHeight(i, j));
  for (int plot = pick.Integer(1, 2); plot > 0; --plot) {
    const int firstI = pick.Integer(0, n - 1 - degree), firstJ = pick.Integer(0, m - 1 - degree),
              lastI = std::min(n - 1, firstI + degree + pick.Integer(0, 3)),
              lastJ = std::min(m - 1, firstJ + degree + pick.Integer(0, 3));
    for (int i = firstI; i <= lastI; ++i)
      for (int j = firstJ; j <= lastJ; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, 0);
  }
  return {round.factory->CreateNurbsSurface(MakeEvenKnots(degree, n), MakeEvenKnots(degree, m), 0, poles, nullptr),
          MakePlane(round, kX, kY, -200, 200, -200, 200)};
}

/*
 * Builds pairs of faces that touch, or miss each other by tiny amounts, along a smooth border, in
 * flat patches or at the walls of folded sheets. The number of the round seeds the picks, and in
 * two of the three makers its remainder also chooses the kind of pair. Shapes come from formulas
 * turned into splines, from grids of control points, or from corners drawn out along a vector. The
 * picks are drawn in sequence, so adding or moving one changes the shapes that follow from the
 * same number.
 */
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

// The limits arrive in pairs for u and v, but VekSurLimits takes both low values first.
static VekPlane* MakePlane(const Round& round, const VekMathVector& u, const VekMathVector& v, double lowU,
                           double highU, double lowV, double highV) {
  VekPlane* const plane = round.factory->CreatePlane(VekMathPlane(VekMathPoint(), u, v));
  plane->SetLimits(VekSurLimits(lowU, lowV, highU, highV, plane->GetParamReference()));
  return plane;
}

FacePair MakeSmoothNeighbours(const Round& round) {
  OrdinaryShapes pick(round.factory, static_cast<unsigned>(round.number));
  // Sizes are 10 to 50, or 100 to 300 when the first pick is 0.
  const double size = 10 * (pick.Integer(0, 2) ? pick.Integer(1, 5) : pick.Integer(10, 30)),
               bend = pick.Integer(-2, 2) / 4., waves = pick.Integer(0, 3);
  // By how much the faces miss each other: across the border, in height, and in waves along it.
  const double gap = pick.Integer(-1, 1) * 3e-4, step = pick.Integer(-1, 1) * 2e-4, off = pick.Integer(0, 2) * 5e-5;
  const int places = pick.Integer(12, 20);
  enum Kind { kFloor, kPipe, kLand, kRounding, kKinds };
  const int kind = round.number % kKinds;
  if (kind == kRounding) {  // around an upright pipe
    // At v = 0 the radius equals the size of the pipe and its slope over v is zero, so the face
    // leaves the pipe tangentially and ends 5 percent wider. `off` makes the border miss the pipe
    // in waves.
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
    // Works in units of `size`. The cube of x has no value, slope or curvature at 0, so it
    // continues a plane or a straight pipe smoothly. For kLand both faces follow one formula, on
    // either side of 0.
    const double wave = bend * (y + 0.1 * std::sin(3 * y));
    return kind == kLand ? std::cos(x + 1) / 4 + y * wave : x * x * x * wave;
  };
  const auto makeFace = [&](double start, double height, int n) {
    const auto getPlace = [=](double u, double v) {
      const double x = start + size * u, z = height + size * getHeight(x / size, v);
      // On a pipe the height is added to the radius and v is an angle from 0 to 1, as in the
      // limits of the cylinder below.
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
  // With single inner knots, a spline has as many poles as spans plus its degree: 7 poles of
  // degree 2 need 5 spans, so the knots run from 0 to 50.
  std::vector<double> knots;
  for (int i = 0; i <= poles - degree; ++i) knots.push_back(10 * i);
  return MakeKnots(degree, knots);
}

FacePair MakeLandWithPlots(const Round& round) {
  OrdinaryShapes pick(round.factory, static_cast<unsigned>(round.number));
  const int degree = pick.Integer(1, 3), n = degree + pick.Integer(5, 9), m = degree + pick.Integer(5, 9);
  enum Land { kSlope, kWavySlope, kHill, kRough };
  const int land = pick.Integer(kSlope, kRough);
  // n / 2 and m / 2 are whole numbers, so slopes pass through height 0 right at a row of poles:
  // for n = 7 the heights run from -3 to 3.
  const auto getHeight = [&](int i, int j) -> double {
    if (land == kSlope) return i - n / 2;
    if (land == kWavySlope) return j - m / 2 + pick.Integer(-1, 1);
    return land == kHill ? n / 2 - std::hypot(i - n / 2, j - m / 2) : pick.Integer(-5, 5);
  };
  VekMathGridOfPoints poles(n, m);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < m; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, getHeight(i, j));
  for (int plot = pick.Integer(1, 2); plot > 0; --plot) {
    // A plot spans at least degree + 1 poles each way. That many poles determine one span of the
    // surface, so at least one patch lies exactly in the plane z = 0. For degree 2 and n = 7,
    // firstI is at most 4, which leaves room up to pole 6.
    const int firstI = pick.Integer(0, n - 1 - degree), firstJ = pick.Integer(0, m - 1 - degree),
              lastI = std::min(n - 1, firstI + degree + pick.Integer(0, 3)),
              lastJ = std::min(m - 1, firstJ + degree + pick.Integer(0, 3));
    for (int i = firstI; i <= lastI; ++i)
      for (int j = firstJ; j <= lastJ; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, 0);
  }
  // There are at most 12 poles each way, so the land ends at 110 and the plane reaches beyond it
  // on all sides.
  return {round.factory->CreateNurbsSurface(MakeEvenKnots(degree, n), MakeEvenKnots(degree, m), 0, poles, nullptr),
          MakePlane(round, kX, kY, -200, 200, -200, 200)};
}

namespace {
struct Frame {
  VekMathPoint At(double a, double b, double c) const { return origin + a * x + b * y + c * z; }

  VekMathPoint origin;
  VekMathVector x, y, z;
};
}  // namespace

static Frame MakeFrame(OrdinaryShapes& pick, bool isTurned) {
  // Picked before the early return, so that the shapes after it get the same picks whether the
  // frame is turned or not. The tilt is at least 15 degrees, so a turned frame is never level.
  const double turn = pick.Integer(0, 11) * VekPI / 12, tilt = pick.Integer(1, 6) * VekPI / 12;
  if (!isTurned) return {VekMathPoint(), kX, kY, kZ};
  const VekMathVector x(std::cos(turn), std::sin(turn), 0),
      y(-std::sin(turn) * std::cos(tilt), std::cos(turn) * std::cos(tilt), std::sin(tilt));
  return {VekMathPoint(500, -300, 200), x, y, x ^ y};
}

// The corners, drawn out along a vector.
static VekSurface* MakeFolded(const Round& round, const std::vector<VekMathPoint>& corners, const VekMathVector& by) {
  // Knots follow the distance between corners: walls 3 and 4 wide give 0, 3, 7. Neighbouring
  // corners must differ, or a span would have no length.
  std::vector<double> knots = {0};
  VekMathGridOfPoints poles(static_cast<int>(corners.size()), 2);
  for (size_t i = 0; i < corners.size(); ++i) {
    if (i > 0) knots.push_back(knots.back() + corners[i].DistanceTo(corners[i - 1]));
    poles(static_cast<int>(i), 0) = corners[i], poles(static_cast<int>(i), 1) = corners[i] + by;
  }
  return round.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, by.Norm()}), 0, poles, nullptr);
}

// 100 high, through the middle of the frame.
static VekSurface* MakeDuct(const Round& round, const Frame& frame, double turn, double width) {
  const VekMathVector along = std::cos(turn) * frame.x + std::sin(turn) * frame.y, across = (frame.z ^ along) * width,
                      up = frame.z * 100;
  // The lowest corner at one end. The outline returns to it, which closes the four walls into a
  // tube with open ends.
  const VekMathPoint start = frame.origin - 500 * along - 0.5 * across - 0.5 * up;
  return MakeFolded(round, {start, start + across, start + across + up, start + up, start}, 1000 * along);
}

FacePair MakeFoldedSheets(const Round& round, bool isTurned) {
  OrdinaryShapes pick(round.factory, static_cast<unsigned>(round.number));
  const Frame frame = MakeFrame(pick, isTurned);
  const auto makePlate = [&](double height, double lowU, double highU) {
    VekPlane* const plate = round.factory->CreatePlane(VekMathPlane(frame.At(0, 0, height), frame.x, frame.y));
    plate->SetLimits(VekSurLimits(lowU, -200, highU, 200, plate->GetParamReference()));
    return plate;
  };
  enum Kind { kSteps, kDucts, kPipe, kLand, kKinds };
  const int kind = round.number % kKinds;
  const double width = 50 * pick.Integer(2, 6);
  if (kind == kSteps) {
    const double rise = 10 * pick.Integer(1, 20), tread = 20 * pick.Integer(1, 20);
    std::vector<VekMathPoint> corners = {frame.At(0, 0, 0)};
    const int steps = pick.Integer(1, 4);
    // Each step adds a riser and a tread. Two steps with rise 10 and tread 20 pass (0, 0), (0,
    // 10), (20, 10), (20, 20), (40, 20).
    for (int i = 0; i < steps; ++i)
      corners.push_back(frame.At(i * tread, 0, (i + 1) * rise)),
          corners.push_back(frame.At((i + 1) * tread, 0, (i + 1) * rise));
    // The plate lies at the height of the chosen tread and reaches one tread past its end. The
    // pick of 0, 1 or 2 makes it cover none of that tread, so that they meet in a line, or half of
    // it, or all.
    const int step = pick.Integer(1, steps);
    return {MakeFolded(round, corners, 1000 * frame.y),
            makePlate(step * rise, (step - 0.5 * pick.Integer(0, 2)) * tread, (step + 1) * tread)};
  }
  // Both ducts are 100 high around the same middle, so their floors and ceilings share planes
  // where they cross.
  if (kind == kDucts)
    return {MakeDuct(round, frame, 0, 300), MakeDuct(round, frame, pick.Integer(0, 1) ? VekPIBY2 : VekPI / 4, width)};
  if (kind == kPipe) {  // as wide as its duct
    // The axis leans only along the duct, so the pipe keeps touching both side walls at any slant.
    // It starts in the middle of the duct and leaves through the ceiling.
    const double slant = pick.Integer(0, 3) * VekPI / 12;
    const VekMathVector along = std::sin(slant) * frame.x + std::cos(slant) * frame.z;
    return {MakeDuct(round, frame, 0, width),
            round.factory->CreateCylinder(VekMathAxis(frame.origin, frame.y, along ^ frame.y, along), 0.5 * width, 0,
                                          400, 0, Vek2PI)};
  }
  constexpr int kSize = 9;
  // Away from the level plot, each slope has height 0 along a line of poles: a diagonal, the row i
  // = 4, or the other diagonal. So the land shares an area with the plate and also crosses it in
  // lines.
  const int slope = pick.Integer(0, 2), first = pick.Integer(0, 4), last = pick.Integer(first + 2, kSize - 1);
  VekMathGridOfPoints poles(kSize, kSize);
  for (int i = 0; i < kSize; ++i)
    for (int j = 0; j < kSize; ++j) {
      const bool isLevel = i >= first && i <= last && j >= 4 && j <= 6;
      poles(i, j) = frame.At(10 * i, 10 * j, isLevel ? 0 : slope == 0 ? i - j : slope == 1 ? i - 4 : i + j - 9);
    }
  return {round.factory->CreateNurbsSurface(MakeEvenKnots(1, kSize), MakeEvenKnots(1, kSize), 0, poles, nullptr),
          makePlate(0, -200, 200)};
}

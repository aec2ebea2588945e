#include "VekShapeGrid.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekMathSmallLinear.h"
#include "VekSimpleShape.h"

namespace {

// The numbers by which a shape changes: its radius, its place and the direction of its axis, each across the axis. For
// some shapes the place along the axis, the angle of a cone and the greater radius of a ring follow.
enum Step { Radius, MoveX, MoveY, TurnX, TurnY, MoveZ, MajorRadius, Steps, Opening = MoveZ };

// How far a place is off the shape, or off a line on it, and how much of that each step takes away.
struct Equation {
  double steps[Steps] = {}, off = 0;

  void Add(double factor, const Equation& other) {
    for (int i = 0; i < Steps; ++i) steps[i] += factor * other.steps[i];
    off += factor * other.off;
  }
};

// The line of a place may lie anywhere. So what all of its places have in common, each by its share, tells nothing.
template <class GetEquation, class GetShare>
void LeaveOutLine(size_t count, const GetEquation& getEquation, const GetShare& getShare) {
  Equation common;
  double square = 0;
  for (size_t i = 0; i < count; ++i) common.Add(getShare(i), getEquation(i)), square += getShare(i) * getShare(i);
  for (size_t i = 0; i < count && square > 0; ++i) getEquation(i).Add(-getShare(i) / square, common);
}

struct System {
  std::vector<Equation> across, around, along;  // of each place: its distance, and how far it is off both of its lines

  System(const VekShapeGrid& grid, const VekSimpleShape& shape);
};

// Adds them to the normal equations of the first n steps. Most of the time goes here.
template <int n>
void AddTo(const std::vector<Equation>& equations, double weight, double* matrix, double* right) {
  double sums[n][n] = {}, offs[n] = {};
  for (const auto& [row, off] : equations)
#pragma GCC unroll 8
    for (int i = 0; i < n; ++i) {
      offs[i] += row[i] * off;
#pragma GCC unroll 8
      for (int k = 0; k <= i; ++k) sums[i][k] += row[i] * row[k];
    }
  for (int i = 0; i < n; ++i) {
    right[i] += weight * offs[i];
    for (int k = 0; k <= i; ++k) matrix[n * i + k] += weight * sums[i][k];
  }
}

}  // namespace

System::System(const VekShapeGrid& grid, const VekSimpleShape& shape)
    : across(grid.places.size()), around(across.size()), along(across.size()) {
  const bool isRound = shape.kind == VekSimpleShape::Ball || shape.kind == VekSimpleShape::Ring,
             isCone = shape.kind == VekSimpleShape::Cone;
  const auto& [x, y, z] = shape.directions;
  std::vector<double> widths(grid.columns);
  std::vector<std::array<double, 2>> profile(grid.columns);  // directions
  for (size_t i = 0; i < grid.rows; ++i) {
    VekMathVector out;
    for (size_t j = 0; j < grid.columns; ++j) out += grid.Get(i, j) - shape.origin;
    out -= z * (out * z), out = out * (1 / out.Norm());
    const VekMathVector side = z ^ out;
    for (size_t j = 0; j < grid.columns; ++j) {
      const size_t k = i * grid.columns + j;
      const VekMathVector way = grid.places[k] - shape.origin;
      const double away = way * out - shape.majorRadius, height = way * z;
      double sine = shape.sine, cosine = shape.cosine;  // of the profile there
      if (isRound) {
        const double length = std::sqrt(away * away + height * height);
        cosine = away / length, sine = -height / length;
      }
      const auto set = [&](Equation& equation, const VekMathVector& normal, double off) {
        equation.off = off;
        equation.steps[MoveX] = normal * x, equation.steps[MoveY] = normal * y;
        equation.steps[TurnX] = normal * (x ^ way), equation.steps[TurnY] = normal * (y ^ way);
        if (isRound) equation.steps[MoveZ] = normal * z;
      };
      const double radius = isCone ? shape.radius * cosine : shape.radius;
      set(across[k], out * cosine - z * sine, away * cosine - height * sine - radius);
      across[k].steps[Radius] = isCone ? cosine : 1;
      if (isCone) across[k].steps[Opening] = (away - shape.radius) * sine + height * cosine;
      if (shape.kind == VekSimpleShape::Ring) across[k].steps[MajorRadius] = cosine;
      set(around[k], side, way * side), widths[j] = way * out;
      double place = away * sine + height * cosine;
      if (isRound) {  // how far it is turned away from the first place
        if (i == 0) profile[j] = {cosine, -sine};
        place = shape.radius * (-sine * profile[j][0] - cosine * profile[j][1]);
      }
      set(along[k], out * sine + z * cosine, place);
    }
    LeaveOutLine(
        grid.columns, [&](size_t j) -> Equation& { return around[i * grid.columns + j]; },
        [&](size_t j) { return widths[j]; });
  }
  for (size_t j = 0; j < grid.columns; ++j)
    LeaveOutLine(
        grid.rows, [&](size_t i) -> Equation& { return along[i * grid.columns + j]; }, [](size_t) { return 1.; });
}

bool VekShapeGrid::Fit(double resolution, VekSimpleShape& shape) const {
  constexpr int kRounds = 8;
  constexpr double kOffLine = 0.1;  // how much that counts
  constexpr double kStill = 1e-4;   // in resolutions
  const bool isCone = shape.kind == VekSimpleShape::Cone;
  const int n = shape.kind == VekSimpleShape::Ring       ? MajorRadius + 1
                : shape.kind == VekSimpleShape::Cylinder ? TurnY + 1
                                                         : MoveZ + 1;
  double size = 0;
  for (const VekMathPoint& place : places) size = std::max(size, place.DistanceTo(places[0]));
  for (int round = 0; round < kRounds; ++round) {
    const System system(*this, shape);
    double matrix[Steps * Steps] = {}, steps[Steps] = {};
    const auto add = [&](const std::vector<Equation>& equations, double weight) {
      (n == TurnY + 1   ? AddTo<TurnY + 1>
       : n == MoveZ + 1 ? AddTo<MoveZ + 1>
                        : AddTo<MajorRadius + 1>)(equations, weight, matrix, steps);
    };
    add(system.across, 1), add(system.around, kOffLine), add(system.along, kOffLine);
    for (int i = 0; i < n; ++i)
      for (int k = i + 1; k < n; ++k) matrix[n * i + k] = matrix[n * k + i];
    VekMathSmallLu lu;
    if (!lu.Factor(n, matrix)) return false;
    lu.Solve(steps, steps);
    const auto& [x, y, z] = shape.directions;
    shape.radius += steps[Radius];
    shape.origin += x * steps[MoveX] + y * steps[MoveY];
    if (isCone) {
      const double angle = std::atan2(shape.sine, shape.cosine) + steps[Opening];
      shape.sine = std::sin(angle), shape.cosine = std::cos(angle);
    } else {
      shape.origin += z * steps[MoveZ];
    }
    shape.majorRadius += steps[MajorRadius];
    shape.SetAxis(z + ((x * steps[TurnX] + y * steps[TurnY]) ^ z));
    if (!(shape.radius > 0)) return false;  // nor is it where a step is no number
    double moved = 0;
    for (int i = 0; i < n; ++i)
      moved = std::max(moved, std::abs(steps[i]) * (i == TurnX || i == TurnY || (isCone && i == Opening) ? size : 1));
    if (moved * moved <= kStill * resolution * shape.radius) return true;  // the rest is of second order
  }
  return false;
}

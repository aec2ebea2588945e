#include "VekPieceForm.h"

#include <algorithm>
#include <cmath>

VekPieceForm::VekPieceForm(const VekCurvePieces::Cell& piece)
    : count(1),
      c(piece.c),
      first{piece.a, {}},
      second{piece.b, {}, {}},
      third{piece.d, {}, {}, {}},
      rest(piece.rest),
      restOfSlope{piece.restOfSlope, 0},
      restOfBend{6 * piece.rest, 0, 0} {}

VekPieceForm::VekPieceForm(const VekSurfacePieces::Cell& piece)
    : count(2),
      c(piece.c),
      first{piece.a, piece.b},
      second{piece.e, piece.f, piece.g},
      rest(piece.GetRest()),
      restOfSlope{piece.GetRestOfSlope(0), piece.GetRestOfSlope(1)},
      restOfBend{piece.bend[0][1], piece.bend[1][1], piece.bend[2][1]} {
  std::copy(piece.cubic, piece.cubic + 4, third);
}

VekPieceForm::VekPieceForm(const VekSurfacePieces::Block& block)
    : count(0), rest(0), restOfSlope{0, 0}, restOfBend{0, 0, 0} {
  for (int k = 0; k < 3; ++k) {
    c = c + 0.5 * (block.low[k] + block.high[k]) * block.axes[k];
    rest = std::hypot(rest, 0.5 * (block.high[k] - block.low[k]));
  }
}

VekPieceForm VekPieceForm::GetAlong(const VekMathVector& direction) const {
  VekPieceForm form = *this;
  for (VekMathVector& term : form.first) term = direction * (direction * term);
  for (VekMathVector& term : form.second) term = direction * (direction * term);
  for (VekMathVector& term : form.third) term = direction * (direction * term);
  return form;
}

VekPieceForm VekPieceForm::GetPointAt(const VekMathPoint& place) const {
  VekPieceForm form = *this;
  form.c = place;
  std::fill(std::begin(form.first), std::end(form.first), VekMathVector());
  std::fill(std::begin(form.second), std::end(form.second), VekMathVector());
  std::fill(std::begin(form.third), std::end(form.third), VekMathVector());
  form.rest = 0;
  std::fill(std::begin(form.restOfSlope), std::end(form.restOfSlope), 0.0);
  std::fill(std::begin(form.restOfBend), std::end(form.restOfBend), 0.0);
  return form;
}

namespace {

// g x + x H x / 2 over [-1, 1]^n.
struct Quadratic {
  int n;
  double g[kMostUnknowns], h[kMostUnknowns][kMostUnknowns];

  double GetLeast();

 private:
  double SettleSlopes();
  double GetLackOfBend() const;
};

// Where the function only rises or only falls along a parameter, it is least at one end of that. Returns the value that
// this adds, and removes the parameter.
double Quadratic::SettleSlopes() {
  double value = 0;
  for (int i = 0; i < n; ++i) {
    double change = 0;
    for (int j = 0; j < n; ++j) change += std::fabs(h[i][j]);
    if (std::fabs(g[i]) <= change) continue;
    const double x = g[i] > 0 ? -1 : 1;
    value += g[i] * x + 0.5 * h[i][i];
    for (int j = 0; j < n; ++j) g[j] += h[i][j] * x;
    --n;
    g[i] = g[n];
    for (int j = 0; j <= n; ++j) h[i][j] = h[n][j];
    for (int j = 0; j <= n; ++j) h[j][i] = h[j][n];
    i = -1;  // others may follow
  }
  return value;
}

// Half the sum of the amounts by which the second derivatives are too small for a convex function.
double Quadratic::GetLackOfBend() const {
  double r[kMostUnknowns][kMostUnknowns];
  bool isLeft[kMostUnknowns];
  for (int i = 0; i < n; ++i) std::copy(h[i], h[i] + n, r[i]), isLeft[i] = true;
  for (int step = 0; step < n; ++step) {
    int k = -1;
    for (int i = 0; i < n; ++i)
      if (isLeft[i] && (k < 0 || r[i][i] > r[k][k])) k = i;
    double off = 0;
    for (int i = 0; i < n; ++i)
      if (isLeft[i] && i != k) off = std::max(off, std::fabs(r[i][k]));
    if (!(r[k][k] > 1e-6 * off)) break;
    isLeft[k] = false;
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j)
        if (isLeft[i] && isLeft[j]) r[i][j] -= r[i][k] * r[k][j] / r[k][k];
  }
  // After the elimination, the amount is that by which the diagonal does not outweigh the rest.
  double lack = 0;
  for (int i = 0; i < n; ++i) {
    if (!isLeft[i]) continue;
    double sum = -r[i][i];
    for (int j = 0; j < n; ++j)
      if (isLeft[j] && j != i) sum += std::fabs(r[i][j]);
    lack += 0.5 * std::max(0.0, sum);
  }
  return lack;
}

double Quadratic::GetLeast() {
  const double settled = SettleSlopes();
  constexpr int kSweeps = 6;
  double x[kMostUnknowns] = {0, 0, 0, 0}, slope[kMostUnknowns];
  const auto getSlope = [&](int i) {
    double sum = g[i];
    for (int j = 0; j < n; ++j) sum += h[i][j] * x[j];
    return sum;
  };
  for (int sweep = 0; sweep < kSweeps; ++sweep)
    for (int i = 0; i < n; ++i) {
      const double s = getSlope(i);
      x[i] = h[i][i] > 0 ? std::clamp(x[i] - s / h[i][i], -1., 1.) : s > 0 ? -1. : s < 0 ? 1. : x[i];
    }
  // A convex function lies above its tangent plane at x. Another function may lie below that plane by the missing bend.
  double least = 0;
  for (int i = 0; i < n; ++i) {
    slope[i] = getSlope(i);
    least += 0.5 * x[i] * (g[i] + slope[i]) - std::fabs(slope[i]) - slope[i] * x[i];
  }
  // x is no farther than 2 from any place.
  return settled + least - 4 * GetLackOfBend();
}

// A lower or an upper bound of the distance.
double GetBound(const VekPieceForm& a, const VekPieceForm& b, bool wantsGreatest) {
  const VekMathVector gap = a.c - b.c;
  Quadratic f{a.count + b.count, {}, {}};
  VekMathVector linear[kMostUnknowns], square[6];
  int squares = 0;
  double sizes[3] = {0, 0, 0};  // of the first, second and third order
  double cubic = 0, mixed = 0;  // along the gap; products of the first and second order
  for (const VekPieceForm* form : {&a, &b}) {
    const int from = form == &a ? 0 : a.count;
    const double sign = form == &a ? 1 : -1;
    for (int i = 0; i < form->count; ++i) linear[from + i] = sign * form->first[i], sizes[0] += form->first[i].Norm();
    for (int i = 0; i < (form->count == 1 ? 1 : 3); ++i)
      square[squares++] = sign * form->second[i], sizes[1] += form->second[i].Norm();
    for (int i = 0; i < (form->count == 1 ? 1 : 4); ++i)
      sizes[2] += form->third[i].Norm(), cubic += std::fabs(gap * form->third[i]);
    f.h[from][from] = 2 * sign * (gap * form->second[0]);
    if (form->count == 1) continue;
    f.h[from + 1][from + 1] = 2 * sign * (gap * form->second[2]);
    f.h[from][from + 1] = f.h[from + 1][from] = sign * (gap * form->second[1]);
  }
  for (int i = 0; i < f.n; ++i) {
    f.g[i] = gap * linear[i];
    for (int j = 0; j < f.n; ++j) f.h[i][j] += linear[i] * linear[j];
    for (int j = 0; j < squares; ++j) mixed += std::fabs(linear[i] * square[j]);
  }
  // The rest moves each place of the expansions by no more than itself. So do the terms of the third order, which are
  // often better bounded by how far they lead along the gap.
  const double rest = a.rest + b.rest, third = cubic + (sizes[0] + sizes[1]) * sizes[2];
  if (!wantsGreatest) {
    const double square = gap.SquareNorm() + 2 * (f.GetLeast() - mixed);
    const auto getRoot = [](double x) { return std::sqrt(std::max(0.0, x)); };
    return std::max(0.0, std::max(getRoot(square - 2 * third), getRoot(square) - sizes[2]) - rest);
  }
  // Squares of the second and third order only add to the distance.
  const double error = mixed + third + 0.5 * (sizes[1] * sizes[1] + sizes[2] * sizes[2]);
  for (int i = 0; i < f.n; ++i) {
    f.g[i] = -f.g[i];
    for (int j = 0; j < f.n; ++j) f.h[i][j] = -f.h[i][j];
  }
  return std::min(std::sqrt(gap.SquareNorm() + 2 * (error - f.GetLeast())),
                  gap.Norm() + sizes[0] + sizes[1] + sizes[2]) +
         rest;
}

}  // namespace

double VekGetLeastDistance(const VekPieceForm& a, const VekPieceForm& b) { return GetBound(a, b, false); }
double VekGetGreatestDistance(const VekPieceForm& a, const VekPieceForm& b) { return GetBound(a, b, true); }

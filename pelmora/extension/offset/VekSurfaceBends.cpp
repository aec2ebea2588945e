#include "VekSurfaceBends.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "VekMathConstants.h"
#include "VekMathCurvature.h"
#include "VekMathDescentXY.h"
#include "VekSurface.h"

std::vector<VekSurfaceBends::Cell> VekFindSurfaceCells(const VekSurface& surface, const VekSurLimits& limits) {
  double u0, v0, u1, v1, unused;
  limits.GetExtremities(u0, v0, u1, v1);
  int iLow, jLow, iHigh, jHigh;
  limits.GetLocalExtremities(unused, unused, unused, unused, iLow, jLow, iHigh, jHigh);
  const auto lines = surface.GetInnerLines(3);
  std::vector<VekSurfaceBends::Cell> cells;
  for (int i = iLow; i <= iHigh; ++i)
    for (int j = jLow; j <= jHigh; ++j) {
      VekSurLimits patch;
      surface.GetPatchLimits(i, j, patch);
      double low[2] = {u0, v0}, high[2] = {u1, v1};
      if (!patch.IsEmpty()) {
        double p0, q0, p1, q1;
        patch.GetExtremities(p0, q0, p1, q1);
        if (i > iLow) low[0] = std::max(u0, p0);
        if (j > jLow) low[1] = std::max(v0, q0);
        if (i < iHigh) high[0] = std::min(u1, p1);
        if (j < jHigh) high[1] = std::min(v1, q1);
      }
      if (!(low[0] < high[0] && low[1] < high[1])) continue;
      double from = low[0];
      for (const double line : lines)
        if (line > from && line < high[0]) {
          cells.push_back({i, j, {from, low[1]}, {line, high[1]}});
          from = line;
        }
      cells.push_back({i, j, {from, low[1]}, {high[0], high[1]}});
    }
  return cells;
}

VekSurfaceBends::VekSurfaceBends(const VekSurface& surface, const VekSurLimits& limits, bool isPositive)
    : surface_(surface), side_(isPositive ? 1 : -1), cells_(VekFindSurfaceCells(surface, limits)) {}

double VekSurfaceBends::EvalRegular(const Cell& cell, double u, double v, bool& isRegular) const {
  double jet[3 * 6];
  surface_.EvalJet(cell.i, cell.j, u, v, 2, jet);
  const VekMathVector Su(jet[3], jet[4], jet[5]), Sv(jet[6], jet[7], jet[8]);
  const VekMathVector Suu(2 * jet[9], 2 * jet[10], 2 * jet[11]), Suv(jet[12], jet[13], jet[14]),
      Svv(2 * jet[15], 2 * jet[16], 2 * jet[17]);
  double k1 = 0, k2 = 0;
  VekMathDirection2D d1, d2;
  isRegular = ComputePrincipalCurvatures(Su, Sv, Suu, Suv, Svv, k1, d1, k2, d2) == 0;
  return side_ > 0 ? k1 : -k2;
}

double VekSurfaceBends::Eval(const Cell& cell, double u, double v) const {
  bool isRegular;
  const double value = EvalRegular(cell, u, v, isRegular);
  if (isRegular) return value;
  // A pole or a tip: the radius goes on straight from two places further in.
  constexpr double kStep = 1e-3;
  double inside[2];
  for (int k = 0; k < 2; ++k) {
    const double step = kStep * (k == 0 ? 1 : 0.5);
    inside[k] = EvalRegular(cell, u + step * ((cell.low[0] + cell.high[0]) / 2 - u),
                            v + step * ((cell.low[1] + cell.high[1]) / 2 - v), isRegular);
    if (!isRegular) return 0;
  }
  if (inside[0] <= 0 || inside[1] <= 0) return inside[1];
  const double radius = 2 / inside[1] - 1 / inside[0];
  return radius > 0.01 / inside[1] ? 1 / radius : VekMathInfinite;
}

double VekSurfaceBends::Eval(double u, double v) const {
  const Cell* nearest = nullptr;
  for (const Cell& cell : cells_)
    if (u >= cell.low[0] && v >= cell.low[1]) nearest = &cell;
  return Eval(nearest ? *nearest : cells_.front(), u, v);
}

namespace {

// Climbs to the largest value of a cell, or descends for sign -1.
class Climb : public VekDescentXY {
 public:
  Climb(const VekSurfaceBends& bends, const VekSurfaceBends::Cell& cell, double sign)
      : VekDescentXY(cell.low, cell.high), bends_(bends), cell_(cell), sign_(sign) {}

 protected:
  bool Evaluate(const double x[2], double& value, double gradient[2], double hessian[3]) override {
    constexpr double kStep = 2e-3;
    const double du = kStep * (cell_.high[0] - cell_.low[0]), dv = kStep * (cell_.high[1] - cell_.low[1]);
    // Around a place that keeps the steps inside: beyond a border there may be the other side of a tip.
    const double u = std::clamp(x[0], cell_.low[0] + du, cell_.high[0] - du);
    const double v = std::clamp(x[1], cell_.low[1] + dv, cell_.high[1] - dv);
    double f[3][3];
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) f[i][j] = -sign_ * bends_.Eval(cell_, u + (i - 1) * du, v + (j - 1) * dv);
    value = -sign_ * bends_.Eval(cell_, x[0], x[1]);
    if (!std::isfinite(value)) return false;
    hessian[0] = (f[2][1] - 2 * f[1][1] + f[0][1]) / (du * du);
    hessian[1] = (f[2][2] - f[2][0] - f[0][2] + f[0][0]) / (4 * du * dv);
    hessian[2] = (f[1][2] - 2 * f[1][1] + f[1][0]) / (dv * dv);
    gradient[0] = (f[2][1] - f[0][1]) / (2 * du) + hessian[0] * (x[0] - u) + hessian[1] * (x[1] - v);
    gradient[1] = (f[1][2] - f[1][0]) / (2 * dv) + hessian[1] * (x[0] - u) + hessian[2] * (x[1] - v);
    return std::isfinite(gradient[0] + gradient[1] + hessian[0] + hessian[1] + hessian[2]);
  }

 private:
  const VekSurfaceBends& bends_;
  const VekSurfaceBends::Cell& cell_;
  const double sign_;
};

}  // namespace

VekSurfaceBends::Place VekSurfaceBends::Find(double sign) const {
  struct Start {
    double value, x[2];
    const Cell* cell;
  };
  std::vector<Start> starts;
  double low = VekMathInfinite, high = -VekMathInfinite;
  std::vector<double> values;
  // Takes the best of every neighbourhood on a grid over a cell; answers the best of all.
  const auto sample = [&](const Cell& cell, int n) {
    values.resize(static_cast<size_t>(n + 1) * (n + 1));
    const auto at = [&](int i, int j) -> double& { return values[static_cast<size_t>(i) * (n + 1) + j]; };
    const auto place = [&](int k, int i) { return cell.low[k] + (cell.high[k] - cell.low[k]) * i / n; };
    for (int i = 0; i <= n; ++i)
      for (int j = 0; j <= n; ++j) {
        const double value = Eval(cell, place(0, i), place(1, j));
        low = std::min(low, value), high = std::max(high, value);
        at(i, j) = sign * value;
      }
    for (int i = 0; i <= n; ++i)
      for (int j = 0; j <= n; ++j) {
        bool isBest = true;
        for (int p = std::max(i - 1, 0); p <= std::min(i + 1, n); ++p)
          for (int q = std::max(j - 1, 0); q <= std::min(j + 1, n); ++q)
            if (at(p, q) > at(i, j) || (at(p, q) == at(i, j) && (p < i || (p == i && q < j)))) isBest = false;
        if (isBest) starts.push_back({at(i, j), {place(0, i), place(1, j)}, &cell});
      }
    return *std::max_element(values.begin(), values.end());
  };
  constexpr size_t kFineCells = 9;
  if (cells_.size() <= kFineCells) {
    for (const Cell& cell : cells_) sample(cell, 24);
  } else {  // finely where something was found
    std::vector<std::pair<double, const Cell*>> ranked;
    for (const Cell& cell : cells_) ranked.emplace_back(sample(cell, cells_.size() < 100 ? 7 : 5), &cell);
    std::partial_sort(ranked.begin(), ranked.begin() + kFineCells, ranked.end(), std::greater<>());
    for (size_t i = 0; i < kFineCells; ++i) sample(*ranked[i].second, 24);
  }
  constexpr size_t kStarts = 24;
  const auto better = [](const Start& a, const Start& b) { return a.value > b.value; };
  std::partial_sort(starts.begin(), starts.begin() + std::min(kStarts, starts.size()), starts.end(), better);
  if (starts.size() > kStarts) starts.resize(kStarts);
  Place best{sign * starts.front().value, starts.front().x[0], starts.front().x[1],
             high - low <= 1e-9 * std::max(std::fabs(low), std::fabs(high))};
  if (best.isConstant || !std::isfinite(best.value) || std::fabs(best.value) >= VekMathInfinite) return best;
  for (Start& start : starts) {
    Climb climb(*this, *start.cell, sign);
    climb.Run(start.x, 20);
    const double value = Eval(*start.cell, start.x[0], start.x[1]);
    if (sign * value > sign * best.value) best = {value, start.x[0], start.x[1], false};
  }
  return best;
}

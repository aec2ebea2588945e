/*
 * Measures how sharply a surface curves towards one chosen side: at a point, at the largest or
 * smallest place within limits, and along a curve on the surface. The constructor splits the
 * limits into smooth cells, and evaluation and search work cell by cell. Find samples the cells on
 * grids, gathers promising places as starts and refines the best of them by a descent with exact
 * derivatives, while Eval has the last word on each value. Grid values carry the sign of the
 * search, so looking for the smallest bend is also a hunt for a maximum.
 */
#include "VekSurfaceBends.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "VekArcParts.h"
#include "VekCrvLimits.h"
#include "VekFindPeak.h"
#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekMathCurvature.h"
#include "VekMathInterruption.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"

// Gives the squared length of Su x Sv. The jet goes to order 3 because DerivU and DerivV use up
// one order and two must remain for the second derivatives. By the chain rule, unit_ enters once
// for each differentiation.
bool VekNormalLength::Evaluate(const double x[2], double& value, double gradient[2], double hessian[3]) {
  double base[3 * VekJetSize(3)];
  surface_.EvalJet(cell_.i, cell_.j, x[0], x[1], 3, base);
  const VekJet3<double, 3> jet(base);
  const VekJet<double, 2> f = jet.DerivU().Cross(jet.DerivV()).SquareNorm();
  value = f.c[0];
  gradient[0] = f.c[1] * unit_[0], gradient[1] = f.c[2] * unit_[1];
  hessian[0] = 2 * f.c[3] * unit_[0] * unit_[0], hessian[1] = f.c[4] * unit_[0] * unit_[1];
  hessian[2] = 2 * f.c[5] * unit_[1] * unit_[1];
  return std::isfinite(value);
}

VekSurfaceBends::VekSurfaceBends(const VekSurface& surface, const VekSurLimits& limits, bool isPositive)
    : surface_(surface), side_(isPositive ? 1 : -1), cells_(VekFindSmoothCells(surface, limits)) {
  const unsigned kind = surface.GetBasicSurface()->GetType();
  const bool isSame = kind == VekPlaneType || kind == VekCylinderType || kind == VekSphereType;
  // A false flag promises that the bend stays the same along that parameter, so Find samples just
  // the middle line there. A cone gets false for u and true for v.
  bendsAlong_[0] = !isSame && kind != VekConeType && kind != VekTorusType;
  bendsAlong_[1] = !isSame && kind != VekRevolutionSurfaceType && kind != VekTabulatedCylinderType;
}

// Takes k1 for the positive side and -k2 for the negative one, so a positive result means bending
// towards the chosen side: k1 = 3 and k2 = -5 give 3 or 5. When isRegular comes back false, the
// result must not be used.
double VekSurfaceBends::EvalRegular(const VekSmoothCell& cell, double u, double v, bool& isRegular) const {
  double jet[3 * 6];
  surface_.EvalJet(cell.i, cell.j, u, v, 2, jet);
  const VekMathVector Su(jet[3], jet[4], jet[5]), Sv(jet[6], jet[7], jet[8]);
  // The jet holds Taylor coefficients, so the pure second derivatives are stored halved and need
  // doubling; the mixed one is complete.
  const VekMathVector Suu(2 * jet[9], 2 * jet[10], 2 * jet[11]), Suv(jet[12], jet[13], jet[14]),
      Svv(2 * jet[15], 2 * jet[16], 2 * jet[17]);
  double k1 = 0, k2 = 0;
  VekMathDirection2D d1, d2;
  isRegular = ComputePrincipalCurvatures(Su, Sv, Suu, Suv, Svv, k1, d1, k2, d2) == 0;
  constexpr double kRounding = 1e-12;  // of the other curvature: rulings that meet in a tip are straight
  const double bend = side_ > 0 ? k1 : -k2;
  // With k1 = 1e-13 and k2 = -5 the limit is 5e-12, so the positive side yields exactly 0 instead
  // of noise with a random sign.
  return std::fabs(bend) > kRounding * std::max(std::fabs(k1), std::fabs(k2)) ? bend : 0;
}

double VekSurfaceBends::Eval(const VekSmoothCell& cell, double u, double v) const {
  bool isRegular;
  const double value = EvalRegular(cell, u, v, isRegular);
  if (isRegular) return value;
  // A pole or a tip: the radius goes on straight from two places further in.
  constexpr double kStep = 1e-3;
  double inside[2];
  for (int k = 0; k < 2; ++k) {
    const double step = kStep * (k == 0 ? 1 : 0.5);
    // Both places lie on the line to the middle of the cell, the second half as far away as the
    // first, so neither leaves the cell.
    inside[k] = EvalRegular(cell, u + step * ((cell.low[0] + cell.high[0]) / 2 - u),
                            v + step * ((cell.low[1] + cell.high[1]) / 2 - v), isRegular);
    if (!isRegular) return 0;
  }
  // Without two positive bends there are no radii to extend, so the nearer value stands.
  if (inside[0] <= 0 || inside[1] <= 0) return inside[1];
  // Radii 5.2 and 5.1 extend to 5.0, a bend of 0.2. At a sharp tip radii 2 and 1 extend to 0,
  // which is below 1% of the nearer radius and counts as infinitely sharp.
  const double radius = 2 / inside[1] - 1 / inside[0];
  return radius > 0.01 / inside[1] ? 1 / radius : VekMathInfinite;
}

double VekSurfaceBends::Eval(double u, double v) const {
  if (cells_.empty()) return 0;  // of empty limits
  const VekSmoothCell* nearest = nullptr;
  // The last match wins, which counts on cells_ being listed with rising low corners. On a shared
  // border the later cell is taken; a point below all of them falls back to the first.
  for (const VekSmoothCell& cell : cells_)
    if (u >= cell.low[0] && v >= cell.low[1]) nearest = &cell;
  return Eval(nearest ? *nearest : cells_.front(), u, v);
}

namespace {

using Jet = VekJet<double, 2>;

// The terms up to order 2.
template <int N>
VekJet3<double, 2> Cut(const VekJet3<double, N>& jet) {
  VekJet3<double, 2> result;
  // Coefficients are stored by rising order, so the first kSize are the ones to keep.
  for (int k = 0; k < 3; ++k) std::copy_n(jet.x[k].c, Jet::kSize, result.x[k].c);
  return result;
}

// Climbs to the largest value of a cell, or descends for sign -1, with exact derivatives of the curvature.
class Climb : public VekDescentXY {
 public:
  Climb(const VekSurface& surface, const VekSmoothCell& cell, double side, double sign)
      : VekDescentXY(cell.low, cell.high), surface_(surface), cell_(cell), side_(side), sign_(sign) {}

 protected:
  // L, M and N contain second derivatives of the surface and must themselves be differentiated
  // twice, hence order 4. Returns false where the normal vanishes, as the divisions below need its
  // length.
  bool Evaluate(const double x[2], double& value, double gradient[2], double hessian[3]) override {
    double base[3 * VekJetSize(4)];
    surface_.EvalJet(cell_.i, cell_.j, x[0], x[1], 4, base);
    const VekJet3<double, 4> jet(base);
    const VekJet3<double, 2> Su = Cut(jet.DerivU()), Sv = Cut(jet.DerivV()), normal = Su.Cross(Sv);
    const Jet square = normal.SquareNorm();
    if (!(square.c[0] > 0)) return false;
    const Jet inverse = square.Inverse(), root = square.InverseRoot();
    const Jet L = jet.DerivU().DerivU().Dot(normal) * root, M = jet.DerivU().DerivV().Dot(normal) * root,
              N = jet.DerivV().DerivV().Dot(normal) * root;
    const Jet E = Su.SquareNorm(), F = Su.Dot(Sv), G = Sv.SquareNorm();
    // The squared length of the normal equals E * G - F * F, so its inverse serves as the common
    // denominator.
    const Jet mean = (E * N - F * M * 2.0 + G * L) * inverse * 0.5, gauss = (L * N - M * M) * inverse;
    const Jet difference = mean * mean - gauss;
    Jet bend = mean * side_;
    constexpr double kUmbilic = 1e-12;  // of the squares: it bends alike in all directions, and the root has no slope
    // For k1 = 3 and k2 = 1 the mean is 2 and the difference 1: side 1 gives 2 + 1 = 3, side -1
    // gives -2 + 1 = -1, which is -k2. The root is written as x times its inverse root.
    if (difference.c[0] > kUmbilic * mean.c[0] * mean.c[0]) bend = bend + difference * difference.InverseRoot();
    // The base class descends, so a search for the largest value has to be turned upside down.
    bend = bend * -sign_;
    value = bend.c[0];
    gradient[0] = bend.c[1] * unit_[0], gradient[1] = bend.c[2] * unit_[1];
    hessian[0] = 2 * bend.c[3] * unit_[0] * unit_[0], hessian[1] = bend.c[4] * unit_[0] * unit_[1];
    hessian[2] = 2 * bend.c[5] * unit_[1] * unit_[1];
    return std::isfinite(value + gradient[0] + gradient[1] + hessian[0] + hessian[1] + hessian[2]);
  }

 private:
  const VekSurface& surface_;
  const VekSmoothCell& cell_;
  const double side_, sign_;
};

// Where a climb may start.
struct Start {
  // The value carries the sign of the search, so starts of different cells can be ranked together.
  double value, x[2];
  const VekSmoothCell* cell;
};

// The derivatives of a surface on a grid over a cell.
struct CellGrid {
  const VekSmoothCell& cell;
  int n[2];                            // steps along u and v; 0: the middle line stands for all
  std::vector<double> places[2] = {};  // closer to each other beside the ends, where polynomials bend most
  std::vector<double> values = {};     // how sharply it bends, with the sign of the search
  std::vector<double> lengths = {};    // squares, of the normal Su x Sv

  size_t Rank(int i, int j) const { return static_cast<size_t>(i) * (n[1] + 1) + j; }
  // A direction with a single middle line has no border, so places on it count as inside.
  bool IsInside(int k, int i) const { return n[k] == 0 || (i > 0 && i < n[k]); }
};

void Fill(CellGrid& grid, const VekSurface& surface, const VekSurfaceBends& bends, double sign) {
  for (const int k : {0, 1})
    for (int i = 0; i <= grid.n[k]; ++i)
      grid.places[k].push_back(std::lerp(grid.cell.low[k], grid.cell.high[k],
                                         grid.n[k] ? 0.5 - 0.5 * std::cos(VekPI * i / grid.n[k]) : 0.5));
  grid.values.resize(grid.Rank(grid.n[0], grid.n[1]) + 1);
  grid.lengths.resize(grid.values.size());
  for (int i = 0; i <= grid.n[0]; ++i)
    for (int j = 0; j <= grid.n[1]; ++j) {
      const double u = grid.places[0][size_t(i)], v = grid.places[1][size_t(j)];
      grid.values[grid.Rank(i, j)] = sign * bends.Eval(grid.cell, u, v);
      double jet[9];
      surface.EvalJet(grid.cell.i, grid.cell.j, u, v, 1, jet);
      grid.lengths[grid.Rank(i, j)] =
          (VekMathVector(jet[3], jet[4], jet[5]) ^ VekMathVector(jet[6], jet[7], jet[8])).SquareNorm();
    }
}

// Compares a place of a grid with its neighbours.
struct Rating {
  bool isBest, isBestOnBorder, isShortest;
};

Rating Rate(const CellGrid& grid, int i, int j) {
  const auto at = [&](int p, int q) { return grid.values[grid.Rank(p, q)]; };
  Rating rating{true, true, grid.IsInside(0, i) && grid.IsInside(1, j)};
  for (int p = std::max(i - 1, 0); p <= std::min(i + 1, grid.n[0]); ++p)
    for (int q = std::max(j - 1, 0); q <= std::min(j + 1, grid.n[1]); ++q) {
      if (p == i && q == j) continue;
      // Among equal values the earlier place wins, so a flat grid yields one best place rather
      // than none or all.
      const bool isBelow = at(p, q) < at(i, j) || (at(p, q) == at(i, j) && (p > i || (p == i && q > j)));
      // Only neighbours on the same border line count here. An inner place has none, so its
      // isBestOnBorder stays true and the caller must check for the border itself.
      const bool isAlong = (p == i && !grid.IsInside(0, i)) || (q == j && !grid.IsInside(1, j));
      rating.isBest &= isBelow;
      rating.isBestOnBorder &= isBelow || !isAlong;
      rating.isShortest &= grid.lengths[grid.Rank(p, q)] > grid.lengths[grid.Rank(i, j)];
    }
  return rating;
}

// Adds the best of every neighbourhood and, for the largest bend, where the normal is shortest: a surface bends most
// where it almost folds.
void AddStarts(const CellGrid& grid, const VekSurface& surface, const VekSurfaceBends& bends, bool findsLargest,
               std::vector<Start>& starts) {
  for (int i = 0; i <= grid.n[0]; ++i)
    for (int j = 0; j <= grid.n[1]; ++j) {
      const auto [isBest, isBestOnBorder, isShortest] = Rate(grid, i, j);
      const double u = grid.places[0][size_t(i)], v = grid.places[1][size_t(j)];
      const bool isOnBorder = !grid.IsInside(0, i) || !grid.IsInside(1, j);
      // The address is that of the cell the grid refers to, not of the grid, so the start may
      // outlive the grid.
      if (isBest || (isOnBorder && isBestOnBorder))
        starts.push_back({grid.values[grid.Rank(i, j)], {u, v}, &grid.cell});
      if (isShortest && findsLargest) {
        Start start{0, {u, v}, &grid.cell};
        VekNormalLength(surface, grid.cell).Run(start.x, 20);
        // No sign is applied, which is right only because this branch runs for the largest bend,
        // where the sign is positive.
        start.value = bends.Eval(grid.cell, start.x[0], start.x[1]);
        starts.push_back(start);
      }
    }
}

}  // namespace

VekSurfaceBends::Place VekSurfaceBends::Find(double sign) const {
  if (cells_.empty()) return {0, 0, 0, true};  // limits without width hold nothing that bends
  std::vector<Start> starts;
  double low = VekMathInfinite, high = -VekMathInfinite;  // with the sign of the search
  // Returns the best value of a cell.
  const auto sample = [&](const VekSmoothCell& cell, int fineness) {
    VekMathInterruption::Check();
    const auto count = [&](int k, const VekKnotVector* knots) {
      constexpr int kUsualDegree = 5;  // a patch of a higher one may have more waves
      const int degree = knots ? knots->GetDegree() : 0;
      // A degree of 10 doubles 24 steps to 48; without a knot vector the fineness is used
      // unchanged.
      return !bendsAlong_[k] ? 0 : degree > kUsualDegree ? fineness * degree / kUsualDegree : fineness;
    };
    CellGrid grid{cell, {count(0, surface_.GetKnotVectorU()), count(1, surface_.GetKnotVectorV())}};
    Fill(grid, surface_, *this, sign);
    for (const double value : grid.values) low = std::min(low, value), high = std::max(high, value);
    AddStarts(grid, surface_, *this, sign > 0, starts);
    return *std::max_element(grid.values.begin(), grid.values.end());
  };
  constexpr size_t kFineCells = 16;
  if (cells_.size() <= kFineCells) {
    for (const VekSmoothCell& cell : cells_) sample(cell, 24);
  } else {  // finely where something was found
    std::vector<std::pair<double, const VekSmoothCell*>> ranked;
    // The coarse pass visits every cell, and its starts remain in the list beside those of the
    // finer pass.
    for (const VekSmoothCell& cell : cells_) ranked.emplace_back(sample(cell, cells_.size() < 100 ? 9 : 7), &cell);
    std::partial_sort(ranked.begin(), ranked.begin() + kFineCells, ranked.end(), std::greater<>());
    for (size_t i = 0; i < kFineCells; ++i) sample(*ranked[i].second, 24);
  }
  constexpr size_t kStarts = 64;
  const auto better = [](const Start& a, const Start& b) { return a.value > b.value; };
  // The front is valid because cells_ is not empty and each grid contributes at least its best
  // place. The sort must come before the cut, or good starts would be lost.
  std::partial_sort(starts.begin(), starts.begin() + std::min(kStarts, starts.size()), starts.end(), better);
  if (starts.size() > kStarts) starts.resize(kStarts);
  constexpr double kConstant = 1e-9;  // relative: the bends differ by rounding
  // Multiplying by the sign again restores the true bend. A plane has low = high = 0 and passes as
  // constant only because the comparison admits equality.
  Place best{sign * starts.front().value, starts.front().x[0], starts.front().x[1],
             high - low <= kConstant * std::max(std::fabs(low), std::fabs(high))};
  if (best.isConstant || !std::isfinite(best.value) || std::fabs(best.value) >= VekMathInfinite) return best;
  for (Start& start : starts) {
    VekMathInterruption::Check();
    Climb(surface_, *start.cell, side_, sign).Run(start.x, 30);
    const double value = Eval(*start.cell, start.x[0], start.x[1]);
    // Eval judges the place reached, so a climb that fails or strays cannot worsen the result.
    if (sign * value > sign * best.value) best = {value, start.x[0], start.x[1], false};
  }
  return best;
}

// Samples each smooth stretch of the curve and narrows in around the local peaks. If the limits
// yield no arc parts, the result is -VekMathInfinite.
double VekSurfaceBends::FindLargestAlong(const VekPCurve& curve, const VekCrvLimits& limits) const {
  double largest = -VekMathInfinite;
  for (const VekArcPart& part : VekGetArcParts(curve, limits)) {
    const auto eval = [&](double t) {
      const VekSurParam param = curve.GetSurParam(curve.CreateParam(t, part.arc));
      const double value = Eval(param.GetParamU(), param.GetParamV());
      // Each evaluation updates the maximum, including those made inside VekFindPeak, whose return
      // value is therefore not needed.
      largest = std::max(largest, value);
      return value;
    };
    std::vector<double> ends;
    curve.FindKinks(part.arc, 4, part.low, part.high, ends);  // between them the curvature has two smooth derivatives
    ends.insert(ends.begin(), part.low);
    ends.push_back(part.high);
    for (size_t i = 0; i + 1 < ends.size(); ++i) {
      VekMathInterruption::Check();
      constexpr int n = 32;
      // Clamping lets the bracket of the first or last sample shrink to one step instead of
      // leaving the stretch.
      const auto place = [&](int k) { return ends[i] + (ends[i + 1] - ends[i]) * std::clamp(k, 0, n) / n; };
      double values[n + 1];
      for (int k = 0; k <= n; ++k) values[k] = eval(place(k));
      for (int k = 0; k <= n && largest < VekMathInfinite; ++k) {
        // Samples equal to a neighbour are kept, since a peak may lie between two equal values.
        if (values[k] < values[std::max(k - 1, 0)] || values[k] < values[std::min(k + 1, n)]) continue;
        VekFindPeak(eval, place(k - 1), place(k + 1));
      }
    }
  }
  return largest;
}

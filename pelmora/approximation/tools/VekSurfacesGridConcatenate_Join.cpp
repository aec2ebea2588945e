// How a grid of surfaces becomes one.

#include <algorithm>
#include <cmath>

#include "VekFrFHomogenization.h"
#include "VekFrFNurbsBipar.h"
#include "VekMathBox.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "pelmora/approximation/VekNurbsQuality.h"
#include "pelmora/approximation/VekSurfacesGridConcatenate.h"
#include "pelmora/framework/VekIsGiven.h"

int VekSurfacesGridConcatenate::Join() {
  joined_.reset();
  // -1 stands for not measured, and it remains if one of the steps below fails.
  gap_ = angle_ = smoothDeviation_ = -1;
  Forms cells;
  // The order matters: IsPinched and ShareKnots work on cells that are already cut and turned to
  // the directions of the grid. ShareKnots changes the cells themselves, although the list is
  // const.
  if (cells_.empty() || count_[0] < 1 || count_[1] < 1 || !CutCells(cells) || IsPinched(cells) || !ShareKnots(cells))
    return 1;
  // MeasureGaps must come before Assemble, which adds to gap_. FindBorders must come before it
  // too, since the joined knots are placed between borders_.
  gap_ = MeasureGaps(cells);
  FindBorders(cells);
  Assemble(cells);
  return 0;
}

// The wanted part of each surface, turned as its flags say. False where nothing is left.
bool VekSurfacesGridConcatenate::CutCells(Forms& cells) const {
  const VekTolerance& lengths = GetModelTolerance();
  for (const Cell& cell : cells_) {
    if (!VekIsGiven(cell.surface)) return false;
    auto form = std::make_unique<VekFrFNurbsBipar>(cell.surface, nullptr, lengths);
    double ends[2][2];
    for (int k = 0; k < 2; ++k) {
      const VekKnotVector& knots = form->GetData().GetKnots(k + 1);
      ends[k][0] = cell.low[k], ends[k][1] = cell.high[k];
      for (double& end : ends[k]) {
        // Ends beyond the surface are pulled back to its domain. On a domain from 0 to 2, a part
        // from 3 to 4 becomes 2 to 2 and is refused below as empty.
        end = std::clamp(end, knots.GetKnots()[0], knots.GetKnots()[knots.GetNumberOfArcs()]);
        // An end that nearly meets a knot is moved onto it, as the split would otherwise leave a
        // tiny arc beside that knot.
        for (int i = 0; i < knots.GetNumberOfKnots(); ++i)
          if (std::fabs(end - knots.GetKnots()[i]) < lengths.Epsg()) end = knots.GetKnots()[i];
      }
      if (ends[k][1] - ends[k][0] < lengths.Epsg()) return false;
    }
    // Cut first, since the ends are given in the surface's own parameters. Invert before
    // exchanging, since the flags name its own u and v: invertU together with exchange reverses
    // what becomes v of the grid. GetSurfaceMapping relies on this order.
    form->ActiveSplit(ends[0], ends[1]);
    if (cell.invertU) form->InvertU();
    if (cell.invertV) form->InvertV();
    if (cell.exchange) form->ExchangeUV();
    cells.push_back(std::move(form));
  }
  return true;
}

// Whether the whole would shrink to a point somewhere but along a side of the grid.
bool VekSurfacesGridConcatenate::IsPinched(const Forms& cells) const {
  int points[4] = {0, 0, 0, 0};  // borders on the sides low u, high u, low v, high v
  for (int j = 0; j < count_[1]; ++j)
    for (int i = 0; i < count_[0]; ++i) {
      VekNurbsQuality quality(GetFactory(), configuration_.Get(), cells[Rank(0, i, j)].get());
      quality.AddDiagnosticTypeToCheck(VekNurbsDegeneratedBorder, VekNurbsWarning, -1);
      int borders = 0;
      // If the check itself fails, borders stays 0 and the cell counts as having no side that is a
      // point.
      if (quality.RunCheck() == 0) quality.GetPointingInfo(borders);
      const bool isOutside[] = {i == 0, i == count_[0] - 1, j == 0, j == count_[1] - 1};
      for (int side = 0; side < 4; ++side) {
        // One bit for each side in the order of points: a value of 5 means low u and low v.
        if (!(borders >> side & 1)) continue;
        if (!isOutside[side]) return true;
        ++points[side];
      }
    }
  // An outer side may shrink to a point in all its cells or in none. In a grid of 3 x 2, low u
  // must count 0 or 2 and low v 0 or 3.
  for (int side = 0; side < 4; ++side)
    if (points[side] != 0 && points[side] != count_[side < 2 ? 1 : 0]) return true;
  return false;
}

// The same knots along u down a column, along v through a row, and the same degrees everywhere.
bool VekSurfacesGridConcatenate::ShareKnots(const Forms& cells) const {
  for (int k = 0; k < 2; ++k)
    for (int i = 0; i < count_[k]; ++i) {
      std::vector<VekFrFNurbsBipar*> line;
      // Rank(k, i, j) takes the place along direction k first and the place across it second, so
      // one loop serves both directions.
      for (int j = 0; j < count_[1 - k]; ++j) line.push_back(cells[Rank(k, i, j)].get());
      if (VekFrFHomogenization(line.data(), count_[1 - k], k + 1, VekSkillRunNow).Compute() != 0) return false;
    }
  for (int k = 0; k < 2; ++k) {
    const auto getDegree = [k](const auto& cell) { return cell->GetData().GetKnots(k + 1).GetDegree(); };
    int degree = 1;
    // The whole has a single degree in each direction, so the highest one wins: beside a cell of
    // degree 5, one of degree 2 is raised by 3.
    for (const auto& cell : cells) degree = std::max(degree, getDegree(cell));
    for (const auto& cell : cells)
      if (const int missing = degree - getDegree(cell); missing > 0) cell->IncreaseDegree(missing, k + 1);
  }
  return true;
}

// How fast a row or column of cells runs through its first border, or its last one.
double VekSurfacesGridConcatenate::MeasureSpeed(const Forms& cells, int k, int i, bool atEnd) const {
  double speed = 0;
  for (int j = 0; j < count_[1 - k]; ++j) {
    const VekNurbsBiparData& data = cells[Rank(k, i, j)]->GetData();
    const VekKnotVector& knots = data.GetKnots(k + 1);
    // n counts the control points along direction k, m those across it.
    const int n = k == 0 ? data.GetCountU() : data.GetCountV(), m = k == 0 ? data.GetCountV() : data.GetCountU();
    const int last = knots.GetNumberOfArcs();
    const double span =
        atEnd ? knots.GetKnots()[last] - knots.GetKnots()[last - 1] : knots.GetKnots()[1] - knots.GetKnots()[0];
    // Control points are stored with v running fastest. p is the place along k and q the place
    // across it, so their roles swap when k is v.
    const auto rankOf = [&](int p, int q) {
      return k == 0 ? static_cast<size_t>(p) * m + q : static_cast<size_t>(q) * n + p;
    };
    const auto at = [&](size_t rank) {
      const double* x = &data.points[3 * rank];
      return VekMathPoint(x[0], x[1], x[2]);
    };
    for (int q = 0; q < m; ++q) {
      const size_t border = rankOf(atEnd ? n - 1 : 0, q), next = rankOf(atEnd ? n - 2 : 1, q);
      const double pull = data.IsRational() ? data.weights[next] / data.weights[border] : 1;
      // The length of the end derivative, degree * distance / span, as a mean over the m control
      // points of the border. Degree 3, a distance of 2 and a span of 0.5 give 12. For a rational
      // cell the ratio of the two weights belongs to that derivative.
      speed += at(border).DistanceTo(at(next)) * pull * knots.GetDegree() / span / m;
    }
  }
  return speed;
}

// The speed through its borders decides the share of a cell: derivatives then agree at smooth joins.
void VekSurfacesGridConcatenate::FindBorders(const Forms& cells) {
  for (int k = 0; k < 2; ++k) {
    borders_[k] = {0};
    double factor = 1;
    for (int i = 0; i < count_[k]; ++i) {
      if (i > 0 && !keepsLengths_) {
        // The earlier cell has already been stretched by factor, which divides its speed. If it
        // leaves at 6 and the next one enters at 12, the next factor is 2: its width doubles and
        // its speed falls to 6 as well.
        const double before = MeasureSpeed(cells, k, i - 1, true) / factor, after = MeasureSpeed(cells, k, i, false);
        // A speed of zero, as at a side that is a point, gives no ratio; the cell then keeps its
        // own width.
        factor = before > 0 && after > 0 ? after / before : 1;
      }
      // The first cell across is enough, because ShareKnots gave all cells of this line the same
      // knots.
      const VekKnotVector& knots = cells[Rank(k, i, 0)]->GetData().GetKnots(k + 1);
      const double width = knots.GetKnots()[knots.GetNumberOfArcs()] - knots.GetKnots()[0];
      borders_[k].push_back(borders_[k].back() + width * factor);
    }
  }
}

// Returns which control point of the whole is the first one of each cell.
std::vector<int> VekSurfacesGridConcatenate::JoinKnots(const Forms& cells, int k, VekKnotVector& knots) const {
  const int degree = cells[0]->GetData().GetKnots(k + 1).GetDegree();
  std::vector<double> values{0};
  std::vector<int> multiplicities{degree + 1}, starts;
  int poles = 0;
  for (int i = 0; i < count_[k]; ++i) {
    const VekKnotVector& own = cells[Rank(k, i, 0)]->GetData().GetKnots(k + 1);
    starts.push_back(poles);
    // Neighbours share the control points on their border, hence one less. Cells with 4 and 5 of
    // them start at 0 and 3, and the whole has 8.
    poles += own.GetNumberOfControlPoints() - 1;
    const double from = own.GetKnots()[0], width = own.GetKnots()[own.GetNumberOfArcs()] - from,
                 scale = (borders_[k][i + 1] - borders_[k][i]) / width;
    // Starts at 1, since the first knot of a cell is the border that the cell before, or the
    // initial 0, has already put in.
    for (int rank = 1; rank < own.GetNumberOfKnots(); ++rank) {
      const bool isBorder = rank == own.GetNumberOfKnots() - 1;
      // At a border the value is copied from borders_ rather than computed, so that the knot is
      // exactly the parameter that RunConcatenationCheck asks about.
      values.push_back(isBorder ? borders_[k][i + 1] : borders_[k][i] + (own.GetKnots()[rank] - from) * scale);
      // A multiplicity equal to the degree makes the surface pass through the shared control
      // points and promises no more than C0 there. Only the two outer ends take one more.
      multiplicities.push_back(!isBorder            ? own.GetKnotMultiplicity(rank + 1)
                               : i == count_[k] - 1 ? degree + 1
                                                    : degree);
    }
  }
  knots.SetNonUniformKnotVector(degree, static_cast<int>(values.size()), values.data(), multiplicities.data());
  return starts;
}

// All weights of a cell may be multiplied: so they agree at the corner that it shares with the cell before.
std::vector<double> VekSurfacesGridConcatenate::FindWeightFactors(const Forms& cells) const {
  const auto getWeight = [&](int i, int j, bool lastU, bool lastV) {
    const VekNurbsBiparData& data = cells[Rank(0, i, j)]->GetData();
    const size_t p = lastU ? data.GetCountU() - 1 : 0, q = lastV ? data.GetCountV() - 1 : 0;
    return data.IsRational() ? data.weights[p * data.GetCountV() + q] : 1;
  };
  std::vector<double> factors(cells.size(), 1);
  for (int j = 0; j < count_[1]; ++j)
    for (int i = 0; i < count_[0]; ++i) {
      double& factor = factors[Rank(0, i, j)];
      // Cells take their factor from the one before in u, and those at i == 0 from the one before
      // in v, so that factor is always ready. If the corner weighs 0.5 there and 1 here, this cell
      // is multiplied by 0.5. Weights elsewhere on the border may still differ, which Assemble
      // measures.
      if (i > 0)
        factor = factors[Rank(0, i - 1, j)] * getWeight(i - 1, j, true, false) / getWeight(i, j, false, false);
      else if (j > 0)
        factor = factors[Rank(0, i, j - 1)] * getWeight(i, j - 1, false, true) / getWeight(i, j, false, false);
    }
  return factors;
}

// Control points that cells share become their mean.
void VekSurfacesGridConcatenate::Assemble(const Forms& cells) {
  VekNurbsBiparData joined;
  // JoinKnots also fills joined.u and joined.v, so the counts of control points below are valid
  // only after this line.
  const std::vector<int> starts[2] = {JoinKnots(cells, 0, joined.u), JoinKnots(cells, 1, joined.v)};
  const std::vector<double> factors = FindWeightFactors(cells);
  const int nU = joined.u.GetNumberOfControlPoints(), nV = joined.v.GetNumberOfControlPoints();
  const size_t total = static_cast<size_t>(nU) * nV;
  // Four sums for each control point: x, y, z and weight. shares counts the cells that add to it:
  // two on an inner border, four where four cells meet.
  std::vector<double> sums(4 * total);
  std::vector<int> shares(total);
  bool isRational = false;
  double weightGap = 0;
  for (int j = 0; j < count_[1]; ++j)
    for (int i = 0; i < count_[0]; ++i) {
      const VekNurbsBiparData& data = cells[Rank(0, i, j)]->GetData();
      isRational |= data.IsRational();
      for (int p = 0; p < data.GetCountU(); ++p)
        for (int q = 0; q < data.GetCountV(); ++q) {
          const size_t from = static_cast<size_t>(p) * data.GetCountV() + q,
                       to = static_cast<size_t>(starts[0][i] + p) * nV + starts[1][j] + q;
          for (int c = 0; c < 3; ++c) sums[4 * to + c] += data.points[3 * from + c];
          const double weight = factors[Rank(0, i, j)] * (data.IsRational() ? data.weights[from] : 1);
          // Compares the weight with the mean of those already added, as a relative difference:
          // 1.1 against a sum of 2 from two cells gives 0.1. The first cell has nothing to compare
          // with.
          if (shares[to]) weightGap = std::max(weightGap, std::fabs(weight * shares[to] / sums[4 * to + 3] - 1));
          sums[4 * to + 3] += weight;
          ++shares[to];
        }
    }
  joined.points.resize(3 * total);
  // One rational cell makes the whole rational; the others then contribute the weight 1 times
  // their factor.
  if (isRational) joined.weights.resize(total);
  for (size_t k = 0; k < total; ++k) {
    for (int c = 0; c < 3; ++c) joined.points[3 * k + c] = sums[4 * k + c] / shares[k];
    if (isRational) joined.weights[k] = sums[4 * k + 3] / shares[k];
  }
  if (weightGap > 0) {  // as far as control points pull the surface when their weights change
    VekMathBox box;
    for (size_t k = 0; k < total; ++k)
      box.AddInside(VekMathPoint(joined.points[3 * k], joined.points[3 * k + 1], joined.points[3 * k + 2]));
    VekMathPoint low, high;
    box.GetLow(low), box.GetHigh(high);
    // The relative difference is scaled by the diagonal of the box around all control points:
    // 0.0001 with a diagonal of 500 adds 0.05. RunOperator holds the sum against its tolerance.
    gap_ += weightGap * low.DistanceTo(high);
  }
  joined_ = std::make_unique<VekFrFNurbsBipar>(std::move(joined), GetModelTolerance());
}

// Between borders at equal shares of their length: they have the same knots by now.
double VekSurfacesGridConcatenate::MeasureGaps(const Forms& cells) const {
  double widest = 0;
  const auto eval = [](const VekFrFNurbsBipar& cell, int k, bool atEnd, double share) {
    double at[2];
    for (int c = 0; c < 2; ++c) {
      const VekKnotVector& knots = cell.GetData().GetKnots(c + 1);
      const double low = knots.GetKnots()[0], high = knots.GetKnots()[knots.GetNumberOfArcs()];
      // For direction k, atEnd counts as 0 or 1 and picks one end of the cell; the other parameter
      // follows share.
      at[c] = low + (high - low) * (c == k ? atEnd : share);
    }
    VekSurEvalLocal result;
    cell.Eval(at[0], at[1], 1, result);
    VekMathPoint point;
    result.GetPoint(point);
    return point;
  };
  for (int k = 0; k < 2; ++k)
    for (int i = 0; i + 1 < count_[k]; ++i)
      for (int j = 0; j < count_[1 - k]; ++j) {
        const VekFrFNurbsBipar &before = *cells[Rank(k, i, j)], &after = *cells[Rank(k, i + 1, j)];
        // GetKnots(2 - k) is the direction along the border: v for k == 0, u for k == 1. Three
        // arcs give 24 steps and 25 places, both ends included.
        const int places = 8 * before.GetData().GetKnots(2 - k).GetNumberOfArcs();
        for (int place = 0; place <= places; ++place) {
          const double share = static_cast<double>(place) / places;
          // The result is the widest distance among these places only. A grid of one cell has no
          // inner border and yields 0.
          widest = std::max(widest, eval(before, k, true, share).DistanceTo(eval(after, k, false, share)));
        }
      }
  return widest;
}

/*
 * Finds places where two surfaces meet by dense sampling, and holds an operator's answer against
 * them. Each surface is cut into cells with padded boxes, under a binary tree of boxes.
 * FindIntersectionDensely walks down both trees at once, drops pairs of boxes that lie apart, and
 * has Refine start from the middles of the last two cells. CheckIntersection turns the operator's
 * curves, points and borders of shared regions into trails, and counts the places found that no
 * trail comes near.
 */
#include "DenseIntersection.h"

#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekEdgeCurve.h"
#include "VekMathVector.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// Starts inside out, so the first Add sets both ends, and an empty box changes nothing when added
// to another. Boxes that merely touch do meet.
struct Box {
  double low[3] = {1e300, 1e300, 1e300}, high[3] = {-1e300, -1e300, -1e300};
  void Add(const VekMathPoint& p) {
    for (int k = 0; k < 3; ++k) low[k] = std::min(low[k], p[k]), high[k] = std::max(high[k], p[k]);
  }
  void Add(const Box& b) {
    for (int k = 0; k < 3; ++k) low[k] = std::min(low[k], b.low[k]), high[k] = std::max(high[k], b.high[k]);
  }
  double Size() const { return std::hypot(high[0] - low[0], high[1] - low[1], high[2] - low[2]); }
  bool Meets(const Box& b) const {
    for (int k = 0; k < 3; ++k)
      if (low[k] > b.high[k] || b.low[k] > high[k]) return false;
    return true;
  }
};

// Even steps inside each patch, so that creases lie between cells.
std::vector<double> MakeSteps(double low, double high, const std::vector<double>& knots, int samples) {
  // Knots at or before the last step are skipped, so doubled ones do no harm. From 0 to 10 with a
  // knot at 4, 20 samples give 8 steps up to it and 12 beyond; a narrow patch still gets 3.
  std::vector<double> steps = {low};
  for (const double knot : knots) {
    const double from = steps.back(), to = std::min(knot, high);
    if (to <= from) continue;
    const int n = std::max(3, static_cast<int>(samples * (to - from) / (high - low)));
    for (int i = 1; i <= n; ++i) steps.push_back(from + (to - from) * i / n);
  }
  return steps;
}

struct Grid {
  const VekSurface* surface;
  std::vector<double> steps[2];
  std::vector<Box> cells;
  int n[2];

  Grid(const VekSurface* s, const VekSurLimits& limits, int samples) : surface(s) {
    double low[2], high[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    int patches[2];
    s->GetNumberOfPatches(patches[0], patches[1]);
    for (int d = 0; d < 2; ++d) {
      std::vector<double> knots;
      for (int i = 1; i <= patches[d]; ++i) {
        VekSurLimits patch;
        d ? s->GetPatchLimits(1, i, patch) : s->GetPatchLimits(i, 1, patch);
        double a[2], b[2];
        patch.GetExtremities(a[0], a[1], b[0], b[1]);
        if (b[d] > low[d]) knots.push_back(b[d]);
      }
      knots.push_back(high[d]);
      steps[d] = MakeSteps(low[d], high[d], knots, samples);
      n[d] = static_cast<int>(steps[d].size()) - 1;
    }
    std::vector<VekMathPoint> points;
    for (const double u : steps[0])
      for (const double v : steps[1]) points.push_back(s->EvalPoint(s->CreateParam(u, v)));
    const auto at = [&](int i, int j) { return points[static_cast<size_t>(i * (n[1] + 1) + j)]; };
    for (int i = 0; i < n[0]; ++i)
      for (int j = 0; j < n[1]; ++j) {
        Box box;
        for (int k = 0; k < 4; ++k) box.Add(at(i + k % 2, j + k / 2));
        // A fifth of the diagonal goes to each side, so 1 for a diagonal of 5. The constant gives
        // thickness to a cell whose corners coincide.
        const double margin = 0.2 * box.Size() + 1e-9;  // for the bulge between the corners
        for (int k = 0; k < 3; ++k) box.low[k] -= margin, box.high[k] += margin;
        cells.push_back(box);
      }
  }
  Box GetBox(const int* r) const {  // i0, j0, i1, j1
    Box box;
    for (int i = r[0]; i < r[2]; ++i)
      for (int j = r[1]; j < r[3]; ++j) box.Add(cells[static_cast<size_t>(i * n[1] + j)]);
    return box;
  }
};

// The two children lie next to each other, at `child` and `child + 1`; -1 marks a leaf, a single
// cell. Indices stay good while the vector grows.
struct Tree {  // of boxes over rectangles of cells
  Box box;
  int r[4];
  int child = -1;
};

void Build(const Grid& grid, std::vector<Tree>& tree, size_t at) {
  const int* r = tree[at].r;
  if (r[2] - r[0] == 1 && r[3] - r[1] == 1) return;
  // Halves the longer side: 8 by 3 cells from 0 split at 4 in the first direction. `r` points into
  // the vector, which push_back may move, so it is read for the last time here.
  const int d = r[3] - r[1] > r[2] - r[0], middle = (r[d] + r[2 + d]) / 2;
  const int child = static_cast<int>(tree.size());
  for (int k = 0; k < 2; ++k) {
    Tree half = tree[at];
    half.r[k ? d : 2 + d] = middle;
    half.child = -1;
    half.box = grid.GetBox(half.r);
    tree.push_back(half);
  }
  tree[at].child = child;
  Build(grid, tree, static_cast<size_t>(child)), Build(grid, tree, static_cast<size_t>(child) + 1);
}

// Steps of least length towards P1 = P2, kept inside the limits.
bool Refine(const Grid* grids[2], double* x, DenseMeet& meet) {
  const double start[4] = {x[0], x[1], x[2], x[3]};
  for (int n = 0; n < 30; ++n) {
    VekMathVector d[4];
    VekMathPoint p[2];
    for (int s = 0; s < 2; ++s) {
      const VekSurParam param = grids[s]->surface->CreateParam(x[2 * s], x[2 * s + 1]);
      p[s] = grids[s]->surface->EvalPoint(param);
      grids[s]->surface->EvalFirstDeriv(param, d[2 * s], d[2 * s + 1]);
    }
    const VekMathVector gap = p[1] - p[0];
    VekMathVector n1 = d[0] ^ d[1], n2 = d[2] ^ d[3];
    const double lengths = n1.Norm() * n2.Norm();
    // The sine is that between the normals: 0 where the surfaces touch, and also where one of them
    // has no normal. CheckIntersection uses it to tell such places from clear crossings.
    if (gap.Norm() < 1e-9) {
      std::copy_n(x, 4, meet.x);
      meet.point = p[0], meet.sine = lengths > 0 ? (n1 ^ n2).Norm() / lengths : 0;
      return true;
    }
    // Normal equations of the least step in lengths: sum of unit tangents times themselves.
    double speed[4], a[3][4];
    // Dividing by speeds measures steps in space and not in parameters. The floor keeps this
    // possible where a derivative vanishes, as at a pole.
    for (int k = 0; k < 4; ++k) speed[k] = std::max(d[k].Norm(), 1e-9);
    for (int i = 0; i < 3; ++i) {
      for (int j = 0; j < 3; ++j) {
        // Where the tangent planes coincide, no tangent leads out of them and the matrix would be
        // singular; the tiny diagonal keeps it solvable.
        a[i][j] = i == j ? 1e-12 : 0;
        for (int k = 0; k < 4; ++k) a[i][j] += d[k][i] * d[k][j] / (speed[k] * speed[k]);
      }
      a[i][3] = gap[i];
    }
    for (int i = 0; i < 3; ++i) {
      int pivot = i;
      for (int j = i + 1; j < 3; ++j)
        if (std::fabs(a[j][i]) > std::fabs(a[pivot][i])) pivot = j;
      std::swap(a[i], a[pivot]);
      if (a[i][i] == 0) return false;
      // Clears the column above the pivot too, so each unknown is a plain quotient in the end. k
      // runs down since a[j][i] is part of the factor and must change last.
      for (int j = 0; j < 3; ++j)
        if (j != i)
          for (int k = 3; k >= i; --k) a[j][k] -= a[j][i] / a[i][i] * a[i][k];
    }
    const VekMathVector force(a[0][3] / a[0][0], a[1][3] / a[1][1], a[2][3] / a[2][2]);
    for (int k = 0; k < 4; ++k) {
      const std::vector<double>& steps = grids[k / 2]->steps[k % 2];
      // The first point moves along the gap and the second against it, so that to first order both
      // steps together close it.
      x[k] += (k < 2 ? 1 : -1) * (d[k] * force) / (speed[k] * speed[k]);
      x[k] = std::clamp(x[k], steps.front(), steps.back());
      const double width = (steps.back() - steps.front()) / static_cast<double>(steps.size());
      if (std::fabs(x[k] - start[k]) > 4 * width) return false;  // found from elsewhere
    }
  }
  return false;
}

}  // namespace

// One place can be reached from several pairs of neighbouring cells and then stands in the list
// more than once, so counts taken from it are of hits, not of distinct places.
std::vector<DenseMeet> FindIntersectionDensely(const VekSurface* const surfaces[2], const VekSurLimits limits[2],
                                               int samples) {
  const Grid first(surfaces[0], limits[0], samples), second(surfaces[1], limits[1], samples);
  const Grid* grids[2] = {&first, &second};
  std::vector<Tree> trees[2];
  for (int s = 0; s < 2; ++s) {
    Tree root{{}, {0, 0, grids[s]->n[0], grids[s]->n[1]}};
    root.box = grids[s]->GetBox(root.r);
    trees[s].push_back(root);
    Build(*grids[s], trees[s], 0);
  }
  std::vector<DenseMeet> found;
  std::vector<std::pair<int, int>> stack = {{0, 0}};
  while (!stack.empty()) {
    const auto [i, j] = stack.back();
    stack.pop_back();
    const Tree &a = trees[0][static_cast<size_t>(i)], &b = trees[1][static_cast<size_t>(j)];
    if (!a.box.Meets(b.box)) continue;
    if (a.child < 0 && b.child < 0) {
      double x[4];
      for (int d = 0; d < 2; ++d) {
        const auto middle = [d](const Grid& grid, const Tree& t) {
          const size_t k = static_cast<size_t>(t.r[d]);
          return 0.5 * (grid.steps[d][k] + grid.steps[d][k + 1]);
        };
        x[d] = middle(first, a), x[2 + d] = middle(second, b);
      }
      DenseMeet meet;
      if (Refine(grids, x, meet)) found.push_back(meet);
    } else if (b.child < 0 || (a.child >= 0 && a.box.Size() > b.box.Size())) {
      // Only a node with children can be split; of two such the larger is, which keeps the boxes
      // compared alike in size.
      stack.push_back({a.child, j}), stack.push_back({a.child + 1, j});
    } else {
      stack.push_back({i, b.child}), stack.push_back({i, b.child + 1});
    }
  }
  return found;
}

namespace {

// A curve of an answer, or a point of it.
struct Trail {
  std::vector<VekMathPoint> points;  // evenly over the range of the edge
  const VekEdgeCurve* edge = nullptr;

  // A lone point has no chords, so the loops below do not run and EvalPoint is not called without
  // an edge.
  explicit Trail(const VekMathPoint& point) : points{point} {}
  explicit Trail(const VekEdgeCurve* edge) : edge(edge) {
    const int n = 20 * edge->GetNumberOfArcs() + 100;
    for (int i = 0; i <= n; ++i) points.push_back(EvalPoint(1. * i / n));
  }
  VekMathPoint EvalPoint(double ratio) const {
    VekCrvParam at;
    at.SetParam(ratio, edge->GetLimits());
    return edge->EvalPoint(at);
  }
  // By chords; a little farther from long ones.
  bool Follows(const VekMathPoint& point) const {
    constexpr double kSag = 0.05;
    for (size_t i = 0; i + 1 < points.size(); ++i)
      if (DistanceToChord(point, i) < kSag * points[i].DistanceTo(points[i + 1])) return true;
    return false;
  }
  // Exactly, for a curve may turn sharply within one chord.
  bool IsNear(const VekMathPoint& point, double reach) const {
    if (point.DistanceTo(points.back()) < reach) return true;
    // The chord sorts out cheaply: a fine search is made just where the point is within reach plus
    // the chord's own length, which leaves room for the curve to bulge.
    for (size_t i = 0; i + 1 < points.size(); ++i)
      if (DistanceToChord(point, i) < reach + points[i].DistanceTo(points[i + 1]) && ComesNear(point, i, reach))
        return true;
    return false;
  }

 private:
  double DistanceToChord(const VekMathPoint& point, size_t i) const {
    const VekMathVector away = point - points[i], chord = points[i + 1] - points[i];
    const double square = chord.SquareNorm(), t = square > 0 ? std::clamp(away * chord / square, 0., 1.) : 0;
    return (away - chord * t).Norm();
  }
  bool ComesNear(const VekMathPoint& point, size_t i, double reach) const {
    const double n = static_cast<double>(points.size() - 1);
    double low = static_cast<double>(i) / n, high = static_cast<double>(i + 1) / n;
    constexpr int kSteps = 16;
    // Each round keeps one step on either side of the best sample, at most an eighth of the range,
    // so the sixth works on 1/32768 of the chord's stretch or less.
    for (int round = 0; round < 6; ++round) {
      double best = low, nearest = 1e300;
      for (int k = 0; k <= kSteps; ++k) {
        const double ratio = std::lerp(low, high, 1. * k / kSteps), distance = point.DistanceTo(EvalPoint(ratio));
        if (distance < reach) return true;
        if (distance < nearest) nearest = distance, best = ratio;
      }
      const double step = (high - low) / kSteps;
      low = std::max(low, best - step), high = std::min(high, best + step);
    }
    return false;
  }
};

}  // namespace

IntersectionFaults CheckIntersection(VekIntersectionSurSur& op, VekSurface* const surfaces[2],
                                     const VekSurLimits limits[2], double resolution, int samples) {
  IntersectionFaults faults;
  std::vector<Trail> trails;
  for (op.BeginningCurve(); op.NextCurve();) {
    VekEdgeCurve* const edge = op.GetEdgeCurve();
    if (!edge) {
      ++faults.broken;
      continue;
    }
    trails.emplace_back(edge);
    const VekPCurve* const onSides[2] = {op.GetPCurve(0), op.GetPCurve(1)};
    const size_t n = trails.back().points.size() - 1;
    for (size_t i = 0; i <= n; ++i) {
      VekCrvParam at, own;
      at.SetParam(static_cast<double>(i) / static_cast<double>(n), edge->GetLimits());
      VekMathPoint p[2];
      for (int s = 0; s < 2; ++s) {
        edge->GetEquivalentParam(at, edge, onSides[s], own);
        p[s] = onSides[s]->EvalPoint(own);
      }
      faults.gap = std::max(faults.gap, p[0].DistanceTo(p[1]));
    }
  }
  for (op.BeginningPoint(); op.NextPoint();) {
    VekSurParam on[2];
    op.GetSurParam(on[0], on[1]);
    trails.emplace_back(surfaces[0]->EvalPoint(on[0]));
  }
  // Done before the borders of shared regions join the trails, so that these do not count as
  // doubles. Two curves that coincide add 2, once for each order. Three places along the trail
  // must lie on the other, so a mere crossing does not count.
  for (const Trail& trail : trails)
    for (const Trail& other : trails) {
      const size_t n = trail.points.size();
      faults.doubled += &trail != &other && other.Follows(trail.points[n / 4]) && other.Follows(trail.points[n / 2]) &&
                        other.Follows(trail.points[3 * n / 4]);
    }
  for (op.BeginningSurface(); op.NextSurface();) {
    short *sides, onFirst, onSecond;
    VekListPtrVekEdgeCurve borders = op.GetSurfaceBoundaries(&sides, &onFirst, &onSecond);
    for (int i = 1; i <= borders.Size(); ++i) trails.emplace_back(borders[i]);
  }
  for (const DenseMeet& meet : FindIntersectionDensely(surfaces, limits, samples)) {
    // Over a region that the surfaces share everything is a place, and beside it nearly so.
    constexpr double kLeastSine = 0.02;
    // A sine of 0.02 is an angle of about 1.15 degrees. Without a shared region, places of touch
    // count like the others.
    if (op.GetNumberOfSurfaces() > 0 && meet.sine < kLeastSine) continue;
    ++faults.places;
    const auto isNear = [&](const Trail& trail) { return trail.IsNear(meet.point, 10 * resolution); };
    if (std::any_of(trails.begin(), trails.end(), isNear)) continue;
    // Only the first miss has its parameters written down, u and v on the first surface and then
    // on the second; later ones are just counted.
    if (++faults.missed > 1) continue;
    for (const double value : meet.x) faults.first += std::to_string(value) + " ";
  }
  return faults;
}

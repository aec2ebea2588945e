/*
 * Finds where the parallel lines of a lattice meet a surface, by halving the surface into parts
 * until a line passes a part once at most or the part is small. The constructor makes three dual
 * vectors that turn a place into its coordinates i, j and t, so that a line becomes a pair of
 * whole numbers. Intersect keeps a stack of parts, and a View of the current one bounds i and j
 * over it. These bounds drop the part, halve it or send its lines to Solve. Sorting and merging
 * come last, so the order of the stack does not show in the result.
 */
#include "VekLineLattice.h"

#include <algorithm>
#include <cmath>

#include "VekMathInterruption.h"
#include "VekSurface.h"
#include "VekSurfaceCells.h"

namespace {

constexpr double kSmallest = 4;         // parts this small, in resolutions, are no more halved
constexpr double kBesideBorder = 1e-9;  // of a part's width: a place on the border of two parts belongs to both

// One part of the surface, seen along the lines: the coordinates i and j as functions of the parameters.
class View {
 public:
  // Each coordinate is its value at the middle, give or take the slopes times the half-widths and
  // what the bend may add. The first term of reach is a margin for rounding. With a value of 3.2,
  // slopes of 2 and 1, half-widths of 0.1 and 0.3 and no bend, reach is 0.5 and the part spans 2.7
  // to 3.7. The view holds references, so the lattice, surface and cell must outlive it.
  View(const VekLineLattice& lattice, const VekSurface& surface, const VekSurfaceCell& cell)
      : lattice_(lattice), surface_(surface), cell_(cell) {
    const VekMathPoint middle(cell.P[0], cell.P[1], cell.P[2]);
    for (int k = 0; k < 2; ++k) {
      const VekMathVector& dual = lattice.GetDual(k);
      centre_[k] = lattice.GetCoordinate(k, middle);
      double reach = 1e-9 * (1 + std::fabs(centre_[k]));
      for (int d = 0; d < 2; ++d) {
        slope_[k][d] = {};
        for (int c = 0; c < 3; ++c) slope_[k][d] = slope_[k][d] + dual[c] * cell.first[d].c[c];
        reach += std::fabs(slope_[k][d].m) * cell.h[d];
      }
      for (int c = 0; c < 3; ++c) reach += std::fabs(dual[c]) * cell.bend[c];
      low_[k] = centre_[k] - reach, high_[k] = centre_[k] + reach;
    }
  }

  // The numbers of the lines that may pass; false when there are none.
  bool GetLines(const int low[2], const int high[2], int first[2], int last[2]) const {
    for (int k = 0; k < 2; ++k) {
      if (low_[k] > high[k] || high_[k] < low[k]) return false;
      first[k] = static_cast<int>(std::ceil(std::max(low_[k], static_cast<double>(low[k]))));
      last[k] = static_cast<int>(std::floor(std::min(high_[k], static_cast<double>(high[k]))));
      if (first[k] > last[k]) return false;
    }
    return true;
  }

  // Whether the lines run within a small distance of the surface all over the part.
  bool IsAlong(double distance) const {
    // The line's direction times the normal, over the normal's length, is the sine of the angle
    // between line and surface. Its bound for the part, times twice the sum of the sizes, must
    // stay within the distance. With sizes of 1 and 1 and a distance of 0.001, the sine may reach
    // 0.00025.
    const VekRange3 normal = Cross(cell_.first[0], cell_.first[1]);
    const VekMathVector& along = lattice_.GetDirection();
    VekRange slope;
    double square = 0;
    for (int c = 0; c < 3; ++c) slope = slope + along[c] * normal.c[c], square += normal.c[c].m * normal.c[c].m;
    return (std::fabs(slope.m) + slope.r) * 2 * (cell_.size[0] + cell_.size[1]) <= distance * std::sqrt(square);
  }

  // Whether any line passes the part once at most: the slopes change little.
  bool IsPassedOnce() const {
    // The inverse of the middle slopes leads from i and j back to the parameters. If the spread of
    // the slopes can shift a place by no more than half a half-width in either parameter, two
    // places cannot share the same i and j. With middle slopes of 1 and 0, half-widths of 1 and a
    // spread of 0.2 the error is 0.4 and passes, while a spread of 0.3 gives 0.6 and fails.
    const double determinant = slope_[0][0].m * slope_[1][1].m - slope_[0][1].m * slope_[1][0].m;
    if (determinant == 0) return false;
    const double inverse[2][2] = {{slope_[1][1].m / determinant, -slope_[0][1].m / determinant},
                                  {-slope_[1][0].m / determinant, slope_[0][0].m / determinant}};
    for (int d = 0; d < 2; ++d) {
      double error = 0;
      for (int k = 0; k < 2; ++k)
        error += std::fabs(inverse[d][k]) * (slope_[k][0].r * cell_.h[0] + slope_[k][1].r * cell_.h[1]);
      if (!(error <= 0.5 * cell_.h[d])) return false;
    }
    return true;
  }

  // Newton's method from the middle; false where it leaves the part.
  bool Solve(int i, int j, VekLineLattice::Meeting& meeting) const {
    // last starts so large that the first step cannot count as one that has ceased to shrink.
    double x[2] = {cell_.c[0], cell_.c[1]}, last = 1e300;
    const double wanted[2] = {static_cast<double>(i), static_cast<double>(j)};
    constexpr int kSteps = 30;
    for (int n = 0; n < kSteps; ++n) {
      double jet[9];
      surface_.EvalJet(cell_.i, cell_.j, x[0], x[1], 1, jet);
      const VekMathPoint p(jet[0], jet[1], jet[2]);
      const VekMathVector u(jet[3], jet[4], jet[5]), v(jet[6], jet[7], jet[8]);
      double f[2], a[2], b[2];
      for (int k = 0; k < 2; ++k) {
        f[k] = wanted[k] - lattice_.GetCoordinate(k, p);
        a[k] = lattice_.GetDual(k) * u, b[k] = lattice_.GetDual(k) * v;
      }
      const double determinant = a[0] * b[1] - a[1] * b[0];
      if (determinant == 0) return false;
      // Cramer's rule for a du + b dv = f, one equation for i and one for j.
      const double step[2] = {(f[0] * b[1] - f[1] * b[0]) / determinant, (a[0] * f[1] - a[1] * f[0]) / determinant};
      double size = 0;
      for (int d = 0; d < 2; ++d) {
        x[d] += step[d];
        size = std::max(size, std::fabs(step[d]) / cell_.h[d]);
        // A step may lead out a little. A place farther out belongs to another part.
        if (!(std::fabs(x[d] - cell_.c[d]) <= 3 * cell_.h[d])) return false;
      }
      // Steps are measured in half-widths. The search ends at a negligible step, or at one below
      // 1e-7 that is still a quarter of the one before or more, as rounding then sets its size. A
      // step of 1e-9 followed by one of 5e-10 ends it.
      if (size < 1e-12 || (size < 1e-7 && size >= 0.25 * last)) {
        for (int d = 0; d < 2; ++d) {
          if (std::fabs(x[d] - cell_.c[d]) > (1 + kBesideBorder) * cell_.h[d]) return false;
          x[d] = std::clamp(x[d], cell_.c[d] - cell_.h[d], cell_.c[d] + cell_.h[d]);
        }
        meeting = {i, j, lattice_.GetCoordinate(2, p), x[0], x[1], p};
        return true;
      }
      last = size;
    }
    return false;
  }

 private:
  const VekLineLattice& lattice_;
  const VekSurface& surface_;
  const VekSurfaceCell& cell_;
  double centre_[2], low_[2], high_[2];
  VekRange slope_[2][2];
};

}  // namespace

// Each dual gives 1 with its own vector and 0 with the other two, which needs a volume other than
// 0. With a = (2, 0, 0), b = (0, 1, 0) and c = (0, 0, 5) the volume is 10 and the first dual (0.5,
// 0, 0), so a place 6 beyond the origin in x has i = 3.
VekLineLattice::VekLineLattice(const VekMathPoint& origin, const VekMathVector& a, const VekMathVector& b,
                               const VekMathVector& c)
    : origin_(origin), along_(c), length_(c.Norm()) {
  const double volume = a * (b ^ c);
  duals_[0] = (b ^ c) * (1 / volume), duals_[1] = (c ^ a) * (1 / volume), duals_[2] = (a ^ b) * (1 / volume);
  along_ *= 1 / length_;
}

std::vector<VekLineLattice::Meeting> VekLineLattice::Intersect(const VekSurface& surface, VekSurfaceCells& cells,
                                                               const int low[2], const int high[2],
                                                               double resolution) const {
  std::vector<Meeting> meetings;
  std::vector<int> stack;
  for (int i = cells.GetSize(); i-- > 0;) stack.push_back(i);
  while (!stack.empty()) {
    VekMathInterruption::Check();
    const int at = stack.back();
    stack.pop_back();
    const VekSurfaceCell& cell = cells[at];
    const View view(*this, surface, cell);
    int first[2], last[2];
    if (!view.GetLines(low, high, first, last) || view.IsAlong(0.1 * resolution)) continue;
    // A small part goes to Solve even where a line may pass it twice, and then yields one meeting
    // for that line at most. Without this limit the halving would not end around a place where a
    // line touches the surface.
    const bool isSmall = std::max(cell.size[0], cell.size[1]) < kSmallest * resolution;
    if (!isSmall && !view.IsPassedOnce()) {
      // The two halves have neighbouring numbers. The cell and the view refer into the cells and
      // are not used after this call.
      const int child = cells.GetChildren(at);
      stack.push_back(child + 1), stack.push_back(child);
      continue;
    }
    Meeting meeting;
    for (int i = first[0]; i <= last[0]; ++i)
      for (int j = first[1]; j <= last[1]; ++j)
        if (view.Solve(i, j, meeting)) meetings.push_back(meeting);
  }
  std::ranges::sort(meetings, [](const Meeting& a, const Meeting& b) {
    return a.i != b.i ? a.i < b.i : a.j != b.j ? a.j < b.j : a.t < b.t;
  });
  // A place between two parts, or on a seam, was found from either side.
  meetings.erase(std::unique(meetings.begin(), meetings.end(),
                             [&](const Meeting& a, const Meeting& b) {
                               // t counts in lengths of c, so it takes that length to compare it
                               // with the resolution: with c of length 5, a difference of 0.001 is
                               // 0.005 in space. Of two such meetings the one with the smaller t
                               // stays.
                               return a.i == b.i && a.j == b.j && std::fabs(a.t - b.t) * length_ <= resolution;
                             }),
                 meetings.end());
  return meetings;
}

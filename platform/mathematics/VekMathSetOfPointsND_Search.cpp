// Questions to a set of points: nearest points, lengths, order, simplification.

#include <algorithm>

#include "VekMathComparison.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTools.h"

double VekMathSetOfPointsND::DistanceMin(const double* x, int& nearest) const {
  nearest = -1;
  double least = HUGE_VAL;
  for (int i = 0; i < count_; ++i) {
    const double* point = (*this)[i];
    double sum = 0;
    // Stops adding coordinates once the partial sum reaches the best so far, as such a point can
    // no longer win.
    for (int k = 0; k < dim_ && sum < least; ++k) sum += (point[k] - x[k]) * (point[k] - x[k]);
    if (sum < least) least = sum, nearest = i;
  }
  return nearest < 0 ? VekMathInfinite : std::sqrt(least);
}

double VekMathSetOfPointsND::SegmentSquareDistance(int i, const double* x) const {
  // For the last point both ends coincide, so a set of one point works as a segment of length 0.
  const double *a = (*this)[i], *b = (*this)[std::min(i + 1, count_ - 1)];
  double along = 0, square = 0, sum = 0;
  for (int k = 0; k < dim_; ++k) {
    const double side = b[k] - a[k];
    along += (x[k] - a[k]) * side;
    square += side * side;
  }
  // Clamps the foot to the segment, and avoids dividing by 0 when its ends coincide. From (0,0) to
  // (4,0) with x = (6,3), along = 24 and square = 16 give t = 1, so the result is 4 + 9 = 13.
  const double t = along <= 0 || square == 0 ? 0 : std::min(1.0, along / square);
  for (int k = 0; k < dim_; ++k) {
    const double gap = x[k] - (a[k] + t * (b[k] - a[k]));
    sum += gap * gap;
  }
  return sum;
}

int VekMathSetOfPointsND::GetClosestPoints(const double* x, int& before, int& after) const {
  if (count_ == 0) return 0;
  before = 0;
  double least = SegmentSquareDistance(0, x);
  for (int i = 1; i + 1 < count_; ++i)
    if (const double square = SegmentSquareDistance(i, x); square < least) least = square, before = i;
  // In a set of one point this stays 0, the same as before.
  after = std::min(before + 1, count_ - 1);
  return 1;
}

int VekMathSetOfPointsND::IsContaining(const double* x, double distance, int* index) const {
  if (IsOutsideBox(x, distance)) return 0;
  // An empty set gives -1 here, so the loop does not run and no point is read.
  const int segments = count_ == 1 ? 1 : count_ - 1;
  for (int i = 0; i < segments; ++i) {
    if (SegmentSquareDistance(i, x) > distance * distance) continue;
    if (index) *index = i;
    return 1;
  }
  return 0;
}

int VekMathSetOfPointsND::IsMonotonousAlong(int coordFrom1, int otherCoordFrom1) const {
  // An omitted second coordinate becomes -1 and is skipped below.
  for (const int coord : {coordFrom1 - 1, otherCoordFrom1 - 1}) {
    if (coord < 0 || coord >= dim_) continue;
    bool rises = false, falls = false;
    for (int i = 1; i < count_; ++i) {
      const double a = (*this)[i - 1][coord], b = (*this)[i][coord];
      if (VekIsEqualNumber(a, b)) continue;
      (b > a ? rises : falls) = true;
    }
    // Both flags set means the coordinate turns back, neither means it is constant; either way the
    // second coordinate gets its chance. The values 1, 1, 3 give 1, while 1, 3, 2 give no answer.
    if (rises != falls) return rises ? 1 : 2;
  }
  return 0;
}

// With points (0,0), (1,0), (2,3), (3,0), (4,0) and distance 1, the middle one is 3 from the first
// chord and stays. The second and fourth are then about 0.83 from the new chords and go, which
// leaves three points.
void VekMathSetOfPointsND::Simplify(double distance) {
  if (count_ < 3) return;
  // Between two kept points, the one farthest from their chord stays when it is too far, and parts the rest.
  std::vector<char> stays(count_);
  stays.front() = stays.back() = 1;
  std::vector<std::pair<int, int>> open{{0, count_ - 1}};
  std::vector<double> foot(dim_);
  const auto getSquareDistance = [&](int i, int first, int last) {
    double t;
    const double *p = (*this)[i], *a = (*this)[first], *b = (*this)[last];
    VekProjectPointOnSegmentND(dim_, p, a, b, foot.data(), t);
    // Beyond the chord's ends the distance is taken to the end point itself, so a track that
    // overshoots its chord keeps the turning point.
    return VekSquareDistanceND(dim_, p, t <= 0 ? a : t >= 1 ? b : foot.data());
  };
  while (!open.empty()) {
    const auto [first, last] = open.back();
    open.pop_back();
    double largest = 0;
    for (int i = first + 1; i < last; ++i) largest = std::max(largest, getSquareDistance(i, first, last));
    if (!(largest > distance * distance)) continue;
    // Of several that are equally far, the one in the middle: a zigzag would lose one point after the other.
    constexpr double kEqual = 1 - 1e-6;
    int farthest = -1;
    // Searches outwards from the middle. It ends because the point that gave `largest` lies inside
    // the range and passes the test.
    for (int step = 0; farthest < 0; ++step) {
      const int middle = (first + last) / 2;
      for (const int i : {middle - step, middle + step})
        if (i > first && i < last && getSquareDistance(i, first, last) >= kEqual * largest) farthest = i;
    }
    stays[farthest] = 1;
    // The chosen point is strictly inside, so both ranges are shorter than the one they replace
    // and the loop terminates.
    open.push_back({first, farthest});
    open.push_back({farthest, last});
  }
  std::vector<int> kept;
  for (int i = 0; i < count_; ++i)
    if (stays[i]) kept.push_back(i);
  // The indices were collected in ascending order, so the track keeps its direction.
  Select(kept);
}

double VekMathSetOfPointsND::Length() const {
  double sum = 0;
  for (int i = 1; i < count_; ++i) sum += std::sqrt(VekSquareDistanceND(dim_, (*this)[i - 1], (*this)[i]));
  return sum;
}

void VekMathSetOfPointsND::BoundingBox(double* lowHighPairs) const {
  for (int i = 0; i < count_; ++i)
    for (int k = 0; k < dim_; ++k) {
      const double x = (*this)[i][k];
      double &low = lowHighPairs[2 * k], &high = lowHighPairs[2 * k + 1];
      // The first point sets both bounds, so whatever the caller's array held does not count.
      if (i == 0) low = high = x;
      low = std::min(low, x);
      high = std::max(high, x);
    }
}

/*
 * Changes tracks held as four parallel sets (points, first and second derivatives, parameters) and
 * adds small helpers for bounds and curvature. Both track functions check the sets first and can
 * make the place nearest to a given point a row of the track. One then puts the target on that row
 * and splits the track there, the other moves the place by a share of the gap. A row is added or
 * replaced in all four sets alike, since the same index must mean the same place in each.
 */
#include "pelmora/intersection/VekTrackTools.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekLeastJerk.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"

namespace {

constexpr int kSamples = 8;      // on an arc
constexpr double kBeside = 0.1;  // of an arc: so near to a row another one replaces it
enum { kPoints, kFirst, kSecond, kParams, kSets };

// The search relies on this: with fewer than two rows there is no arc, and arc indexes would turn
// negative.
bool IsTrack(VekMathSetOfPointsND* const* sets) {
  for (int i = 0; i < kSets; ++i)
    if (!sets[i] || sets[i]->GetNumberOfPoints() != sets[0]->GetNumberOfPoints()) return false;
  return sets[0]->GetNumberOfPoints() >= 2 && sets[kParams]->GetDimension() == 1 &&
         sets[kFirst]->GetDimension() == sets[0]->GetDimension() &&
         sets[kSecond]->GetDimension() == sets[0]->GetDimension();
}

VekTrackRows GetRows(VekMathSetOfPointsND* const* sets) {
  return {sets[kParams]->GetData(), sets[0]->GetNumberOfPoints(), sets[0]->GetDimension(),
          sets[kPoints]->GetData(), sets[kFirst]->GetData(),      sets[kSecond]->GetData()};
}

struct Place {
  int arc = 0;
  double param = 0;
  std::vector<double> point, first, second;
};

// The place of a track nearest to a target, each coordinate with its weight.
class NearestPlace {
 public:
  NearestPlace(const VekTrackRows& track, const double* target, const std::vector<double>& weights)
      : track_(track), target_(target), weights_(weights), point_(weights.size()), first_(weights.size()) {}

  Place Find() {
    const int last = (track_.n - 1) * kSamples;
    std::vector<double> distances;
    for (int i = 0; i <= last; ++i) distances.push_back(Eval(GetSample(i), nullptr));
    double least = HUGE_VAL, at = 0;
    for (int i = 0; i <= last; ++i) {
      const size_t k = static_cast<size_t>(i);
      // Only samples without a nearer neighbour go on to Descend; equal neighbours both do, so a
      // flat stretch is not missed.
      if ((i > 0 && distances[k - 1] < distances[k]) || (i < last && distances[k + 1] < distances[k])) continue;
      const double t = Descend(GetSample(std::max(i - 1, 0)), GetSample(i), GetSample(std::min(i + 1, last)));
      const double distance = Eval(t, nullptr);
      if (distance < least) least = distance, at = t;
    }
    // point_ and first_ only lend their size here; the last Eval may have been at another
    // candidate, so the track is evaluated again.
    Place place{GetArc(at), at, point_, first_, first_};
    VekEvalTrack(track_, place.arc, at, place.point.data(), place.first.data(), place.second.data());
    return place;
  }

 private:
  double GetSample(int i) const {
    // With parameters 0, 1, 3, sample 12 lies in arc 1 at k = 4, which gives 1 + 2 * 4 / 8 = 2.
    // The last sample, 16, stays in arc 1 with k = 8 and returns the end parameter itself, free of
    // rounding.
    const int arc = std::min(i / kSamples, track_.n - 2), k = i - arc * kSamples;
    const double low = track_.params[arc], high = track_.params[arc + 1];
    return k == kSamples ? high : low + (high - low) * k / kSamples;
  }
  int GetArc(double t) const {
    // A parameter equal to an inner row belongs to the arc after it; the clamp gives the end of
    // the track to the last arc.
    const double* const after = std::upper_bound(track_.params, track_.params + track_.n, t);
    return std::clamp(static_cast<int>(after - track_.params) - 1, 0, track_.n - 2);
  }
  double Eval(double t, double* slope) {
    VekEvalTrack(track_, GetArc(t), t, point_.data(), first_.data());
    double distance = 0;
    if (slope) *slope = 0;
    for (size_t k = 0; k < weights_.size(); ++k) {
      const double way = weights_[k] * (point_[k] - target_[k]);
      distance += way * way;
      // This adds up to half the derivative of the squared distance, which is enough as Descend
      // only looks at its sign.
      if (slope) *slope += way * weights_[k] * first_[k];
    }
    return distance;
  }
  // The distance falls towards the middle from both sides.
  double Descend(double low, double middle, double high) {
    double slope;
    Eval(middle, &slope);
    if (slope > 0) high = middle;
    if (slope < 0) low = middle;
    if (slope == 0) return middle;
    // Halves the interval until no double lies between its ends. At an end of the track the middle
    // equals one of the bounds, so the interval may be a single point from the start.
    for (double t = 0.5 * (low + high); t > low && t < high; t = 0.5 * (low + high)) {
      Eval(t, &slope);
      (slope < 0 ? low : high) = t;
    }
    return Eval(low, nullptr) < Eval(high, nullptr) ? low : high;
  }

  const VekTrackRows& track_;
  const double* target_;
  const std::vector<double>& weights_;
  std::vector<double> point_, first_;
};

// The row that a place of an arc replaces; -1: it stands beside both. The ends of the track stay.
int FindReplacedRow(const VekTrackRows& track, const Place& place) {
  const double low = track.params[place.arc], high = track.params[place.arc + 1];
  const int row = place.param - low < high - place.param ? place.arc : place.arc + 1;
  const double gap = std::fabs(place.param - track.params[row]);
  if (gap == 0) return row;
  // On an arc from 2 to 4, a place at 2.15 replaces an inner row at 2, since 0.15 is less than 0.1
  // * 2; a place at 2.3 becomes a new row.
  return gap < kBeside * (high - low) && row > 0 && row + 1 < track.n ? row : -1;
}

// Makes the place a row of the track, at most one of the old rows gives way. Returns its index.
int Insert(VekMathSetOfPointsND* const* sets, const Place& place) {
  const int replaced = FindReplacedRow(GetRows(sets), place);
  const double* const rows[kSets] = {place.point.data(), place.first.data(), place.second.data(), &place.param};
  for (int i = 0; i < kSets; ++i) {
    if (replaced >= 0)
      sets[i]->ReplacePoint(replaced, rows[i]);
    else
      sets[i]->InsertPoint(rows[i], place.arc + 1);
  }
  return replaced >= 0 ? replaced : place.arc + 1;
}

}  // namespace

// Returns 0 for unusable input, 1 if the target landed on an end row, and 2 after a split, with
// the new sets in sets[4] to sets[7] for the caller. An exactIndex of 0 or more names the row to
// use and skips the search.
int VekInterpolatePointSetsWithScaling(VekSoftwareConfiguration*, VekMathSetOfPointsND* sets[8], const double* target,
                                       int compared, int exactIndex, const VekTolerance& tolerance, const int* kinds) {
  if (!sets || !target || !IsTrack(sets)) return 0;
  const VekTrackRows track = GetRows(sets);
  if (!std::all_of(target, target + track.dim, [](double x) { return std::isfinite(x); })) return 0;
  if (exactIndex >= track.n) return 0;
  int index = exactIndex;
  if (index < 0) {
    std::vector<double> weights(static_cast<size_t>(track.dim), 0.);
    // Kind 1 has weight 1 and kind 0 the tolerance's scale: at a scale of 1000, a gap of 0.001 in
    // a kind 0 coordinate counts as much as 1 in a kind 1 coordinate. Coordinates from compared
    // onwards weigh nothing, unless compared is 0 or less.
    for (int k = 0; k < track.dim; ++k)
      if (compared <= 0 || k < compared)
        weights[static_cast<size_t>(k)] = kinds ? std::pow(tolerance.Scale(), 1 - kinds[k]) : 1;
    Place place = NearestPlace(track, target, weights).Find();
    for (const int end : {0, track.n - 1}) {
      double distance = 0;
      for (int k = 0; k < track.dim; ++k)
        distance = std::hypot(distance, weights[static_cast<size_t>(k)] *
                                            (place.point[static_cast<size_t>(k)] - track.points[end * track.dim + k]));
      // A place close to an end uses that end's row instead of a new one. The arc must match too,
      // or on a closed track, where both ends coincide, the wrong end could be taken.
      if (distance > tolerance.Resolution() || place.arc != std::min(end, track.n - 2)) continue;
      index = end;
    }
    if (index < 0) index = Insert(sets, place);
  }
  // Only the point changes; the row keeps its derivatives and parameter.
  sets[kPoints]->ReplacePoint(index, target);
  // The count is read from the set again, as Insert may have added a row since track was taken.
  if (index == 0 || index + 1 == sets[0]->GetNumberOfPoints()) return 1;
  for (int i = 0; i < kSets; ++i) {
    sets[kSets + i] = new VekMathSetOfPointsND(sets[i]->GetDimension());
    sets[i]->Split(index, *sets[kSets + i], 1, tolerance);
  }
  return 2;
}

int VekAdjustInterpolatedSetsAtPoint(VekSoftwareConfiguration*, VekMathSetOfPointsND* sets[4], const double* point, int,
                                     double weight) {
  if (!sets || !point || !IsTrack(sets)) return 0;
  const VekTrackRows track = GetRows(sets);
  if (!std::isfinite(weight) || !std::all_of(point, point + track.dim, [](double x) { return std::isfinite(x); }))
    return 0;
  const std::vector<double> weights(static_cast<size_t>(track.dim), 1.);
  Place place = NearestPlace(track, point, weights).Find();
  // Weight 0 keeps the place on the track and 1 puts it on the point: from 2 towards 4, a weight
  // of 0.5 gives 3. The derivatives stay those of the track.
  for (size_t k = 0; k < weights.size(); ++k) place.point[k] += weight * (point[k] - place.point[k]);
  Insert(sets, place);
  return 1;
}

void SetInside(int n, const double* bounds, double* values, const VekTolerance& tolerance, double relative) {
  if (!bounds || !values) return VekOzmnull();
  for (int i = 0; i < n; ++i) {
    const double low = bounds[2 * i], high = bounds[2 * i + 1];
    double& value = values[i];
    // With relative at 0 the values are clamped into their bounds; otherwise only a value near a
    // bound snaps to it, and one farther outside stays as it is.
    if (relative == 0) {
      value = std::min(std::max(value, low), high);
      continue;
    }
    const double size = std::max(std::fabs(low), std::fabs(high)) + tolerance.Scale();
    const double near = std::min(tolerance.Epsg(), size * relative);
    if (std::fabs(value - low) <= near)
      value = low;
    else if (std::fabs(value - high) <= near)
      value = high;
  }
}

// Takes the first and second derivative of a curve and gives the vector from its point to the
// centre of curvature, or zero where the two are nearly parallel or vanish. On a circle of radius
// 2, a = (0, 2, 0) and b = (-2, 0, 0) have the cross product (0, 0, 4), inwards is (-8, 0, 0), and
// 4 * -8 / 16 gives (-2, 0, 0).
void VekRadiusOfCurvatureVector(const double* a, const double* b, double* result, const VekTolerance& tolerance) {
  const VekMathVector first(a[0], a[1], a[2]), second(b[0], b[1], b[2]);
  const VekMathVector across = first ^ second;
  const double square = across * across;
  const VekMathVector inwards = across ^ first;
  for (int k = 0; k < 3; ++k)
    result[k] = square < tolerance.SquareMinLength() ? 0 : (first * first) * inwards[k] / square;
}

// The result points along b with the length |a| * |a| / |b|, so lengths 2 and 4 give 1. If b is
// perpendicular to a, this equals the vector of VekRadiusOfCurvatureVector without its cross
// products.
void VekRescaleSecondVector(const double* a, const double* b, double* result, const VekTolerance& tolerance) {
  const VekMathVector first(a[0], a[1], a[2]), second(b[0], b[1], b[2]);
  const double square = second * second;
  for (int k = 0; k < 3; ++k)
    result[k] = square < tolerance.SquareMinLength() ? 0 : (first * first) * second[k] / square;
}

/*
 * Finds what two bounded planes have in common, as a list of places that each hold the parameters
 * on the first plane and then those on the second. The length of the list tells the kind: none, a
 * single point, the two ends of a segment, or three and more corners of a region. A quick
 * separation test comes first, then the overlap of nearly parallel planes, then the line of
 * intersection, and last mere contact of borders and corners. A segment can afterwards be
 * stretched to other limits.
 */
#include "VekLimitedPlanes.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekSurface.h"

namespace {

// Planes at a larger angle have a line in common, however narrow the strip is in which they are close.
constexpr double kTangentSine = 0.01;
// Under it the angle is rounding, and there is no line.
constexpr double kParallelSine = 1e-10;

}  // namespace

VekLimitedPlanes::VekLimitedPlanes(VekSurface* const surfaces[2], const VekSurLimits limits[2], double resolution)
    : resolution_(resolution) {
  for (int i = 0; i < 2; ++i) {
    Side& side = sides_[i];
    limits[i].GetExtremities(side.low[0], side.low[1], side.high[0], side.high[1]);
    const VekSurParam at = surfaces[i]->CreateParam(side.low[0], side.low[1]);
    side.corner = surfaces[i]->EvalPoint(at);
    surfaces[i]->EvalFirstDeriv(at, side.unit[0], side.unit[1]);
    const VekMathVector product = side.unit[0] ^ side.unit[1];
    const double square = product.SquareNorm();
    // The two vectors measure parameters even where the derivatives are skew or not of length 1.
    // With derivatives (2,0,0) and (0,1,0) the product is (0,0,2) and the first inverse (0.5,0,0),
    // so a step of 2 in x is 1 in u.
    side.inverse[0] = (side.unit[1] ^ product) / square;
    side.inverse[1] = (product ^ side.unit[0]) / square;
    side.normal = product / std::sqrt(square);
  }
  sine_ = GetAcross().Norm();
}

VekMathPoint VekLimitedPlanes::EvalPoint(int side, const Place& place) const {
  return sides_[side].Eval(place[static_cast<size_t>(2 * side)], place[static_cast<size_t>(2 * side + 1)]);
}

VekLimitedPlanes::Place VekLimitedPlanes::LocateInside(const VekMathPoint& p) const {
  Place place;
  for (size_t i = 0; i < 4; ++i) {
    const Side& side = sides_[i / 2];
    // Each side is clamped by itself, so the two halves of a place can be different points in
    // space. That is why the finders test ComputeGap before they accept one.
    place[i] = std::clamp(side.Locate(p, i % 2), side.low[i % 2], side.high[i % 2]);
  }
  return place;
}

bool VekLimitedPlanes::AreApart() const {
  for (int i = 0; i < 2; ++i) {
    double low = std::numeric_limits<double>::max(), high = -low;
    for (int k = 0; k < 4; ++k) {
      // Corners are enough, as the height over a plane is extreme at corners of a flat rectangle.
      // Heights from 0.2 to 0.6 prove separation; from -0.1 to 0.5 they prove nothing, and the
      // search goes on.
      const double height = sides_[1 - i].GetHeight(sides_[i].GetCorner(k));
      low = std::min(low, height), high = std::max(high, height);
    }
    if (low > resolution_ || high < -resolution_) return true;
  }
  return false;
}

std::vector<VekLimitedPlanes::Place> VekLimitedPlanes::FindCommonPart() const {
  if (AreApart()) return {};
  std::vector<Place> overlap = FindOverlap();
  if (IsRegion(overlap)) return overlap;
  const std::vector<Place> segment = FindSegment();
  return segment.empty() ? FindContact(std::move(overlap)) : segment;
}

// The part of the first rectangle over which the second one lies, seen along the first normal. Empty for steep planes.
std::vector<VekLimitedPlanes::Place> VekLimitedPlanes::FindOverlap() const {
  constexpr double kSteepSine = 0.9;
  if (sine_ > kSteepSine) return {};
  const Side& first = sides_[0];
  using Corner = std::array<double, 2>;
  std::vector<Corner> polygon;
  for (int i = 0; i < 4; ++i) {
    const VekMathPoint corner = sides_[1].GetCorner(i);
    polygon.push_back({first.Locate(corner, 0), first.Locate(corner, 1)});
  }
  // Cuts the projected rectangle by the four borders in turn, each cut working on the polygon left
  // by the one before. It may end up empty.
  for (size_t k = 0; k < 2; ++k)
    for (const bool isLow : {true, false}) {
      const double bound = isLow ? first.low[k] : first.high[k];
      const auto getDepth = [&](const Corner& c) { return isLow ? c[k] - bound : bound - c[k]; };
      std::vector<Corner> cut;
      for (size_t i = 0; i < polygon.size(); ++i) {
        const Corner &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const double da = getDepth(a), db = getDepth(b);
        if (da >= 0) cut.push_back(a);
        if ((da >= 0) == (db >= 0)) continue;
        Corner on;
        // With depths 3 and -1 the crossing lies 3/4 along the edge, so 0 and 8 in the other
        // parameter give 6. The depths differ in sign here, so the divisor is not zero.
        on[k] = bound, on[1 - k] = a[1 - k] + da / (da - db) * (b[1 - k] - a[1 - k]);
        cut.push_back(on);
      }
      polygon = std::move(cut);
    }
  std::vector<Place> places;
  for (const Corner& corner : polygon) {
    Place place = LocateInside(first.Eval(corner[0], corner[1]));
    // The clipped parameters replace those that went through space and back, which would bring in
    // rounding.
    place[0] = corner[0], place[1] = corner[1];
    places.push_back(place);
  }
  // Between borders that continue each other there may be corners that are not real.
  constexpr double kStraight = 0.01;  // in resolutions
  for (size_t i = 0; i < places.size() && places.size() > 2;) {
    const size_t n = places.size();
    const VekMathPoint p = EvalPoint(0, places[i]);
    const VekMathVector back = EvalPoint(0, places[(i + n - 1) % n]) - p, on = EvalPoint(0, places[(i + 1) % n]) - p;
    // The cross product over the chord's length is the corner's distance from the line between its
    // neighbours. After a removal the scan restarts, since neighbours have changed.
    if (back.Norm() <= resolution_ || (back ^ on).Norm() <= kStraight * resolution_ * (on - back).Norm())
      places.erase(places.begin() + static_cast<std::ptrdiff_t>(i)), i = 0;
    else
      ++i;
  }
  return places;
}

bool VekLimitedPlanes::IsRegion(const std::vector<Place>& polygon) const {
  if (polygon.size() < 3 || sine_ > kTangentSine) return false;
  const VekMathPoint from = EvalPoint(0, polygon[0]);
  VekMathVector area;
  double longest = 0;
  for (size_t i = 0; i < polygon.size(); ++i) {
    if (ComputeGap(polygon[i]) > resolution_) return false;
    const VekMathVector step = EvalPoint(0, polygon[i]) - from;
    longest = std::max(longest, step.Norm());
    if (i > 0) area += (EvalPoint(0, polygon[i - 1]) - from) ^ step;
  }
  // The sum is twice the area, so this asks for a mean width above the resolution. A strip of 10
  // by 0.0005 gives 0.01 against 0.02 at a resolution of 0.001 and is no region.
  return area.Norm() > 2 * resolution_ * longest;
}

// The part of a line within the limits; its end lies before its start when there is none.
VekLimitedPlanes::Stretch VekLimitedPlanes::Cut(const Side& side, const VekMathPoint& origin,
                                                const VekMathVector& along) const {
  Stretch stretch{-std::numeric_limits<double>::max(), std::numeric_limits<double>::max()};
  const VekMathVector diagonal = side.GetCorner(2) - side.corner;
  const double middle = (side.corner + diagonal * 0.5 - origin) * along;
  for (int k = 0; k < 2; ++k) {
    const double speed = along * side.inverse[k], at = side.Locate(origin, k), scale = side.unit[k].Norm();
    // `along` must have length 1. A parameter that hardly changes across the whole rectangle would
    // make the divisions below meaningless, so only the position beside the middle is tested.
    if (std::fabs(speed) * scale * diagonal.Norm() <= resolution_) {
      // The line follows this border, or passes beside it at a distance that the other plane turns into a small height.
      const double margin = resolution_ / std::max(sine_, 0.5) / scale, there = at + speed * middle;
      if (there < side.low[k] - margin || there > side.high[k] + margin) return {0, -1};
      continue;
    }
    // The smaller quotient is the start whatever the sign of the speed: limits 0 and 10, position
    // 2 and speed -0.5 give 4 and -16, hence the stretch from -16 to 4.
    const double a = (side.low[k] - at) / speed, b = (side.high[k] - at) / speed;
    stretch.start = std::max(stretch.start, std::min(a, b)), stretch.end = std::min(stretch.end, std::max(a, b));
  }
  return stretch;
}

std::vector<VekLimitedPlanes::Place> VekLimitedPlanes::FindSegment() const {
  if (sine_ <= kParallelSine) return {};
  // Beside the middle of the smaller rectangle, where rounding does least.
  const VekMathVector diagonals[2] = {sides_[0].GetCorner(2) - sides_[0].corner,
                                      sides_[1].GetCorner(2) - sides_[1].corner};
  const int k = diagonals[0].SquareNorm() <= diagonals[1].SquareNorm() ? 0 : 1;
  const VekMathVector along = GetAcross() / sine_, towards = sides_[k].normal ^ along;
  const VekMathPoint middle = sides_[k].corner + diagonals[k] * 0.5;
  const Side& other = sides_[1 - k];
  // Moves from the middle within its own plane, square to the common line, until the height over
  // the other plane is zero. The divisor is the sine up to sign, hence the parallel test at the
  // top.
  const VekMathPoint origin = middle - towards * (other.GetHeight(middle) / (towards * other.normal));
  const Stretch first = Cut(sides_[0], origin, along), second = Cut(sides_[1], origin, along);
  const double start = std::max(first.start, second.start), end = std::min(first.end, second.end);
  if (!(start <= end + resolution_)) return {};
  std::vector<Place> ends;
  // Start 5 and end 4.9995 still meet at a resolution of 0.001 and become one place halfway.
  if (end - start <= resolution_)
    ends = {LocateInside(origin + along * (0.5 * (start + end)))};
  else
    ends = {LocateInside(origin + along * start), LocateInside(origin + along * end)};
  for (const Place& place : ends)
    if (ComputeGap(place) > resolution_) return {};
  return ends;
}

// The places, and corners of both rectangles, in which these touch: the two farthest ones, or the best when all are
// one.
std::vector<VekLimitedPlanes::Place> VekLimitedPlanes::FindContact(std::vector<Place> places) const {
  for (const Side& side : sides_)
    for (int i = 0; i < 4; ++i) {
      const VekMathPoint corner = side.GetCorner(i);
      const Place place = LocateInside(corner);
      if ((EvalPoint(&side == sides_ ? 1 : 0, place) - corner).Norm() <= resolution_) places.push_back(place);
    }
  std::erase_if(places, [&](const Place& place) { return ComputeGap(place) > resolution_; });
  if (places.empty()) return {};
  double longest = resolution_;
  std::vector<Place> ends;
  for (size_t i = 0; i < places.size(); ++i)
    for (size_t k = 0; k < i; ++k) {
      const double length = (EvalPoint(0, places[i]) - EvalPoint(0, places[k])).Norm();
      if (length > longest) longest = length, ends = {places[k], places[i]};
    }
  if (ends.empty())
    return {*std::min_element(places.begin(), places.end(),
                              [&](const Place& a, const Place& b) { return ComputeGap(a) < ComputeGap(b); })};
  // Gives the ends the same direction as those from FindSegment.
  if ((EvalPoint(0, ends[1]) - EvalPoint(0, ends[0])) * GetAcross() < 0) std::swap(ends[0], ends[1]);
  return ends;
}

void VekLimitedPlanes::Reach(const VekSurLimits limits[2], std::vector<Place>& ends) const {
  const VekMathPoint origin = EvalPoint(0, ends[0]);
  // Needs two distinct ends; a single contact place has no direction to follow.
  VekMathVector along = EvalPoint(0, ends[1]) - origin;
  along.Normalize();
  double start = std::numeric_limits<double>::max(), end = -start;
  for (int i = 0; i < 2; ++i) {
    Side side = sides_[i];
    double low[2];
    limits[i].GetExtremities(low[0], low[1], side.high[0], side.high[1]);
    // The new corner is computed while the copy still has its old low values, because corner and
    // low belong together.
    side.corner = side.Eval(low[0], low[1]);
    std::copy_n(low, 2, side.low);
    const Stretch stretch = Cut(side, origin, along);
    // Takes the union, where FindSegment takes the common part: stretches 0 to 4 and 2 to 9 give 0
    // to 9. If neither side is met, the ends stay as they were.
    if (stretch.start <= stretch.end) start = std::min(start, stretch.start), end = std::max(end, stretch.end);
  }
  if (end - start > resolution_) ends = {LocateInside(origin + along * start), LocateInside(origin + along * end)};
}

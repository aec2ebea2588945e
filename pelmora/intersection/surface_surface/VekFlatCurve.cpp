/*
 * Finds where lines and circles of one plane meet. VekFindFlatMeetings takes the whole curves,
 * without their limits, and VekAddFlatEnds looks at the ends of the first piece, given the places
 * already known. Both append to the caller's list and leave in it what was there. Locate turns a
 * place into a parameter, and the tests of distance and limits rest on it.
 */
#include "VekFlatCurve.h"

#include <algorithm>

#include "VekMathConstants.h"

double VekFlatCurve::Locate(VekFlat place) const {
  const VekFlat away = place - origin;
  // This is w only for a way of unit length, which Holds needs as well to compare lengths with w.
  if (radius == 0) return Dot(away, way);
  const double w = std::atan2(way.y * away.y, away.x);
  // The arc tangent ends at half a turn, the limits may lie beyond. With limits 6 and 7 and w =
  // 0.2, 6.3 / 6.28 rounds to one turn, which gives 6.48.
  return w + Vek2PI * std::round((0.5 * (low + high) - w) / Vek2PI);
}

bool VekFlatCurve::Holds(VekFlat place, double near) const {
  const double w = Locate(place);
  // On a circle w is an angle, so the length must become one too.
  if (radius > 0) near /= radius;
  return w >= low - near && w <= high + near;
}

bool VekFindFlatMeetings(const VekFlatCurve& a, const VekFlatCurve& b, double resolution,
                         std::vector<VekFlat>& places) {
  if (a.radius == 0 && b.radius == 0) {
    constexpr double kParallel = 1e-7;
    const double sine = Cross(a.way, b.way);
    if (std::fabs(sine) > kParallel) {
      // The factor solves Cross(a.origin + s a.way - b.origin, b.way) = 0 for s.
      places.push_back(a.origin + a.way * (Cross(b.origin - a.origin, b.way) / sine));
      return true;
    }
    // Parallel lines add no place. They count as apart only if both ends of the first piece are
    // farther from the other line than this.
    return std::min(b.DistanceTo(a.Eval(a.low)), b.DistanceTo(a.Eval(a.high))) > 2 * resolution;
  }
  if (a.radius == 0) return VekFindFlatMeetings(b, a, resolution, places);
  // The vector from the centre of the first circle to the common chord, and where both touch.
  VekFlat towards, contact;
  double along, gap;
  if (b.radius == 0) {
    const VekFlat foot = b.origin + b.way * Dot(a.origin - b.origin, b.way) - a.origin;
    along = Norm(foot), gap = along - a.radius;
    // Taken from the way of the line, not from the foot: that is null when the line runs through
    // the centre.
    towards = VekFlat{-b.way.y, b.way.x} * (Dot(foot, {-b.way.y, b.way.x}) < 0 ? -1 : 1);
    contact = a.origin + towards * (a.radius + 0.5 * gap);
  } else {
    const VekFlat between = b.origin - a.origin;
    const double distance = Norm(between), least = std::fabs(a.radius - b.radius), most = a.radius + b.radius;
    constexpr double kConcentric = 2;  // in resolutions: nearer ones hardly part
    if (distance <= kConcentric * resolution) return least > distance + resolution;
    towards = between * (1 / distance);
    // The chord's distance from the first centre. Radii 3 and 4 at distance 5 give (25 - 7) / 10 =
    // 1.8, and half the chord is the root of 9 - 3.24, so 2.4.
    along = (distance * distance + (a.radius - b.radius) * most) / (2 * distance);
    const bool isInner = distance < std::max(a.radius, b.radius);
    // Positive where the circles stay apart, be it side by side or one within the other, and
    // negative where they cross. Radii 5 and 2 give 1 at distance 2, and -1 at distance 4.
    gap = isInner ? least - distance : distance - most;
    const double side = isInner && b.radius > a.radius ? -1 : 1;
    contact =
        (a.origin + towards * (side * a.radius) + b.origin + towards * (isInner ? side * b.radius : -b.radius)) * 0.5;
  }
  if (gap > resolution) return true;
  const double square = a.radius * a.radius - along * along;
  // This must come before the root below, as the square may be negative when the gap is not.
  if (gap >= 0 || square <= resolution * resolution) {
    places.push_back(contact);
    return true;
  }
  for (const double side : {1., -1.})
    places.push_back(a.origin + towards * along + VekFlat{-towards.y, towards.x} * (side * std::sqrt(square)));
  return true;
}

void VekAddFlatEnds(const VekFlatCurve& a, const VekFlatCurve& b, double resolution, const std::vector<VekFlat>& known,
                    std::vector<VekFlat>& places) {
  for (const double w : {a.low, a.high}) {
    const VekFlat end = a.Eval(w);
    if (!b.Holds(end, resolution) || b.DistanceTo(end) > resolution) continue;
    // If the curves are still one half way between a known place and this end, both belong to the
    // same meeting.
    const bool isKnown = std::any_of(known.begin(), known.end(), [&](VekFlat place) {
      return b.DistanceTo(a.Project((place + end) * 0.5)) <= resolution;
    });
    if (!isKnown) places.push_back((end + b.Project(end)) * 0.5);
  }
}

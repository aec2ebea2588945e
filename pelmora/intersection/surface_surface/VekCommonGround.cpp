/*
 * Finds the plane or ball that two surfaces share within the resolution, and does the geometry of
 * lines and circles on it. Find and FindPlane start from a tangent plane and accept it if sampled
 * heights stay small; where it fails, Find tries a ball. FitLine replaces a row of places on that
 * ground by a line or circle, and FindMeetings and AddEnds give the places where two of these
 * meet. A radius of 0 marks a plane or a straight line throughout. FitLine leaves low and high
 * alone, so they must be set before Holds, AddEnds or FindMeetings use them.
 */
#include "VekCommonGround.h"

#include <algorithm>

#include "VekMathConstants.h"
#include "VekMathIntervalND.h"
#include "VekMathSmallLinear.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

static constexpr double kShares[5] = {0.0371, 0.2913, 0.5127, 0.7719, 0.9683};  // of a cell, or of all
static constexpr double kOneAxis = 2;  // in resolutions: circles around nearer ones are one, or apart

double VekGroundLine::Locate(const VekMathPoint& place) const {
  const VekMathVector away = place - origin;
  if (radius == 0) return away * x;
  const double w = std::atan2(away * y, away * x);
  // Whole turns are added until the angle is nearest to the middle of the limits, so that it can
  // be compared with them. With limits 5 and 7, an angle of -0.5 becomes about 5.78.
  return w + Vek2PI * std::round((0.5 * (low + high) - w) / Vek2PI);
}

double VekGroundLine::DistanceTo(const VekMathPoint& place) const {
  const VekMathVector away = place - origin;
  if (radius == 0) return (away - x * (away * x)).Norm();
  // Combines the distance from the circle within its plane with the height above that plane.
  return std::hypot(std::hypot(away * x, away * y) - radius, away * (x ^ y));
}

bool VekGroundLine::Holds(const VekMathPoint& place, double near) const {
  // `near` is a length, while limits on a circle are angles: 0.01 on a radius of 10 allows 0.001
  // beyond either limit.
  const double w = Locate(place), beside = near / GetSpeed();
  return w >= low - beside && w <= high + beside;
}

void VekGroundLine::AddEnds(const VekGroundLine& a, const VekGroundLine& b, double near,
                            const std::vector<VekMathPoint>& known, std::vector<VekMathPoint>& places) {
  for (const auto& [own, other] : {std::pair(&a, &b), std::pair(&b, &a)})
    for (const VekMathPoint& end : {own->Eval(own->low), own->Eval(own->high)}) {
      // If the lines are still together half way between a known place and this end, they meet at
      // that place already, and the end adds nothing new.
      const auto isKnown = [&](const VekMathPoint& place) {
        return other->DistanceTo(own->Project(place + (end - place) * 0.5)) <= near;
      };
      if (other->DistanceTo(end) <= near && other->Holds(end, near) && std::ranges::none_of(known, isKnown))
        places.push_back(end + (other->Project(end) - end) * 0.5);
    }
}

VekCommonGround VekCommonGround::GetTangentPlane(const VekSurSurPair& pair, const VekMathIntervalND& part, int side) {
  VekCommonGround plane;
  double place[4];
  for (int k = 0; k < 4; ++k) place[k] = std::lerp(part.GetMin(k), part.GetMax(k), kShares[1]);
  pair.surface[side]->EvalFirstDeriv(pair.CreateParam(side, place), plane.x, plane.y);
  // The normal needs both derivatives, so it is taken before y is replaced below. Where they are
  // parallel it stays zero, and MeasureHeight then rejects the plane, as no sample has an upward
  // side.
  plane.resolution = pair.resolution, plane.origin = pair.EvalPoint(side, place), plane.normal = plane.x ^ plane.y;
  if (plane.normal.Norm() > 0) plane.normal.Normalize();
  plane.x.Normalize(), plane.y = plane.normal ^ plane.x;
  return plane;
}

// The second surface first: that rejects nearly all pairs at once.
std::optional<VekCommonGround> VekCommonGround::Find(const VekSurSurPair& pair, const VekMathIntervalND& part) {
  if (pair.surface[0] == pair.surface[1]) return std::nullopt;
  const double most = pair.resolution;
  VekCommonGround ground = GetTangentPlane(pair, part, 0);
  const auto measure = [&](int side, double allowed) { return ground.MeasureHeight(pair, part, side, allowed); };
  // The plane touches the first surface, so that one must fit a hundred times better than the
  // second. FitBall turns the ground into a ball, after which both are measured anew; this also
  // sets isUpright for both sides.
  if ((measure(1, most) <= most && measure(0, kExact * most) <= most) ||
      (ground.FitBall(pair, part) && std::max(measure(1, most), measure(0, most)) <= most))
    return ground;
  return std::nullopt;
}

std::optional<VekCommonGround> VekCommonGround::FindPlane(const VekSurSurPair& pair, const VekMathIntervalND& part,
                                                          int side) {
  VekCommonGround plane = GetTangentPlane(pair, part, side);
  // Holds runs before the plane is copied, so the result carries isUpright for this side, but not
  // yet for the other.
  return plane.Holds(pair, part, side) ? std::optional(plane) : std::nullopt;
}

bool VekCommonGround::Holds(const VekSurSurPair& pair, const VekMathIntervalND& part, int side) {
  // MeasureHeight gives either at most the limit passed to it or infinity, so the limit that
  // counts here is kExact resolutions.
  return MeasureHeight(pair, part, side, kExact * resolution) <= resolution;
}

// How far a surface leaves the ground. Infinite where it is folded, and where that is more than allowed.
double VekCommonGround::MeasureHeight(const VekSurSurPair& pair, const VekMathIntervalND& part, int side, double most) {
  // Each cell between neighbouring breaks gets its own 5 by 5 samples, so that a narrow cell is
  // not missed: 2 by 3 cells make 150.
  const std::vector<double> breaks[2] = {pair.FindBreaks(2 * side, part), pair.FindBreaks(2 * side + 1, part)};
  double highest = 0, at[4];
  int sense = 0;
  for (size_t i = 0; i + 1 < breaks[0].size(); ++i)
    for (size_t j = 0; j + 1 < breaks[1].size(); ++j)
      for (const double s : kShares)
        for (const double t : kShares) {
          at[2 * side] = std::lerp(breaks[0][i], breaks[0][i + 1], s);
          at[2 * side + 1] = std::lerp(breaks[1][j], breaks[1][j + 1], t);
          VekSurEvalLocal here;
          pair.surface[side]->Eval(pair.CreateParam(side, at), VekSurEvalCommand::EvalFirstDeriv, here);
          const VekMathPoint place(here.values);
          highest = std::max(highest, std::fabs(GetHeight(place)));
          if (!(highest <= most)) return HUGE_VAL;
          // The surface's own normal, measured along that of the ground. It must keep one sign
          // over all samples; a change means that the surface turns over, and zero that it stands
          // upright on the ground or has no normal.
          const double up = (VekMathVector(here.values + 3) ^ VekMathVector(here.values + 6)) * GetNormal(place);
          if (up == 0 || up * sense < 0) return HUGE_VAL;
          sense = up > 0 ? 1 : -1;
        }
  // Reached only when every sample has passed; a rejected surface leaves the old value.
  isUpright[side] = sense > 0;
  return highest;
}

// Two places of a ball part as the normals there do. Of approximations that is nearly true, and the best ball for both
// surfaces lies beside that.
bool VekCommonGround::FitBall(const VekSurSurPair& pair, const VekMathIntervalND& part) {
  constexpr double kAlike = 0.01;  // of the radius
  double at[4];
  // Also leaves the parameters in `at`, from which the normals below are taken: each EvalNormal
  // belongs to the move before it.
  const auto move = [&](int side, double s, double t) {
    at[2 * side] = std::lerp(part.GetMin(2 * side), part.GetMax(2 * side), s);
    at[2 * side + 1] = std::lerp(part.GetMin(2 * side + 1), part.GetMax(2 * side + 1), t);
    return pair.EvalPoint(side, at);
  };
  for (const int side : {1, 0}) {
    VekMathVector normals[2];
    const VekMathPoint first = move(side, kShares[1], kShares[1]);
    pair.surface[side]->EvalNormal(pair.CreateParam(side, at), normals[0]);
    const VekMathVector chord = move(side, kShares[3], kShares[2]) - first;
    pair.surface[side]->EvalNormal(pair.CreateParam(side, at), normals[1]);
    const VekMathVector turn = normals[1] - normals[0];
    // The signed radius that best turns the difference of normals into the chord, negative where
    // the normals point to the centre. On a flat part the normals are equal, this is 0 / 0, and
    // the negated test below rejects it.
    const double way = chord * turn / turn.SquareNorm();
    if (!((chord - turn * way).Norm() <= kAlike * chord.Norm())) return false;
    const VekMathPoint centre = first - normals[0] * way;
    // The second surface came first and has left its centre in `origin`; both centres must nearly
    // agree.
    if (side == 0 && !(centre.DistanceTo(origin) <= kAlike * radius)) return false;
    origin = centre, radius = std::fabs(way);
  }
  // One step of least squares over 25 samples from each surface. Moving the centre by d and
  // growing the radius by r lowers a height by up * d + r, so the four unknowns are d and r. If
  // all places lie 0.002 outside, only the radius changes, by 0.002.
  double matrix[16] = {}, steps[4] = {};
  for (const int side : {0, 1})
    for (const double s : kShares)
      for (const double t : kShares) {
        const VekMathPoint place = move(side, s, t);
        const VekMathVector up = GetNormal(place);
        const double row[4] = {up[0], up[1], up[2], 1}, height = GetHeight(place);
        for (int i = 0; i < 4; ++i) {
          steps[i] += row[i] * height;
          for (int k = 0; k < 4; ++k) matrix[4 * i + k] += row[i] * row[k];
        }
      }
  VekMathSmallLu lu;
  if (!lu.Factor(4, matrix)) return false;
  lu.Solve(steps, steps);
  origin += VekMathVector(steps), radius += steps[3];
  // A radius of 0 would be read as a plane everywhere else.
  return radius > 0;
}

VekMathVector VekCommonGround::GetNormal(const VekMathPoint& place) const {
  if (radius == 0) return normal;
  VekMathVector out = place - origin;
  out.Normalize();
  return out;
}

double VekCommonGround::GetHeight(const VekMathPoint& place) const {
  // Positive outside the ball, or on the side of the plane to which its normal points; Project
  // relies on this sign.
  return radius > 0 ? place.DistanceTo(origin) - radius : (place - origin) * normal;
}

double VekCommonGround::GetDirection(const VekMathPoint& place, const VekMathVector& way) const {
  constexpr double kSteep = 0.8;
  // The angle counts from x laid into the tangent plane, or from y where x is too near the normal
  // to give a direction. On a ball this changes from place to place, so compare angles at one
  // place only. `first` needs no unit length, as both arguments of atan2 scale with it.
  const VekMathVector up = GetNormal(place), axis = std::fabs(x * up) > kSteep ? y : x, first = axis - up * (axis * up);
  return std::atan2(way * (up ^ first), way * first);
}

bool VekCommonGround::FitLine(const std::vector<VekMathPoint>& places, VekGroundLine& line) const {
  // Holds the line by reference, so it tests whichever line or circle has been filled in last.
  const auto isOn = [&](const VekMathPoint& place) { return line.DistanceTo(place) <= GetMostAside(); };
  const VekMathVector chord = places.back() - places.front();
  line.origin = places.front(), line.radius = 0;
  if (radius == 0 && chord.Norm() > resolution) {
    line.x = chord / chord.Norm();
    if (std::ranges::all_of(places, isOn)) return true;
  }
  // Through three places; the ends of a whole circle are one.
  const size_t n = places.size() - 1;
  // With 10 places these are numbers 0, 3 and 6. Fewer than four places make `a` zero, and no
  // circle is found.
  const VekMathVector a = places[n / 3] - places[0], b = places[2 * n / 3] - places[0], up = a ^ b;
  if (!(up.SquareNorm() > 0)) return false;
  // The centre of the circle through three places, seen from the first: a = (2, 0, 0) and b = (0,
  // 2, 0) give (1, 1, 0).
  const VekMathVector centre = ((b * (a * a) - a * (b * b)) ^ up) / (2 * up.SquareNorm());
  line.origin = places[0] + centre, line.radius = centre.Norm();
  // The first place gets angle 0, and angles grow towards the second and third.
  line.x = centre / -line.radius, line.y = (up ^ line.x) / up.Norm();
  return std::ranges::all_of(places, isOn);
}

bool VekCommonGround::FindMeetings(const VekGroundLine& a, const VekGroundLine& b,
                                   std::vector<VekMathPoint>& places) const {
  if (radius > 0) return FindMeetingsOnBall(a, b, places);
  if (a.radius == 0 && b.radius == 0) {
    constexpr double kParallel = 1e-7;
    const double sine = (a.x ^ b.x) * normal;
    if (std::fabs(sine) > kParallel) {
      places.push_back(a.origin + a.x * (((b.origin - a.origin) ^ b.x) * normal / sine));
      return true;
    }
    // Nearly parallel lines have no usable crossing. They count as apart only if both ends of the
    // first keep clear of the second.
    return std::min(b.DistanceTo(a.Eval(a.low)), b.DistanceTo(a.Eval(a.high))) > 2 * resolution;
  }
  // From here on the first is a circle; the second may be either.
  if (a.radius == 0) return FindMeetings(b, a, places);
  // The vector from the centre of the first circle to the common chord, and where both touch.
  VekMathVector towards;
  VekMathPoint contact;
  double along, gap;
  if (b.radius == 0) {
    // The direction comes from the line and not from `foot`, which has no length when the line
    // runs through the centre.
    const VekMathVector foot = b.Project(a.origin) - a.origin, across = normal ^ b.x;
    along = foot.Norm(), gap = along - a.radius;
    towards = foot * across < 0 ? -across : across;
    contact = a.origin + towards * (a.radius + 0.5 * gap);
  } else {
    const VekMathVector between = b.origin - a.origin;
    const double distance = between.Norm(), least = std::fabs(a.radius - b.radius), most = a.radius + b.radius;
    // Around nearly one centre there is no reliable direction between them. The circles are either
    // clearly apart by their radii or nearly one.
    if (distance <= kOneAxis * resolution) return least > distance + resolution;
    towards = between / distance;
    // For radii 4 and 3 at distance 5 this is 3.2, and half the common chord is 2.4.
    along = (distance * distance + (a.radius - b.radius) * most) / (2 * distance);
    // With one centre inside the other circle, they touch from within, and the gap opens as the
    // centres come closer.
    const bool isInner = distance < std::max(a.radius, b.radius);
    gap = isInner ? least - distance : distance - most;
    const double side = isInner && b.radius > a.radius ? -1 : 1;
    contact = a.origin + (between + towards * (side * a.radius + (isInner ? side : -1) * b.radius)) * 0.5;
  }
  if (gap > resolution) return true;
  const double square = a.radius * a.radius - along * along;
  // Crossings at most two resolutions apart become one contact. This also keeps the root below
  // from a negative number.
  if (gap >= 0 || square <= resolution * resolution) {
    places.push_back(contact);
    return true;
  }
  for (const double side : {1., -1.})
    places.push_back(a.origin + towards * along + (normal ^ towards) * (side * std::sqrt(square)));
  return true;
}

bool VekCommonGround::FindMeetingsOnBall(const VekGroundLine& a, const VekGroundLine& b,
                                         std::vector<VekMathPoint>& places) const {
  const VekMathVector first = a.x ^ a.y, second = b.x ^ b.y, along = first ^ second;
  const double sine = along.Norm(), cosine = first * second,
               heights[2] = {(a.origin - origin) * first, (b.origin - origin) * second};
  // Nearly parallel planes give no line to follow. The cosine, about 1 or -1, evens out opposite
  // normals: heights 3 and -3 with cosine -1 are one circle.
  if (sine * radius <= kOneAxis * resolution) return std::fabs(heights[0] - cosine * heights[1]) > resolution;
  // The planes of both circles cross in a line.
  const VekMathVector foot =
      (first * (heights[0] - heights[1] * cosine) + second * (heights[1] - heights[0] * cosine)) / (sine * sine);
  const double square = radius * radius - foot.SquareNorm();
  if (square > resolution * resolution) {
    for (const double side : {1., -1.}) places.push_back(origin + foot + along * (side * std::sqrt(square) / sine));
    return true;
  }
  // The common line misses the ball or barely enters it. The nearest place on the ball is a
  // contact only if both circles pass close enough to it.
  const VekMathPoint contact = origin + foot * (radius / foot.Norm());
  if (a.DistanceTo(contact) + b.DistanceTo(contact) <= resolution) places.push_back(contact);
  return true;
}

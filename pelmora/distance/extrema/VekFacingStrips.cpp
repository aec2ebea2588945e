/*
 * Narrows the search for the extreme distance of two surfaces to thin strips, using that the
 * distance stays the same when both places turn about a common axis or move along common straight
 * lines. VekFindTurn describes a surface that turns, VekFindFacingStrips compares two such shapes,
 * and VekFindFacingLevels does the like for surfaces made of parallel lines. The results hold
 * shares from 0 to 1 of a parameter range, which VekGetStrip turns into limits. Some strips also
 * admit pairs that do not belong to them; Holds tells whether a found pair fits the conditions
 * stored with its strips.
 */
#include "VekFacingStrips.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "VekBisect.h"
#include "VekCylinder.h"
#include "VekIsClosed.h"
#include "VekMathConstants.h"
#include "VekNurbsNet.h"
#include "VekNurbsSurface.h"
#include "VekProcOffsetSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSpreadOverArcs.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

namespace {

constexpr double kStrip = kProfileStrip * Vek2PI;
constexpr int kSamples = 32;   // of a profile
constexpr double kThick = 30;  // resolutions: a strip across straight lines

// The angles that a shape covers, from a start on. A shape on the axis covers all, and is a strip itself.
struct Turn {
  double start = 0, angle = Vek2PI;
  bool isBackward = false, isFull = true, isOnAxis = false, crossesAxis = false, reachesAxis = false;
  bool isTwisted = false;  // the profile lies in no half plane

  // Shares rise with the parameter, angles may fall with it. For an angle of 4, the stretch from 1
  // to 2 becomes 0.25 to 0.5, or 0.5 to 0.75 when backward.
  void SetShares(double from, double to, double* shares) const {  // of angles from the start
    shares[0] = isOnAxis ? 0 : isBackward ? 1 - to / angle : from / angle;
    shares[1] = isOnAxis ? 1 : isBackward ? 1 - from / angle : to / angle;
  }
};

double Wrap(double angle) {
  const double turned = angle - Vek2PI * std::floor(angle / Vek2PI);
  // What lies less than a strip below a full turn counts as 0, so that a rounding error such as
  // -1e-12 does not become nearly a whole turn.
  return turned > Vek2PI - kStrip ? 0 : turned;
}

std::optional<Turn> FindTurn(const VekMathAxis& axis, const VekTurningShape& shape, double resolution) {
  const VekMathVector up = axis.GetThirdDirection();
  const auto getAside = [&](double turn, double profile) {
    const VekMathVector way = shape.place(turn, profile) - axis.GetOrigin();
    return way - (way * up) * up;
  };
  std::vector<double> judged = shape.judged;
  // Takes 33 even samples where the shape names none. The condition looks at the shape's own list,
  // as the copy fills up during the loop.
  for (int i = 0; i <= kSamples && shape.judged.empty(); ++i) judged.push_back(i / double{kSamples});
  std::vector<VekMathVector> asides;
  double widest = 0, radius = 0;
  for (const double share : judged) {
    asides.push_back(getAside(0, share));
    if (const double r = asides.back().Norm(); r > radius) radius = r, widest = share;
  }
  Turn turn;
  const double same = 0.01 * resolution;
  if (radius <= same) return turn.isOnAxis = true, turn;
  // The widest place gives the most reliable direction; one near the axis would be mostly rounding
  // error.
  const VekMathVector first = getAside(0, widest) / radius;
  for (const VekMathVector& aside : asides) {
    // An aside off the line through `first` leaves the half plane; one on that line but with a
    // negative product lies beyond the axis.
    turn.isTwisted = turn.isTwisted || (aside ^ first).Norm() > same;
    turn.crossesAxis = turn.crossesAxis || aside * first < -same;
    turn.reachesAxis = turn.reachesAxis || aside.Norm() <= same;
  }
  const VekMathVector quarter = getAside(0.25, widest);
  // A quarter of the turn stays where atan2 is unambiguous: a full turn shows as 90 degrees, times
  // 4 is 360, and the sign tells the sense. Measured at its end, a full turn would look like none.
  const double angle = 4 * std::atan2((first ^ quarter) * up, first * quarter);
  turn.angle = std::min(std::fabs(angle), Vek2PI), turn.isBackward = angle < 0;
  // The gap is measured as a length at the widest place: with radius 100 and resolution 0.001 it
  // may be 1e-5 radians.
  turn.isFull = (Vek2PI - turn.angle) * radius <= resolution;
  // Around `up` as the angle is, also where the axis is left-handed.
  const VekMathVector x = axis.GetFirstDirection();
  // For a backward turn the start moves to its lower end, so that the angles covered rise from it.
  // With `first` at 3 and an angle of -2 the start is 1, and the shape covers 1 to 3.
  turn.start = std::atan2((x ^ first) * up, first * x) + std::min(angle, 0.);
  return turn.angle > kStrip ? std::optional(turn) : std::nullopt;
}

// A part of a surface that consists of lines with one direction, which end on two levels.
struct StraightShape {
  VekMathPoint start;
  VekMathVector lines;
  int along = 1;  // the parameter that runs along them
  bool isRounded = false;
  std::function<VekMathPoint(double)> place = {};  // on the first line, by shares of that parameter

  double GetShare(double level) const {  // the one that leads to a share of the length
    // On exact lines the parameter runs evenly, so the level is the share. Elsewhere halving finds
    // the share whose place, projected on the line, reaches that part of its length; this needs
    // places that do not run back.
    if (!isRounded) return level;
    return VekBisect<50>(0., 1.,
                         [&](double share) { return (place(share) - start) * lines <= level * lines.SquareNorm(); })
        .inside;
  }
};

// Whether the control points along a parameter lie on lines that run alike.
bool HasStraightLines(const VekNurbsSurface& surface, int along, double same) {
  const VekNurbsNet net(surface.GetDefinition(), along);
  const size_t last = net.GetLength() - 1;
  const VekMathVector way = net.GetPoint(last, 0) - net.GetPoint(0, 0);
  const double square = way.SquareNorm();
  if (!(square > same * same)) return false;
  std::vector<double> shares(last + 1);
  // Where a control point lies along the first line, as a part of its length: points at 0, 4 and
  // 10 give 0, 0.4 and 1. The other lines must repeat these parts from their own first points.
  for (size_t i = 0; i <= last; ++i) shares[i] = (net.GetPoint(i, 0) - net.GetPoint(0, 0)) * way / square;
  for (size_t line = 0; line < net.GetLines(); ++line)
    for (size_t i = 0; i <= last; ++i)
      if (!((net.GetPoint(i, line) - net.GetPoint(0, line) - way * shares[i]).Norm() <= same)) return false;
  // Control points that run back would spoil the bisection in GetShare.
  return std::ranges::is_sorted(shares);
}

// The parameter along which a sheet was extruded that another program wrote, or that was moved from there.
std::optional<int> FindRoundedLines(const VekSurface& surface, double same) {
  const VekSurface* base = &surface;
  // Offsets may be nested. The parameter found on the innermost surface is then used for the outer
  // one.
  while (base->IsATypeOf(VekProcOffsetSurface::kType))
    base = static_cast<const VekProcOffsetSurface*>(base)->GetReferenceSurface()->GetBasicSurface();
  if (!base->IsATypeOf(VekNurbsSurface::kType)) return std::nullopt;
  for (const int along : {0, 1})
    if (HasStraightLines(static_cast<const VekNurbsSurface&>(*base), along, same)) return along;
  return std::nullopt;
}

// `same`: within that, lengths are equal; `rounded`: within that, where another program wrote them.
std::optional<StraightShape> FindStraightLines(const VekSurface& surface, const VekSurLimits& limits, double same,
                                               double rounded) {
  const bool isExtruded = surface.IsATypeOf(VekTabulatedCylinder::kType),
             isPipe = surface.IsATypeOf(VekCylinder::kType);
  const std::optional<int> written = isExtruded || isPipe ? std::nullopt : FindRoundedLines(surface, rounded);
  if (!isExtruded && !isPipe && !written) return std::nullopt;
  const int along = written.value_or(1), across = 1 - along;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  // Copies the limits but refers to the surface: a rounded shape keeps this function in `place`,
  // so the surface must outlive it.
  const auto getPlace = [=, &surface](double line, double place) {  // `place`: its share
    double at[2];
    at[across] = line, at[along] = std::lerp(low[along], high[along], place);
    return surface.EvalPoint(surface.CreateParam(at[0], at[1]));
  };
  StraightShape shape{getPlace(low[across], 0), getPlace(low[across], 1) - getPlace(low[across], 0), along,
                      written.has_value()};
  const double length = shape.lines.Norm();
  if (!(length > 0)) return std::nullopt;
  // The lines must start on one level square to them, else no common strip crosses them all. On a
  // cylinder equal parameters already give equal levels. The product carries the factor `length`,
  // hence the bound does too.
  if (!isPipe)
    for (const double line : VekSpreadOverArcs(&surface, across, low[across], high[across], kSamples))
      if (std::fabs((getPlace(line, 0) - shape.start) * shape.lines) > (written ? rounded : same) * length)
        return std::nullopt;
  if (written) shape.place = [getPlace, line = low[across]](double share) { return getPlace(line, share); };
  return shape;
}

bool IsOn(const VekMathPoint& point, const VekMathAxis& axis, double distance) {
  return ((point - axis.GetOrigin()) ^ axis.GetThirdDirection()).Norm() <= distance;
}

}  // namespace

int VekGetWholeTurn(const VekTurningShape& shape, const VekTolerance& tolerance) {
  const std::optional<Turn> turn = FindTurn(shape.axis, shape, tolerance.Resolution());
  // The sign tells the sense of a full turn about the shape's own axis; 0 also covers a shape on
  // the axis and one too narrow for a strip.
  return !turn || turn->isOnAxis || !turn->isFull ? 0 : turn->isBackward ? -1 : 1;
}

int VekGetAround(const VekSurface& surface) { return surface.IsATypeOf(VekRevolutionSurface::kType) ? 1 : 0; }

bool VekFacingStrips::Holds(const VekMathPoint& onFirst, const VekMathPoint& onSecond, double resolution) const {
  if (isAcross) {
    const VekMathVector up = axis.GetThirdDirection();
    // Crossing with `up` turns both asides by the same right angle, so a positive product means
    // that the places lie on one side of the axis. The squared resolution lets places next to the
    // axis pass.
    if (((onFirst - axis.GetOrigin()) ^ up) * ((onSecond - axis.GetOrigin()) ^ up) > resolution * resolution)
      return false;
  }
  if (onAxis == OnAxis::kAny) return true;
  const bool isOn[2] = {IsOn(onFirst, axis, resolution), IsOn(onSecond, axis, resolution)};
  // A pair with just one place on the axis fails. With both on it, it passes for kBoth but not for
  // kNone.
  return isOn[0] == isOn[1] && (onAxis == OnAxis::kBoth || !isOn[0]);
}

std::vector<VekFacingStrips> VekFindFacingStrips(const VekTurningShape shapes[2], bool wantsFarthest,
                                                 const VekTolerance& tolerance) {
  const double resolution = tolerance.Resolution(), same = 0.01 * resolution;
  VekTurningShape own[2] = {shapes[0], shapes[1]};
  VekMathAxis axis = own[0].axis;
  VekFacingStrips::OnAxis onAxis = VekFacingStrips::OnAxis::kAny;
  if ((axis.GetThirdDirection() ^ own[1].axis.GetThirdDirection()).Norm() * tolerance.ModelSize() > same) {
    // Of a ball only the centre counts.
    const int ball = own[0].isWholeBall && IsOn(own[0].axis.GetOrigin(), own[1].axis, same) ? 0 : 1;
    if (!own[ball].isWholeBall) return {};
    axis = own[1 - ball].axis;
    const VekMathPoint centre = own[ball].axis.GetOrigin();
    // As a single point on the axis, the ball is found by FindTurn to be on the axis and takes
    // part with its whole range.
    own[ball].place = [centre](double, double) { return centre; };
    // From a single one a way leads towards the other place, unless all places are as far from the centre.
    const auto getRadius = [&](int i) { return own[1 - ball].place(0, i / double{kSamples}).DistanceTo(centre); };
    for (int i = 1; i <= kSamples; ++i)
      if (std::fabs(getRadius(i) - getRadius(0)) > same) onAxis = VekFacingStrips::OnAxis::kBoth;
  }
  if (!IsOn(own[0].axis.GetOrigin(), axis, same) || !IsOn(own[1].axis.GetOrigin(), axis, same)) return {};
  const std::optional<Turn> turns[2] = {FindTurn(axis, own[0], resolution), FindTurn(axis, own[1], resolution)};
  if (!turns[0] || !turns[1]) return {};
  const Turn &a = *turns[0], &b = *turns[1];
  if (a.isTwisted || b.isTwisted) {  // where one shape turns all round, all that counts is in a strip of the other
    // If one shape turns all round, any pair can be turned until its place on the other shape lies
    // in that one's first strip. The narrowed shape is the first one if the second is full and the
    // first is off the axis, else the second.
    const int narrow = b.isFull && !a.isOnAxis ? 0 : 1;
    if (!wantsFarthest) return {};
    if (!turns[1 - narrow]->isFull) {
      // From a place on the axis all of a turn is as far. Elsewhere the search needs no strips.
      if (!a.reachesAxis && !b.reachesAxis) return {};
      // Both turns are partial here. Each of the two entries narrows one shape and leaves the
      // other whole.
      std::vector<VekFacingStrips> halves(2, {{{0, 1}, {0, 1}}, onAxis, axis});
      for (const int s : {0, 1}) turns[s]->SetShares(0, kStrip, halves[s].shares[s]), halves[s].isHalf = true;
      return halves;
    }
    VekFacingStrips strips{{{0, 1}, {0, 1}}, onAxis, axis, 1 - narrow};
    turns[narrow]->SetShares(0, kStrip, strips.shares[narrow]);
    return {strips};
  }
  const bool crossesAxis = a.crossesAxis || b.crossesAxis;
  if (crossesAxis && !(wantsFarthest && a.isFull && b.isFull && !a.isOnAxis && !b.isOnAxis)) return {};
  // The angle from the start of the first shape to that of the second. A farthest place lies on
  // the opposite side, hence the half turn: starts at 1 and 2 give 1 for the nearest and about
  // 4.14 for the farthest.
  const double ahead = a.isOnAxis || b.isOnAxis ? 0 : Wrap(b.start - a.start + (wantsFarthest ? VekPI : 0));
  std::vector<VekFacingStrips> strips;
  const auto add = [&](double onFirst, double onSecond) {
    // Places on the axis lie in a strip at whatever angle, so the pairs after the first one leave
    // them out.
    strips.push_back({{}, strips.empty() ? onAxis : VekFacingStrips::OnAxis::kNone, axis});
    a.SetShares(onFirst, onFirst + kStrip, strips.back().shares[0]);
    b.SetShares(onSecond, onSecond + kStrip, strips.back().shares[1]);
  };
  // The second shape may begin ahead of the first one's start or a turn earlier. With angles 2 and
  // 5 and `ahead` 4, the offset 4 gives no overlap, but -2.28 does: strips begin at 0 on the first
  // and 2.28 on the second. One overlap is enough, since turning carries its pairs to any other.
  for (const double offset : {ahead, ahead - Vek2PI}) {
    const double from = std::max(0., offset);
    if (strips.empty() && std::min(a.angle, offset + b.angle) - from > kStrip) add(from, from - offset);
  }
  if (crossesAxis) {  // what lies beyond the axis faces the other shape half a turn further
    add(0, Wrap(VekPI - ahead));
    for (VekFacingStrips& pair : strips) pair.isAcross = true;
  }
  // With one full turn the facing strips above cover the other shape; ends matter just between two
  // partial turns.
  if (a.isFull || b.isFull) return strips;
  // From the end of the first shape to the start of the second, and the other way round. With
  // angles 1 and 1 and `ahead` 2 they are 1 and 3.28; the first gets a pair of end strips, the
  // second, beyond half a turn, none.
  const double gaps[2] = {Wrap(ahead - a.angle), Wrap(-ahead - b.angle)};
  const int nearer = gaps[0] <= gaps[1] ? 0 : 1;
  // The nearer gap goes first because the first pair added takes the condition for places on the
  // axis.
  for (const int gap : {nearer, 1 - nearer})
    if (gaps[gap] < VekPI - kStrip) gap == 0 ? add(a.angle - kStrip, 0) : add(0, b.angle - kStrip);
  return strips;
}

std::optional<VekFacingStrips> VekFindFacingLevels(const VekSurface* const surfaces[2], const VekSurLimits limits[2],
                                                   const VekTolerance& tolerance) {
  constexpr double kRounded = 2;  // resolutions
  const double same = 0.01 * tolerance.Resolution(), rounded = kRounded * tolerance.Resolution();
  const std::optional<StraightShape> shapes[2] = {FindStraightLines(*surfaces[0], limits[0], same, rounded),
                                                  FindStraightLines(*surfaces[1], limits[1], same, rounded)};
  if (!shapes[0] || !shapes[1]) return std::nullopt;
  const VekMathVector up = shapes[0]->lines / shapes[0]->lines.Norm();
  const double askew = (up ^ shapes[1]->lines).Norm();
  const bool isRounded = shapes[0]->isRounded || shapes[1]->isRounded;
  // Rounded lines may stray by a fixed length at their end. For exact ones the slant is carried
  // over the size of the model.
  if (isRounded ? askew > rounded : askew * tolerance.ModelSize() > same * shapes[1]->lines.Norm()) return std::nullopt;
  double starts[2], lengths[2], low[2], high[2];  // along the lines of the first one
  for (const int s : {0, 1}) {
    // Negative lengths mark lines of the second shape that run against those of the first.
    starts[s] = (shapes[s]->start - shapes[0]->start) * up, lengths[s] = shapes[s]->lines * up;
    low[s] = std::min(starts[s], starts[s] + lengths[s]), high[s] = std::max(starts[s], starts[s] + lengths[s]);
  }
  // So thick that its borders are two places: else the search has to decide everywhere between them.
  const double thickness = kThick * tolerance.Resolution(), bottom = std::max(low[0], low[1]),
               top = std::min(high[0], high[1]);
  if (top - bottom < thickness) return std::nullopt;  // ends face ends, which a search finds at once
  // Centres the strip in the common stretch: from 2 to 8 with a thickness of 1 it starts at 4.5
  // and ends at 5.5.
  const double level = std::midpoint(bottom, top) - 0.5 * thickness;
  VekFacingStrips strips;
  strips.isLevel = true, strips.isRounded = isRounded;
  for (const int s : {0, 1}) {
    const double shares[2] = {shapes[s]->GetShare((level - starts[s]) / lengths[s]),
                              shapes[s]->GetShare((level + thickness - starts[s]) / lengths[s])};
    strips.lines[s] = shapes[s]->along;
    // Against the first one's direction shares fall as levels rise: a line from 10 down to 0 has
    // 0.55 at level 4.5 and 0.45 at 5.5. Clamping keeps small overshoots inside the limits.
    strips.shares[s][0] = std::clamp(std::min(shares[0], shares[1]), 0., 1.);
    strips.shares[s][1] = std::clamp(std::max(shares[0], shares[1]), 0., 1.);
  }
  return strips;
}

std::optional<VekTurningShape> VekFindTurn(const VekSurface& surface, const VekSurLimits& limits) {
  VekTurningShape shape;
  if (surface.IsATypeOf(VekCanonicalSurface::kType))
    static_cast<const VekCanonicalSurface&>(surface).GetAxis(shape.axis);
  else if (surface.IsATypeOf(VekRevolutionSurface::kType))
    static_cast<const VekRevolutionSurface&>(surface).GetAxis(shape.axis);
  else
    return std::nullopt;
  // Refers to the surface and the limits, so both must outlive the returned shape.
  shape.place = [&surface, &limits](double turn, double profile) {
    VekSurParam at;
    VekGetAround(surface) == 0 ? at.SetParam(turn, profile, limits) : at.SetParam(profile, turn, limits);
    return surface.EvalPoint(at);
  };
  if (surface.IsATypeOf(VekRevolutionSurface::kType)) {
    double low[2], high[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    // A profile of revolution may have arcs of any shape, so its samples follow them; for the
    // other surfaces the list stays empty and FindTurn spaces its samples evenly.
    for (const double at : VekSpreadOverArcs(&surface, 0, low[0], high[0], kSamples))
      shape.judged.push_back((at - low[0]) / (high[0] - low[0]));
  }
  if (surface.IsATypeOf(VekSphere::kType) && VekIsClosed(surface, limits, 0)) {
    const VekSurNaturalMap& latitude = static_cast<const VekSphere&>(surface).GetMap(2);
    double low[2], high[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    // Closed round the axis, the ball is whole if its latitudes also span half a turn from pole to
    // pole.
    shape.isWholeBall = std::fabs(latitude.ToNatural(high[1]) - latitude.ToNatural(low[1])) > VekPI - 1e-9;
  }
  return shape;
}

VekSurLimits VekGetStrip(const VekSurface& surface, const VekSurLimits& limits, const VekFacingStrips& strips,
                         int side) {
  const double* const shares = strips.shares[side];
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const int k = strips.isLevel ? strips.lines[side] : VekGetAround(surface);
  // Both ends are kept aside, because the first assignment overwrites one that the second still
  // needs.
  const double from = low[k], to = high[k];
  low[k] = std::lerp(from, to, shares[0]), high[k] = std::lerp(from, to, shares[1]);
  return VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference());
}

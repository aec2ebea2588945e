/*
 * Shortens the limits of curves and surfaces before a search, so that its steps are not spent on
 * turns that repeat, on places outside the model or on stretches that face nothing. Periodic
 * directions are cut to one turn. For straight ones, a box is projected onto the line, which gives
 * a range of its parameter, and the limits are cut to that range and a margin. Limits that are not
 * much longer than what would remain are returned as they came, so callers can pass anything and
 * use the result in its place.
 */
#include "VekSearchedPart.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>

#include "VekCone.h"
#include "VekConic.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekPConic.h"
#include "VekPlane.h"
#include "VekProcOffsetSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "VekWinding.h"

namespace {

// Curves that are no conics get 0, which CutToOneTurn and VekGetSearchedPart take as having no
// period.
double GetPeriod(const VekCurve& curve) {
  if (const auto* const conic = dynamic_cast<const VekConic*>(&curve)) return conic->GetPeriod();
  if (const auto* const conic = dynamic_cast<const VekPConic*>(&curve)) return conic->GetPeriod();
  return 0;
}

// Returns how far a curve goes from a place in the model towards one outside before it leaves the model.
template <class IsInside>
double FindWayOut(double from, double to, const IsInside& isInside) {
  // Needs `from` to be inside and takes `to` to be outside. `inside` grows only to distances that
  // were tested, so the result is itself in the model. If the curve leaves and comes back, one of
  // the crossings is found.
  constexpr int kHalvings = 60;
  double inside = 0, outside = std::fabs(to - from);
  for (int i = 0; i < kHalvings; ++i) {
    // Plain halving would spend most rounds on the size of a limit such as 1e12. The geometric
    // mean goes from 1e12 to 1e6, 1e3 and 32 while these are outside, and then halving takes over.
    // The least value of 1 keeps the mean from being 0 while `inside` is still 0.
    const double least = std::max(inside, 1.);
    const double half = outside > 100 * least ? std::sqrt(outside * least) : std::midpoint(inside, outside);
    (isInside(to > from ? from + half : from - half) ? inside : outside) = half;
  }
  return inside;
}

// Keeps one turn of several, from the first place on if possible.
bool CutToOneTurn(double period, double first, double& low, double& high) {
  // The small excess keeps one full turn, rounded up, from being cut. Past this test `high -
  // period` is above `low`, as the clamp needs. With a period of 6 and `first` at 0, limits of -10
  // to 10 become 0 to 6, and limits of 1 to 20 become 1 to 7.
  if (!(period > 0 && high - low > period * (1 + 1e-9))) return false;
  low = std::clamp(first, low, high - period), high = low + period;
  return true;
}

// Only what is so much longer than the part that faces something is cut. The margin: of the box; resolutions.
constexpr double kMuchLonger = 1.5, kMargin = 0.1, kLeast = 100;

// The range of a linear function over a box.
VekMathInterval GetRange(const VekMathBox& box, const VekMathPoint& origin, const VekMathVector& along) {
  // A linear function is least and greatest at corners of the box. The three bits of `corner`
  // choose the side in x, y and z: 5 is 101 in binary and takes x[1], x[2] and x[5].
  double x[6], low = HUGE_VAL, high = -HUGE_VAL;
  box.GetLimits(x);
  for (int corner = 0; corner < 8; ++corner) {
    const double value = (VekMathPoint(x[corner & 1], x[2 + (corner >> 1 & 1)], x[4 + (corner >> 2)]) - origin) * along;
    low = std::min(low, value), high = std::max(high, value);
  }
  return VekMathInterval(low, high);
}

double GetMargin(const VekMathBox& box, const VekTolerance& tolerance) {
  // A tenth of the sum of the three sides: a box of 10 by 20 by 30 gives 6. The resolutions added
  // keep the width above 0 when the box is a single place.
  double x[6];
  box.GetLimits(x);
  return kMargin * (x[1] - x[0] + x[3] - x[2] + x[5] - x[4]) + kLeast * tolerance.Resolution();
}

// Cuts limits to a range if they are much longer. The range is moved inside where it lies beyond them.
bool Cut(double& low, double& high, const VekMathInterval& range, double margin) {
  // Limits of 0 to 1000, a range of 40 to 50 and a margin of 5 give 35 to 55. A range of -200 to
  // -190 lies beyond them and gives 0 to 20, the nearest piece of the same width. Limits of 0 to
  // 25 stay, being no longer than 1.5 times 20. As the test is negated, a width that is no number
  // cuts nothing.
  const double width = range.Length() + 2 * margin;
  if (!(high - low > kMuchLonger * width)) return false;
  low = std::clamp(range.GetMin() - margin, low, high - width), high = low + width;
  return true;
}

// `along` is the vector whose product with an offset from the origin of the line gives the length
// along it. It need not be the direction of the line: for long cylinders another one is passed.
// Dividing by the scale turns lengths into parameters, and the margin needs this as well: at a
// scale of 2 a margin of 6 is 3.
VekCrvLimits CutLine(const VekCurve& curve, const VekCrvLimits& limits, const VekMathLine& line, const VekMathBox& box,
                     const VekMathVector& along) {
  double low, high;
  limits.GetExtremities(low, high);
  const VekMathInterval range = GetRange(box, line.GetOrigin(), along / line.GetScale());
  return Cut(low, high, range, GetMargin(box, curve.GetToleranceObject()) / line.GetScale())
             ? VekCrvLimits(low, high, limits.GetReference())
             : limits;
}

}  // namespace

VekCrvLimits VekGetForwards(const VekCurve& curve, const VekCrvLimits& limits) {
  const bool isBackwards = limits.GetHighParam() < limits.GetLowParam() && !curve.IsClosed();
  return isBackwards ? VekCrvLimits(limits.GetHigh(), limits.GetLow()) : limits;
}

VekCrvLimits VekGetOneTurn(const VekCurve& curve, const VekCrvLimits& limits) {
  double low, high;
  limits.GetExtremities(low, high);
  return CutToOneTurn(GetPeriod(curve), curve.GetMaxLimits().GetLowParam(), low, high)
             ? VekCrvLimits(low, high, curve.GetParamReference())
             : limits;
}

VekCrvLimits VekGetSearchedPart(const VekCurve& curve, const VekCrvLimits& given) {
  const VekCrvLimits limits = VekGetForwards(curve, given);
  double low, high, first, last;
  limits.GetExtremities(low, high);
  curve.GetMaxLimits().GetExtremities(first, last);
  // Callers refuse what is not finite, and must see it.
  if ((low >= first && high <= last) || !(low < high) || !std::isfinite(high - low)) return limits;
  if (GetPeriod(curve) > 0) return VekGetOneTurn(curve, limits);
  const double size = curve.GetToleranceObject().ModelSize();
  // A coordinate that is no number fails these comparisons, so such a place counts as outside.
  const auto isInside = [&](double t) {
    const VekMathPoint place = curve.EvalPoint(curve.CreateParam(t));
    return std::fabs(place[0]) <= size && std::fabs(place[1]) <= size && std::fabs(place[2]) <= size;
  };
  // The search for the way out needs a place inside to start from. If even the middle of the
  // curve's own limits, moved into the given ones, is outside, there is none and nothing is cut.
  const double middle = std::clamp(std::midpoint(first, last), low, high);
  if (!isInside(middle)) return limits;
  first = std::clamp(first, low, high), last = std::clamp(last, low, high);
  // An end of the curve's own limits may be outside the model too; then the middle, known to be
  // inside, takes its place as the start.
  if (!isInside(first)) first = middle;
  if (!isInside(last)) last = middle;
  const bool isLowInside = isInside(low), isHighInside = isInside(high);
  if (isLowInside && isHighInside) return limits;
  // Going outwards from the curve's own end keeps what is defined. With a model size of 10000, a
  // line through its centre at unit speed that was given -1e12 ends near -10000.
  if (!isLowInside) low = first - FindWayOut(first, low, isInside);
  if (!isHighInside) high = last + FindWayOut(last, high, isInside);
  return VekCrvLimits(low, high, curve.GetParamReference());
}

VekSurLimits VekGetSearchedPart(const VekSurface& surface, const VekSurLimits& limits) {
  constexpr double kMuchWider = 10;
  const double periods[2] = {surface.GetPeriodU(), surface.GetPeriodV()};
  double low[2], high[2], first[2], last[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  surface.GetMaxLimits().GetExtremities(first[0], first[1], last[0], last[1]);
  bool isCut = false;
  for (int k = 0; k < 2; ++k) {
    // Returns the limits as they were given, even if the first direction has been cut by now.
    if (!std::isfinite(high[k] - low[k])) return limits;
    // The call stands before `|| isCut`; the other way round, a cut in the first direction would
    // skip it for the second.
    isCut = CutToOneTurn(periods[k], first[k], low[k], high[k]) || isCut;
    // Own limits of 0 to 1 replace -20 to 20, but not -4 to 5, which is less than ten times as
    // wide. Limits that do not overlap the own ones stay, since cutting would turn them round.
    if (!(high[k] - low[k] > kMuchWider * (last[k] - first[k])) || high[k] <= first[k] || low[k] >= last[k]) continue;
    low[k] = std::max(low[k], first[k]), high[k] = std::min(high[k], last[k]), isCut = true;
  }
  return isCut ? VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference()) : limits;
}

VekSurLimits VekGetPartInModel(const VekSurface& surface, const VekSurLimits& limits) {
  constexpr double kEndless = 0.5;  // of the model
  double low[2], high[2], first[2], last[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  surface.GetMaxLimits().GetExtremities(first[0], first[1], last[0], last[1]);
  bool isCut = false;
  for (int k = 0; k < 2; ++k) {
    // Only a direction whose own limits span more than half the model size counts as endless. A
    // shorter surface that is asked for beyond its own limits keeps them, as do limits that
    // already lie within the own ones.
    if (!(last[k] - first[k] > kEndless * surface.GetToleranceObject().ModelSize()) || high[k] <= first[k] ||
        low[k] >= last[k] || (low[k] >= first[k] && high[k] <= last[k]) || !std::isfinite(high[k] - low[k]))
      continue;
    low[k] = std::max(low[k], first[k]), high[k] = std::min(high[k], last[k]), isCut = true;
  }
  return isCut ? VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference()) : limits;
}

// The part of a surface that a turning line makes: each place in the box has its foot on the line, whatever the turn.
static VekSurLimits CutTurnedLine(const VekRevolutionSurface& surface, const VekSurLimits& limits,
                                  const VekMathBox& box) {
  const VekMathAxis axis = surface.GetAxis();
  double low[2], high[2], sides[6];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  box.GetLimits(sides);
  // The first parameter runs along the line and the second is the turn. Parameter 0 may lie
  // outside the limits, which does no harm on a straight line.
  const VekSurParam start = surface.CreateParam(0, low[1]);
  VekMathVector along, around;
  surface.EvalFirstDeriv(start, along, around);
  const VekMathVector unit = along / along.SquareNorm(), up = axis.GetThirdDirection();
  const VekMathInterval heights = GetRange(box, axis.GetOrigin(), up);
  double width = 0;  // about the axis
  for (int corner = 0; corner < 8; ++corner) {
    const VekMathPoint at(sides[corner & 1], sides[2 + (corner >> 1 & 1)], sides[4 + (corner >> 2)]);
    // The distance from an axis is greatest at a corner of the box, so this bounds it for the
    // places within.
    width = std::max(width, ((at - axis.GetOrigin()) ^ up).Norm());
  }
  // A place at height h and distance r from the axis has its foot at climb * h, give or take |unit
  // ^ up| * r depending on the turn, less `origin`, the share of the place at parameter 0. For a
  // line parallel to the axis `aside` is 0 and the heights decide; for one at right angles to it
  // `climb` is 0 and the width decides.
  const double climb = unit * up, aside = (unit ^ up).Norm() * width,
               origin = (surface.EvalPoint(start) - axis.GetOrigin()) * unit;
  // `climb` is negative where the line runs against the axis, so the ends may come in the wrong
  // order.
  const double ends[2] = {climb * heights.GetMin(), climb * heights.GetMax()};
  const VekMathInterval range(std::min(ends[0], ends[1]) - aside - origin, std::max(ends[0], ends[1]) + aside - origin);
  const double margin = GetMargin(box, surface.GetToleranceObject()) * unit.Norm();
  return Cut(low[0], high[0], range, margin)
             ? VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference())
             : limits;
}

VekSurLimits VekGetFacingPart(const VekSurface& surface, const VekSurLimits& limits, const VekMathBox& box) {
  // The turned line and the cone are handled in parameters of their own class, so they are taken
  // only where the surface is its own basic one. What follows evaluates `surface` itself, and
  // works for others as well.
  const VekSurface& basic = *surface.GetBasicSurface();
  if (&basic == &surface && surface.IsATypeOf(VekRevolutionSurface::kType) && !box.IsEmpty() && !limits.IsEmpty())
    if (const auto& turned = static_cast<const VekRevolutionSurface&>(surface);
        turned.GetProfile()->IsATypeOf(VekLine::kType))
      return CutTurnedLine(turned, limits, box);
  if (&basic == &surface && surface.IsATypeOf(VekCone::kType) && !box.IsEmpty() && !limits.IsEmpty())
    return VekGetPartNearApex(static_cast<const VekCone&>(surface), limits, box, 1, kMuchLonger);
  const VekSurface& shape = basic.IsATypeOf(VekProcOffsetSurface::kType)  // its lines are as straight
                                ? *static_cast<const VekProcOffsetSurface&>(basic).GetReferenceSurface()
                                : basic;
  const bool isPlane = basic.IsATypeOf(VekPlane::kType), isCylinder = basic.IsATypeOf(VekCylinder::kType),
             isExtruded = shape.IsATypeOf(VekTabulatedCylinder::kType);
  if (box.IsEmpty() || limits.IsEmpty() || !(isPlane || isCylinder || isExtruded)) return limits;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const double margin = GetMargin(box, surface.GetToleranceObject());
  bool isCut = false;
  // A plane is straight in both directions, the others only in the second.
  for (int k = isPlane ? 0 : 1; k < 2; ++k) {
    // Straight lines, all along the same vector, lead from one border to the other.
    const VekSurParam start = surface.CreateParam(isPlane ? 0 : low[0], 0);
    VekMathVector along[2];
    surface.EvalFirstDeriv(start, along[0], along[1]);
    // Divided by the squared length, the product with an offset is a parameter: if the derivative
    // is 2 long, a place 10 further along is at 10 * 2 / 4 = 5.
    const VekMathVector unit = along[k] / along[k].SquareNorm();
    const VekMathPoint origin = surface.EvalPoint(start);
    VekMathInterval range = GetRange(box, origin, unit);
    // A trial on copies. Allowing for the profile below can only widen the range, so where this
    // cuts nothing that would not either, and the bounding box is spared.
    if (double from = low[k], to = high[k]; !Cut(from, to, range, margin)) continue;
    if (isExtruded) {  // the profile need not be level: then less is cut
      const VekMathBox profile =
          surface.GetBoundingBox(VekSurLimits(low[0], 0, high[0], 0, surface.GetParamReference()));
      // A foot is measured from its own line's start on the profile, not from `origin`. If the box
      // spans 40 to 50 and the profile 0 to 3, feet lie from 37 to 50.
      range = range - GetRange(profile, origin, unit);
    }
    isCut = Cut(low[k], high[k], range, margin) || isCut;
  }
  return isCut ? VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference()) : limits;
}

VekCrvLimits VekGetFacingPart(const VekCurve& curve, const VekCrvLimits& limits, const VekMathBox& box) {
  const std::unique_ptr<VekMathCurve> form(curve.HasMathCurve() ? curve.CreateMathCurve() : nullptr);
  if (box.IsEmpty() || !form || !form->IsATypeOf(VekMathCurve::kLine)) return limits;
  const auto& line = static_cast<const VekMathLine&>(*form);
  return CutLine(curve, limits, line, box, line.GetDirection());
}

VekCrvLimits VekGetFacingPart(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface,
                              const VekSurLimits& part) {
  constexpr double kEndless = 1000;  // times as long as it is wide
  // The box of the surface is made only once the curve is known to be a winding or a line; other
  // curves return before that cost.
  const auto winding = VekWinding::Find(curve, limits);
  const std::unique_ptr<VekMathCurve> form(!winding && curve.HasMathCurve() ? curve.CreateMathCurve() : nullptr);
  if (!winding && (!form || !form->IsATypeOf(VekMathCurve::kLine))) return limits;
  VekMathBox box;
  surface.GetRoughBox(part, box);
  if (box.IsEmpty()) return limits;
  if (winding) return winding->GetTurnsWithFeet(box);
  const auto& line = static_cast<const VekMathLine&>(*form);
  const VekSurface& basic = *surface.GetBasicSurface();
  // The box of a long cylinder is itself long, and would hardly shorten a line that is not at
  // right angles to it. So the profile alone is used where that is possible.
  if (basic.IsATypeOf(VekCylinder::kType) || basic.IsATypeOf(VekTabulatedCylinder::kType)) {
    // An endless one is met at right angles to both directions.
    double low[2], high[2];
    part.GetExtremities(low[0], low[1], high[0], high[1]);
    const VekMathBox profile = surface.GetBoundingBox(VekSurLimits(low[0], 0, high[0], 0, surface.GetParamReference()));
    VekMathVector across, up;
    surface.EvalFirstDeriv(surface.CreateParam(low[0], 0), across, up);
    const double margin = GetMargin(profile, surface.GetToleranceObject());
    // The margin stands for the width: a profile of 10 by 10 has one of about 2, so a part longer
    // than about 2000 counts as endless.
    if ((high[1] - low[1]) * up.Norm() > kEndless * margin) {
      // What is left of the direction at right angles to `up`. The shortest way between the line
      // and an endless straight line along `up` is level with the profile, so heights drop out,
      // and the product with level / level.SquareNorm() gives the place on the line.
      const VekMathVector level = line.GetDirection() - line.GetDirection() * up / up.SquareNorm() * up;
      // A line within about a thousandth of parallel has no definite nearest place, and the
      // division would magnify rounding.
      if (level.SquareNorm() < 1 / (kEndless * kEndless)) return limits;
      const VekCrvLimits facing = CutLine(curve, limits, line, profile, level / level.SquareNorm());
      // Where the surface ends before, another place of the line is nearest to its end.
      const auto endsBefore = [&](const VekCrvParam& place) {
        // The minus sign turns offsets from the place to the profile into heights of the place
        // above it, in the second parameter of the surface.
        const VekMathInterval feet = GetRange(profile, curve.EvalPoint(place), up / -up.SquareNorm());
        return feet.GetMin() < low[1] || feet.GetMax() > high[1];
      };
      // Height changes linearly along the line, so if both ends of the piece have their feet on
      // the surface, so has what lies between. Otherwise the whole box is used below.
      if (!endsBefore(facing.GetLow()) && !endsBefore(facing.GetHigh())) return facing;
    }
  }
  return CutLine(curve, limits, line, box, line.GetDirection());
}

// Expects a box and limits that are not empty; VekGetFacingPart tests this before it calls.
VekSurLimits VekGetPartNearApex(const VekCone& cone, const VekSurLimits& limits, const VekMathBox& box, double factor,
                                double muchLonger) {
  constexpr double kSlack = 1.01;
  VekMathPoint apex;
  cone.GetApex(apex);
  double sides[6], square = 0;
  box.GetLimits(sides);
  for (int k = 0; k < 3; ++k) {
    // The greater offset on each axis leads to the corner farthest from the apex. A foot on a
    // straight line through the apex is no farther from it than the place itself, so a factor of 1
    // is enough for perpendiculars.
    const double away = std::max(std::fabs(sides[2 * k] - apex[k]), std::fabs(sides[2 * k + 1] - apex[k]));
    square += away * away;
  }
  const double reach = kSlack * factor * std::sqrt(square) + cone.GetToleranceObject().Resolution();
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const double from = std::max(low[1], cone.GetApexParam() - reach),
               to = std::min(high[1], cone.GetApexParam() + reach);
  // With the apex at 0, a reach of 5 and `muchLonger` at 100, limits of 0 to 1000 become 0 to 5,
  // while 0 to 400 stay. The first test refuses limits that lie wholly beyond the reach.
  if (!(from < to && muchLonger * (to - from) < high[1] - low[1])) return limits;
  return VekSurLimits(low[0], from, high[0], to, cone.GetParamReference());
}

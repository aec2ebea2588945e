/*
 * Finds out whether a surface is a plane, cylinder, cone, ball or ring to within a small distance.
 * For a NURBS surface, Search has Finder guess a shape from two curves through the middle and fit
 * it to sampled places, then bounds the distance of the whole surface by VekNurbsLines, and only
 * then looks for the laws of both parameters. If a step fails, the result is null. An offset
 * surface takes over the shape of its reference surface, grown by the distance. Find is the way in
 * for all of these, and FindMeant passes on only shapes marked as meant.
 */
#include "VekNurbsShape.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VekLastDigit.h"
#include "VekMathBernsteinKernel.h"
#include "VekNurbsLines.h"
#include "VekNurbsNet.h"
#include "VekNurbsSurface.h"
#include "VekPatchBlock.h"
#include "VekProcOffsetSurface.h"
#include "VekRevolutionSurface.h"
#include "VekShapeGrid.h"
#include "VekSurLimits.h"
#include "VekSurfaceFeatures.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

// Search and FindOffset both refuse a shape if the surface may be farther from it than this.
static constexpr double kMostOff = 0.2;  // in resolutions

namespace {

struct Circle {
  // For a line this is merely a place on it, the middle one of the five.
  VekMathPoint centre;
  VekMathVector normal;
  double radius = 0;  // 0: it is a line along the normal
};

// Through places that are perhaps rough.
std::optional<Circle> FindCircle(const std::array<VekMathPoint, 5>& places, double resolution) {
  const VekMathVector a = places[2] - places[0], b = places[4] - places[0], up = a ^ b;
  const double length = b.Norm(), most = resolution;
  // On a closed curve the ends may nearly meet while the middle is far away, so the longer of the
  // two ways decides. What is shorter would pass for a line or circle too easily.
  if (!(std::max(length, a.Norm()) > 10 * resolution)) return std::nullopt;
  const auto isLine = [&] {
    return std::ranges::all_of(places,
                               [&](const VekMathPoint& x) { return ((x - places[0]) ^ b).Norm() <= most * length; });
  };
  if (length > 10 * resolution && isLine()) return Circle{places[2], b * (1 / length), 0};
  if (!(up.SquareNorm() > 0)) return std::nullopt;
  // The centre of the circle through the first, third and fifth places, as seen from the first.
  // For a = (1, 1, 0) and b = (2, 0, 0), `up` is (0, 0, -2) and this gives (8, 0, 0) / 8 = (1, 0,
  // 0), so the radius is 1. The loop below then tests the other two places as well, both for the
  // plane and for the radius.
  const VekMathVector toCentre = ((b * (a * a) - a * (b * b)) ^ up) / (2 * up.SquareNorm());
  const Circle circle{places[0] + toCentre, up * (1 / up.Norm()), toCentre.Norm()};
  for (const VekMathPoint& x : places)
    if (std::abs((x - places[0]) * circle.normal) > most ||
        std::abs(x.DistanceTo(circle.centre) - circle.radius) > most)
      return std::nullopt;
  return circle;
}

// Whether all lines of control points along a parameter lead the same way, but for their length: so they do around an
// axis, and on straight lines side by side. Hardly any free form does.
bool RunAlike(const VekNurbsBiparData& data, int along, double resolution) {
  constexpr size_t kQuarters = 4;
  const VekNurbsNet net(data, along);
  const size_t last = net.GetLength() - 1;
  // A closed section may lead up along the axis, and down again: the last way leads across.
  for (const auto& [from, to] :
       {std::pair(size_t{0}, (last + 1) / 2), std::pair(last / 2, last), std::pair(last / 4, last - last / 4)}) {
    VekMathVector ways[kQuarters + 1], longest;
    double most = 0;
    for (size_t k = 0; k <= kQuarters; ++k) {
      // Five lines spread evenly from the first to the last; where there are fewer, some are taken
      // twice.
      const size_t line = k * (net.GetLines() - 1) / kQuarters;
      ways[k] = net.GetPoint(to, line) - net.GetPoint(from, line);
      if (const double length = ways[k].Norm(); length > most) most = length, longest = ways[k];
    }
    for (const VekMathVector& way : ways)
      if ((way ^ longest).Norm() > resolution * most) return false;
  }
  return true;
}

class Finder {
 public:
  Finder(const VekNurbsBiparData& data, double resolution) : data_(data), net_(data, 0), resolution_(resolution) {}
  // A rough shape, by lines in the middle of the surface.
  std::optional<VekSimpleShape> Guess() const;
  // Moves it to where the surface is.
  bool Adjust(VekSimpleShape& shape) const;

 private:
  // The share runs from 0 at the first knot to 1 at the last one.
  VekNurbsStation Find(int parameter, double share) const {
    const VekKnotVector& knots = data_.GetKnots(parameter + 1);
    return {knots, std::lerp(knots.GetKnots()[0], knots.GetKnots()[knots.GetNumberOfArcs()], share)};
  }
  bool AdjustPlane(VekSimpleShape& shape) const;

  const VekNurbsBiparData& data_;
  const VekNurbsNet net_;
  const double resolution_;
};

std::optional<VekSimpleShape> Finder::Guess() const {
  const bool areAlike[2] = {RunAlike(data_, 0, resolution_), RunAlike(data_, 1, resolution_)},
             isPushed = areAlike[0] && areAlike[1];  // one line along another one
  // Each shape sought here has at least one parameter whose lines run alike, so most free forms
  // are dropped before a place is evaluated.
  if (!areAlike[0] && !areAlike[1]) return std::nullopt;
  constexpr double kMiddle = 0.47;  // not a pole
  const VekNurbsStation middles[2] = {Find(0, kMiddle), Find(1, kMiddle)};
  std::optional<Circle> lines[2];
  for (const int k : {0, 1}) {
    std::array<VekMathPoint, 5> places;
    for (size_t i = 0; i < places.size(); ++i) {
      const VekNurbsStation station =
          Find(k, 0.1 + 0.2 * static_cast<double>(i));  // a closed line begins where it ends
      places[i] = k == 0 ? net_.Eval(station, middles[1]) : net_.Eval(middles[0], station);
    }
    lines[k] = FindCircle(places, resolution_);
    if (!lines[k]) return std::nullopt;
  }
  VekSimpleShape shape;
  auto& [x, y, z] = shape.directions;
  // Two straight lines make a plane only if each is pushed along the other; otherwise the surface
  // may be twisted. The frame can stay unset, as AdjustPlane works it out from the control points.
  if (lines[0]->radius == 0 && lines[1]->radius == 0) return isPushed ? std::optional(shape) : std::nullopt;
  // The parameter around the axis is the one whose lines run alike. If both do, as on a cylinder,
  // it is the one with the curved line: where the line along the first parameter is straight,
  // `around` becomes 1.
  shape.around = !areAlike[0] || (isPushed && lines[0]->radius == 0) ? 1 : 0;
  const Circle &parallel = *lines[shape.around], &profile = *lines[1 - shape.around];
  // An axis needs a curved parallel. An arc pushed along another arc has no axis at all, though
  // its lines run alike both ways.
  if (parallel.radius == 0 || (isPushed && profile.radius > 0)) return std::nullopt;
  shape.origin = parallel.centre, shape.radius = parallel.radius;
  x = net_.Eval(middles[0], middles[1]) - parallel.centre;
  shape.SetAxis(parallel.normal);
  if (profile.radius > 0) {
    const VekMathVector way = profile.centre - parallel.centre;
    // Splits the way to the centre of the profile into a part along the axis and the distance from
    // it. A profile of the radius 10 whose centre is 0.01 from the axis belongs to a ball; with
    // the centre 30 away it is a ring with the majorRadius 30.
    const double height = way * z, away = (way - z * height).Norm();
    constexpr double kBall = 0.5;  // no ring crosses itself
    shape.kind = away < kBall * profile.radius ? VekSimpleShape::Ball : VekSimpleShape::Ring;
    // The origin moves along the axis to the height of the profile's centre, and the radius of the
    // parallel gives way to that of the profile.
    shape.origin += z * height, shape.radius = profile.radius;
    if (shape.kind == VekSimpleShape::Ring) shape.majorRadius = away;
  } else if (isPushed) {
    shape.kind = VekSimpleShape::Cylinder;
  } else {
    shape.kind = VekSimpleShape::Cone;
    const double along = profile.normal * z, away = profile.normal * x;
    // The axis is to point where the cone widens. A ruling with -0.8 along the axis and 0.6 away
    // from it turns the axis round, and leaves the sine 0.6 and the cosine 0.8.
    if (along * away < 0) shape.SetAxis(-z);
    shape.sine = std::abs(away), shape.cosine = std::abs(along);
  }
  return shape;
}

bool Finder::AdjustPlane(VekSimpleShape& shape) const {
  const VekNurbsNet& net = net_;
  const size_t n = net.GetLength(), m = net.GetLines();
  const VekMathPoint corner = net.GetPoint(0, 0);
  VekMathVector a, b, sum;  // the former lead along its sides
  for (size_t i = 0; i < n; ++i) b += net.GetPoint(i, m - 1) - net.GetPoint(i, 0);
  for (size_t j = 0; j < m; ++j) a += net.GetPoint(n - 1, j) - net.GetPoint(0, j);
  for (size_t i = 0; i < n; ++i)
    for (size_t j = 0; j < m; ++j) sum += net.GetPoint(i, j) - corner;
  // The mean of all control points; summing their ways from a corner keeps the numbers small if
  // the surface lies far from the zero point.
  shape.origin = corner + sum * (1 / static_cast<double>(n * m));
  a = a * (1 / a.Norm()), b = b * (1 / b.Norm());
  constexpr double kLeastSine = 0.01;
  auto& [x, y, z] = shape.directions;
  z = a ^ b;
  // Refuses sides that are nearly parallel. A side of no length has become NaN by the division
  // above, for which the negated comparison holds too.
  if (!(z.Norm() > kLeastSine)) return false;
  z = z * (1 / z.Norm());
  x = b ^ z, y = z ^ a;
  // The sides need not be at right angles: x is made perpendicular to b and y to a, so each
  // coordinate changes along one side only. For a = (1, 0, 0) and b = (0.6, 0.8, 0), x becomes (1,
  // -0.75, 0), whose product with a is 1 and with b is 0.
  x = x * (1 / (x * a)), y = y * (1 / (y * b));
  return true;
}

bool Finder::Adjust(VekSimpleShape& shape) const {
  if (shape.kind == VekSimpleShape::Flat) return AdjustPlane(shape);
  const bool isRuled = shape.kind == VekSimpleShape::Cylinder || shape.kind == VekSimpleShape::Cone;
  // Rows go around the axis and columns along the profile. A straight profile does with 3 columns,
  // a curved one takes 7.
  constexpr size_t kRows = 9;
  VekShapeGrid grid{kRows, isRuled ? 3U : 7U};
  VekNurbsStation stations[2][kRows];
  for (const int k : {0, 1}) {
    const size_t count = k == shape.around ? grid.rows : grid.columns;
    for (size_t i = 0; i < count; ++i)
      stations[k][i] = Find(k, static_cast<double>(i) / static_cast<double>(count - 1));
  }
  grid.places.reserve(grid.rows * grid.columns);
  // The order of the places is row by row whichever parameter runs around, so Fit need not know
  // that.
  for (size_t i = 0; i < grid.rows; ++i)
    for (size_t j = 0; j < grid.columns; ++j)
      grid.places.push_back(shape.around == 0 ? net_.Eval(stations[0][i], stations[1][j])
                                              : net_.Eval(stations[0][j], stations[1][i]));
  if (!grid.Fit(resolution_, shape)) return false;
  // A ring whose tube reaches the axis would cross itself.
  if (shape.kind == VekSimpleShape::Ring) return shape.majorRadius > shape.radius;
  if (shape.kind != VekSimpleShape::Cone) return true;
  if (!(shape.sine > 0)) return false;
  // Moves the origin to the tip, from where lengths along the rulings are counted later. With the
  // radius 3, the sine 0.6 and the cosine 0.8 it goes back by 3 * 0.8 / 0.6 = 4. The sine must be
  // above 0 for that, as tested before.
  shape.origin += shape.directions[2] * (-shape.radius * shape.cosine / shape.sine), shape.radius = 0;
  return true;
}

}  // namespace

std::shared_ptr<const VekNurbsShape> VekNurbsShape::Find(const VekSurface& basic, double resolution) {
  constexpr unsigned kTypes[] = {VekNurbsSurface::kType, VekProcOffsetSurface::kType, VekRevolutionSurface::kType,
                                 VekTabulatedCylinder::kType};
  // Search casts by type without a further test and takes what is left for a NURBS surface, so a
  // type added here needs a branch there.
  if (std::ranges::none_of(kTypes, [&](unsigned type) { return basic.IsATypeOf(type); })) return nullptr;
  return std::static_pointer_cast<const VekNurbsShape>(
      basic.GetPatchBlock().Recall(resolution, [&] { return Search(basic, resolution); }));
}

std::shared_ptr<const VekNurbsShape> VekNurbsShape::FindMeant(const VekSurface& surface) {
  constexpr double kTyped = 10;  // in resolutions: what is found keeps within a fifth of that
  std::shared_ptr<const VekNurbsShape> shape =
      Find(*surface.GetBasicSurface(), kTyped * surface.GetToleranceObject().Resolution());
  return shape && shape->isMeant ? shape : nullptr;
}

std::shared_ptr<const VekNurbsShape> VekNurbsShape::Search(const VekSurface& basic, double resolution) {
  if (basic.IsATypeOf(VekProcOffsetSurface::kType))
    return FindOffset(static_cast<const VekProcOffsetSurface&>(basic), resolution);
  if (basic.IsATypeOf(VekRevolutionSurface::kType) || basic.IsATypeOf(VekTabulatedCylinder::kType))
    return FindSwept(static_cast<const VekMovedProfileSurface&>(basic), resolution);
  const auto& surface = static_cast<const VekNurbsSurface&>(basic);
  // GetWayOffCircle squares the lines, which doubles their degree, and its arrays must hold the
  // result.
  if (2 * std::max(surface.GetDegreeU(), surface.GetDegreeV()) > VekBernstein::kMaxDegree) return nullptr;
  const Finder finder(surface.GetDefinition(), resolution);
  std::optional<VekSimpleShape> found = finder.Guess();
  if (!found || !finder.Adjust(*found)) return nullptr;
  VekNurbsLines lines(surface.GetDefinition(), *found);
  // The fit rests on sampled places alone. This bound holds for the whole surface between them
  // too, and so it decides.
  const double off = lines.GetMostOff(*found);
  if (!(off <= kMostOff * resolution)) return nullptr;

  auto shape = std::make_shared<VekNurbsShape>();
  static_cast<VekSimpleShape&>(*shape) = *found, shape->off = off;
  constexpr double kTimes = 10;
  const double own = surface.GetToleranceObject().Resolution();
  // All may have moved alike, as those of a pipe along an axis: then they keep to a shape of another size.
  shape->digit = VekFindLastDigit(surface.GetDefinition().points, own);
  shape->rounding = std::max(kTimes * off, shape->digit);
  // Half a digit in each coordinate moves a point by 0.87 of one, and the bounds add up; the digits of weights count a
  // little. What keeps all digits may be a copy of something typed that was turned since. Polynomials only approximate
  // circles: of these it counts whether all control points follow the same lines.
  constexpr double kOfDigit = 1.8, kOfWeights = 0.5;  // the latter in resolutions
  // With a digit of 0.001 and a resolution of 0.0001 the limit is 1.8 * 0.001 + 0.5 * 0.0001 =
  // 0.00185. Without a digit, the resolution stands in for it.
  shape->isMeant =
      (surface.IsRational() ? off : lines.off) <= kOfDigit * (shape->digit > 0 ? shape->digit : own) + kOfWeights * own;
  VekParameterLaw &around = shape->laws[shape->around], &beside = shape->laws[1 - shape->around];
  const auto followAround = [&](VekParameterLaw::Measure measure, double unit) {
    return around.Follow(lines.around, lines.arcsAround, measure, unit, resolution);
  };
  const auto followBeside = [&](VekParameterLaw::Measure measure, double unit) {
    return beside.Follow(lines.beside, lines.arcsBeside, measure, unit, resolution);
  };
  if (shape->kind == Flat)
    return followAround(VekParameterLaw::Height, 1) && followBeside(VekParameterLaw::Height, 1) ? shape : nullptr;
  if (!followAround(VekParameterLaw::Turn, lines.GetWidth())) return nullptr;
  std::vector<double>& rows = lines.arcsBeside;
  const bool isRuled = shape->kind == Cylinder || shape->kind == Cone;
  // On a cone with the sine 0.6 and the cosine 0.8, a place 3 away from the axis and 4 along it
  // has the length 3 * 0.6 + 4 * 0.8 = 5 from the tip. On a ring the centre of the tube moves to
  // the origin; the rows are already multiplied by the weight, so the majorRadius must be as well.
  for (size_t i = 0; i < rows.size(); i += 3)
    rows[i] = isRuled ? rows[i] * shape->sine + rows[i + 1] * shape->cosine  // the length along a ruling
                      : rows[i] - shape->majorRadius * rows[i + 2];
  const auto measure = isRuled               ? VekParameterLaw::Height
                       : shape->kind == Ball ? VekParameterLaw::Angle
                                             : VekParameterLaw::Turn;
  return followBeside(measure, isRuled ? 1 : shape->radius) ? shape : nullptr;
}

std::shared_ptr<const VekNurbsShape> VekNurbsShape::FindOffset(const VekProcOffsetSurface& offset, double resolution) {
  const std::shared_ptr<const VekNurbsShape> base = Find(*offset.GetReferenceSurface(), resolution);
  if (!base) return nullptr;
  // A copy, since the shape of the reference surface may be shared and must stay as it is.
  auto shape = std::make_shared<VekNurbsShape>(*base);
  const std::vector<VekSmoothCell> cells = VekFindSmoothCells(offset, offset.GetMaxLimits());
  const auto eval = [&](const VekSmoothCell& cell, double u, double v) {
    double place[3];
    offset.EvalJet(cell.i, cell.j, std::lerp(cell.low[0], cell.high[0], u), std::lerp(cell.low[1], cell.high[1], v), 0,
                   place);
    return VekMathPoint(place);
  };
  // The sign comes from where the middle of the offset really lies, not from how the normals
  // point. An offset of 2 whose middle is measured at -1.9998 gives exactly -2.
  const double distance = std::copysign(offset.GetOffset(), base->GetDistance(eval(cells[cells.size() / 2], 0.5, 0.5)));
  if (!shape->Grow(distance)) return nullptr;
  if (shape->kind == Cone) {  // lengths count from the tip
    VekParameterLaw& beside = shape->laws[1 - shape->around];
    // The tip moves along the axis by the distance over the sine, and the part of that along a
    // ruling is added to the lengths. With the distance 2, the sine 0.6 and the cosine 0.8 this is
    // 2 * 0.8 / 0.6 = 2.67; with -2, places nearer to the tip than 2.67 would end up behind it.
    beside.Shift(distance * shape->cosine / shape->sine);
    if (beside.GetLow() < -resolution) return nullptr;  // it turns inside out
  }
  // Where rounding slants small patches, their offsets are farther off, most in the corners.
  for (const VekSmoothCell& cell : cells)
    for (const double u : {0., 1.})
      for (const double v : {0., 1.}) shape->off = std::max(shape->off, std::abs(shape->GetDistance(eval(cell, u, v))));
  // `off` began with the value of the reference surface and can only have grown by the corners, so
  // a shape that was good enough there may still be refused here.
  return shape->off <= kMostOff * resolution ? shape : nullptr;
}

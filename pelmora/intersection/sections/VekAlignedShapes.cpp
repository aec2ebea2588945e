#include "VekAlignedShapes.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "VekCircle.h"
#include "VekEvalOnce.h"
#include "VekLine.h"
#include "VekMathPlane.h"
#include "VekSurLimits.h"

namespace {

std::shared_ptr<const VekNurbsShape> FindShape(const VekSurface& surface) {
  std::shared_ptr<const VekNurbsShape> shape = VekNurbsShape::FindMeant(surface);
  return shape && shape->kind != VekSimpleShape::Flat ? shape : nullptr;
}

// A shape, the middle of the surface, and how far that reaches from there.
struct Body {
  VekSimpleShape shape;
  VekMathPoint middle;
  double reach;

  bool HasAxis() const { return shape.kind != VekSimpleShape::Ball; }
  const VekMathVector& GetAxis() const { return shape.directions[2]; }
  VekMathVector GetWayToAxis(const VekMathPoint& place) const {
    const VekMathVector way = shape.origin - place;
    return way - GetAxis() * (way * GetAxis());
  }
};

Body Measure(const VekSimpleShape& shape, const VekSurface& surface, const VekSurLimits& limits) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  constexpr size_t kSteps = 4;
  constexpr double kShares[kSteps] = {0, 0.4, 0.7, 1};
  double at[2][kSteps];
  for (const size_t k : {0, 1})
    for (size_t i = 0; i < kSteps; ++i) at[k][i] = std::lerp(low[k], high[k], kShares[i]);
  const std::vector<VekMathPoint> places = VekEvalOnce(surface, at[0], at[1]);
  VekMathVector sum;
  for (const VekMathPoint& place : places) sum += place - places[0];
  Body body{shape, places[0] + sum * (1. / static_cast<double>(places.size())), 0};
  for (const VekMathPoint& place : places) body.reach = std::max(body.reach, place.DistanceTo(body.middle));
  return body;
}

// Moves a shape to what it shares with another one but for rounding. Returns whether their axes and centres meet.
bool Align(Body& body, const Body& other, double resolution) {
  bool meet = false;
  const auto adopts = [&](bool isNear) { return meet = meet || isNear, isNear; };
  VekSimpleShape& shape = body.shape;
  const VekSimpleShape& model = other.shape;
  const auto adopt = [&](double& value, double known) {
    if (std::abs(value - known) <= resolution) value = known;
  };
  const auto turn = [&](const VekMathVector& along) { shape.SetAxis(along * body.GetAxis() < 0 ? -along : along); };
  if (shape.kind != VekSimpleShape::Cone && model.kind != VekSimpleShape::Cone) adopt(shape.radius, model.radius);
  if (shape.kind == VekSimpleShape::Ring && model.kind == VekSimpleShape::Ring)
    adopt(shape.majorRadius, model.majorRadius);
  if (other.HasAxis() && body.HasAxis()) {
    const VekMathVector &a = other.GetAxis(), &b = body.GetAxis(), across = a ^ b;
    const double sine = across.Norm();
    if (sine * (body.reach + other.reach) <= resolution) {
      const VekMathPoint onAxis = body.middle + body.GetWayToAxis(body.middle);
      const VekMathVector way = other.GetWayToAxis(onAxis);
      turn(a);
      if (adopts(way.Norm() <= resolution)) shape.origin += other.GetWayToAxis(shape.origin);
    } else {
      const VekMathVector up = across * (1 / sine);
      const double gap = (model.origin - shape.origin) * up;
      if (adopts(std::abs(gap) <= resolution)) shape.origin += up * gap;
    }
  } else if (other.HasAxis()) {
    const VekMathVector way = other.GetWayToAxis(shape.origin);
    if (adopts(way.Norm() <= resolution)) shape.origin += way;
  } else if (body.HasAxis()) {
    const VekMathVector way = body.GetWayToAxis(model.origin);
    const double height = (model.origin - shape.origin) * body.GetAxis();
    if (adopts(way.Norm() <= resolution)) {
      shape.origin = shape.origin - way;
    } else if (adopts(shape.kind == VekSimpleShape::Ring &&
                      std::hypot(way.Norm() - shape.majorRadius, height) <= resolution)) {  // in the middle of the tube
      shape.majorRadius = way.Norm(), shape.origin += body.GetAxis() * height;
    }
  }
  // Of a ball, the axis is that of its poles.
  if (!body.HasAxis() && other.GetAxis().SquareNorm() > 0 &&
      (body.GetAxis() ^ other.GetAxis()).Norm() * shape.radius <= resolution)
    turn(other.GetAxis());
  const bool areRound = shape.kind != VekSimpleShape::Cylinder && model.kind != VekSimpleShape::Cylinder;
  if (adopts(areRound && shape.origin.DistanceTo(model.origin) <= resolution)) shape.origin = model.origin;
  return meet;
}

// Moves a plane to where it halves another shape or touches it, but for rounding. False where it does neither.
bool AlignPlane(Body& body, const Body& other, double resolution) {
  VekSimpleShape& plane = body.shape;
  const VekSimpleShape& model = other.shape;
  VekMathVector& normal = plane.directions[2];
  double along = 0;                        // of the normal, by the axis
  if (other.GetAxis().SquareNorm() > 0) {  // of a ball, it is that of its poles
    const VekMathVector& axis = other.GetAxis();
    const double side = normal * axis < 0 ? -1 : 1;
    VekMathVector across = normal - axis * (normal * axis);
    if (across.Norm() > 0) across = across * (1 / across.Norm());
    for (const double cosine : {1., 0., model.sine}) {  // the last one: along a ruling of a cone
      const VekMathVector meant = axis * (side * cosine) + across * std::sqrt(1 - cosine * cosine);
      if ((meant - normal).Norm() * std::min(body.reach, other.reach) > resolution) continue;
      normal = meant;
      break;
    }
    along = normal * axis;
  }
  plane.origin = body.middle;
  constexpr double kParallel = 1e-9;
  if (model.kind == VekSimpleShape::Cylinder && std::abs(along) > kParallel) return false;
  const double height = (model.origin - plane.origin) * normal,
               away = model.majorRadius * std::sqrt(std::max(0., 1 - along * along));
  for (const double level : {0., away + model.radius, away - model.radius}) {
    const double meant = std::copysign(level, height);
    if (std::abs(height - meant) > resolution) continue;
    plane.origin += normal * (height - meant);
    return true;
  }
  return false;
}

// Moves a shape as a plane would have to be moved to a meant place, but the other way.
void MoveBack(VekSimpleShape& shape, const VekSimpleShape& meant, const VekSimpleShape& plane) {
  const VekMathVector &from = meant.directions[2], &to = plane.directions[2];
  const double height = (shape.origin - meant.origin) * from;
  shape.SetAxis(shape.directions[2] + ((from ^ to) ^ shape.directions[2]));
  shape.origin += to * (height - (shape.origin - plane.origin) * to);
}

// Two pipes whose axes pass each other may touch on one side, as bores that are flush there.
void AlignFlush(Body& body, const Body& other, double resolution) {
  VekSimpleShape& shape = body.shape;
  const VekSimpleShape& model = other.shape;
  if (shape.kind != VekSimpleShape::Cylinder || model.kind != VekSimpleShape::Cylinder) return;
  const VekMathVector across = other.GetAxis() ^ body.GetAxis();
  const double sine = across.Norm();
  if (!(sine * (body.reach + other.reach) > resolution)) return;
  const VekMathVector up = across * (1 / sine);
  const double gap = (model.origin - shape.origin) * up;
  for (const double flush : {std::abs(shape.radius - model.radius), shape.radius + model.radius})
    if (std::abs(std::abs(gap) - flush) <= resolution) {
      shape.origin += up * (gap - std::copysign(flush, gap));
      return;
    }
}

// A ball touches the tube that it fits into in a circle. Leads that through the poles of the ball, if it passes them
// but for rounding: beside a pole, a curve has any angle.
void AlignPoles(Body& ball, const Body& tube, double resolution) {
  const bool isRing = tube.shape.kind == VekSimpleShape::Ring;
  if (ball.shape.kind != VekSimpleShape::Ball || (!isRing && tube.shape.kind != VekSimpleShape::Cylinder)) return;
  VekMathVector along = tube.GetAxis();
  if (isRing) along = along ^ tube.GetWayToAxis(ball.shape.origin);
  if (!(along.Norm() > resolution)) return;
  along.Normalize();
  const double lean = ball.GetAxis() * along;
  if (std::abs(lean) * ball.shape.radius <= resolution) ball.shape.SetAxis(ball.GetAxis() - along * lean);
}

constexpr double kNoRadius = -HUGE_VAL;  // no other shape has it, too

// Lines and circles as the axes that they have; none for other curves.
std::optional<Body> Describe(const VekCurve& curve) {
  Body body{{}, curve.EvalPoint(curve.GetStartLimit()), 0};
  VekSimpleShape& shape = body.shape;
  shape.radius = kNoRadius;
  const auto setAxis = [&](const VekMathVector& along) {
    shape.directions[0] = along.GetX() * along.GetX() < 0.5 ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0);
    shape.SetAxis(along);
  };
  if (curve.IsATypeOf(VekLine::kType)) {
    const VekMathVector way = curve.EvalPoint(curve.GetEndLimit()) - body.middle;
    if (!(way.Norm() > 0)) return std::nullopt;
    shape.kind = VekSimpleShape::Cylinder, shape.origin = body.middle;
    body.middle += way * 0.5, body.reach = 0.5 * way.Norm();
    setAxis(way * (1 / way.Norm()));
  } else if (curve.IsATypeOf(VekCircle::kType)) {
    VekMathPlane plane;
    const auto& circle = static_cast<const VekCircle&>(curve);
    circle.GetPlane(plane);
    shape.kind = VekSimpleShape::Ring, shape.majorRadius = circle.GetRadius();
    shape.origin = body.middle = plane.GetOrigin(), body.reach = circle.GetRadius();
    setAxis(plane.GetNormal());
  } else {
    return std::nullopt;
  }
  return body;
}

double GetWidth(const Body& body) {
  const VekSimpleShape& shape = body.shape;
  return shape.kind == VekSimpleShape::Cone ? body.GetWayToAxis(body.middle).Norm() / shape.cosine
                                            : shape.radius + shape.majorRadius;
}

// Whether the surface reaches so far around that no free form would keep to the shape.
bool BendsMuch(const Body& body) { return body.reach >= 0.5 * GetWidth(body); }

// Whether the surface bends enough to tell: a shallow free form keeps as near to a huge pipe.
bool BendsClearly(const Body& body, double resolution) {
  constexpr double kLeastSag = 500;  // resolutions
  return BendsMuch(body) || body.reach * body.reach >= 2 * kLeastSag * resolution * GetWidth(body);
}

// By how much shapes may differ that rounding has moved so far, at most `most`.
double GetRoom(double rounding, double most) {
  constexpr double kLeast = 1e-3;  // of the most
  return std::clamp(rounding, kLeast * most, most);
}

// People type sizes with few digits. What rounding has left of these is near them: all digits stay what they are.
VekSimpleShape GetTyped(const VekNurbsShape& own, double resolution) {
  constexpr double kLastDigit = 10;  // resolutions
  VekSimpleShape shape = own;
  for (double* const radius : {&shape.radius, &shape.majorRadius}) {
    const double typed = std::round(*radius / (kLastDigit * resolution)) * kLastDigit * resolution;
    if (std::abs(typed - *radius) <= GetRoom(own.rounding, resolution)) *radius = typed;
  }
  return shape;
}

constexpr double kSame = 2;  // resolutions: each of both shapes may be off by one

std::optional<VekAlignedShape> Find(const VekSurface& surface, const VekSurLimits& limits, double resolution,
                                    const Body* beside) {
  const std::shared_ptr<const VekNurbsShape> own = FindShape(surface);
  if (!own) return std::nullopt;
  Body body = Measure(GetTyped(*own, resolution), surface, limits);
  if (!BendsClearly(body, resolution)) return std::nullopt;
  if (beside) Align(body, *beside, kSame * resolution);
  return VekAlignedShape{own, body.shape};
}

}  // namespace

std::optional<VekAlignedShape> VekAlignedShape::Find(const VekSurface& surface, const VekSurLimits& limits,
                                                     double resolution) {
  return ::Find(surface, limits, resolution, nullptr);
}

std::optional<VekAlignedShape> VekAlignedShape::Find(const VekSurface& surface, const VekSurLimits& limits,
                                                     double resolution, const VekCurve& beside) {
  const std::optional<Body> body = Describe(beside);
  return ::Find(surface, limits, resolution, body ? &*body : nullptr);
}

std::optional<VekAlignedShape> VekAlignedShape::Find(const VekSurface& surface, const VekSurLimits& limits,
                                                     double resolution, const VekMathPoint& beside) {
  Body body{{}, beside, 0};
  body.shape.kind = VekSimpleShape::Ball, body.shape.origin = beside, body.shape.radius = kNoRadius;
  return ::Find(surface, limits, resolution, &body);
}

std::array<std::optional<VekAlignedShape>, 2> VekAlignedShape::FindPair(const VekSurface* const* surfaces,
                                                                        const VekSurLimits* limits, double resolution) {
  std::shared_ptr<const VekNurbsShape> own[2];
  std::optional<Body> bodies[2];
  for (const int s : {0, 1}) {
    own[s] = FindShape(*surfaces[s]);
    const std::optional<VekExactShape> exact = own[s] ? std::nullopt : VekExactShape::Find(*surfaces[s]);
    if (own[s])
      bodies[s] = Measure(GetTyped(*own[s], resolution), *surfaces[s], limits[s]);
    else if (exact && exact->kind != VekSimpleShape::Flat)
      bodies[s] = Measure(*exact, *surfaces[s], limits[s]);
    if (own[s] && !BendsClearly(*bodies[s], resolution)) own[s].reset(), bodies[s].reset();
  }
  const int moved = own[1] ? 1 : 0;  // an exact one stays
  const double rounding = (own[0] ? own[0]->rounding : 0) + (own[1] ? own[1]->rounding : 0);
  if (own[moved] && bodies[0] && bodies[1]) {
    const double room = GetRoom(rounding, kSame * resolution);
    Align(*bodies[moved], *bodies[1 - moved], room), AlignFlush(*bodies[moved], *bodies[1 - moved], room);
    for (const int s : {0, 1})
      if (own[s]) AlignPoles(*bodies[s], *bodies[1 - s], room);
  }
  std::array<std::optional<VekAlignedShape>, 2> found;
  for (const size_t s : {0, 1})
    if (own[s]) found[s] = VekAlignedShape{own[s], bodies[s]->shape};
  return found;
}

std::optional<std::array<std::optional<VekAlignedShape>, 2>> VekAlignedShape::FindShared(
    const VekSurface* const* surfaces, const VekSurLimits* limits, double resolution) {
  std::shared_ptr<const VekNurbsShape> own[2];
  VekSimpleShape shapes[2];
  for (const int s : {0, 1}) {
    own[s] = FindShape(*surfaces[s]);
    const std::optional<VekExactShape> exact = own[s] ? std::nullopt : VekExactShape::Find(*surfaces[s]);
    if (!own[s] && !exact) return std::nullopt;
    if (own[s])
      shapes[s] = GetTyped(*own[s], resolution);
    else
      shapes[s] = *exact;
  }
  if ((!own[0] && !own[1]) || shapes[0].kind != shapes[1].kind) return std::nullopt;
  const auto lieOn = [&](int s, const std::array<double, 3>& shares) {
    double low[2], high[2];
    limits[s].GetExtremities(low[0], low[1], high[0], high[1]);
    return std::ranges::all_of(shares, [&](double u) {
      return std::ranges::all_of(shares, [&](double v) {
        const VekMathPoint at = VekEvalOnce(*surfaces[s], std::lerp(low[0], high[0], u), std::lerp(low[1], high[1], v));
        return std::abs(shapes[1 - s].GetDistance(at)) <= kSame * resolution;
      });
    });
  };
  // The larger one tells the shape, and an exact one.
  const auto measure = [&](int s) { return Measure(shapes[s], *surfaces[s], limits[s]); };
  if (!lieOn(0, {0.4, 0.4, 0.4}) && !lieOn(1, {0.4, 0.4, 0.4})) return std::nullopt;
  const Body bodies[] = {measure(0), measure(1)};
  const int model = !own[0] ? 0 : !own[1] ? 1 : bodies[0].reach >= bodies[1].reach ? 0 : 1;
  if (!lieOn(1 - model, {0, 0.4, 1})) return std::nullopt;
  std::array<std::optional<VekAlignedShape>, 2> found;
  for (const size_t s : {0, 1}) {
    if (!own[s]) continue;
    if (!BendsClearly(bodies[s], resolution)) return std::nullopt;
    found[s] = VekAlignedShape{own[s], shapes[model]};
    VekSimpleShape& meant = found[s]->meant;
    meant.around = own[s]->around;
    // The poles of balls may lie anywhere.
    if (meant.kind == VekSimpleShape::Ball &&
        (bodies[s].GetAxis() ^ bodies[model].GetAxis()).Norm() * meant.radius > kSame * resolution)
      std::ranges::copy(own[s]->directions, meant.directions);
  }
  return found;
}

namespace {

// The ways from the axis of a turned surface to both ends of its turn.
std::vector<VekMathVector> FindEnds(const Body& body, const VekSurface& surface, const VekSurLimits& limits) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  std::vector<VekMathVector> ends;
  for (const double* const at : {low, high}) {
    double x[2] = {0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1])};
    x[body.shape.around] = at[body.shape.around];
    ends.push_back(-body.GetWayToAxis(surface.EvalPoint(surface.CreateParam(x[0], x[1]))));
    ends.back().Normalize();
  }
  return ends;
}

// Moves a pipe to where it continues a bend, as thick as it, or the bend to the pipe. Both end in one circle, then: the
// angle of the bend begins there. False for all others. `ends`: the ways from the centre of an exact bend to its ends,
// which stay.
bool AlignBend(Body& body, Body& other, const std::vector<VekMathVector>& ends, double resolution) {
  const bool isRing = body.shape.kind == VekSimpleShape::Ring;
  Body &ring = isRing ? body : other, &pipe = isRing ? other : body;
  if (ring.shape.kind != VekSimpleShape::Ring || pipe.shape.kind != VekSimpleShape::Cylinder) return false;
  const VekMathVector axis = other.GetAxis();
  VekMathVector along = body.GetAxis() - axis * (axis * body.GetAxis());
  const auto isNear = [&](const VekMathVector& way) {
    return (way - body.GetAxis()).Norm() * std::min(body.reach, other.reach) <= resolution;
  };
  if (!isNear(along)) return false;
  along.Normalize();
  for (const VekMathVector& end : isRing ? std::vector<VekMathVector>() : ends)
    for (const VekMathVector& way : {axis ^ end, end ^ axis})
      if (isNear(way)) along = way;
  const VekMathVector across = axis ^ along, up = isRing ? along : axis, way = other.shape.origin - body.shape.origin;
  const double gap = way * across, away = std::copysign(ring.shape.majorRadius, gap), height = way * up;
  if (!(std::hypot(gap - away, height) <= resolution)) return false;
  body.shape.SetAxis(along), body.shape.origin += across * (gap - away) + up * height;
  ring.shape.directions[0] = across * (isRing == (gap > 0) ? 1 : -1);
  ring.shape.SetAxis(ring.GetAxis());
  return true;
}

// A shape that passes a pole of a ball but for rounding leads through it: beside a pole, a curve has any angle. Turns
// the ball, or moves the other shape if the ball is exact. False where it passes none.
bool LeadThroughPole(Body& ball, Body& other, bool turns, double room) {
  VekSimpleShape &shape = ball.shape, &passing = other.shape;
  if (shape.kind != VekSimpleShape::Ball) return false;
  for (const double side : {1., -1.}) {
    const VekMathPoint pole = shape.origin + shape.directions[2] * (side * shape.radius);
    const double away = passing.GetDistance(pole), step = 1e-3 * shape.radius;
    if (!(std::abs(away) <= room)) continue;
    VekMathVector normal;
    for (const VekMathVector& way : {VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)})
      normal += way * ((passing.GetDistance(pole + way * step) - passing.GetDistance(pole - way * step)) / (2 * step));
    if (turns)
      shape.SetAxis(((pole - normal * away) - shape.origin) * side);
    else
      passing.origin += normal * away;
    return true;
  }
  return false;
}

// Pipes have no centre: puts that of one where it meets the axis, the centre or the plane of another shape. Pipes often
// end there.
void PutOrigin(Body& pipe, const Body& other) {
  if (pipe.shape.kind != VekSimpleShape::Cylinder) return;
  constexpr double kParallel = 1e-6;
  const VekMathVector &along = pipe.GetAxis(), across = other.GetAxis() ^ along;
  const bool hasLine = other.HasAxis() && other.shape.kind != VekSimpleShape::Flat && across.Norm() > kParallel;
  const VekMathVector normal = hasLine                                    ? across ^ other.GetAxis()
                               : other.shape.kind == VekSimpleShape::Flat ? other.GetAxis()
                                                                          : along;
  if (!(std::abs(normal * along) > kParallel)) return;
  pipe.shape.origin += along * (((other.shape.origin - pipe.shape.origin) * normal) / (along * normal));
}

}  // namespace

std::optional<VekAlignedShape::Meeting> VekAlignedShape::FindMeeting(
    const VekSurface* const* surfaces, const VekSurLimits* limits, double resolution,
    const std::shared_ptr<const VekNurbsShape>* walls) {
  std::shared_ptr<const VekNurbsShape> own[2];
  VekSimpleShape shapes[2];
  for (const int s : {0, 1}) {
    own[s] = walls[s] ? walls[s] : VekNurbsShape::FindMeant(*surfaces[s]);
    const std::optional<VekExactShape> exact = own[s] ? std::nullopt : VekExactShape::Find(*surfaces[s]);
    if (!own[s] && !exact) return std::nullopt;
    if (own[s])
      shapes[s] = GetTyped(*own[s], resolution);
    else
      shapes[s] = *exact;
  }
  const bool areFlat[2] = {shapes[0].kind == VekSimpleShape::Flat, shapes[1].kind == VekSimpleShape::Flat};
  if ((!own[0] && !own[1]) || (areFlat[0] && areFlat[1])) return std::nullopt;
  std::optional<Body> bodies[2];
  double rounding = 0;
  for (const int s : {0, 1}) {
    bodies[s] = Measure(shapes[s], *surfaces[s], limits[s]);
    constexpr double kOfWalls = 10;  // any three of the corners tell where it lies, however near
    if (own[s]) rounding += (areFlat[s] ? kOfWalls : 1) * own[s]->rounding;
    if (own[s] && !areFlat[s] && !BendsMuch(*bodies[s])) return std::nullopt;
  }
  const double room = GetRoom(rounding, kSame * resolution);
  Meeting found;
  if (areFlat[0] || areFlat[1]) {
    const int plane = areFlat[0] ? 0 : 1;
    const VekSimpleShape given = bodies[plane]->shape;
    found.meet = AlignPlane(*bodies[plane], *bodies[1 - plane], room);
    if (!own[plane]) MoveBack(bodies[1 - plane]->shape, bodies[plane]->shape, given);
  } else {
    const int moved = own[1] ? 1 : 0;  // an exact one stays
    std::vector<VekMathVector> ends;
    if (!own[1 - moved]) ends = FindEnds(*bodies[1 - moved], *surfaces[1 - moved], limits[1 - moved]);
    found.meet =
        Align(*bodies[moved], *bodies[1 - moved], room) || AlignBend(*bodies[moved], *bodies[1 - moved], ends, room);
    for (const int s : {0, 1}) {
      if (own[s]) AlignPoles(*bodies[s], *bodies[1 - s], room);
      found.meet = LeadThroughPole(*bodies[s], *bodies[1 - s], own[s] != nullptr, room) || found.meet;
    }
  }
  for (const int s : {0, 1}) PutOrigin(*bodies[s], *bodies[1 - s]);
  for (const size_t s : {0, 1})
    if (own[s]) found.shapes[s] = VekAlignedShape{own[s], bodies[s]->shape};
  return found;
}

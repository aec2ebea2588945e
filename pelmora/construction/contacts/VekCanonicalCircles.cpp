#include "VekCanonicalCircles.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekMathConstants.h"
#include "VekMathSmallLinear.h"
#include "VekOzmComputeAngleScaleSafe.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekTolerance.h"

namespace {

constexpr double kDependent = 1e-12;  // equations of unit size that are closer than this are one
constexpr double kNoSquare = 1e-14;   // of unit size: the quadratic equation is a linear one

// A circle with its centre on the left of a line, at a signed radius r: normal * centre = level + r. One on the left of
// a circle that runs counter-clockwise: |centre - middle| = |size - r|; a point is a circle without size.
struct Shape {
  bool isLine = false;
  VekMathPoint2D point;  // of the line, or the middle
  VekMathVector2D tangent{0, 0};
  double size = 0;  // negative when the circle runs clockwise
  const VekCircleContact* contact = nullptr;
  const Shape* met = nullptr;  // the point that lies on it: it is touched there, and nowhere else
  bool isOnCurve = false;      // the point does: then it adds nothing

  double MeasureDistance(const VekMathPoint2D& place) const {
    return std::fabs(isLine ? tangent ^ (place - point) : place.DistanceTo(point) - std::fabs(size));
  }
  VekMathVector2D GetTangentAt(const VekMathPoint2D& place) const {
    if (isLine) return tangent;
    VekMathVector2D out = (place - point) * (size > 0 ? 1 : -1);
    out.Normalize();
    return {-out[1], out[0]};
  }
};

// a x + b y + c r = d, in unit size.
struct Linear {
  double a, b, c, d;
  Linear(double x, double y, double r, double right) : a(x), b(y), c(r), d(right) {
    const double size = std::sqrt(a * a + b * b + c * c);
    if (size > 0) a /= size, b /= size, c /= size, d /= size;
  }
};

bool GetShape(const VekCircleContact& contact, Shape& shape) {
  shape.contact = &contact;
  if (contact.radius > 0) return true;
  if (!contact.curve) {
    shape.point = contact.point, shape.tangent = contact.tangent;
    if (contact.HasDirection()) shape.tangent.Normalize();
    return true;
  }
  VekSurParam at;
  if (contact.curve->IsATypeOf(VekPLine::kType)) {
    shape.isLine = true;
    contact.curve->EvalUV(contact.limits.GetLow(), VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &shape.tangent);
    shape.tangent.Normalize();
  } else if (contact.curve->IsATypeOf(VekPCircle::kType)) {
    const auto* circle = static_cast<const VekPCircle*>(contact.curve);
    VekMathVector2D first, second;
    circle->GetCenter(at);
    circle->GetDirections(first, second);
    shape.size = (first ^ second) > 0 ? circle->GetRadius() : -circle->GetRadius();
  } else {
    return false;
  }
  shape.point.SetCoord(at.GetParamU(), at.GetParamV());
  return true;
}

class Solver {
 public:
  Solver(const std::vector<Shape>& shapes, const VekTolerance& tolerance, VekTangentCircles& found, bool hasNoSense,
         bool hasRadius)
      : shapes_(shapes),
        tolerance_(tolerance),
        found_(found),
        hasNoSense_(hasNoSense),
        hasRadius_(hasRadius),
        fit_(tolerance.Resolution()) {}
  void Run(const int* senses);

 private:
  // (x, y, r) of circles that touch a shape without a tangent: (X - x)^2 + (Y - y)^2 = (R - r)^2.
  struct Cone {
    double x, y, r;
  };
  struct Equations {
    std::vector<Linear> linear;  // three; two beside a cone
    std::optional<Cone> cone;
  };
  std::optional<Equations> WriteEquations(const int* senses) const;  // none when two of the shapes are one
  // Two curves that touch each other, if only but for rounding, are touched by circles of some senses in one place.
  struct Meeting {
    size_t first, second;
    VekMathPoint2D place;
  };
  std::optional<Meeting> FindMeeting(const int* senses) const;
  void SolveLinear(const std::vector<Linear>& linear);
  // The line on which both linear equations hold, then where it meets the cone.
  void MeetCone(const Linear& p, const Linear& q, const Cone& cone);
  void Add(double x, double y, double r);
  bool AreOne(const VekTangentCircle& a, const VekTangentCircle& b) const;
  bool Touch(const Shape& shape, double r, VekTangentCircle& circle, VekTangentCircle::Contact& contact) const;
  bool SetParam(const Shape& shape, VekTangentCircle::Contact& contact) const;

  const std::vector<Shape>& shapes_;
  const VekTolerance& tolerance_;
  VekTangentCircles& found_;
  const bool hasNoSense_, hasRadius_;
  const double fit_;  // how well a circle must fit
  const int* senses_ = nullptr;
  VekMathPoint2D origin_;
};

// The equations of circles whose radius counts with the given signs on the shapes.
void Solver::Run(const int* senses) {
  senses_ = senses;
  // Lines may start at the end of the model: from there, places of contact would be inexact.
  const auto isNear = [](const Shape& shape) { return !(shape.contact->radius > 0) && !shape.isLine; };
  const auto near = std::find_if(shapes_.begin(), shapes_.end(), isNear);
  origin_ = near != shapes_.end() ? near->point : shapes_[shapes_[0].contact->radius > 0].point;
  const std::optional<Equations> equations = WriteEquations(senses);
  if (!equations)
    found_.hasContinuum = true;  // the same circle twice
  else if (equations->cone)
    MeetCone(equations->linear[0], equations->linear[1], *equations->cone);
  else
    SolveLinear(equations->linear);
}

std::optional<Solver::Equations> Solver::WriteEquations(const int* senses) const {
  Equations equations;
  std::vector<Linear>& linear = equations.linear;
  const std::optional<Meeting> meeting = FindMeeting(senses);
  for (size_t i = 0; i < shapes_.size(); ++i) {
    const Shape& shape = shapes_[i];
    if (shape.isOnCurve || (meeting && meeting->second == i)) continue;
    const VekMathPoint2D* const only = shape.met                        ? &shape.met->point
                                       : meeting && meeting->first == i ? &meeting->place
                                                                        : nullptr;
    const VekMathVector2D t = only ? shape.GetTangentAt(*only) : shape.tangent;
    const VekMathVector2D p = (only ? *only : shape.point) - origin_;
    const double sense = senses[i];
    if (shape.contact->radius > 0) {
      linear.emplace_back(0, 0, 1, shape.contact->radius);
      continue;
    }
    if (t.SquareNorm() > 0) {
      linear.emplace_back(-t[1], t[0], -sense, t ^ p);
      if (!shape.isLine || only) linear.emplace_back(t[0], t[1], 0, t * p);
      continue;
    }
    const double size = sense * shape.size;
    if (!equations.cone) {
      equations.cone = {p[0], p[1], size};
      continue;
    }
    // The difference of two quadratic equations.
    const auto [x0, y0, s0] = *equations.cone;
    const double dx = p[0] - x0, dy = p[1] - y0, ds = size - s0;
    const double right = 0.5 * (dx * (p[0] + x0) + dy * (p[1] + y0) - ds * (size + s0));
    if (std::hypot(dx, dy, ds) < tolerance_.MinLength()) return std::nullopt;
    linear.emplace_back(dx, dy, -ds, right);
  }
  return equations;
}

std::optional<Solver::Meeting> Solver::FindMeeting(const int* senses) const {
  if (hasRadius_) return std::nullopt;  // the radius tells one solution from two
  const auto isFree = [](const Shape& shape) { return shape.contact->curve && !shape.met; };
  for (size_t i = 0; i < shapes_.size(); ++i)
    for (size_t j = 0; j < shapes_.size(); ++j) {
      const Shape &a = shapes_[i], &b = shapes_[j];
      if (i == j || !isFree(a) || !isFree(b) || b.isLine) continue;
      const double size = senses[j] * b.size;
      if (a.isLine) {
        const VekMathVector2D normal(-a.tangent[1], a.tangent[0]);
        const double height = normal * (b.point - a.point);
        if (std::fabs(height - senses[i] * size) <= fit_) return Meeting{i, j, b.point - normal * height};
        continue;
      }
      const VekMathVector2D between = b.point - a.point;
      const double distance = between.Norm(), own = senses[i] * a.size, change = own - size;
      if (distance > fit_ && std::fabs(distance - std::fabs(change)) <= fit_)
        return Meeting{i, j, a.point + between * (std::copysign(own, own * change) / distance)};
    }
  return std::nullopt;
}

void Solver::SolveLinear(const std::vector<Linear>& linear) {
  double a[9], b[3], solution[3];
  for (int i = 0; i < 3; ++i)
    a[3 * i] = linear[i].a, a[3 * i + 1] = linear[i].b, a[3 * i + 2] = linear[i].c, b[i] = linear[i].d;
  VekMathSmallLu lu;
  if (lu.Factor(3, a) && lu.PivotRatio() > kDependent) {
    lu.Solve(b, solution);
    return Add(solution[0], solution[1], solution[2]);
  }
  const int rank = VekMathLeastNorm(3, 3, a, b, solution, 1e-10);
  double rest = 0;
  for (int i = 0; i < 3; ++i) rest = std::max(rest, std::fabs(VekMathDot(3, a + 3 * i, solution) - b[i]));
  if (rank < 3 && rest < fit_) found_.hasContinuum = true;
}

void Solver::MeetCone(const Linear& p, const Linear& q, const Cone& cone) {
  double way[3] = {p.b * q.c - p.c * q.b, p.c * q.a - p.a * q.c, p.a * q.b - p.b * q.a};
  const double square = way[0] * way[0] + way[1] * way[1] + way[2] * way[2];
  if (square < kDependent * kDependent) {
    const double sign = p.a * q.a + p.b * q.b + p.c * q.c > 0 ? 1 : -1;
    if (std::fabs(p.d - sign * q.d) < fit_) found_.hasContinuum = true;
    return;
  }
  const double rows[6] = {p.a, p.b, p.c, q.a, q.b, q.c}, right[2] = {p.d, q.d};
  double at[3];
  VekMathLeastNorm(2, 3, rows, right, at, 1e-14);
  for (double& coordinate : way) coordinate /= std::sqrt(square);
  const double dx = at[0] - cone.x, dy = at[1] - cone.y, dr = at[2] - cone.r;
  const double a = way[0] * way[0] + way[1] * way[1] - way[2] * way[2];
  const double b = way[0] * dx + way[1] * dy - way[2] * dr, c = dx * dx + dy * dy - dr * dr;
  const auto add = [&](double t) { Add(at[0] + t * way[0], at[1] + t * way[1], at[2] + t * way[2]); };
  if (std::fabs(a) < kNoSquare) {
    if (std::fabs(b) > kNoSquare * (std::fabs(dx) + std::fabs(dy) + std::fabs(dr)))
      add(-0.5 * c / b);
    else if (std::fabs(c) < tolerance_.SquareEpsg())
      found_.hasContinuum = true;
    return;
  }
  const double inner = b * b - a * c, size = tolerance_.Epsg() * std::fabs(a), t = -b / a;
  // By how much the circle between both misses the shape, or reaches too far. One that just fits does so by rounding.
  const double missing = 0.5 * std::fabs(inner / a) / std::max(std::fabs(dr + t * way[2]), tolerance_.MinLength());
  if (inner <= size * size || (hasRadius_ && missing < fit_)) {  // both are one place, or there is none
    if (inner >= -size * size || missing < fit_) add(t);
    return;
  }
  const double sum = -(b + std::copysign(std::sqrt(inner), b));
  std::vector<VekTangentCircle>& circles = found_.circles;
  const size_t before = circles.size();
  add(sum / a);
  add(c / sum);
  if (circles.size() == before + 2 && AreOne(circles[before], circles[before + 1])) {
    circles.resize(before);
    add(t);
  }
}

// Whether two circles touch the shapes at the same places. Rounding parts the circle that only just fits into two.
bool Solver::AreOne(const VekTangentCircle& a, const VekTangentCircle& b) const {
  bool areOne = a.centre.DistanceTo(b.centre) < fit_;
  for (size_t i = 0; i < shapes_.size(); ++i)
    areOne = areOne && a.contacts[i].point.DistanceTo(b.contacts[i].point) < fit_;
  return areOne;
}

// The curve's parameter where it is touched; false outside its limits.
bool Solver::SetParam(const Shape& shape, VekTangentCircle::Contact& contact) const {
  const VekCrvLimits& limits = shape.contact->limits;
  const VekPCurve* curve = shape.contact->curve;
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  const double margin = 0.5 * tolerance_.Resolution();  // an end typed with few decimals may miss the contact
  double t;
  if (shape.isLine) {
    t = low + shape.tangent * (contact.point - shape.point);
  } else {
    const auto* circle = static_cast<const VekPCircle*>(curve);
    VekMathVector2D first, second;
    circle->GetDirections(first, second);
    const VekMathVector2D from = contact.point - shape.point;
    const double radius = circle->GetRadius();
    t = VekOzmComputeAngleScaleSafe(tolerance_, radius * std::atan2(second * from, first * from), low - margin,
                                    Vek2PI * radius);
  }
  if (t < low - 2 * margin || t > high + 2 * margin) return false;
  contact.param = curve->CreateParam(std::clamp(t, low, high));
  return true;
}

bool Solver::Touch(const Shape& shape, double r, VekTangentCircle& circle, VekTangentCircle::Contact& contact) const {
  VekMathVector2D normal(-shape.tangent[1], shape.tangent[0]);  // towards the left
  contact.side = r > 0 ? 1 : -1;
  if (shape.contact->radius > 0) return true;
  if (shape.isLine) {
    contact.point = circle.centre - normal * r;
  } else if (shape.size == 0) {
    contact.point = shape.point;
    if (!shape.contact->HasDirection()) contact.side = 0;
  } else {
    const VekMathVector2D from = circle.centre - shape.point;
    const double way = shape.size - r;  // of the centre from the middle, along the ray to the contact
    // An unknown radius is inexact by more than rounding where the given curves touch each other.
    const double least = hasRadius_ ? tolerance_.MinLength() : tolerance_.Resolution();
    const double length = from.Norm();                          // that way but for what the circle misses the shape by
    if (std::fabs(way) < least || !(length > 0)) return false;  // the same circle
    if (std::fabs(length - std::fabs(way)) > 2 * fit_) return false;  // crosses a circle of nearly its own size
    contact.point = shape.point + from * (std::copysign(shape.size, shape.size * way) / length);
  }
  if (contact.side * shape.contact->side < 0) return false;
  return !shape.contact->curve || SetParam(shape, contact);
}

void Solver::Add(double x, double y, double r) {
  if (!(std::fabs(r) > tolerance_.Epsg() && std::fabs(r) < 0.5 * tolerance_.ModelSize())) return;
  if (hasNoSense_ && r < 0) return;
  VekTangentCircle circle;
  circle.centre = origin_ + VekMathVector2D(x, y);
  circle.radius = std::fabs(r);
  for (size_t i = 0; i < shapes_.size(); ++i)
    if (!Touch(shapes_[i], senses_[i] * r, circle, circle.contacts[i])) return;
  found_.circles.push_back(circle);
}

}  // namespace

bool VekFindCanonicalCircles(const std::vector<VekCircleContact>& contacts, const VekTolerance& tolerance,
                             VekTangentCircles& found) {
  std::vector<Shape> shapes(contacts.size());
  std::vector<size_t> sided;  // on which a circle can lie on either side
  for (size_t i = 0; i < contacts.size(); ++i) {
    if (!GetShape(contacts[i], shapes[i])) return false;
    if (contacts[i].curve || contacts[i].HasDirection()) sided.push_back(i);
  }
  for (Shape& point : shapes) {
    if (point.contact->curve || point.contact->HasDirection() || point.contact->radius > 0) continue;
    for (Shape& curve : shapes) {
      if (!curve.contact->curve || curve.met || curve.MeasureDistance(point.point) > tolerance.Epsg()) continue;
      curve.met = &point, point.isOnCurve = true;
      break;
    }
  }
  // Unless the radius is given, its sign distinguishes both senses of one shape. Points have no sense.
  const bool hasRadius = std::any_of(contacts.begin(), contacts.end(), [](const auto& it) { return it.radius > 0; });
  const size_t first = hasRadius || sided.empty() ? 0 : 1;
  for (int choice = 0; choice < 1 << (sided.size() - first); ++choice) {
    int senses[3] = {1, 1, 1};
    for (size_t k = first; k < sided.size(); ++k)
      if (choice >> (k - first) & 1) senses[sided[k]] = -1;
    Solver(shapes, tolerance, found, sided.empty(), hasRadius).Run(senses);
  }
  return true;
}

/*
 * Gives an edge of a body a shape in the common plane that can be evaluated, boxed, cut into
 * chords and measured against. Place comes first: it sorts the curve into line, circle or general
 * and sets the coefficients, length and box that the rest reads. Lines and circles use the
 * coefficients; a general curve goes through a copy of its p-curve, shared by the edges on that
 * curve. Const methods fill the copy and the marks, and Place drops them.
 */
#include "VekClashEdge.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "VekBisect.h"
#include "VekClash2DContext.h"
#include "VekClashBody.h"
#include "VekEdge.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

VekClashEdge::VekClashEdge(const VekClashBody& body, VekEdge* input, VekPCurve* curve, double from, double to,
                           int index, const VekClashEdge* first)
    : body_(body), input_(input), curve_(curve), from_(from), to_(to), index_(index), first_(first) {}

VekClashEdge::~VekClashEdge() { ForgetPlaced(); }

int VekClashEdge::GetTag() const { return input_ ? static_cast<int>(input_->GetPersistentTag()) : 0; }

// On an edge curve, t counts on the curve's own p-curve and is carried over to the edge curve. If
// that conversion reports anything but 0, t is taken as a parameter of the curve as it stands.
VekCrvParam VekClashEdge::GetCrvParam(double t) const {
  const VekCurve* const curve = input_->GetCurve();
  VekCrvParam param;
  if (curve->IsATypeOf(VekEdgeCurve::kType)) {
    const VekPCurve* const own = curve->GetPCurve();
    if (static_cast<const VekEdgeCurve*>(curve)->GetEquivalentParam(own->CreateParam(t), own, curve, param) == 0)
      return param;
  }
  return curve->CreateParam(t);
}

void VekClashEdge::ForgetPlaced() const {
  placed_.reset();
  marks_.clear();
}

// Whether a curve runs along a line at constant speed. Many programs write their lines as NURBS.
static bool IsLine(const VekPCurve& curve, double low, double high) {
  if (curve.IsATypeOf(VekPLine::kType)) return true;
  int first, last;
  double from, to;
  VekCrvLimits(low, high, curve.GetParamReference()).GetLocalExtremities(from, to, first, last);
  if (!curve.IsATypeOf(VekPNurbs::kType) || first != last) return false;
  constexpr int kSamples = 2 * VekNurbsData::kMaxDegree;  // more than a single arc could cross the line
  constexpr double kStraight = 1e-12;                     // relative
  const auto eval = [&](double t) {
    const VekSurParam at = curve.GetSurParam(curve.CreateParam(t));
    return VekMathPoint2D(at.GetParamU(), at.GetParamV());
  };
  const VekMathPoint2D start = eval(low), end = eval(high);
  const double slack = kStraight * std::max({std::fabs(start[0]), std::fabs(start[1]), std::fabs(end[0]),
                                             std::fabs(end[1]), start.DistanceTo(end)});
  for (int i = 1; i < kSamples; ++i) {
    const double ratio = static_cast<double>(i) / kSamples;
    // Comparing at equal ratios tests the speed as well: a straight arc run through unevenly
    // fails, as origin + t a could not reproduce it. The negated <= also turns NaN away.
    if (!(eval(std::lerp(low, high, ratio)).DistanceTo(start + ratio * (end - start)) <= slack)) return false;
  }
  return true;
}

void VekClashEdge::Place(const VekMathTransformation2D& toCommon) {
  ForgetPlaced();
  toCommon_ = toCommon;
  kind_ = General;
  const double low = GetLow(), high = GetHigh();
  if (IsLine(*curve_, low, high)) {
    kind_ = Line;
    VekSurParam at;
    VekMathVector2D along;
    curve_->EvalUV(curve_->CreateParam(low), VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &along);
    a_ = toCommon * along;
    // The origin is moved back to t = 0: a start of (5, 1) at low = 2 with a = (1, 0) gives the
    // origin (3, 1).
    origin_ = toCommon * VekMathPoint2D(at.GetParamU(), at.GetParamV()) - low * a_;
    length_ = a_.Norm() * (high - low);
  } else if (curve_->IsATypeOf(VekPCircle::kType)) {
    const auto& circle = static_cast<const VekPCircle&>(*curve_.Get());
    VekSurParam centre;
    VekMathVector2D first, second;
    circle.GetCenter(centre), circle.GetDirections(first, second);
    origin_ = toCommon * VekMathPoint2D(centre.GetParamU(), centre.GetParamV());
    a_ = toCommon * (first * circle.GetRadius()), b_ = toCommon * (second * circle.GetRadius());
    // rate_ comes from the radius before the placement, radius_ from after it, as the parameter
    // stays that of the p-curve. Radius 2 scaled by 3 gives rate 0.5 and radius 6; a full turn
    // takes 4 pi and is 6 * 0.5 * 4 pi = 12 pi long.
    radius_ = a_.Norm(), rate_ = 1 / circle.GetRadius();
    length_ = radius_ * rate_ * (high - low);
    const double skew = std::fabs(a_ * b_), stretch = std::fabs(b_.Norm() - radius_);
    constexpr double kRound = 1e-12;  // relative; a placement that does more makes an ellipse
    // Nearest places and lengths rest on axes of equal length at right angles; without them the
    // kind stays General and the copy is used.
    if (skew <= kRound * radius_ * radius_ && stretch <= kRound * radius_) kind_ = Circle;
  }
  box_.SetEmpty();
  const auto add = [this](const VekMathPoint2D& p) { box_.AddInside(VekMathPoint(p[0], p[1], 0)); };
  if (kind_ != General) {
    add(EvalPoint2D(low)), add(EvalPoint2D(high));
    // An arc reaches furthest at its ends or at the circle's four outermost places. For one that
    // is off the arc, GetNearestOnCircle answers with an end, which the box holds already.
    if (kind_ == Circle)
      for (const VekMathVector2D& way : {VekMathVector2D(1, 0), {-1, 0}, {0, 1}, {0, -1}})
        add(EvalPoint2D(GetNearestOnCircle(origin_ + radius_ * way, low, high)));
    return;
  }
  const VekPCurve* const placed = GetTransformedPCurve();
  if (!placed) return;
  VekSurLimits range;
  placed->GetBoxUV(VekCrvLimits(std::min(ToPlaced(low), ToPlaced(high)), std::max(ToPlaced(low), ToPlaced(high)),
                                placed->GetParamReference()),
                   range);
  double u0, v0, u1, v1;
  range.GetExtremities(u0, v0, u1, v1);
  add({u0, v0}), add({u1, v1});
  constexpr int kChords = 64;
  length_ = 0;
  VekMathPoint2D last = EvalPoint2D(low);
  for (int i = 1; i <= kChords; ++i) {
    const VekMathPoint2D next = EvalPoint2D(low + i * (high - low) / kChords);
    length_ += last.DistanceTo(next);
    last = next;
  }
}

VekPCurve* VekClashEdge::GetTransformedPCurve() const {
  // Edges on one curve take over the copy of the first and its parameter map. first_ must be
  // placed before this one, or its former copy would be kept here.
  if (!placed_ && first_) {
    first_->GetTransformedPCurve();
    placed_ = first_->placed_, toPlaced_ = first_->toPlaced_;
  } else if (!placed_) {
    const VekClash2DContext& context = body_.GetContext();
    toPlaced_ = VekMathTransformation1D();
    // A null answer leaves placed_ empty, so the next call tries again. The deleter takes the copy
    // out of context.copies once the last edge sharing it lets go.
    if (VekPCurve* const made = curve_->CreateTransformed(context.copies, context.commonPlane, toCommon_, toPlaced_))
      placed_.reset(made, [copies = context.copies](VekPCurve* curve) { copies->Remove(curve); });
  }
  return placed_.get();
}

// At its end, an edge goes on as before, whatever corner its curve has there.
VekCrvParam VekClashEdge::GetPlacedParam(double t) const {
  const VekCrvParam param = placed_->CreateParam(ToPlaced(t));
  const double end = std::max(ToPlaced(from_), ToPlaced(to_));
  // At a knot two arcs meet and their derivatives may differ. At the upper end the last arc inside
  // the edge is named outright; parameters beyond that end are evaluated there too.
  if (param.GetParam() < end) return param;
  int first, last;
  double low, high;
  VekCrvLimits(std::min(ToPlaced(from_), ToPlaced(to_)), end, placed_->GetParamReference())
      .GetLocalExtremities(low, high, first, last);
  return placed_->CreateParam(high, last);
}

double VekClashEdge::FromPlaced(double t) const {
  VekMathTransformation1D back;
  toPlaced_.Inverse(back);
  return back.Apply(t);
}

std::vector<VekClashEdge::Arc> VekClashEdge::GetPlacedArcs(double low, double high) const {
  std::vector<Arc> arcs;
  const VekPCurve* const curve = GetTransformedPCurve();
  if (!curve) return arcs;
  const double from = ToPlaced(low), to = ToPlaced(high);
  int first, last;
  double start, end;
  VekCrvLimits(std::min(from, to), std::max(from, to), curve->GetParamReference())
      .GetLocalExtremities(start, end, first, last);
  // The range cuts just the first and last arc: from 0.3 on arc 2 to 0.6 on arc 4 gives arc 2 from
  // 0.3 on, all of arc 3, and arc 4 up to 0.6. The order is that of the copy, which may run
  // against the edge's parameter.
  for (int i = first; i <= last; ++i) {
    const VekCrvLimits own = curve->GetInternalArcLimits(i);
    Arc& arc = arcs.emplace_back(Arc{i, start, end, nullptr, nullptr});
    if (i != first) arc.low = own.GetLow().GetLocalParam();
    if (i != last) arc.high = own.GetHigh().GetLocalParam();
    curve->GetArcEquationUV(i, arc.x, arc.y);
  }
  return arcs;
}

VekMathPoint2D VekClashEdge::EvalPoint2D(double t) const {
  if (kind_ == Line) return origin_ + t * a_;
  if (kind_ == Circle) return origin_ + std::cos(t * rate_) * a_ + std::sin(t * rate_) * b_;
  const VekPCurve* const placed = GetTransformedPCurve();
  if (!placed) return {};
  const VekSurParam at = placed->GetSurParam(placed->CreateParam(ToPlaced(t)));
  return {at.GetParamU(), at.GetParamV()};
}

VekMathVector2D VekClashEdge::EvalTangent2D(double t) const {
  if (kind_ == Line) return a_;
  if (kind_ == Circle) return rate_ * (std::cos(t * rate_) * b_ - std::sin(t * rate_) * a_);
  const VekPCurve* const placed = GetTransformedPCurve();
  VekMathVector2D tangent;
  if (placed) placed->EvalUV(GetPlacedParam(t), VekCrvEvalCommand::EvalFirstDerivative, nullptr, &tangent);
  double factor, shift;
  // The chain rule turns a tangent per unit of the copy's parameter into one per unit of the
  // edge's: with ToPlaced(t) = 2t + 1, (3, 0) becomes (6, 0).
  toPlaced_.GetCoef(factor, shift);
  return factor * tangent;
}

VekMathVector2D VekClashEdge::EvalAround2D(double t) const {
  // Loop against the parameter and matter on the right cancel out, so the tangent is turned back
  // when just one of the two holds.
  return (GetSense() > 0) == body_.IsMatterLeft() ? EvalTangent2D(t) : -1 * EvalTangent2D(t);
}

double VekClashEdge::FindAgainst(double low, double high, const VekMathVector2D& along, int steps) const {
  constexpr double kParallel = 1e-9;  // of how far it turns
  double atLow = EvalAround2D(low) ^ along, atHigh = EvalAround2D(high) ^ along;
  // The cross product is 0 where the edge runs with the direction or against it. Without a change
  // of sign no such place is sought, and the end with the smaller product is the answer.
  if (!(atLow * atHigh < 0)) return std::fabs(atLow) < std::fabs(atHigh) ? low : high;
  const double parallel = kParallel * std::fabs(atLow - atHigh);
  double between = low, last = 0;
  for (int k = 0; k < steps; ++k) {
    between = std::lerp(low, high, atLow / (atLow - atHigh));
    const double there = EvalAround2D(between) ^ along;
    if (std::fabs(there) <= parallel) break;
    const bool isLow = there * atLow > 0;
    // Two guesses in a row on one side mean the other end has stood still; halving its value, say
    // -1 to -0.5, draws the next guess towards it.
    if (there * last > 0) (isLow ? atHigh : atLow) /= 2;  // else one end might never move
    (isLow ? low : high) = between, (isLow ? atLow : atHigh) = last = there;
  }
  return between;
}

// About where a function changes its sign. `low`: nowhere.
template <class Function>
static double FindSignChange(const Function& eval, double low, double high) {
  const double atLow = eval(low);
  if (!(atLow * eval(high) < 0)) return low;
  return VekBisect<24>(low, high, [&](double t) { return eval(t) * atLow > 0; }).outside;
}

const std::vector<VekClashEdge::Mark>& VekClashEdge::GetMarks() const {
  if (!marks_.empty()) return marks_;
  constexpr int kParts = 12;  // of a circle
  if (kind_ != General) {
    const int parts = kind_ == Line ? 1 : kParts;
    // Between two marks the arc lies furthest from its chord in the middle. A full circle of
    // radius 10 has steps of 30 degrees, which gives 10 * (1 - cos 15°) = 0.34.
    const double beside = kind_ == Line ? 0 : radius_ * (1 - std::cos(rate_ * (GetHigh() - GetLow()) / parts / 2));
    for (int i = 0; i <= parts; ++i)
      marks_.push_back(MakeMark(std::lerp(GetLow(), GetHigh(), static_cast<double>(i) / parts), beside));
    return marks_;
  }
  // A free curve turns no more between two of them, whatever it does there, and to one side only: all its directions
  // lie between those at the ends.
  const double turn = std::sin(std::numbers::pi / kParts), shortest = body_.GetContext().GetReach();
  struct Piece {
    double low, high, beside;
  };
  std::vector<Piece> pieces;
  for (const Arc& arc : GetPlacedArcs(GetLow(), GetHigh())) {
    const auto getOwn = [&](double local) { return FromPlaced(placed_->CreateParam(local, arc.arc).GetParam()); };
    const auto getBend = [&](double local) {
      return arc.x->EvalFirstDeriv(local) * arc.y->EvalSecondDeriv(local) -
             arc.y->EvalFirstDeriv(local) * arc.x->EvalSecondDeriv(local);
    };
    std::vector<VekMathInterval> ahead = {{arc.low, arc.high}};
    while (!ahead.empty()) {
      const double low = ahead.back().GetMin(), high = ahead.back().GetMax(), middle = std::midpoint(low, high);
      const VekMathInterval bends[2] = {arc.x->EvalSecondDeriv(ahead.back()), arc.y->EvalSecondDeriv(ahead.back())};
      ahead.pop_back();
      // `change` bounds how far the derivative strays from the middle one within the piece. half *
      // change / 2 then bounds the distance from the chord: for (t, t * t / 2) from -1 to 1, half
      // and change are 1, which gives 0.5, just what the parabola reaches.
      const double speed = std::hypot(arc.x->EvalFirstDeriv(middle), arc.y->EvalFirstDeriv(middle)),
                   half = (high - low) / 2,
                   change = half * std::hypot(std::max(std::fabs(bends[0].GetMin()), std::fabs(bends[0].GetMax())),
                                              std::max(std::fabs(bends[1].GetMin()), std::fabs(bends[1].GetMax())));
      // At a cusp the speed may be 0 and the first test would halve on and on; the bound on the
      // length of half a piece and the test of the middle end that. The upper half is pushed
      // first, so pieces come out in ascending order. What is not halved is cut where getBend
      // changes its sign between the ends.
      if (change > turn * speed && half * (speed + change) > shortest && middle > low && middle < high)
        ahead.emplace_back(middle, high), ahead.emplace_back(low, middle);
      else if (const double turning = FindSignChange(getBend, low, high); turning > low && turning < high)
        pieces.push_back({getOwn(low), getOwn(turning), half * change / 2}),
            pieces.push_back({getOwn(turning), getOwn(high), half * change / 2});
      else
        pieces.push_back({getOwn(low), getOwn(high), half * change / 2});
    }
  }
  // Without a copy there are no arcs; one piece still has to be there for front and back below.
  if (pieces.empty()) pieces = {{GetLow(), GetHigh(), 0}};
  // A copy that runs against the edge's parameter gives pieces such as (5, 3), (3, 1). Turning
  // round the list and each pair makes them (1, 3), (3, 5); GetChords needs ascending marks for
  // its search.
  if (pieces.back().high < pieces.front().low) {
    std::ranges::reverse(pieces);
    for (Piece& piece : pieces) std::swap(piece.low, piece.high);
  }
  // Going through the copy's parameter and back rounds, so the outer ends are set to the exact
  // limits.
  pieces.front().low = GetLow(), pieces.back().high = GetHigh();
  for (const Piece& piece : pieces) marks_.push_back(MakeMark(piece.low, piece.beside));
  marks_.push_back(MakeMark(GetHigh()));
  return marks_;
}

std::vector<VekClashEdge::Chord> VekClashEdge::GetChords(double low, double high) const {
  const std::vector<Mark>& marks = GetMarks();
  std::vector<Chord> chords;
  Chord chord{this, {low, low}, {EvalPoint2D(low), {}}, 0};
  // Marks at 0, 1, 2, 3 and a range from 0.5 to 2 give the chords 0.5 to 1 and 1 to 2. upper_bound
  // passes a mark equal to low, which would make an empty chord; the step after it keeps a mark
  // behind `next` for std::prev.
  auto next = std::ranges::upper_bound(marks, low, {}, &Mark::t);
  if (next == marks.begin()) ++next;
  do {
    const bool isLast = next == marks.end() || next->t >= high;
    chord.t[1] = isLast ? high : next->t;
    chord.ends[1] = isLast ? EvalPoint2D(high) : next->place;
    chord.beside = std::prev(next)->beside;
    chords.push_back(chord);
    chord.t[0] = chord.t[1], chord.ends[0] = chord.ends[1];
    ++next;
  } while (chord.t[1] < high);
  return chords;
}

double VekClashEdge::Chord::GetDistanceTo(const VekMathPoint2D& point) const {
  const VekMathVector2D side = ends[1] - ends[0], way = point - ends[0];
  // When the ends fall together there is no square to divide by, and the distance is that to the
  // first end.
  const double square = side.SquareNorm(), part = square > 0 ? std::clamp(way * side / square, 0.0, 1.0) : 0;
  return (way - part * side).Norm();
}

std::array<VekClashEdge::Chord, 2> VekClashEdge::Chord::Halve() const {
  const double middle = std::midpoint(t[0], t[1]);
  const VekMathPoint2D place = edge->EvalPoint2D(middle);
  // The bound of a free curve goes with the square of the parameter length: 0.5 over two units
  // leaves 0.125 over one.
  return {{{edge, {t[0], middle}, {ends[0], place}, beside / 4}, {edge, {middle, t[1]}, {place, ends[1]}, beside / 4}}};
}

VekMathVector2D VekClashEdge::EvalSecondDerivative2D(double t) const {
  if (kind_ == Line) return {};
  if (kind_ == Circle) return -(rate_ * rate_) * (std::cos(t * rate_) * a_ + std::sin(t * rate_) * b_);
  const VekPCurve* const placed = GetTransformedPCurve();
  VekMathVector2D second;
  if (placed) placed->EvalUV(GetPlacedParam(t), VekCrvEvalCommand::EvalSecondDerivative, nullptr, nullptr, &second);
  double factor, shift;
  toPlaced_.GetCoef(factor, shift);
  return factor * factor * second;
}

double VekClashEdge::GetPeriod() const { return 2 * std::numbers::pi / rate_; }

double VekClashEdge::GetNearestOnCircle(const VekMathPoint2D& point, double low, double high) const {
  const VekMathVector2D from = point - origin_;
  // a_ and b_ are perpendicular and equally long, so their length drops out of the atan2. Whole
  // periods then lift t to the first value not below low: period 6, t = -2 and low = 5 give ceil(7
  // / 6) = 2 periods and 10. If that exceeds high, the nearer end is taken, low on a tie.
  const double period = GetPeriod(), t = std::atan2(from * b_, from * a_) / rate_;
  const double inRange = t + std::ceil((low - t) / period) * period;
  if (inRange <= high) return inRange;
  return point.SquareDistanceTo(EvalPoint2D(low)) <= point.SquareDistanceTo(EvalPoint2D(high)) ? low : high;
}

double VekClashEdge::GetNearestOnLine(const VekMathPoint2D& point, double low, double high) const {
  // Dividing by the square of a_ gives a parameter, not a length: a = (2, 0) and a way of (6, 5)
  // from the origin give 12 / 4 = 3.
  return std::clamp((point - origin_) * a_ / a_.SquareNorm(), low, high);
}

double VekClashEdge::GetNearest(const VekMathPoint2D& point, double low, double high) const {
  if (kind_ == Line) return GetNearestOnLine(point, low, high);
  if (kind_ == Circle) return GetNearestOnCircle(point, low, high);
  double nearest = low, least = point.DistanceTo(EvalPoint2D(low));
  const auto look = [&](double t) {
    const double distance = point.DistanceTo(EvalPoint2D(t));
    if (distance < least) least = distance, nearest = t;
  };
  // The nearest place may be an end where no perpendicular from the point meets the curve, so both
  // ends are tried besides the feet of the projection.
  look(high);
  const VekPCurve* const curve = GetTransformedPCurve();
  const double from = ToPlaced(low), to = ToPlaced(high);
  const VekClash2DContext& context = body_.GetContext();
  const std::unique_ptr<VekProjectionPtCrv> feet(
      VekCreateProjection(context.copies, context.configuration.Get(), VekMathPoint(point[0], point[1], 0), curve,
                          VekCrvLimits(std::min(from, to), std::max(from, to), curve->GetParamReference())));
  feet->Run();
  for (feet->BeginningPoint(); feet->NextPoint();) look(FromPlaced(feet->GetParam().GetParam()));
  return nearest;
}

bool VekClashEdge::IsBesideChord(const VekMathPoint2D& point, const VekMathPoint2D& from,
                                 const VekMathPoint2D& to) const {
  if (point.SquareDistanceTo(origin_) >= radius_ * radius_) return false;
  // Ends this close belong to a whole circle or a tiny arc; a length above one radius, which is
  // more than one radian, tells them apart. Such a chord has no usable direction, and being inside
  // the circle is enough.
  if (from.DistanceTo(to) <= body_.GetContext().GetReach() && length_ > radius_) return true;  // a whole circle
  const VekMathVector2D chord = to - from;
  // The arc's side is read off the middle of the whole edge, so `from` and `to` must be its ends.
  // On the upper unit half circle from (1, 0) to (-1, 0), the middle (0, 1) and the place (0, 0.5)
  // give products of one sign: inside.
  const double side = chord ^ (EvalPoint2D(0.5 * (from_ + to_)) - from), own = chord ^ (point - from);
  // Places on the chord get the answer of the polygon of the vertices, for which a place on a level side lies above it.
  const bool isAbove = own == 0 && from[1] <= point[1] && to[1] <= point[1] && chord[0] > 0;
  return (own > 0 || isAbove) == (side > 0);
}

bool VekClashEdge::IsNear(const VekMathPoint2D& point, double distance) const {
  // Beyond an end the distance is that to the end: for a line from (0, 0) to (10, 0), (13, 4) is 5
  // away, not 4.
  const double nearest =
      kind_ == Line ? GetNearestOnLine(point, GetLow(), GetHigh()) : GetNearestOnCircle(point, GetLow(), GetHigh());
  return point.DistanceTo(EvalPoint2D(nearest)) <= distance;
}

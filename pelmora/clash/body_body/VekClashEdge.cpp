#include "VekClashEdge.h"

#include <algorithm>
#include <cmath>
#include <numbers>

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
#include "pelmora/intersection/VekPositionPtLoop.h"

struct VekClashEdge::Segment {
  Segment(const VekClash2DContext& context, const VekPCurve* curve, double low, double high)
      : curve(curve),
        start(curve->CreateParam(low)),
        end(curve->CreateParam(high)),
        inside(context.copies, context.configuration.Get(), context.commonPlane->CreateParam(0, 0), 1, &this->curve,
               &start, &end, 0.0) {
    VekCrvParam last;
    for (int i = 0; i <= kParts; ++i) {
      const VekCrvParam param = curve->CreateParam(std::lerp(low, high, static_cast<double>(i) / kParts));
      VekSurParam at;
      curve->GetSurParam(param, at);
      places[i] = {at.GetParamU(), at.GetParamV()};
      if (i > 0) beside[i - 1] = last < param ? BoundBeside(last, param) : BoundBeside(param, last);
      last = param;
    }
  }
  // How far the curve may lie beside its chord between two places.
  double BoundBeside(const VekCrvParam& from, const VekCrvParam& to) const {
    if (from.GetArc() == to.GetArc() && curve->GetContinuityInArcs() >= 2) {
      const VekMathFunctionX* functions[2];
      curve->GetArcEquationUV(from.GetArc(), functions[0], functions[1]);
      const VekMathInterval range(from.GetLocalParam(), to.GetLocalParam());
      double bend[2];
      for (int k = 0; k < 2; ++k) {
        const VekMathInterval second = functions[k]->EvalSecondDeriv(range);
        bend[k] = std::max(std::fabs(second.GetMin()), std::fabs(second.GetMax()));
      }
      const double step = to - from;
      return std::hypot(bend[0], bend[1]) * step * step / 8;
    }
    VekSurLimits range;
    curve->GetBoxUV(VekCrvLimits(from, to), range);
    double u0, v0, u1, v1;
    range.GetExtremities(u0, v0, u1, v1);
    return std::hypot(u1 - u0, v1 - v0);
  }
  const VekPCurve* const curve;
  const VekCrvParam start, end;
  VekPositionPtLoop inside;
  static constexpr int kParts = 32;
  VekMathPoint2D places[kParts + 1];  // spread over the curve
  double beside[kParts];              // how far it may lie from the chords between them
};

VekClashEdge::VekClashEdge(const VekClashBody& body, VekEdge* input, VekPCurve* curve, double from, double to,
                           int index, const VekClashEdge* first)
    : body_(body), input_(input), curve_(curve), from_(from), to_(to), index_(index), first_(first) {}

VekClashEdge::~VekClashEdge() { ForgetPlaced(); }

int VekClashEdge::GetTag() const { return input_ ? static_cast<int>(input_->GetPersistentTag()) : 0; }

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
  segment_.reset();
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
    VekSurParam at;
    curve.GetSurParam(curve.CreateParam(t), at);
    return VekMathPoint2D(at.GetParamU(), at.GetParamV());
  };
  const VekMathPoint2D start = eval(low), end = eval(high);
  const double slack = kStraight * std::max({std::fabs(start[0]), std::fabs(start[1]), std::fabs(end[0]),
                                             std::fabs(end[1]), start.DistanceTo(end)});
  for (int i = 1; i < kSamples; ++i) {
    const double ratio = static_cast<double>(i) / kSamples;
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
    origin_ = toCommon * VekMathPoint2D(at.GetParamU(), at.GetParamV()) - low * a_;
    length_ = a_.Norm() * (high - low);
  } else if (curve_->IsATypeOf(VekPCircle::kType)) {
    const auto& circle = static_cast<const VekPCircle&>(*curve_.Get());
    VekSurParam centre;
    VekMathVector2D first, second;
    circle.GetCenter(centre), circle.GetDirections(first, second);
    origin_ = toCommon * VekMathPoint2D(centre.GetParamU(), centre.GetParamV());
    a_ = toCommon * (first * circle.GetRadius()), b_ = toCommon * (second * circle.GetRadius());
    radius_ = a_.Norm(), rate_ = 1 / circle.GetRadius();
    length_ = radius_ * rate_ * (high - low);
    const double skew = std::fabs(a_ * b_), stretch = std::fabs(b_.Norm() - radius_);
    constexpr double kRound = 1e-12;  // relative; a placement that does more makes an ellipse
    if (skew <= kRound * radius_ * radius_ && stretch <= kRound * radius_) kind_ = Circle;
  }
  box_.SetEmpty();
  const auto add = [this](const VekMathPoint2D& p) { box_.AddInside(VekMathPoint(p[0], p[1], 0)); };
  if (kind_ != General) {
    add(EvalPoint2D(low)), add(EvalPoint2D(high));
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
  if (!placed_ && first_) {
    first_->GetTransformedPCurve();
    placed_ = first_->placed_, toPlaced_ = first_->toPlaced_;
  } else if (!placed_) {
    const VekClash2DContext& context = body_.GetContext();
    toPlaced_ = VekMathTransformation1D();
    if (VekPCurve* const made = curve_->CreateTransformed(context.copies, context.commonPlane, toCommon_, toPlaced_))
      placed_.reset(made, [copies = context.copies](VekPCurve* curve) { copies->Remove(curve); });
  }
  return placed_.get();
}

// At its end, an edge goes on as before, whatever corner its curve has there.
VekCrvParam VekClashEdge::GetPlacedParam(double t) const {
  const VekCrvParam param = placed_->CreateParam(ToPlaced(t));
  const double end = std::max(ToPlaced(from_), ToPlaced(to_));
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
  for (int i = first; i <= last; ++i) {
    VekCrvLimits own;
    curve->GetInternalArcLimits(i, own);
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
  VekSurParam at;
  placed->GetSurParam(placed->CreateParam(ToPlaced(t)), at);
  return {at.GetParamU(), at.GetParamV()};
}

VekMathVector2D VekClashEdge::EvalTangent2D(double t) const {
  if (kind_ == Line) return a_;
  if (kind_ == Circle) return rate_ * (std::cos(t * rate_) * b_ - std::sin(t * rate_) * a_);
  const VekPCurve* const placed = GetTransformedPCurve();
  VekMathVector2D tangent;
  if (placed) placed->EvalUV(GetPlacedParam(t), VekCrvEvalCommand::EvalFirstDerivative, nullptr, &tangent);
  double factor, shift;
  toPlaced_.GetCoef(factor, shift);
  return factor * tangent;
}

VekMathVector2D VekClashEdge::EvalAround2D(double t) const {
  return (GetSense() > 0) == body_.IsMatterLeft() ? EvalTangent2D(t) : -1 * EvalTangent2D(t);
}

const std::vector<VekClashEdge::Mark>& VekClashEdge::GetMarks() const {
  const int parts = kind_ == Line ? 1 : 12;
  for (int i = 0; marks_.size() <= static_cast<size_t>(parts); ++i) {
    const double t = std::lerp(GetLow(), GetHigh(), static_cast<double>(i) / parts);
    marks_.push_back({t, EvalPoint2D(t), EvalAround2D(t)});
  }
  return marks_;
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
  const double period = GetPeriod(), t = std::atan2(from * b_, from * a_) / rate_;
  const double inRange = t + std::ceil((low - t) / period) * period;
  if (inRange <= high) return inRange;
  return point.SquareDistanceTo(EvalPoint2D(low)) <= point.SquareDistanceTo(EvalPoint2D(high)) ? low : high;
}

double VekClashEdge::GetNearestOnLine(const VekMathPoint2D& point, double low, double high) const {
  return std::clamp((point - origin_) * a_ / a_.SquareNorm(), low, high);
}

bool VekClashEdge::IsBesideChord(const VekMathPoint2D& point, const VekMathPoint2D& from,
                                 const VekMathPoint2D& to) const {
  if (kind_ == Line) return false;
  if (kind_ == Circle) {
    if (point.SquareDistanceTo(origin_) >= radius_ * radius_) return false;
    if (from.DistanceTo(to) <= body_.GetContext().GetReach() && length_ > radius_) return true;  // a whole circle
    const VekMathVector2D chord = to - from;
    const double side = chord ^ (EvalPoint2D(0.5 * (from_ + to_)) - from), own = chord ^ (point - from);
    // Places on the chord get the answer of the polygon of the vertices, for which a place on a level side lies above
    // it.
    const bool isAbove = own == 0 && from[1] <= point[1] && to[1] <= point[1] && chord[0] > 0;
    return (own > 0 || isAbove) == (side > 0);
  }
  if (!box_.IsContaining(VekMathPoint(point[0], point[1], 0))) return false;  // nor is the chord outside it
  const VekPositionPtLoop* const found = LookAt(point, 0);
  return found && found->GetPosition() == 1;
}

bool VekClashEdge::IsNear(const VekMathPoint2D& point, double distance) const {
  if (kind_ == Line) return point.DistanceTo(EvalPoint2D(GetNearestOnLine(point, GetLow(), GetHigh()))) <= distance;
  if (kind_ == Circle) return point.DistanceTo(EvalPoint2D(GetNearestOnCircle(point, GetLow(), GetHigh()))) <= distance;
  const Segment* const segment = GetSegment();
  if (!segment) return false;
  // Thousands of places are asked for, and most lie clearly on one side of the distance.
  bool isPossible = false;
  for (int i = 0; i < Segment::kParts; ++i) {
    const VekMathVector2D chord = segment->places[i + 1] - segment->places[i], way = point - segment->places[i];
    const double square = chord.SquareNorm(), part = square > 0 ? std::clamp(way * chord / square, 0.0, 1.0) : 0,
                 apart = (way - part * chord).Norm();
    if (apart + segment->beside[i] <= distance) return true;
    isPossible = isPossible || apart - segment->beside[i] <= distance;
  }
  if (!isPossible) return false;
  const VekPositionPtLoop* const found = LookAt(point, distance);
  return found && found->GetPosition() == 0 && !found->IsInGap();
}

VekClashEdge::Segment* VekClashEdge::GetSegment() const {
  if (!segment_)
    if (const VekPCurve* const placed = GetTransformedPCurve())
      segment_ = std::make_unique<Segment>(body_.GetContext(), placed, ToPlaced(from_), ToPlaced(to_));
  return segment_.get();
}

VekPositionPtLoop* VekClashEdge::LookAt(const VekMathPoint2D& point, double tolerance) const {
  if (!GetSegment()) return nullptr;
  segment_->inside.SetSurParam(body_.GetContext().commonPlane->CreateParam(point[0], point[1]));
  segment_->inside.SetTolerance(tolerance);
  segment_->inside.Run();
  return &segment_->inside;
}

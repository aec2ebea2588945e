/*
 * Computes the straight lines that sweep out a draft from its profile, with two derivatives by the
 * profile's parameter. Create picks the subclass, which supplies the room and the ruling at a
 * parameter; the base class settles which parameter that is. GetSteady first moves it off
 * stretches where the profile stands still, then Locate picks the arc inside the draft at its
 * ends. The still stretches of one arc are kept in steady_, which const calls write, so threads
 * must not share an object without a lock.
 */
#include "VekDraftRulings.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBisect.h"
#include "VekCrvContAnalysis.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekLaw.h"
#include "VekMathConstants.h"
#include "VekPCurve.h"
#include "VekSimpleDraftSurfaceCreationData.h"
#include "VekSurface.h"
#include "VekSurfaceTypes.h"
#include "VekTolerance.h"

namespace {

using Number = VekJet<double, 2>;
using Place = VekJet3<double, 2>;

// Jets hold Taylor coefficients, so a second derivative is twice the stored one: t * t has the
// coefficient 1 and the derivative 2. Put halves it on the way in.
VekMathVector Take(const Place& place, int order) {
  const int k = VekJetIndex(order, 0);
  return VekMathVector(place.x[0].c[k], place.x[1].c[k], place.x[2].c[k]) * (order == 2 ? 2. : 1.);
}

// From the value and two derivatives.
Place Put(const VekMathVector& f, const VekMathVector& d1, const VekMathVector& d2) {
  Place place;
  for (int k = 0; k < 3; ++k) {
    place.x[k] = Number(f[k]);
    place.x[k].c[VekJetIndex(1, 0)] = d1[k], place.x[k].c[VekJetIndex(2, 0)] = d2[k] / 2;
  }
  return place;
}

Place Constant(const VekMathVector& v) { return Put(v, {0, 0, 0}, {0, 0, 0}); }

constexpr double kNoise = 1e-14;

// Of the curvature.
std::vector<VekCrvParam> FindJumpsOf(const VekCurve& curve) {
  // The whole curve is analysed, so the jumps may also lie outside the limits of the draft.
  VekCrvContAnalysis analysis(&curve, curve.GetMaxLimits());
  analysis.Run();
  std::vector<VekCrvParam> jumps(size_t(analysis.GetNumberOfDiscontinuities()));
  for (size_t i = 0; i < jumps.size(); ++i) analysis.GetDiscontinuity(int(i), jumps[i]);
  return jumps;
}

// A parameter at a knot, on the arc that leads to a place beside it.
VekCrvParam LeadTo(const VekCurve& curve, double end, double inside) {
  double locals[2];
  int arcs[2];
  VekCrvLimits(std::min(end, inside), std::max(end, inside), curve.GetParamReference())
      .GetLocalExtremities(locals[0], locals[1], arcs[0], arcs[1]);
  // With end 5 and inside 2 the limits run from 2 to 5, and k = 1 takes the upper extremity; with
  // the two swapped k = 0 takes the lower one.
  const int k = end > inside;
  return curve.CreateParam(locals[k], arcs[k]);
}

VekMathVector FromOrigin(const VekMathPoint& point) { return point - VekMathPoint(); }

// With N the unit normal of the draft: N * T = 0, N * D = sine, and the ruling is (sine N - D) / cosine.
class ConstantDraft : public VekDraftRulings {
 public:
  ConstantDraft(const VekSimpleDraftSurfaceCreationData& draft, const VekMathVector& direction)
      : VekDraftRulings(draft, direction),
        sine_(std::sin(draft.angle * VekPI / 180)),
        cosine_(std::cos(draft.angle * VekPI / 180)) {}

  double EvalRoomAt(double t) const override {
    const VekMathVector T = profile_.EvalFirstDeriv(Locate(t));
    // Equals the square of the unit tangent ^ D less that of the sine, the room that ExpandAt
    // uses. A level profile at 30 degrees has 0.75; it is 0 where the profile itself makes the
    // draft's angle with the direction.
    const double along = T * direction_;
    return cosine_ * cosine_ - along * along / T.SquareNorm();
  }

  VekRuling ExpandAt(double t) const override {
    VekMathPoint point;
    VekMathVector d1, d2, d3;
    // The ruling follows from the tangent, so its second derivative needs the third one of the
    // profile.
    profile_.Eval(Locate(t), VekCrvEvalCommand::EvalUpToThirdDerivative, &point, &d1, &d2, &d3);
    // An upright draft has its rulings, and no side, also where the profile runs along them.
    if (sine_ == 0) return {Put(FromOrigin(point), d1, d2), Constant(-direction_)};
    const Place tangent = Put(d1, d2, d3), T = tangent * tangent.SquareNorm().InverseRoot(), D = Constant(direction_);
    const Place side = T.Cross(D);
    const Number inverse = side.SquareNorm().Inverse(), room = side.SquareNorm() - Number(sine_ * sine_);
    // At its end, where a ruling runs along the profile, its speed is infinite, and is left out.
    const Number root = room.c[0] > kNoise ? room * room.InverseRoot() : Number(0);
    // side and side ^ T are perpendicular to T and to each other, and equally long. The second
    // share gives N * D = sine, the first fills N up to length 1. For a level profile at 30
    // degrees N is 0.866 side + 0.5 D, and the ruling 0.5 side - 0.866 D.
    const Place N = side * (root * inverse) + side.Cross(T) * (inverse * sine_);
    return {Put(FromOrigin(point), d1, d2), (N * sine_ - D) * (1 / cosine_)};
  }

  // Such a surface is developable, and all of this stays finite where a ruling comes to run along the profile. There
  // the little room that is left shows on which side the rulings meet.
  Fold EvalFoldAt(double t) const override {
    constexpr double kLeastRoom = 1e-13, kRounding = 1e-14;  // the last one of the room
    VekMathVector d1, d2;
    profile_.Eval(Locate(t), VekCrvEvalCommand(VekEvalFirst | VekEvalSecond), nullptr, &d1, &d2);
    if (sine_ == 0) return {(d1 ^ direction_).SquareNorm(), 0};
    const VekMathVector T = d1 / d1.Norm(), side = T ^ direction_;
    const double square = side.SquareNorm(), root = std::sqrt(std::max(square - sine_ * sine_, kLeastRoom));
    const VekMathVector N = side * (root / square) + (side ^ T) * (sine_ / square);
    const double across = (N ^ direction_) * d1 / cosine_, bend = N * d2;
    // In a plane that has the angle all rulings are parallel.
    const bool isNone = std::fabs(bend) * root <= kRounding * d2.Norm();
    // N * d1 stays 0 along the profile, so N' * d1 = -bend. With this the general turn, (H' ^ H) *
    // (d1 ^ H) for a ruling H, becomes -bend * tan(angle), and nothing is divided by across, which
    // goes to 0 where a ruling runs along the profile.
    return {across * across, isNone ? 0 : -bend * sine_ / cosine_};
  }

  bool HasLastRuling() const override { return true; }
  bool IsUniform() const override { return true; }

 private:
  const double sine_, cosine_;
};

// With W the unit part of the support's normal across D, the ruling is sin W - cos D.
class VariableDraft : public VekDraftRulings {
 public:
  VariableDraft(const VekSimpleDraftSurfaceCreationData& draft, const VekMathVector& direction)
      : VekDraftRulings(draft, direction),
        onSupport_(*draft.pcurve),
        edge_(*draft.edge),
        law_(draft.angleLaw),
        mapping_(draft.secondLaw),
        lawUnit_(draft.lawUnit),
        degrees_(draft.angle),
        side_(draft.orientation > 0 ? 1 : -1) {
    constexpr double kInside = 1e-3;  // of the draft
    const double ends[] = {draft.limits.GetLowParam(), draft.limits.GetHighParam()};
    // At a kink a parameter alone does not tell which arc is meant, so each end is fixed once, on
    // the arc towards a place 0.1% inside. FindOnSupport hands these out, so they must be set
    // before anything is expanded.
    for (const int k : {0, 1})
      onSupportEnds_[k] = LeadTo(onSupport_, CarryToSupport(ends[k]).GetParam(),
                                 CarryToSupport(std::lerp(ends[k], ends[1 - k], kInside)).GetParam());
    double least, most;
    if (!law_) return;
    law_->GetValueRange(least, most);
    // A law that hardly changes becomes a plain angle, so that IsUniform can still hold for such a
    // draft.
    if (most - least < profile_.GetToleranceObject().AngleEpsilon()) degrees_ = least, law_ = nullptr;
  }

  double EvalRoomAt(double t) const override {
    const VekRuling ruling = ExpandAt(t);
    const VekMathVector P = Take(ruling.point, 1), across = P ^ Take(ruling.direction, 0);
    // The product of two squared sines: of the normal against the pulling direction, and of the
    // ruling against the profile. The room ends where either is 0. Where a length to divide by is
    // 0 the result may not be finite, which counts as no room.
    const double room = (EvalNormal(t) ^ direction_).SquareNorm() * across.SquareNorm() / P.SquareNorm();
    return std::isfinite(room) ? room : 0;
  }

  VekRuling ExpandAt(double t) const override {
    VekMathPoint point;
    VekMathVector d1, d2;
    profile_.Eval(Locate(t), VekCrvEvalCommand::EvalUpToSecondDerivative, &point, &d1, &d2);
    const VekCrvParam at = FindOnSupport(t);
    Place N = VekExpandNormalAlong(onSupport_, at) * double(side_);
    if (&onSupport_ != &profile_) {  // both curves are one in space: that ties their parameters
      const Place other = VekExpandPointOf(onSupport_, at);
      const VekMathVector q1 = Take(other, 1), q2 = Take(other, 2);
      // With s the support's parameter, d1 = q1 * s1 and d2 = q2 * s1 * s1 + q1 * s2; projecting
      // on q1 solves both. For q1 = (2, 0, 0) and d1 = (1, 0, 0) s1 is 0.5, which halves the first
      // derivative of N.
      const double s1 = d1 * q1 / q1.SquareNorm(), s2 = (d2 - q2 * (s1 * s1)) * q1 / q1.SquareNorm();
      N = Put(Take(N, 0), Take(N, 1) * s1, Take(N, 2) * (s1 * s1) + Take(N, 1) * s2);
    }
    const Place D = Constant(direction_), W = N - D * N.Dot(D);
    const Number angle = ExpandAngle(t);
    const double s = std::sin(angle.c[0]), c = std::cos(angle.c[0]);
    const double sine[] = {s, c, -s / 2}, cosine[] = {c, -s, -c / 2};
    return {Put(FromOrigin(point), d1, d2),
            W * (W.SquareNorm().InverseRoot() * angle.Apply(sine)) - D * angle.Apply(cosine)};
  }

  // Where the support is perpendicular to the pulling direction, the draft has no side to lean to, and beyond that
  // place the other one.
  bool HasLastRuling() const override { return false; }

  std::vector<double> FindJumps() const override {
    std::vector<double> jumps = VekDraftRulings::FindJumps();
    if (&onSupport_ == &profile_) return jumps;
    VekCrvParam at;
    // Jumps for which the call does not return 0 are left out. Nothing removes duplicates, so a
    // place found on both curves may be listed twice.
    for (const VekCrvParam& jump : FindJumpsOf(onSupport_))
      if (edge_.GetEquivalentParam(jump, &onSupport_, &profile_, at) == 0) jumps.push_back(at.GetParam());
    std::sort(jumps.begin(), jumps.end());
    return jumps;
  }

  // The draft of a line on a plane, a cylinder or a cone is a plane; circles there have the support's axis.
  bool IsUniform() const override {
    if (law_) return false;
    const VekSurface* const support = onSupport_.GetSurface()->GetBasicSurface();
    for (const unsigned type : {VekPlaneType, VekCylinderType, VekConeType})
      if (support->IsATypeOf(type)) return true;
    return false;
  }

 private:
  VekCrvParam CarryToSupport(double t) const {
    const VekCrvParam on = profile_.CreateParam(t);
    VekCrvParam at = on;
    if (&onSupport_ != &profile_) edge_.GetEquivalentParam(on, &profile_, &onSupport_, at);
    return at;
  }
  VekCrvParam FindOnSupport(double t) const {
    const std::optional<int> end = FindEnd(t);
    return end ? onSupportEnds_[*end] : CarryToSupport(t);
  }
  VekMathVector EvalNormal(double t) const { return Take(VekExpandNormalAlong(onSupport_, FindOnSupport(t)), 0); }

  Number ExpandAngle(double t) const {  // radians
    if (!law_) return Number(degrees_ * VekPI / 180);
    // The jet carries the chain rule through both laws. With a unit of 2, no second law and a law
    // w * w, t = 3 gives w = 1.5, an angle of 2.25 degrees and a slope of 3 * 0.5 = 1.5 degrees
    // per unit of t.
    const double s = t / lawUnit_;
    Number at(s);
    at.c[VekJetIndex(1, 0)] = 1 / lawUnit_;
    if (mapping_) {
      const double f[] = {mapping_->Eval(s), mapping_->EvalFirstDeriv(s), mapping_->EvalSecondDeriv(s) / 2};
      at = at.Apply(f);
    }
    const double w = at.c[0], f[] = {law_->Eval(w), law_->EvalFirstDeriv(w), law_->EvalSecondDeriv(w) / 2};
    return at.Apply(f) * (VekPI / 180);
  }

  const VekPCurve& onSupport_;
  const VekEdgeCurve& edge_;
  // law_ is null for a fixed angle, and only then does degrees_ count.
  const VekLaw *law_, *const mapping_;
  const double lawUnit_;
  double degrees_;
  const int side_;
  VekCrvParam onSupportEnds_[2];
};

}  // namespace

std::unique_ptr<const VekDraftRulings> VekDraftRulings::Create(const VekSimpleDraftSurfaceCreationData& draft) {
  VekMathVector direction(draft.pulling);
  direction.Normalize();
  // The edge decides, not the law: without an edge a law is not read, and with one the data must
  // have a pcurve too. Curves, edge and laws must outlive the result; the data structure itself
  // need not.
  if (draft.edge) return std::make_unique<VariableDraft>(draft, direction);
  return std::make_unique<ConstantDraft>(draft, direction);
}

// profile_ must stay declared before ends_, which are computed from it.
VekDraftRulings::VekDraftRulings(const VekSimpleDraftSurfaceCreationData& draft, const VekMathVector& direction)
    : profile_(*draft.neutral),
      direction_(direction),
      ends_{LeadTo(profile_, draft.limits.GetLowParam(), draft.limits.GetHighParam()),
            LeadTo(profile_, draft.limits.GetHighParam(), draft.limits.GetLowParam())} {}

VekDraftRulings::Steady VekDraftRulings::FindSteady(int arc) const {
  constexpr double kBeside = 1e-9;  // of the arc
  const double resolution = profile_.GetToleranceObject().Resolution();
  const VekCrvLimits whole = profile_.GetArcLimits(arc);
  const double ends[] = {std::max(whole.GetLowParam(), ends_[0].GetParam()),
                         std::min(whole.GetHighParam(), ends_[1].GetParam())};
  Steady steady{arc, {-VekMathInfinite, VekMathInfinite}};
  const double length = ends[1] - ends[0];
  if (length <= profile_.GetToleranceObject().Epsg()) return steady;
  for (const int k : {0, 1}) {
    const double beside = std::lerp(ends[k], ends[1 - k], kBeside);
    // An end is skipped if the speed beside it, kept up over the whole length, would lead farther
    // than the resolution. A speed of 1e-5 over a length of 10 gives 1e-4: with a resolution of
    // 0.001 the profile stands still there.
    if (profile_.EvalFirstDeriv(profile_.CreateParam(beside)).Norm() * length > resolution) continue;
    const VekMathPoint there = profile_.EvalPoint(Locate(ends[k]));
    const auto isThere = [&](double t) { return profile_.EvalPoint(Locate(t)).DistanceTo(there) <= resolution; };
    // Both searches go no farther than the middle, so the two ends cannot cross, as std::clamp
    // requires.
    steady.ends[k] = VekBisect(ends[k], std::midpoint(ends[0], ends[1]), isThere).outside;
  }
  return steady;
}

double VekDraftRulings::GetSteady(double t) const {
  const double least = profile_.GetToleranceObject().Epsg();
  if (t < ends_[0].GetParam() - least || t > ends_[1].GetParam() + least) return t;
  // Only one arc is remembered, so each change of arc repeats the search.
  if (const int arc = Locate(t).GetArc(); !steady_ || arc != steady_->arc) steady_ = FindSteady(arc);
  return std::clamp(t, steady_->ends[0], steady_->ends[1]);
}

VekRuling VekDraftRulings::Expand(double t) const {
  const double from = GetSteady(t), way = t - from;
  const VekRuling ruling = ExpandAt(from);
  if (way == 0) return ruling;
  VekMathPoint point;
  VekMathVector d1, d2;
  profile_.Eval(Locate(t), VekCrvEvalCommand::EvalUpToSecondDerivative, &point, &d1, &d2);
  const VekMathVector turn = Take(ruling.direction, 1), bend = Take(ruling.direction, 2);
  // Point and derivatives are those at t; only the direction is continued from the steady place,
  // by its Taylor expansion, so its length is only nearly 1. Along one axis, turn 1, bend 2 and
  // way 0.1 change it by 0.11 and make its first derivative 1.2.
  return {Put(FromOrigin(point), d1, d2),
          Put(Take(ruling.direction, 0) + (turn + bend * (0.5 * way)) * way, turn + bend * way, bend)};
}

std::optional<int> VekDraftRulings::FindEnd(double t) const {
  const double least = profile_.GetToleranceObject().Epsg(), low = ends_[0].GetParam(), high = ends_[1].GetParam();
  // Only the end itself and a strip of tolerance outside it count. With low 2 and a tolerance of
  // 0.001, 1.9995 gives 0, but 2.0005 gives none.
  if (t <= low && t > low - least) return 0;
  if (t >= high && t < high + least) return 1;
  return std::nullopt;
}

VekCrvParam VekDraftRulings::Locate(double t) const {
  const std::optional<int> end = FindEnd(t);
  return end ? ends_[*end] : profile_.CreateParam(t);
}

std::vector<double> VekDraftRulings::FindJumps() const {
  std::vector<double> jumps;
  for (const VekCrvParam& jump : FindJumpsOf(profile_)) jumps.push_back(jump.GetParam());
  return jumps;
}

VekDraftRulings::Fold VekDraftRulings::EvalFoldAt(double t) const {
  const VekRuling ruling = ExpandAt(t);
  const VekMathVector H = Take(ruling.direction, 0), normal = Take(ruling.point, 1) ^ H;
  // At length L the surface has the normal (P' + L * H') ^ H, and its product with the one at the
  // profile is square + L * turn. With square 4 and turn -2 it falls to 0 at L = 2.
  return {normal.SquareNorm(), (Take(ruling.direction, 1) ^ H) * normal};
}

VekMathVector VekDraftRulings::EvalTangent(double t) const { return profile_.EvalFirstDeriv(Locate(GetSteady(t))); }

double VekDraftRulings::EvalSide(double t) const {
  constexpr double kNone = 1e-12;  // an upright draft stands on no side
  const VekRuling ruling = ExpandAt(GetSteady(t));
  const VekMathVector normal = Take(ruling.point, 1) ^ Take(ruling.direction, 0);
  const double sine = normal * direction_ / normal.Norm();
  // The result is never 0, so its sign can be used as it is; a tiny negative sine becomes
  // positive. The comparison also fails for NaN, which a normal of length 0 gives.
  return std::fabs(sine) > kNone ? sine : kNone;
}

/*
 * Defines the one equation in two unknowns behind the projection of a curve on a curve: the gap
 * between both points has no component along the target's tangent. The values come from At, which
 * keeps the last place evaluated and removes the part along the direction, if there is one.
 * MoveToSolution finds a first pair, and March follows the solutions from there, with
 * ValidateNextPoint refusing steps and EvalConstraint bounding the track. StepOver carries a march
 * across corners, and FollowEnd extends a track whose foot has reached an end of the target.
 */
#include "VekProjectionCrvCrvEquation.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekLine.h"
#include "VekMathAttrDecomposition.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekMeasureWay.h"
#include "VekRequireWholeMarch.h"
#include "VekTolerance.h"

namespace {

constexpr double kHalfDegree = 0.00873;  // sine: so far from the normal plane a foot is still one
constexpr double kLongestStep = 0.1;     // of the shorter curve, or of a line's distance from the target

// Converts parameter steps into lengths: a way of 50 over a range from 0 to 10 gives 5. A curve or
// range without length gives 1, so later divisions by the speed stay defined.
double GetMeanSpeed(const VekCurve& curve, const VekMathInterval& range) {
  const double length = VekMeasureWay(32, [&](double share) {
    return curve.EvalPoint(curve.CreateParam(std::lerp(range.GetMin(), range.GetMax(), share)));
  });
  return length > 0 && range.Length() > 0 ? length / range.Length() : 1;
}

}  // namespace

VekProjectionCrvCrvEquation::VekProjectionCrvCrvEquation(VekSoftwareConfiguration* configuration,
                                                         const VekCurve& toProject, const VekCrvLimits& onProjected,
                                                         const VekCurve& target, const VekCrvLimits& onTarget,
                                                         const VekTolerance& tolerance,
                                                         const VekMathVector* unitDirection, bool isConstrained)
    : VekMathImplicitSystem(configuration, 2, tolerance),
      curves_{&toProject, &target},
      direction_(unitDirection ? std::optional<VekMathVector>(*unitDirection) : std::nullopt),
      isConstrained_(isConstrained),
      resolution_(tolerance.Resolution()),
      domain_(2),
      reach_(resolution_),
      last_{{HUGE_VAL, HUGE_VAL}, {}, {}, {}, {}} {
  const VekCrvLimits* const limits[2] = {&onProjected, &onTarget};
  double lengths[2];
  for (int k = 0; k < 2; ++k) {
    domain_.SetInterval(k, VekMathInterval(limits[k]->GetLowParam(), limits[k]->GetHighParam()));
    speeds_[k] = GetMeanSpeed(*curves_[k], domain_.GetInterval(k));
    lengths[k] = speeds_[k] * domain_.GetInterval(k).Length();
    if (!direction_) continue;
    VekAddFormulaBreaks(curves_[k], domain_.GetMin(k), domain_.GetMax(k), breaks_[k]);
    std::sort(breaks_[k].begin(), breaks_[k].end());
  }
  longestStep_ = kLongestStep * std::min(lengths[0], lengths[1]);
  const bool isLine = toProject.IsATypeOf(VekLine::kType);
  // With a resolution of 0.001 the cap is 100, so curves of 5000 and 2000 get steps of 100 instead
  // of 200. Two lines need no cap.
  if (!isLine || !target.IsATypeOf(VekLine::kType)) longestStep_ = std::min(1e5 * resolution_, longestStep_);
  if (isLine) longestOnLine_ = kLongestStep * lengths[0];
  if (direction_ || target.GetContinuityAcrossArcs() >= 1) return;
  // Corners are gathered in ascending order, as the binary search in At requires. The end of the
  // last arc is left out because no arc follows it within the limits.
  for (int arc = onTarget.GetLow().GetArc(); arc < onTarget.GetHigh().GetArc(); ++arc) {
    const VekCrvLimits span = target.GetArcLimits(arc);
    if (!span.IsEmpty()) corners_.push_back(span.GetHigh());
  }
}

void VekProjectionCrvCrvEquation::EvalTarget(const VekCrvParam& at, const VekMathPoint& from, Place& place) const {
  VekMathPoint to;
  curves_[1]->Eval(at, VekCrvEvalCommand::EvalUpToSecondDerivative, &to, &place.tangent, &place.curvature);
  place.gap = to - from;
}

// The reference points to the one stored place, which the next call with another pair overwrites,
// so copy what has to outlive that call. The initial HUGE_VAL matches no finite pair, which forces
// the first evaluation.
const VekProjectionCrvCrvEquation::Place& VekProjectionCrvCrvEquation::At(const double* x) {
  if (x[0] == last_.x[0] && x[1] == last_.x[1]) return last_;
  VekMathPoint from;
  curves_[0]->Eval(curves_[0]->CreateParam(x[0]), VekCrvEvalCommand::EvalUpToFirstDerivative, &from, &last_.along);
  EvalTarget(curves_[1]->CreateParam(x[1]), from, last_);
  // A corner is a foot when it is one on either side. Which side a place beside it belongs to is up to rounding.
  const double epsilon = GetTolerance().Epsg();
  const auto corner = std::lower_bound(corners_.begin(), corners_.end(), x[1] - epsilon,
                                       [](const VekCrvParam& one, double t) { return one.GetParam() < t; });
  if (corner != corners_.end() && corner->GetParam() <= x[1] + epsilon) {
    const double beside = x[1] - corner->GetParam();
    const auto getSlant = [](const Place& place) {
      return std::fabs(place.gap * place.tangent) / place.tangent.Norm();
    };
    // Both neighbouring arcs are evaluated at the same offset from the corner, if need be slightly
    // past their ends, and the side whose foot is nearer to the normal plane wins.
    for (const VekCrvParam& side : {curves_[1]->CreateParam(corner->GetLocalParam() + beside, corner->GetArc()),
                                    curves_[1]->CreateParam(beside, corner->GetArc() + 1)}) {
      // The copy keeps along, which EvalTarget does not fill.
      Place other = last_;
      EvalTarget(side, from, other);
      if (getSlant(other) < getSlant(last_)) last_ = other;
    }
  }
  // Flattens the vectors onto the plane across the direction, which has to be of unit length:
  // along (0, 0, 1), (3, 4, 5) becomes (3, 4, 0).
  if (direction_)
    for (VekMathVector* const vector : {&last_.gap, &last_.along, &last_.tangent, &last_.curvature})
      *vector = *vector - *direction_ * (*vector * *direction_);
  std::copy_n(x, 2, last_.x);
  return last_;
}

void VekProjectionCrvCrvEquation::Eval(const double* x, double* f) {
  const Place& at = At(x);
  f[0] = at.gap * at.tangent;
}

void VekProjectionCrvCrvEquation::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  Eval(x, f);
  if (J) EvalJacobian(x, J);
}

void VekProjectionCrvCrvEquation::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  const Place& at = At(x);
  // The gap runs from the curve to project to the target, hence the minus sign for the first
  // parameter. The second one changes both the gap and the tangent, which gives two terms.
  J->SetCoef(0, 0, -(at.along * at.tangent));
  J->SetCoef(0, 1, at.tangent.SquareNorm() + at.gap * at.curvature);
}

bool VekProjectionCrvCrvEquation::IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix*) {
  const Place& at = At(x);
  norm = f[0] * f[0];
  const double gap = at.gap.Norm(), speed = at.tangent.Norm();
  if (direction_ && gap > reach_) return false;
  // f divided by the speed is how far the foot is off along the tangent. Along normals a gap of
  // 100 allows 0.873; at a gap of 0.05 the angle would allow less than a resolution of 0.001, so
  // the resolution counts. Along a direction the gap itself has to be within reach_ as well.
  return std::fabs(f[0]) <= std::max(direction_ ? 0 : kHalfDegree * gap, resolution_) * speed;
}

// The derivative of the equation by the foot, divided by the squared speed; it vanishes where the
// point reaches the target's centre of curvature. On a circle of radius 10, a gap of 6 towards the
// centre gives 1 - 6/10 = 0.4, and a gap of 14, beyond the centre, gives -0.4.
double VekProjectionCrvCrvEquation::GetTurn(const double* x) {
  const Place& at = At(x);
  const double square = at.tangent.SquareNorm();
  return square > 0 ? 1 + at.gap * at.curvature / square : 1;
}

// Along a direction g is positive while the gap is below the resolution: half a resolution gives
// 0.75 of the scale, two give -3. Along normals side_ makes g positive on the side of the centre
// of curvature where the march began, and without the constraint g is constant.
void VekProjectionCrvCrvEquation::EvalConstraint(const double* x, double& g) {
  const double scale = GetTolerance().Scale();
  if (direction_)
    g = scale * (1 - At(x).gap.SquareNorm() / (resolution_ * resolution_));
  else
    g = isConstrained_ ? side_ * scale * GetTurn(x) : scale;
}

VekMathDiagnostic VekProjectionCrvCrvEquation::Run(const VekMathIntervalND& domain, const double* start,
                                                   const double* direction, VekMathSetOfPointsND& track) {
  constexpr double kBeyond = 10;  // resolutions
  side_ = start && GetTurn(start) < 0 ? -1 : 1;
  // During a march along a direction IsNull accepts gaps of up to 10 resolutions, while the
  // constraint changes sign at one. Pairs just past that border thus still count as solutions.
  // Afterwards the strict reach applies again.
  reach_ = kBeyond * resolution_;
  const VekMathDiagnostic done = VekMathImplicitSystem::Run(domain, start, direction, track);
  reach_ = resolution_;
  return done;
}

// The pair at a parameter of one of the curves, its other one moved to where both are beside each other.
VekProjectionCrvCrvEquation::Pair VekProjectionCrvCrvEquation::FindPairBetween(const Pair& a, const Pair& b, int held,
                                                                               double at) {
  constexpr int kSteps = 3;
  const int moved = 1 - held;
  const double width = b.x[held] - a.x[held];
  Pair pair;
  pair.x[held] = at;
  pair.x[moved] = std::lerp(a.x[moved], b.x[moved], width != 0 ? (at - a.x[held]) / width : 0.5);
  for (int i = 0; i < kSteps; ++i) {
    const Place& place = At(pair.x);
    // The slope for the foot leaves out the curvature term, so it cannot turn negative and send
    // the step the wrong way. A zero slope ends the loop with the estimate reached so far, and the
    // clamp keeps the pair between a and b.
    const double slope = moved == 0 ? -(place.along * place.tangent) : place.tangent.SquareNorm();
    if (slope == 0) break;
    pair.x[moved] = std::clamp(pair.x[moved] - place.gap * place.tangent / slope, std::min(a.x[moved], b.x[moved]),
                               std::max(a.x[moved], b.x[moved]));
  }
  pair.gap = At(pair.x).gap;
  return pair;
}

// How far the gap may leave its chord between two pairs without a break between them.
double VekProjectionCrvCrvEquation::GetBulge(const Pair& a, const Pair& b) const {
  constexpr int kSecond = 4;
  VekMathInterval rows[2][9];
  double squares[2];
  for (int k = 0; k < 2; ++k) {
    const double half = 0.5 * std::fabs(b.x[k] - a.x[k]);
    const VekCrvParam middle = curves_[k]->CreateParam(0.5 * (a.x[k] + b.x[k]));
    // The bounds are taken on the arc of the middle alone, so both pairs have to lie between the
    // same breaks. StaysOnTarget ensures this by cutting at breaks first.
    curves_[k]->EvalInterval(middle.GetArc(), middle.GetLocalParam() - half, middle.GetLocalParam() + half, kSecond,
                             rows[k]);
    // Seen over shares from 0 to 1, a second derivative grows with the square of the step, and a
    // function leaves its chord by at most an eighth of its largest second derivative. A step of
    // 0.2 with a second derivative of up to 3 gives 0.04 * 3 / 8 = 0.015.
    squares[k] = 4 * half * half;
  }
  VekMathVector most(0, 0, 0);
  for (int c = 0; c < 3; ++c) {
    VekMathInterval bend(0, 0);  // of the shadows
    for (int i = 0; i < 3; ++i)
      bend = bend + ((c == i) - (*direction_)[c] * (*direction_)[i]) *
                        (squares[1] * rows[1][6 + i] - squares[0] * rows[0][6 + i]);
    most[c] = std::max(std::fabs(bend.GetMin()), std::fabs(bend.GetMax()));
  }
  return most.Norm() / 8;
}

// Whether the curve to project stays within the resolution of the target between two pairs that are so near. That is
// decided by bounds of the second derivatives, because a curve may leave and come back between any two samples.
bool VekProjectionCrvCrvEquation::StaysOnTarget(const Pair& a, const Pair& b) {
  constexpr double kFine = 1e-3, kShortest = 0.01;  // resolutions
  int held = 0;
  double at = 0.5 * (a.x[0] + b.x[0]);
  bool isCut = false;
  for (int k = 0; k < 2 && !isCut; ++k) {
    const auto next = std::upper_bound(breaks_[k].begin(), breaks_[k].end(), std::min(a.x[k], b.x[k]));
    isCut = next != breaks_[k].end() && *next < std::max(a.x[k], b.x[k]);
    // The cut lands exactly on the break, and since the search takes only breaks strictly inside,
    // the two pieces do not find it again.
    if (isCut) held = k, at = *next;
  }
  if (!isCut) {
    const double bulge = GetBulge(a, b);
    // With a resolution of 0.001, end gaps of 0.0004 and 0.0007 and a bulge of 0.0002 give 0.0009,
    // which passes; a bulge of 0.0004 gives 0.0011 and leads to a cut. A tiny bulge passes by
    // itself, as the gap then follows its chord and the ends decide.
    if (bulge <= kFine * resolution_ || std::max(a.gap.Norm(), b.gap.Norm()) + bulge <= resolution_) return true;
    // Ends the halving where the bound stays too coarse to decide.
    if (std::fabs(b.x[0] - a.x[0]) * speeds_[0] <= kShortest * resolution_) return true;
  }
  const Pair middle = FindPairBetween(a, b, held, at);
  return middle.gap.Norm() <= resolution_ && StaysOnTarget(a, middle) && StaysOnTarget(middle, b);
}

// A line has no shape that a long step could miss, and far from the target its feet hardly move.
bool VekProjectionCrvCrvEquation::IsLongStep(const double* x1, const double* x2) {
  const double ways[2] = {std::fabs(x2[0] - x1[0]) * speeds_[0], std::fabs(x2[1] - x1[1]) * speeds_[1]};
  // With a longest step of 2 and a gap of 500, the line may advance by 50 as long as the foot
  // moves by no more than 2.
  return ways[1] > longestStep_ || ways[0] > std::max(longestStep_, kLongestStep * At(x1).gap.Norm());
}

bool VekProjectionCrvCrvEquation::ValidateNextPoint(const double* x1, const double* x2, const double*, const double*) {
  // March offers steps up to the larger of the two limits, so those too long for this place have
  // to be refused here.
  if (longestOnLine_ > longestStep_ && IsLongStep(x1, x2)) return false;
  if (!direction_) return true;
  const Pair a{{x1[0], x1[1]}, At(x1).gap}, b{{x2[0], x2[1]}, At(x2).gap};
  return StaysOnTarget(a, b);
}

bool VekProjectionCrvCrvEquation::MoveToSolution(double* x) {
  domain_.MinSquareDistance(x, x);
  double f, norm;
  Eval(x, &f);
  if (IsNull(x, &f, norm, nullptr)) return true;
  // The foot is held first while the point on the curve to project moves, and only if that fails
  // is it the other way round. Both tries start from the same x, which stays as clamped to the
  // domain when neither succeeds.
  for (int k = 1; k >= 0; --k) {
    double at[2] = {x[0], x[1]};
    const double normal[2] = {k == 0 ? 1. : 0., k == 1 ? 1. : 0.};
    if (SolveSafeOnHyperPlane(domain_, normal, -x[k], at) != VekMathOK) continue;
    std::copy_n(at, 2, x);
    return true;
  }
  return false;
}

int VekProjectionCrvCrvEquation::March(const double* start, const double* tangent, VekMathSetOfPointsND& track) {
  const double r = resolution_;
  constexpr int kGroups[2] = {1, 1};
  VekMathAttrRepartition steps(30 * r, 0.1 * r, std::max(longestStep_, longestOnLine_));
  VekMathAttrString oneWay("VekMathNotInverse"), incomplete("VekMathAcceptNonCompleteSet");
  VekMathAttrDecomposition groups(2, kGroups);
  VekMathAttrDoubleArray lengths("VekMathParamDistortion", 2, speeds_, 1);
  VekMathAttrList list;
  for (VekMathAttribute* const attribute :
       std::initializer_list<VekMathAttribute*>{&steps, &oneWay, &incomplete, &groups, &lengths})
    list.AddAttribute(*attribute);
  Solve(domain_, start, tangent, track, &list);
  VekRequireWholeMarch(*this);
  // Callers read the last point of the track, so it must not stay empty.
  if (track.GetNumberOfPoints() == 0) track.AddPoint(start);
  int code = GetDiagnostic();
  // The track has a corner where one of the curves has one, and goes on behind it.
  double next[2], along[2];
  // A further march counts only if it brings at least two points. Otherwise the loop ends and the
  // stop inside the domain stands.
  while (code == VekMathStopInsideDomain && StepOver(track, next, along)) {
    VekMathSetOfPointsND rest(2);
    Solve(domain_, next, along, rest, &list);
    VekRequireWholeMarch(*this);
    if (rest.GetNumberOfPoints() < 2) break;
    track.AddSet(rest, 0);
    code = GetDiagnostic();
  }
  return code;
}

// The solution just beyond the last point of a track.
bool VekProjectionCrvCrvEquation::StepOver(const VekMathSetOfPointsND& track, double* next, double* along) {
  const int last = track.GetNumberOfPoints() - 1;
  if (last < 1) return false;
  constexpr double kNormal[2] = {1, 0};
  constexpr double kSteepest = 100;  // how much longer the way of the foot may be
  // A tenth of the resolution in length, in the sense of the last step; at a speed of 5 and a
  // resolution of 0.001 that is 0.00002 in the parameter. The foot may then move by at most 100
  // times that length, or the solution belongs to another branch.
  const double step = std::copysign(0.1 * resolution_ / speeds_[0], track[last][0] - track[last - 1][0]);
  next[0] = track[last][0] + step, next[1] = track[last][1];
  along[0] = step, along[1] = 0;
  if (!domain_.ContainsPoint(next) || SolveOnHyperPlane(domain_, kNormal, -next[0], next) != VekMathOK) return false;
  // The residual is tested against the parameter tolerance, because the half degree of IsNull
  // would also accept a foot that is merely near. side_ still holds the side of the last march, so
  // the new foot cannot lie across the centre of curvature.
  double f;
  Eval(next, &f);
  // At a corner of the target itself a foot may be near, but none is there.
  return std::fabs(f) <= GetTolerance().Epsg() * At(next).tangent.Norm() &&
         std::fabs(next[1] - track[last][1]) * speeds_[1] <= kSteepest * std::fabs(step) * speeds_[0] &&
         GetTurn(next) * side_ > 0;
}

// Holds the foot at start[1] and moves along the curve to project while the pair still passes as a
// solution. f over the squared speed estimates how far the true foot has gone past the end in the
// parameter; on a target range of 20 it may be 0.2. At most one pair is added.
bool VekProjectionCrvCrvEquation::FollowEnd(const double* start, bool isIncreasing, VekMathSetOfPointsND& track) {
  constexpr double kFarthest = 0.01;  // of the target's range, from its end to the foot
  const double reach = kFarthest * domain_.GetInterval(1).Length();
  const auto isFoot = [&](double t) {
    const double x[2] = {t, start[1]};
    double f, norm;
    Eval(x, &f);
    return IsNull(x, &f, norm, nullptr) && std::fabs(f) <= reach * At(x).tangent.SquareNorm();
  };
  const double limit = isIncreasing ? domain_.GetMax(0) : domain_.GetMin(0), sense = isIncreasing ? 1 : -1;
  // The step doubles, so pairs are tried at 1, 3 and 7 resolutions from the start and so on. The
  // first failure leaves the border between good and bad for the bisection.
  double step = resolution_ / speeds_[0], good = start[0], bad = limit;
  for (; (limit - good) * sense > 0; step *= 2) {
    const double next = (limit - good) * sense > step ? good + sense * step : limit;
    if (!isFoot(next)) {
      bad = next;
      break;
    }
    good = next;
  }
  if (good != limit) good = VekBisect(good, bad, isFoot).inside;
  // A gain of no more than a tenth of the resolution is no progress, so the track stays as it was
  // and the caller keeps its stop code.
  if (std::fabs(good - start[0]) * speeds_[0] <= 0.1 * resolution_) return false;
  const double x[2] = {good, start[1]};
  track.AddPoint(x);
  return true;
}

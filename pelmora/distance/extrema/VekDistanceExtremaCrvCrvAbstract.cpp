/*
 * Finds the places on two curves where their distance is stationary, in space or in a parameter
 * plane. A run narrows the limits of both curves, splits them into arcs, gives facing pairs of
 * arcs to the solver and then mends extrema at slightly kinked joints. Whatever is found passes
 * through AddExtremum, which notes the largest distance, drops duplicates and may clear
 * keepsGoing_ to end the search. onFirst_ indexes extrema_ by the first curve's parameter, so the
 * two must change together. Results are read afterwards through cursors that start at 1.
 */
#include "VekDistanceExtremaCrvCrvAbstract.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "MinimizeFunctionX.h"
#include "VekCrvArcSplitter.h"
#include "VekCurve.h"
#include "VekDistanceExtremaEquation.h"
#include "VekDistanceExtremaSolver.h"
#include "VekFacingArcs.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekKnotVector.h"
#include "VekLocked.h"
#include "VekMathBox.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSearchAttributes.h"
#include "VekSearchedPart.h"
#include "VekWinding.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/distance/VekEquationDistancePtPCrv.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/projection/VekProjectionPtCrvCx2.h"

namespace {

// Leaves out the turns of helices and their like that hold no foot of a perpendicular from the other curve. Returns how
// many of the rest can be searched at once: a search that would need too many boxes gives up. 0: all.
double LeaveOutTurns(const VekCurve* const curves[2], VekCrvLimits parts[2]) {
  constexpr double kAtOnce = 4;
  const auto pair = VekWindingPair::Find(curves, parts, kAtOnce);
  if (pair && pair->sine == 0) return 0;  // the distance stays the same along the curves
  for (int i = 0; i < 2; ++i)
    if (const auto winding = VekWinding::Find(*curves[i], parts[i]))
      parts[i] = winding->GetTurnsWithFeet(*curves[1 - i], parts[1 - i]);
  // A short arc faces some places of a turn only.
  constexpr double kBesideArcs = 1. / 32;
  constexpr int kManyArcs = 32;
  // A difference of 32 means 33 arcs, as from arc 3 to arc 35. If the curve facing them still
  // winds, it is cut after every 1/32 of a turn instead of every four turns.
  for (int i = 0; i < 2; ++i)
    if (parts[1 - i].GetHigh().GetArc() - parts[1 - i].GetLow().GetArc() >= kManyArcs &&
        VekWinding::Find(*curves[i], parts[i], kAtOnce))
      return kBesideArcs;
  return kAtOnce;
}

}  // namespace

VekDistanceExtremaCrvCrvAbstract::VekDistanceExtremaCrvCrvAbstract(VekGeoFactory* factory,
                                                                   VekSoftwareConfiguration* configuration,
                                                                   const VekCurve* curve1, const VekCurve* curve2)
    : VekDistanceExtremaCrvCrv(factory), curve_{curve1, curve2}, configuration_(configuration) {
  // A null curve is let through here and keeps default limits; RunOperator refuses it later.
  for (int i = 0; i < 2; ++i)
    if (curve_[i]) limits_[i] = curve_[i]->GetLimits();
  tolerance_ = GetModelTolerance().Resolution();
}

VekDistanceExtremaCrvCrvAbstract::~VekDistanceExtremaCrvCrvAbstract() = default;

// --- Options

VekBoolean VekDistanceExtremaCrvCrvAbstract::SetMaxDistance(double distance, VekBoolean stopAbove) {
  maxDistance_ = distance;
  stopsAboveMax_ = stopAbove != 0;
  // Zero or a negative distance means no bound. Asking to stop then has no effect, as AddExtremum
  // notes an excess only while isBounded_ holds.
  isBounded_ = distance > 0;
  return isBounded_;
}

void VekDistanceExtremaCrvCrvAbstract::SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) {
  limits_[0] = first, limits_[1] = second;
}

int VekDistanceExtremaCrvCrvAbstract::ResetResults() {
  extrema_.clear(), onFirst_.Clear(), areas_.clear();
  // Both cursors already stand on the first result, so reading comes before the first
  // NextExtremum. The -1 below means that no pair has been measured, since a square is never
  // negative. Limits and the distance bound survive a reset.
  extremum_ = area_ = 1;
  largestSquare_ = -1, largestAt_[0] = largestAt_[1] = 0;
  isMaxReached_ = false, keepsGoing_ = true;
  return 0;
}

// --- The run

int VekDistanceExtremaCrvCrvAbstract::RunOperator() {
  if (VekReportIf(!VekIsGiven(curve_[0]) || !VekIsGiven(curve_[1]) || !GetFactory())) return 0;
  VekRequireFinite(*this, "VekCrvLimits", limits_[0], limits_[1], tolerance_);
  if (limits_[0].IsEmpty() || limits_[1].IsEmpty()) return 0;
  const VekLocked<const VekCurve> locked[] = {curve_[0], curve_[1]};
  const VekTolerance& model = GetModelTolerance();
  solver_ = std::make_unique<VekDistanceExtremaSolver>(CreateEquation(), isLinear_);
  VekCrvLimits part[2];
  // Narrowing works on copies: limits_ stays as set, and GetMaxDistance still measures at its
  // ends.
  for (int i = 0; i < 2; ++i) part[i] = VekGetSearchedPart(*curve_[i], limits_[i]);
  // The search is as exact as its range is short.
  for (int i = 0; i < 2 && !IsInPlane(); ++i) {
    // The first curve is cut down to what faces the second, then the second to what faces the
    // already shortened first.
    VekMathBox other;
    curve_[1 - i]->GetBoundingBox(part[1 - i], other);
    part[i] = VekGetFacingPart(*curve_[i], part[i], other);
  }
  const double turnsAtOnce = IsInPlane() ? 0 : LeaveOutTurns(curve_, part);
  const VekCrvArcSplitter first(model, *curve_[0], part[0], IsInPlane(), turnsAtOnce),
      second(model, *curve_[1], part[1], IsInPlane(), turnsAtOnce);
  const VekFacingArcs facing(solver_->GetEquation(), first, second);
  for (int i = 0; i < first.GetNumberOfArcs() && keepsGoing_; ++i)
    for (const VekFacingArcs::Pair& pair : facing.FindPairs(i))
      SearchArcs(first.GetArc(i), second.GetArc(pair.second), pair.range);
  // Mending has to follow the search of all pairs, because it replaces extrema found near a joint,
  // and precede the release of the solver, because AddExtremum uses it.
  for (const int side : {0, 1})
    if (!IsInPlane() && keepsGoing_) MendJoints(side, part);
  for (VekExtremumRecord& extremum : extrema_)
    if (extremum.SecondType == ConstantExtremum) extremum.Classify(model, true);
  solver_.reset();  // it borrows the functions of the curves
  return 0;
}

void VekDistanceExtremaCrvCrvAbstract::SearchArcs(const VekCrvArcRecord& arc1, const VekCrvArcRecord& arc2,
                                                  const VekStationaryRange& range) {
  if (!keepsGoing_) return;
  // Solutions with both parameters off the ends of their arcs skip the duplicate test.
  for (const auto& [s, t] : solver_->Solve(range)) {
    if (!keepsGoing_) return;
    // An extremum where arcs meet is found on both sides.
    AddExtremum(s, t,
                VekIsParamAtLimitsExtremity(arc1, s, GetModelTolerance()) ||
                    VekIsParamAtLimitsExtremity(arc2, t, GetModelTolerance()));
  }
}

void VekDistanceExtremaCrvCrvAbstract::MendJoints(int side, const VekCrvLimits* parts) {
  const VekCurve& curve = *curve_[side];
  const VekKnotVector* const knots = curve.GetParamReference()->GetKnotVector();
  if (!knots || knots->GetDegree() < 2) return;  // corners of polylines are meant
  double from, to;
  int first, last;
  parts[side].GetLocalExtremities(from, to, first, last);
  const auto getEnd = [&](int arc, bool isHigh) {
    VekCrvLimits span;
    curve.GetArcLimits(arc, span);
    return span.IsEmpty()
               ? std::nullopt
               : std::optional(curve.CreateParam((isHigh ? span.GetHigh() : span.GetLow()).GetLocalParam(), arc));
  };
  // For arcs 2 to 4 the joints are 2|3 and 3|4. If the ends of the searched part meet in space,
  // 4|2 is added below, with the high end as the one before.
  for (int arc = first + 1; arc <= last && keepsGoing_; ++arc)
    if (const auto before = getEnd(arc - 1, true), behind = getEnd(arc, false); before && behind)
      MendJoint(side, parts, *before, *behind);
  const VekCrvParam low = parts[side].GetLow(), high = parts[side].GetHigh();
  if (keepsGoing_ && curve.EvalPoint(low).DistanceTo(curve.EvalPoint(high)) <= GetModelTolerance().Resolution())
    MendJoint(side, parts, high, low);
}

// Where the arcs of an imported curve join, rounding leaves slight kinks. An extremum there may be lost between both
// arcs, or each of them has one.
void VekDistanceExtremaCrvCrvAbstract::MendJoint(int side, const VekCrvLimits* parts, const VekCrvParam& before,
                                                 const VekCrvParam& behind) {
  const VekCurve& curve = *curve_[side];
  const VekMathVector a = curve.EvalFirstDeriv(before), b = curve.EvalFirstDeriv(behind);
  constexpr double kSlight = 0.01, kRounding = 1e-12;  // sines
  const double sine = (a ^ b).Norm() / (a.Norm() * b.Norm());
  // The tangents must point roughly the same way, with a sine of at most 0.01, about 0.57 degrees.
  // For a = (1, 0, 0) and b = (1, 0.005, 0) it is about 0.005, and the joint is mended. Smooth
  // joints and true corners return here, as does a zero tangent, for which a * b is 0.
  if (!(a * b > 0 && sine > kRounding && sine <= kSlight)) return;
  const int other = 1 - side;
  const VekMathPoint at = curve.EvalPoint(behind);
  VekProjectionPtCrvCx2 feet(GetFactory(), configuration_.Get(), at, curve_[other], nullptr);
  feet.SetLimits(parts[other]);
  feet.Run();
  while (feet.NextPoint()) {
    VekCrvParam foot;
    feet.GetParam(foot);
    const VekMathPoint there = curve_[other]->EvalPoint(foot);
    const VekMathVector apart = there - at;
    // The distance turns at the joint only if its slopes before and behind differ in sign. With
    // the tangents (1, 0, 0) and (1, 0.005, 0) and apart = (-0.002, 1, 0) the products are -0.002
    // and 0.003, so this is an extremum. Zero is skipped: the foot is then perpendicular to one
    // side, or the curves meet.
    if ((apart * a) * (apart * b) >= 0) continue;
    constexpr double kNear = 100;  // resolutions
    const double near = kNear * GetModelTolerance().Resolution();
    // Either arc may have its own version of this extremum. Those with both points near go, so
    // that one record takes their place.
    std::erase_if(extrema_, [&](const VekExtremumRecord& known) {
      return curve.EvalPoint(known.Params[side]).DistanceTo(at) <= near &&
             curve_[other]->EvalPoint(known.Params[other]).DistanceTo(there) <= near;
    });
    // Erasing shifts positions in extrema_, and onFirst_ stores those positions, so it is built
    // anew.
    onFirst_.Clear();
    for (size_t i = 0; i < extrema_.size(); ++i) onFirst_.Add(extrema_[i].Params[0].GetParam(), i);
    const double params[2] = {behind.GetParam(), foot.GetParam()};
    // The joint lies on the curve given by side. For side 0, params[0] serves as s and params[1]
    // as t; for side 1 they swap.
    AddExtremum(params[side], params[other], false);
  }
}

void VekDistanceExtremaCrvCrvAbstract::AddExtremum(double s, double t, bool checksDuplicate) {
  const VekExtremumRecord extremum(curve_[0]->CreateParam(s), curve_[1]->CreateParam(t), *solver_, GetModelTolerance(),
                                   tolerance_, GetModelTolerance().Resolution(), 1);
  const double square = extremum.Analysis.SquareDistance;
  // Noted before the stop and the duplicate test, so GetMaxDistance can also report a pair that
  // never enters extrema_.
  if (square > largestSquare_) largestSquare_ = square, largestAt_[0] = s, largestAt_[1] = t;
  // With a bound of 5, a square of 36 exceeds 25. If stopping was asked for, this pair ends the
  // search and is not stored.
  isMaxReached_ = isMaxReached_ || (isBounded_ && square > maxDistance_ * maxDistance_);
  if (stopsAboveMax_ && isMaxReached_) {
    keepsGoing_ = false;
    return;
  }
  // Far from the origin both sides of a joint round differently.
  const auto isSamePlace = [&](const VekExtremumRecord& known) {
    return std::fabs(known.Params[0].GetParam() - s) <= GetModelTolerance().Epsg() &&
           std::fabs(known.Params[1].GetParam() - t) <= GetModelTolerance().Epsg();
  };
  bool isKnown = false;
  const auto compare = [&](size_t i) {
    const VekExtremumRecord& known = extrema_[i];
    // The same place is not enough: a record of another MainType there stays separate unless
    // IsEqual matches it.
    isKnown = isKnown || VekExtremumRecord::IsEqual(known, extremum) ||
              (known.MainType == extremum.MainType && isSamePlace(known));
  };
  constexpr double kForRounding = 10;  // more than equal records differ by
  // The window must be at least as wide as the tests in compare, or the index would hide a
  // duplicate from them. It grows with s because rounding does: with Epsg 1e-9, a relative epsilon
  // of 1e-15 and s = 1e6 it is 2e-9 + 1e-8 = 1.2e-8.
  const double near = 2 * GetModelTolerance().Epsg() +
                      kForRounding * GetModelTolerance().RelativeEpsilon() * std::max(1., std::fabs(s));
  if (checksDuplicate && extremum.IsUndefined())  // these are equal wherever they are
    for (size_t i = 0; i < extrema_.size(); ++i) compare(i);
  else if (checksDuplicate)
    onFirst_.VisitNear(s, near, compare);
  if (!isKnown) onFirst_.Add(s, extrema_.size()), extrema_.push_back(extremum);
}

// --- Results

int VekDistanceExtremaCrvCrvAbstract::GetMaxDistance(VekCrvParam& first, VekCrvParam& second, double& distance) {
  if (!curve_[0] || !curve_[1]) return 1;
  if (largestSquare_ >= 0) {
    distance = std::sqrt(largestSquare_);
    first = curve_[0]->CreateParam(largestAt_[0]), second = curve_[1]->CreateParam(largestAt_[1]);
    return 0;
  }
  // Curves that run beside each other have no single farthest pair: their distance is taken at the ends.
  distance = -1;
  // Each end is paired with its nearest place on the other curve, and the largest of the four
  // distances wins: 2, 3, 2 and 5 give 5. Starting from -1 lets even a distance of 0 fill in the
  // results.
  for (int side = 0; side < 2; ++side)
    for (const VekCrvParam& end : {limits_[side].GetLow(), limits_[side].GetHigh()}) {
      VekCrvParam foot;
      const double apart = FindNearest(side, end, foot);
      if (apart <= distance) continue;
      distance = apart;
      (side == 0 ? first : second) = end, (side == 0 ? second : first) = foot;
    }
  return 0;
}

// With three extrema the cursor goes 1, 2, 3 and then stays at 3 while the call returns false.
bool VekDistanceExtremaCrvCrvAbstract::NextExtremum() { return extremum_ < GetNumberOfExtrema() && ++extremum_; }

bool VekDistanceExtremaCrvCrvAbstract::GetExtremum(VekCrvParam& first, VekCrvParam& second, double& distance,
                                                   int* mainType, int* secondType) {
  // Without extrema the cursor is 1 and the count 0, so this fails. An undefined record fails too
  // and leaves the outputs untouched, but NextExtremum can still move past it.
  if (extremum_ < 1 || extremum_ > GetNumberOfExtrema()) return false;
  const VekExtremumRecord& current = extrema_[static_cast<size_t>(extremum_ - 1)];
  if (current.IsUndefined()) return false;
  first = current.Params[0], second = current.Params[1], distance = current.GetDistance();
  if (mainType) *mainType = current.MainType;
  if (secondType) *secondType = current.SecondType;
  return true;
}

bool VekDistanceExtremaCrvCrvAbstract::NextExtremumArea() { return area_ < GetNumberOfExtremumAreas() && ++area_; }

bool VekDistanceExtremaCrvCrvAbstract::GetExtremumArea(VekCrvParam& start1, VekCrvParam& start2, VekCrvParam& end1,
                                                       VekCrvParam& end2, double& distance) {
  if (area_ < 1 || area_ > GetNumberOfExtremumAreas()) return false;
  const VekExtremumAreaRecord& current = areas_[static_cast<size_t>(area_ - 1)];
  if (current.AreaType == UndefinedArea) return false;
  start1 = current.Bounds[0].Params[0], start2 = current.Bounds[0].Params[1];
  end1 = current.Bounds[1].Params[0], end2 = current.Bounds[1].Params[1];
  distance = current.Bounds[0].GetDistance();
  return true;
}

void VekDistanceExtremaCrvCrvAbstract::DisplayResults() {
  for (const VekExtremumRecord& extremum : extrema_) extremum.Draw(GetFactory(), curve_);
  for (const VekExtremumAreaRecord& area : areas_)
    for (const VekExtremumRecord& bound : area.Bounds) bound.Draw(GetFactory(), curve_);
}

// --- In space

const VekString* VekDistanceExtremaCrvCrvImp::GetOperatorId() { return VekIdOf<"VekDistanceExtremaCrvCrvImp">(); }

std::unique_ptr<VekDistanceExtremaEquation> VekDistanceExtremaCrvCrvImp::CreateEquation() const {
  return std::make_unique<Vek3DDistanceExtremaCrvCrvEquation>(configuration_.Get(), GetModelTolerance(), curve_[0],
                                                              curve_[1]);
}

double VekDistanceExtremaCrvCrvImp::FindNearest(int side, const VekCrvParam& place, VekCrvParam& foot) const {
  // Searches the full limits of the other curve, not the narrowed parts of the run.
  VekDistanceMinPtCrvCx2 nearest(GetFactory(), configuration_.Get(), curve_[side]->EvalPoint(place), curve_[1 - side],
                                 limits_[1 - side]);
  nearest.Run();
  foot = nearest.GetParam();
  return nearest.GetDistance();
}

// --- In the parameter plane

VekDistanceExtremaPCrvPCrvImp::VekDistanceExtremaPCrvPCrvImp(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             const VekPCurve* curve1, const VekPCurve* curve2,
                                                             const VekMathTransformation2D* secondToFirst)
    : VekDistanceExtremaCrvCrvAbstract(factory, configuration, curve1, curve2) {
  // Copied, so the caller's transformation need not outlive this object.
  if (secondToFirst) secondToFirst_ = *secondToFirst;
}

const VekString* VekDistanceExtremaPCrvPCrvImp::GetOperatorId() { return VekIdOf<"VekDistanceExtremaPCrvPCrvImp">(); }

std::unique_ptr<VekDistanceExtremaEquation> VekDistanceExtremaPCrvPCrvImp::CreateEquation() const {
  // The casts hold because the constructor takes only VekPCurve, though the base class keeps both
  // as VekCurve.
  return std::make_unique<VekDistanceExtremaPCrvPCrvEquation>(configuration_.Get(), GetModelTolerance(),
                                                              static_cast<const VekPCurve*>(curve_[0]),
                                                              static_cast<const VekPCurve*>(curve_[1]), secondToFirst_);
}

double VekDistanceExtremaPCrvPCrvImp::FindNearest(int side, const VekCrvParam& place, VekCrvParam& foot) const {
  // The functions of the equation already lie in one plane.
  struct Plane : VekDistanceExtremaPCrvPCrvEquation {
    using VekDistanceExtremaPCrvPCrvEquation::VekDistanceExtremaPCrvPCrvEquation;
    // Deriving gives access to c_, indexed by curve and then by coordinate.
    const VekMathFunctionX* Get(int curve, int k) const { return c_[curve][k]; }
  };
  const VekTolerance& model = GetModelTolerance();
  const Plane plane(configuration_.Get(), model, static_cast<const VekPCurve*>(curve_[0]),
                    static_cast<const VekPCurve*>(curve_[1]), secondToFirst_);
  const int other = 1 - side;
  // The place becomes a fixed point in the common plane, so the distance depends on the other
  // curve's parameter alone.
  const VekEquationDistancePtPCrv distance(configuration_.Get(), plane.Get(side, 0)->Eval(place.GetParam()),
                                           plane.Get(side, 1)->Eval(place.GetParam()), plane.Get(other, 0),
                                           plane.Get(other, 1), model);
  double low, high;
  limits_[other].GetExtremities(low, high);
  const VekSearchAttributes attributes(model, 2);
  VekMathSetOfPointsND minima(1);
  MinimizeFunctionX(distance, VekMathInterval(low, high), minima, &attributes.list, configuration_.Get());
  // The nearest place may be an end, where the slope need not vanish, so both limits compete with
  // the minima. With a square of 4 inside and 9 and 1 at the ends, foot becomes the end with 1.
  minima.AddPoint(&low), minima.AddPoint(&high);
  double best = HUGE_VAL;
  for (int i = 0; i < minima.GetNumberOfPoints(); ++i)
    if (const double square = distance.Eval(minima[i][0]); square < best)
      best = square, foot = curve_[other]->CreateParam(minima[i][0]);
  return std::sqrt(best);
}

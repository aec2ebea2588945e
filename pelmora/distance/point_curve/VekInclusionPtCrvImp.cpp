/*
 * Finds the places where a curve passes within a tolerance of a point in space. RunOperator first
 * tries the closed form for lines and circles, then rules out points too far from the support, and
 * otherwise cuts the range into pieces and minimizes the squared distance on each. AddSolution
 * joins neighbouring finds into one passage, which works because they arrive in order along the
 * curve. The getters read the solution under the cursor current_, so NextPoint must return true
 * before they are asked. A new point, tolerance or range takes effect with the next run.
 */
#include "pelmora/distance/VekInclusionPtCrvImp.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "MinimizeFunctionX.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekFollowEdgeCurves.h"
#include "VekGeoFactory.h"
#include "VekInclusionRecord.h"
#include "VekMathBox.h"
#include "VekMathCircle.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMeasureWay.h"
#include "VekMeetingAttributes.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSearchedPart.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "VekWinding.h"
#include "pelmora/distance/VekEquationDistancePtCrv.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

VekInclusionPtCrvImp::VekInclusionPtCrvImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathPoint& point, const VekCurve* curve, double tolerance)
    : VekInclusionPtCrv(factory), point_(point), configuration_(configuration) {
  // A null curve is let through with default limits; RunOperator reports it and leaves no
  // solutions.
  Init(curve, tolerance, curve ? curve->GetLimits() : VekCrvLimits());
}

VekInclusionPtCrvImp::VekInclusionPtCrvImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathPoint& point, const VekCurve* curve, double tolerance,
                                           const VekCrvLimits& limits)
    : VekInclusionPtCrv(factory), point_(point), configuration_(configuration) {
  Init(curve, tolerance, limits);
}

VekInclusionPtCrvImp::VekInclusionPtCrvImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathPoint& point, const VekEdgeCurve* edgeCurve,
                                           const VekCurve* curve, double tolerance)
    : VekInclusionPtCrv(factory), edgeCurve_(edgeCurve), point_(point), configuration_(configuration) {
  Init(curve, tolerance, curve ? curve->GetLimits() : VekCrvLimits());
}

VekInclusionPtCrvImp::~VekInclusionPtCrvImp() = default;

void VekInclusionPtCrvImp::Init(const VekCurve* curve, double tolerance, const VekCrvLimits& limits) {
  curve_ = curve;
  VekInclusionPtCrvImp::SetLimits(limits);
  lengthEpsilon_ = GetModelTolerance().Epsg();
  addsEpsilon_ = GetOzmLevel(configuration_.Get(), "Ozm_Versionning_InclusionAndConfusion_AddEpsToTol") >=
                 VekOzmVersionLevel_InclusionAndConfusion_AddEpsToTol;
  // Has to come last, since SetTolerance reads lengthEpsilon_ and addsEpsilon_.
  SetTolerance(tolerance);
}

// --- Options and results

void VekInclusionPtCrvImp::SetTolerance(double tolerance) {
  // The value as given is kept for WriteInput. Were the widened one recorded, a replay would add
  // the epsilon a second time.
  givenTolerance_ = tolerance;
  workingTolerance_ = tolerance + (addsEpsilon_ ? lengthEpsilon_ : 0);
}

void VekInclusionPtCrvImp::SetLimits(const VekCrvLimits& limits) {
  // Emptiness is remembered by itself, because low_ and high_ alone would not tell the run that
  // there is nothing to search.
  hasNoRange_ = limits.IsEmpty();
  limits.GetExtremities(low_, high_);
  // Limits given as 5 to 2 become 2 to 5. The std::clamp calls in RunAnalytic need low not above
  // high.
  if (high_ < low_) std::swap(low_, high_);
}

void VekInclusionPtCrvImp::SetPoint(const VekMathPoint& point) {
  // The solutions belong to the old point, so they go together with the cursor; the operator must
  // run again.
  solutions_.clear();
  current_ = -1;
  point_ = point;
}

bool VekInclusionPtCrvImp::NextPoint() {
  // At the end the cursor stays on the last solution, so the getters still answer for it.
  if (current_ + 1 >= GetNumberOfPoints()) return false;
  ++current_;
  return true;
}

const VekInclusionPtCrvImp::Solution* VekInclusionPtCrvImp::GetCurrent() const {
  // Solutions are handed out from the back: of three, cursor 0 reads index 2 and cursor 2 reads
  // index 0. The pointer holds only until solutions_ changes.
  if (current_ >= 0 && current_ < static_cast<int>(solutions_.size()))
    return &solutions_[solutions_.size() - 1 - static_cast<size_t>(current_)];
  return nullptr;
}

VekCrvParam VekInclusionPtCrvImp::GetParam() {
  if (const Solution* solution = GetCurrent()) return solution->param;
  VekOzmnull();
  return VekCrvParam();
}

double VekInclusionPtCrvImp::GetDistance() {
  // Ask only while a solution is current: the fallback 0 is also the distance of a point that lies
  // on the curve.
  if (const Solution* solution = GetCurrent()) return solution->distance;
  VekOzmnull();
  return 0;
}

VekPointOnCurve* VekInclusionPtCrvImp::GetPointOnCurve() {
  const Solution* solution = GetCurrent();
  // The factory is tested as well, since the point is created through it.
  if (solution && GetFactory())
    return GetFactory()->CreatePointOnCurve(solution->param, const_cast<VekCurve*>(curve_.Get()));
  VekOzmnull();
  return nullptr;
}

VekPointOnEdgeCurve* VekInclusionPtCrvImp::GetPointOnEdgeCurve() {
  if (const Solution* solution = GetCurrent())
    return VekInclusionRange{edgeCurve_, curve_, low_, high_}.CreatePointOnEdgeCurve(GetFactory(), solution->param);
  VekOzmnull();
  return nullptr;
}

VekPointPositionOnCurve VekInclusionPtCrvImp::GetPositionOnCurve() {
  // The position is judged against low_ and high_ as they stand, which after a run may be the
  // narrower searched part.
  const Solution* solution = GetCurrent();
  return solution ? VekInclusionRange{edgeCurve_, curve_, low_, high_}.GetPosition(solution->param, lengthEpsilon_)
                  : VekPointPositionOnCurveUnset;
}

// --- The run

int VekInclusionPtCrvImp::RunOperator() {
  solutions_.clear();
  BeginningPoint();
  // The return value is 0 with or without solutions; the outcome is in solutions_ alone.
  if (VekReportIf(!VekIsGiven(curve_))) return 0;
  // Stands before the arithmetic, as a NaN makes a test such as distance <= workingTolerance_
  // false and would pass for a curve that is merely too far.
  VekRequireFinite(*this, "VekPoint", point_, low_, high_, workingTolerance_);
  // The order matters: an empty range must stop the run before RunAnalytic uses the ends, and the
  // support is worth a test only if no closed form settled the matter.
  if (hasNoRange_ || RunAnalytic() || IsSurelyOut()) return 0;
  // Replaces the limits of the operator itself, so the pieces, the positions and an input written
  // after the run all refer to the searched part.
  VekGetSearchedPart(*curve_, VekCrvLimits(low_, high_)).GetExtremities(low_, high_);
  std::vector<Piece> pieces;
  GetPieces(pieces);
  for (const Piece& piece : pieces) SearchPiece(piece);
  return 0;
}

bool VekInclusionPtCrvImp::RunAnalytic() {
  // False sends the run on to the numeric search; true ends it, even if no solution was near
  // enough.
  if (!curve_->HasMathCurve()) return false;
  const std::unique_ptr<VekMathCurve> form(curve_->CreateMathCurve());
  if (VekReportIf(!form)) return false;
  const double low = low_.GetParam(), high = high_.GetParam();
  const auto add = [&](double t) {
    // The distance is measured at the place itself, so a foot moved to an end of the range has to
    // pass the tolerance from there.
    const double distance = point_.DistanceTo(form->EvalPoint(t));
    if (distance <= workingTolerance_) AddSolution(curve_->CreateParam(t), distance);
  };
  if (const auto* line = dynamic_cast<const VekMathLine*>(form.get())) {
    double t;
    line->Project(point_, t);
    // With a range of 0 to 10 a foot at 12 becomes 10. One place is enough, because the distance
    // to a line only grows away from the foot.
    add(std::clamp(t, low, high));  // the nearest point of the segment
  } else if (const auto* circle = dynamic_cast<const VekMathCircle*>(form.get())) {
    double foot;
    if (!circle->Project(point_, foot)) {  // on the axis: all points are equally near
      // One place stands for the whole arc here.
      add(low);
      return true;
    }
    const double period = circle->GetPeriod(), same = GetModelTolerance().Epsg();
    // Moves the foot by whole periods to the first value not below low, less the epsilon. With low
    // 7, period 6.28 and foot 0.5 the quotient 1.03 rounds up to 2 and the foot becomes 13.06.
    foot += period * std::ceil((low - same - foot) / period);
    // An end is a place of its own when the arc comes nearer towards it. So a closed arc shows its seam at both ends.
    const auto turn = [&](double t) { return std::remainder(t - foot, period); };
    const bool seesSeam = GetOzmLevel(configuration_.Get(), "") >= VekOzmVersionLevel_InclPtCrv_ClosureTreatment;
    // A positive turn means that the nearest foot lies before the arc: the distance grows from low
    // onwards, so low is a minimum of its own.
    if (turn(low) > 0) add(low);
    // The clamp takes back a foot that lies outside by no more than the epsilon.
    if (foot <= high + same) add(std::clamp(foot, low, high));
    // On an arc from 0 to 90 degrees with the foot at 120 the turn is -30, so the end is the
    // nearest place. On a full circle with the foot at the seam this adds 360 besides 0; below the
    // closure level it is added only if nothing was found before.
    if (turn(high) < same && (seesSeam || solutions_.empty())) add(high);
  }
  return true;
}

// Returns whether the point is too far from the plane or cylinder that holds the curve.
bool VekInclusionPtCrvImp::IsSurelyOut() const {
  // False means only that the support cannot decide and the search has to go on.
  if (!curve_->IsATypeOf(VekPCurve::kType)) return false;
  const VekSurface* support = static_cast<const VekPCurve*>(curve_.Get())->GetSurface()->GetBasicSurface();
  if (!support) return false;
  if (support->IsATypeOf(VekPlane::kType)) {
    VekMathPlane plane;
    static_cast<const VekPlane*>(support)->GetPlane(plane);
    // The plane has no bounds, so its distance is never more than that of the curve within it.
    return plane.DistanceTo(point_) > workingTolerance_;
  }
  if (support->IsATypeOf(VekCylinder::kType)) {
    VekMathAxis axis;
    static_cast<const VekCylinder*>(support)->GetAxis(axis);
    VekMathVector first, second, third;
    axis.GetDirections(first, second, third);
    const double radius = static_cast<const VekCylinder*>(support)->GetRadius();
    // The distance to the endless cylinder. With radius 5 a point 7 from the axis is 2 away, and a
    // point on the axis 5, hence the absolute value.
    return std::fabs(VekMathLine(axis.GetOrigin(), third).DistanceTo(point_) - radius) > workingTolerance_;
  }
  return false;
}

// The arcs between the limits that come near the point. An arc in the parameter plane of a support may bend sharply
// where it enters another patch: from a level on it is cut there.
void VekInclusionPtCrvImp::GetPieces(std::vector<Piece>& pieces) const {
  VekCrvLimits limits(low_, high_);
  // Must come before the extremities are taken: first, last and the local ends follow from the
  // narrowed limits.
  if (const auto winding = VekWinding::Find(*curve_, limits)) limits = winding->GetTurnsAt(point_);
  double lowLocal, highLocal;
  int first, last;
  limits.GetLocalExtremities(lowLocal, highLocal, first, last);
  const auto add = [&](int arc) {
    const VekCrvLimits span = curve_->GetArcLimits(arc);
    // An empty arc at either end is kept, as its ends come from the limits and not only from its
    // span.
    if (span.IsEmpty() && arc != first && arc != last) return true;
    double low = arc == first ? lowLocal : span.GetLow().GetLocalParam();
    const double high = arc == last ? highLocal : span.GetHigh().GetLocalParam();
    // Far beyond its definition a curve may be so large that the rest would be lost in rounding, so that part is a
    // piece of its own.
    if (!span.IsEmpty())
      for (const double end : {span.GetLow().GetLocalParam(), span.GetHigh().GetLocalParam()})
        if (end > low && end < high) pieces.push_back({arc, std::exchange(low, end), end});
    // What is left after the cuts. A range from -5 to 3 on an arc defined from 0 to 1 gives -5 to
    // 0, 0 to 1 and here 1 to 3.
    pieces.push_back({arc, low, high});
    return true;
  };
  // An edge may be a small part of a line across thousands of patches.
  constexpr double kSmall = 0.1;  // of its arc
  const VekCrvLimits whole = curve_->GetArcLimits(first);
  // For such a part the box of the part itself is tested, since the box of its whole arc would say
  // little about it.
  const bool isSmallPart = first == last && VekFollowEdgeCurves(curve_)->IsATypeOf(VekPCurve::kType) &&
                           highLocal - lowLocal < kSmall * (whole.GetHigh() - whole.GetLow());
  if (curve_->GetMaxLimits().IsContaining(limits)) {
    // Squared, because it is compared with squared distances.
    const double reach = workingTolerance_ * workingTolerance_;
    if (isSmallPart) {
      const VekMathBox box = curve_->GetBoundingBox(limits);
      if (box.SquareDistanceTo(point_) <= reach) add(first);
    } else {
      curve_->VisitArcsNear(point_, first, last, reach, add);
    }
    // AddSolution compares with the last solution only, so the pieces must follow the curve
    // whatever order the arcs were visited in.
    std::sort(pieces.begin(), pieces.end(), [](const Piece& a, const Piece& b) { return a.arc < b.arc; });
  } else {  // boxes end with the curve: beyond its definition the end arcs go on
    for (int arc = first; arc <= last; ++arc) add(arc);
  }
  if (GetOzmLevel(configuration_.Get(), "") < VekOzmVersionLevel_InclusionPtCrv_PLineArcs) return;
  const VekCurve* curve = VekFollowEdgeCurves(curve_);
  if (!curve->IsATypeOf(VekPCurve::kType)) return;
  // Each piece keeps to its side of the edge: there the slopes are its own.
  const double same = GetModelTolerance().Resolution(), aside = GetModelTolerance().MinLength();
  std::vector<double> crossings;
  std::vector<Piece> cut;
  for (const Piece& piece : pieces) {
    // The pieces hold values local to their arc, while the crossings are sought in those of the
    // whole curve. If local 0 is 3 on the curve, the shift is 3 and a crossing at 3.4 lies at 0.4
    // in the piece.
    const double shift = curve->CreateParam(piece.low, piece.arc).GetParam() - piece.low;
    crossings.clear();
    static_cast<const VekPCurve*>(curve)->FindPatchCrossings(piece.low + shift, piece.high + shift, crossings);
    double from = piece.low;
    for (const double t : crossings) {
      const double at = t - shift;
      // A crossing at an end of the piece would cut off a part without length.
      if (at - from <= same || piece.high - at <= same) continue;
      cut.push_back({piece.arc, from, at - aside});
      from = at + aside;
    }
    cut.push_back({piece.arc, from, piece.high});
  }
  pieces.swap(cut);
}

void VekInclusionPtCrvImp::SearchPiece(const Piece& piece) {
  CheckInterrupt();
  const VekMathFunctionX *x, *y, *z;
  curve_->GetArcEquation(piece.arc, x, y, z);
  const VekTolerance& tolerance = GetModelTolerance();
  const VekEquationDistancePtCrv distance(configuration_.Get(), point_, x, y, z, tolerance);
  // The tolerance enters the search through these attributes. Nothing after it compares the
  // distance with workingTolerance_, so what the minimizer returns counts as near enough.
  const VekMeetingAttributes attributes(workingTolerance_, tolerance);
  VekMathSetOfPointsND points(1, 10);
  MinimizeFunctionX(distance, VekMathInterval(piece.low, piece.high), points, &attributes.list, configuration_.Get());
  for (int i = 0; i < points.GetNumberOfPoints(); ++i) {
    const double t = points[i][0];
    const VekCrvParam param = curve_->CreateParam(t, piece.arc);
    // A minimum exactly at the end of a piece may exist only because the piece stops there, so the
    // slope beyond the end decides.
    const bool goesOn = (t == piece.low && DescendsBeyond(param, -1)) || (t == piece.high && DescendsBeyond(param, 1));
    // The equation yields the squared distance, hence the root.
    if (!goesOn) AddSolution(param, std::sqrt(distance.Eval(t)));
  }
}

// Whether the curve, beyond the end of a piece, comes nearer to the point: then the solution belongs to the next piece.
bool VekInclusionPtCrvImp::DescendsBeyond(const VekCrvParam& end, int direction) const {
  const double t = end.GetParam() + direction * lengthEpsilon_;
  // Outside the limits of the run no next piece could take the solution over, so the end keeps it.
  if (t <= low_.GetParam() || t >= high_.GetParam()) return false;
  VekMathPoint place;
  VekMathVector along;
  curve_->Eval(curve_->CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &along);
  // The product has the sign of the change of distance along the curve. With the point at 5, the
  // place at 3 and the curve running upwards it is -2, so going forward comes nearer.
  return direction * ((place - point_) * along) < 0;
}

// Two places less than two tolerances apart along the curve are one passage: the nearer one stays.
void VekInclusionPtCrvImp::AddSolution(const VekCrvParam& param, double distance) {
  if (!solutions_.empty() && IsSamePassage(solutions_.back().param, param)) {
    // At equal distances the earlier place stays.
    if (distance < solutions_.back().distance) solutions_.back() = {param, distance};
    return;
  }
  solutions_.push_back({param, distance});
}

bool VekInclusionPtCrvImp::IsSamePassage(const VekCrvParam& a, const VekCrvParam& b) const {
  if (std::fabs(b - a) <= lengthEpsilon_) return true;
  // The speeds at both places are not enough: they may differ, and so may those between.
  const auto eval = [&](double share) {
    VekCrvParam param;
    param.SetParam(share, a, b);
    return curve_->EvalPoint(param);
  };
  // The way along the curve counts, not the straight gap: the two ends of a closed curve meet in
  // space and are still two passages. A working tolerance of 0.1 joins places with less than 0.2
  // of curve between them.
  return VekMeasureWay(4, eval, 2 * workingTolerance_) < 2 * workingTolerance_;
}

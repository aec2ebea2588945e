/*
 * Searches for a contact on the middle surface that two fillet balls share, where the first ball
 * also touches support 1 and the second also touches support 3. The constructors keep the
 * supports, sides and tools, and build an equation system of six unknowns for constant radii, or
 * eight when the radii vary along spines. RunOperator solves it from the given start, within the
 * limits or with growing supports, and ComputeResults turns the solution into surface parameters,
 * radii and section planes for the getters. If an input is missing the system stays empty, and
 * RunOperator then answers 1.
 */
#include "pelmora/blend/VekConnectSphereReconverge.h"

#include <algorithm>

#include "VekBlendTrace.h"
#include "VekConnectSphereReconvergeSystem.h"
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekMathAttrList.h"
#include "VekMathAttrTolObject.h"
#include "VekMathFunctionX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

using Op = VekConnectSphereReconverge;

constexpr int kParams = 6;  // of the supports; unknowns after them belong to the spines

// Shared by both fillet kinds: it stores the input but builds no system, because the radii can be
// read only where the concrete tool type is known.
Op::VekConnectSphereReconverge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const Support& s1,
                               const Support& s2, const Support& s3, const int (&sides)[4], VekConnectTool* tool1,
                               VekConnectTool* tool2, uchar isExhaustive)
    : VekGeoOperator(factory),
      configuration_(configuration),
      tolerance_(factory ? factory->GetToleranceObject() : VekGetDefaultTolerance()),
      supports_{s1, s2, s3},
      sides_{sides[0], sides[1], sides[2], sides[3]},
      tools_{tool1, tool2},
      isExhaustive_(isExhaustive != 0),
      domain_(kParams) {
  if (!tool1 || !tool2) VekOzmnull();
}

// One constant fillet plays both parts here. With the same radius and the same side on the middle
// support the two balls coincide, which is the case for which ComputeResults also makes the common
// plane.
Op::VekConnectSphereReconverge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, Sur s1, int side1,
                               Lim l1, Par start1, Sur s2, int side2, Lim l2, Par start2, Sur s3, int side3, Lim l3,
                               Par start3, VekConstantFilletTool* tool, uchar isExhaustive)
    : VekConnectSphereReconverge(factory, configuration, s1, side1, l1, start1, tool, s2, side2, side2, l2, start2, s3,
                                 side3, l3, start3, tool, isExhaustive) {}

Op::VekConnectSphereReconverge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, Sur s1, int side1,
                               Lim l1, Par start1, VekConstantFilletTool* tool1, Sur s2, int side2a, int side2b, Lim l2,
                               Par start2, Sur s3, int side3, Lim l3, Par start3, VekConstantFilletTool* tool2,
                               uchar isExhaustive)
    : VekConnectSphereReconverge(factory, configuration, {s1, l1, start1}, {s2, l2, start2}, {s3, l3, start3},
                                 {side1, side2a, side2b, side3}, tool1, tool2, isExhaustive) {
  // MakeConstantSystem dereferences both tools, so the test has to come first.
  if (s1 && s2 && s3 && tool1 && tool2) MakeConstantSystem();
}

Op::VekConnectSphereReconverge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, Sur s1, int side1,
                               Lim l1, Par start1, VekVariableFilletTool* tool1, Sur s2, int side2a, int side2b, Lim l2,
                               Par start2, Sur s3, int side3, Lim l3, Par start3, VekVariableFilletTool* tool2,
                               uchar isExhaustive)
    : VekConnectSphereReconverge(factory, configuration, {s1, l1, start1}, {s2, l2, start2}, {s3, l3, start3},
                                 {side1, side2a, side2b, side3}, tool1, tool2, isExhaustive) {
  // Tools with another continuity mode get no system, so a run with them ends with 1.
  const auto isPlain = [](const VekVariableFilletTool* tool) {
    return tool && tool->GetContinuityMode() == VekVariableFilletTool::Plain;
  };
  if (s1 && s2 && s3 && isPlain(tool1) && isPlain(tool2)) MakeVariableSystem();
}

Op::~VekConnectSphereReconverge() = default;

void Op::MakeConstantSystem() {
  // The cast holds because this is called from the constructor that takes constant fillets.
  for (int i = 0; i < 2; ++i) radii_[i] = static_cast<const VekConstantFilletTool*>(tools_[i])->GetRadius();
  const VekSurface* const surfaces[3] = {supports_[0].surface, supports_[1].surface, supports_[2].surface};
  // The signs carry the sides. Sides 1, 1, -1, -1 with radii 5 and 3 give 5, 5, -3, -3.
  const double distances[4] = {sides_[0] * radii_[0], sides_[1] * radii_[0], sides_[2] * radii_[1],
                               sides_[3] * radii_[1]};
  system_ = std::make_unique<VekConnectSphereReconvergeSystem>(configuration_.Get(), surfaces, distances, tolerance_);
  SetDomain();
}

void Op::MakeVariableSystem() {
  const VekMathFunctionX* radii[2];
  for (int i = 0; i < 2; ++i) {
    const auto* const tool = static_cast<const VekVariableFilletTool*>(tools_[i]);
    radii[i] = tool->GetRadiusFunction();
    // Leaving here keeps system_ empty, even if the first spine is already stored. ComputeResults
    // takes a stored spine as the mark of a varying radius, and it cannot be reached without a
    // system.
    if (VekReportMissing(tool->GetSpine()) || !radii[i]) return;
    spines_[i] = tool->GetSpine();
  }
  const VekSurface* const surfaces[3] = {supports_[0].surface, supports_[1].surface, supports_[2].surface};
  VekCurve* const spines[2] = {spines_[0], spines_[1]};
  system_ = std::make_unique<VekConnectSphereReconvergeSystem2>(configuration_.Get(), surfaces, spines, radii, sides_,
                                                                tolerance_);
  SetDomain();
}

// The limits of all unknowns, and where the search starts.
void Op::SetDomain() {
  // The number of unknowns comes from the system, so system_ must exist before this call.
  domain_ = VekMathIntervalND(system_->GetDimension());
  for (int i = 0; i < 3; ++i) {
    double low[2], high[2];
    supports_[i].limits.GetExtremities(low[0], low[1], high[0], high[1]);
    supports_[i].start.GetParams(start_[2 * i], start_[2 * i + 1]);
    // Support i owns unknowns 2i and 2i + 1. For the third support, u is unknown 4 and v is
    // unknown 5.
    for (int k = 0; k < 2; ++k) domain_.SetInterval(2 * i + k, VekMathInterval(low[k], high[k]));
  }
  for (int k = kParams; k < domain_.GetDimension(); ++k) {
    const VekCrvLimits limits = spines_[k - kParams]->GetLimits();
    domain_.SetInterval(k, VekMathInterval(limits.GetLow().GetParam(), limits.GetHigh().GetParam()));
    // The caller gives no start on the spines, so the middle serves: limits 0 and 10 start at 5.
    start_[k] = domain_.GetInterval(k).Middle();
  }
  // start_ stays as the reference for choosing among several solutions, while current_ is what the
  // solvers move.
  std::copy_n(start_, 8, current_);
}

// --- The run

int Op::RunOperator() {
  if (!system_) return 1;
  // The solvers set the status on success alone, so a result of an earlier run has to be cleared
  // here.
  status_ = kNone;
  isExtending_ ? SolveExtending() : SolveWithin();
  // This can lower kFound to kWithoutPlane. The run then returns 1, although the surface
  // parameters have been filled in.
  if (status_ != kNone) ComputeResults();
  return status_ == kFound ? 0 : 1;
}

void Op::SolveWithin() {
  VekOzmOutput& out = VekGetBlendTrace();
  out << "VekConnectSphereReconverge::RunOperator: Newton solver: ";
  // Newton works in place on current_, so the search below measures from start_ instead.
  if (system_->SolveSafeNewton(domain_, current_)) {
    out << "succeeded\n";
    status_ = kFound;
    return;
  }
  out << "failed";
  if (isExhaustive_) {
    out << "; exhaustive solver: ";
    CheckInterrupt();
    VekMathSetOfPointsND solutions(domain_.GetDimension(), 3);
    VekMathAttrList attributes;
    VekMathAttrTolObject tolerance(tolerance_);
    // The attribute must outlive the call of Solve below, which receives the list holding it.
    if (tolerance_.IsScaleNeeded()) attributes.AddAttribute(tolerance);
    system_->Solve(domain_, solutions, &attributes);
    const int count = solutions.GetNumberOfPoints();
    if (count > 0)
      out << "succeeded, " << count << " solution(s) found.";
    else
      out << "failed";
    // With no solutions the loop is skipped and the status stays kNone.
    double nearest = HUGE_VAL;
    for (int i = 0; i < count; ++i) {
      double square = 0;
      for (int k = 0; k < kParams; ++k) square += (solutions[i][k] - start_[k]) * (solutions[i][k] - start_[k]);
      // The solution nearest to the start wins. Squares 0.25 and then 0.04 keep the second, and on
      // a tie the earlier one stays. The spine unknowns do not count, since their start was just a
      // midpoint.
      if (square >= nearest) continue;
      nearest = square;
      // The spine unknowns are copied too, because ComputeResults evaluates the radius laws there.
      std::copy_n(solutions[i], domain_.GetDimension(), current_);
      status_ = kFound;
    }
  }
  out << "\n";
}

// --- Results

int Op::GetPoints(VekSurParam& on1, VekSurParam& on2, VekSurParam& on3) const {
  // The points belong to the last solution found, so they mean something only if the returned
  // status is not kNone.
  on1 = results_[0], on2 = results_[1], on3 = results_[2];
  return status_;
}

// The third plane is set only when both balls are one and the same; otherwise `common` receives
// whatever planes_ held before.
int Op::GetMathPlanes(VekMathPlane& section1, VekMathPlane& section2, VekMathPlane& common) const {
  section1 = planes_[0], section2 = planes_[1], common = planes_[2];
  return status_;
}

// The plane of two contacts and the centre between them. Opposite or coinciding contacts have none.
static bool MakePlane(const VekMathPoint& centre, const VekMathVector& toFirst, const VekMathVector& toSecond,
                      VekMathPlane& plane) {
  const VekMathVector normal = toFirst ^ toSecond;
  // The length of the cross product is both lengths times the sine of the angle, so this compares
  // the sine with the angular tolerance whatever the radius. The negated form also refuses vectors
  // of zero length and NaN.
  if (!(normal.Norm() > VekGetDefaultTolerance().AngleEpsilon() * toFirst.Norm() * toSecond.Norm())) return false;
  plane = VekMathPlane(centre, normal);
  return true;
}

void Op::ComputeResults() {
  // For varying radii, radii_ is filled here from the solved spine places. Constant radii were set
  // at construction.
  for (int i = 0; i < 2; ++i)
    if (spines_[i])
      radii_[i] =
          static_cast<const VekVariableFilletTool*>(tools_[i])->GetRadiusFunction()->Eval(current_[kParams + i]);
  VekMathPoint contacts[3];
  VekMathVector normals[3];
  for (int i = 0; i < 3; ++i) {
    const VekSurface& surface = *supports_[i].surface;
    results_[i] = surface.CreateParam(current_[2 * i], current_[2 * i + 1]);
    contacts[i] = surface.EvalPoint(results_[i]);
    surface.EvalNormal(results_[i], normals[i]);
  }
  // Follows a contact along its normal to the centre of the ball. Side entries 0 and 1 belong to
  // the first ball, 2 and 3 to the second, so the middle support uses 1 or 2 depending on the
  // ball.
  const auto getCentre = [&](int ball, int support, int side) {
    return contacts[support] + normals[support] * (sides_[side] * radii_[ball]);
  };
  const auto makePlane = [&](const VekMathPoint& a, const VekMathPoint& b, int first, int second, VekMathPlane& plane) {
    // The two contacts give the same centre only within the solver's tolerance, so their midpoint
    // is taken.
    const VekMathPoint centre = a + (b - a) / 2;
    if (!MakePlane(centre, contacts[first] - centre, contacts[second] - centre, plane)) status_ = kWithoutPlane;
  };
  // The order of the contacts sets the direction of the normal. With the centre at the origin and
  // contacts 1 and 2 at (1,0,0) and (0,1,0), the normal points to (0,0,-1).
  makePlane(getCentre(0, 0, 0), getCentre(0, 1, 1), 1, 0, planes_[0]);
  makePlane(getCentre(1, 1, 2), getCentre(1, 2, 3), 2, 1, planes_[1]);
  // One ball touches the three supports only if radius and middle side agree. Exact comparison
  // suits radii read from one and the same tool.
  if (!spines_[0] && radii_[0] == radii_[1] && sides_[1] == sides_[2])
    makePlane(getCentre(0, 0, 0), getCentre(0, 2, 3), 0, 2, planes_[2]);
}

VekConnectSphereReconverge* CreateVekConnectSphereReconverge(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1, int side1,
    const VekSurLimits& limits1, const VekSurParam& start1, const VekSurface* surface2, int side2,
    const VekSurLimits& limits2, const VekSurParam& start2, const VekSurface* surface3, int side3,
    const VekSurLimits& limits3, const VekSurParam& start3, VekConstantFilletTool* tool) {
  // The constness is cast away because the operator may grow its supports in extrapolation mode.
  // The operator is returned without having been run.
  return new VekConnectSphereReconverge(factory, configuration, const_cast<VekSurface*>(VekGivenOrNull(surface1)),
                                        side1, limits1, start1, const_cast<VekSurface*>(VekGivenOrNull(surface2)),
                                        side2, limits2, start2, const_cast<VekSurface*>(VekGivenOrNull(surface3)),
                                        side3, limits3, start3, tool, 1);
}

/*
 * Finds the places where a ball can begin to roll along two supports and hands them to the
 * marching of the base class. FindStarts searches with one contact on a border of a support,
 * FindInnerStarts away from such lines, and both use the same ball search, which GetBalls keeps
 * for one domain at a time. Where the ball may be blocked, MarchAll tries that case first and goes
 * on to the ordinary marching only when it fails. Places that pass the start tests go to the
 * starts, and those without regular normals are set aside in atPoles_.
 */
#include "VekFilletComputer.h"

#include <cmath>
#include <numeric>

#include "VekBallSearch.h"
#include "VekBorderInitTask.h"
#include "VekConnectEquation.h"
#include "VekConnectInit.h"
#include "VekConnectSupport.h"
#include "VekConstantFilletInitPlnPln.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekSoftwareConfiguration.h"
#include "VekStartTest.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoMT_MultiThreadWrapper.h"
#include "pelmora/framework/VekSwitchInteger.h"

VekFilletComputer::VekFilletComputer(const VekBlendLayout& layout, const VekBlendInput& input, double radius1,
                                     double radius2)
    : VekConnectComputer(layout, input),
      surfaces_{supports_[0].surface, supports_[1].surface},
      radii_{radius1, radius2},
      areMeetingPlanes_(VekConstantFilletInitPlnPln::IsPossible(*surfaces_[0], *surfaces_[1])) {
  for (const double radius : radii_) CheckBall(radius);
}

VekFilletComputer::~VekFilletComputer() = default;

void VekFilletComputer::MarchAll(VekMathSetOfPointsND& starts) {
  if (MayBlockBall()) {
    // Then every place on a border could be a start, and only those inside are useful.
    FindInnerStarts(domain_, starts);
    // The first one tells whether the ball is blocked.
    while (starts.GetNumberOfPoints() > 0 && GetStartTest().IsTouching(starts[0])) starts.RemovePoint(0);
    if (MarchBlocked(starts, true)) return;
    // The starts inside served only the blocked attempt: the ordinary marching begins with an
    // empty set.
    starts.Reset();
  }
  VekConnectComputer::MarchAll(starts);
}

// A ball that is as round as both supports cannot grow to its size beside the edge: it is blocked there between one
// that is a little smaller and one that is a little larger.
bool VekFilletComputer::FindBlockedStart(const std::vector<VekCrvParam>& places, double* x) const {
  // The ball is grown with the factors 0.9999 and 1.0001. A place where either fails is skipped.
  constexpr double kMore = 1e-4;
  if (!MayBlockBall()) return false;
  for (const VekCrvParam& place : places) {
    double larger[kVekUnknowns];
    if (!GrowBesideEdge(place, 1 - kMore, x) || !GrowBesideEdge(place, 1 + kMore, larger)) continue;
    // On a closed direction of length 6, the values 0.1 and 5.9 lie on both sides of the seam.
    // Their mean of 3 would be far from both, so x keeps the value of the smaller ball.
    for (int k = 0; k < dimension_; ++k)  // a seam may run between both
      if (std::fabs(larger[k] - x[k]) < 0.5 * domain_.GetInterval(k).Length()) x[k] = std::midpoint(x[k], larger[k]);
    // The set is needed only for the call. A false answer leaves x with what the last attempts
    // wrote.
    if (VekMathSetOfPointsND starts(dimension_); CreateBlockedEquation(x, starts, false)) return true;
  }
  return false;
}

bool VekFilletComputer::ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x,
                                   double& param, bool& isUnmoved) {
  const auto* const curve = dynamic_cast<const VekPCurve*>(on);
  if (!curve || support < 0 || support > 1 || curve->GetSurface() != surfaces_[support]) return false;
  SetupRun();
  VekMathSetOfPointsND starts(dimension_);
  // The assignment sets the output and is the answer as well.
  if (MayBlockBall() && CreateBlockedEquation(x, starts, false)) return isUnmoved = true;  // it cannot go there
  return VekConnectComputer::ReportInit(on, limits, support, x, param, isUnmoved) || IsAlmostBlocked(x);
}

// --- Starts

VekBallSearch& VekFilletComputer::GetBalls(const VekMathIntervalND& domain) const {
  // A search for another domain replaces the kept one, so a reference from an earlier call must
  // not be used after that.
  if (!balls_ || !balls_->IsFor(domain))
    balls_ = std::make_unique<VekBallSearch>(sides_[0], sides_[1], radii_[0], radii_[1], domain);
  return *balls_;
}

void VekFilletComputer::FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  if (areMeetingPlanes_) return;
  VekKnownTracks known;
  // The search is told about the tracks that have been marched already.
  for (const VekBlendTrack& track : tracks_) known.Add(*track.points);
  VekMathSetOfPointsND beside(4);
  GetBalls(domain).Run(places, known, &beside);
  places.AddSet(beside, 0);
}

// Tries three ways in turn: direct computation, search in tasks, and search border by border here.
// The first two end the method when they succeed, even if the tests then reject every place.
void VekFilletComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  struct Border {
    int k;
    bool isHigh;
  };
  constexpr Border kBorders[4] = {{0, false}, {1, true}, {1, false}, {0, true}};
  // Coordinates 0 and 1 of the domain belong to the first support, 2 and 3 to the second; each box
  // takes both low ends before both high ends.
  const VekSurLimits limits[2] = {
      {domain.GetMin(0), domain.GetMin(1), domain.GetMax(0), domain.GetMax(1), surfaces_[0]->GetParamReference()},
      {domain.GetMin(2), domain.GetMin(3), domain.GetMax(2), domain.GetMax(3), surfaces_[1]->GetParamReference()}};
  const auto keep = [&](const double* x) { KeepStart(kBySystems, x), starts.AddPoint(x); };
  const auto keepGood = [&](const double* x) {
    const bool isGood = IsGoodStart(x);
    // A place that fails the start test is dropped if its normals are regular, and set aside if
    // they are not. On the common edge it is dropped in either case.
    if ((!isGood && GetStartTest().HasRegularNormals(x)) || IsOnCommonEdge(x)) return;
    if (isGood)
      keep(x);
    else
      atPoles_.AddPoint(x);
  };
  VekMathSetOfPointsND known(dimension_);
  if (ComputeDirectInit(limits, known)) {
    for (int k = 0; k < known.GetNumberOfPoints(); ++k)
      if (IsGoodStart(known[k])) keep(known[k]);
    return;
  }
  const auto mayHoldStart = [&](int support, int k, bool isHigh) {
    return GetBalls(domain).MayStandOnBorder(support, k, isHigh);
  };
  // Threads pay only where a search takes long: below this level only developers can switch them on.
  constexpr int kLevelOfThreads = 32000;
  static const bool areWanted = VekSwitchInteger("FilletInit_MT") == 1;
  static const bool isOneThread = VekSwitchInteger("FilletInit_OneThread") == 1;
  const int level = GetOzmLevel(configuration_, "VekConstantFillet::ComputeInitSystem");
  const bool inThreads = areWanted || level >= kLevelOfThreads;
  // From kLevelOfThreads on, or when the switch asks for threads, this way is left out and the
  // threads below do the search.
  if (!inThreads && level >= VekOzmVersionLevel_ConstantFillet_MProcInitFinder &&
      ComputeInitInTasks(limits, mayHoldStart, known)) {
    for (int k = 0; k < known.GetNumberOfPoints(); ++k) keepGood(known[k]);
    return;
  }
  VekGeoMT_MultiThreadWrapper runner(VekGeoMT_MultiThreadUsage::ConstantFilletInit, isOneThread ? 1 : 8, 8);
  for (int free = 0; free < 2; ++free)
    for (const auto& [k, isHigh] : kBorders) {
      // The contact on the border belongs to support 1 - free. A border on which the ball search
      // rules out a contact costs no task.
      if (!mayHoldStart(1 - free, k, isHigh)) continue;
      VekSurParam from, to;
      // The flags become ends of the limits: the high border of u runs from (1, 0) to (1, 1), the
      // low border of v from (0, 0) to (1, 0).
      from.SetParam(k == 0 && isHigh, k == 1 && isHigh, limits[1 - free]);
      to.SetParam(k == 1 || isHigh, k == 0 || isHigh, limits[1 - free]);
      runner.AddTask(new VekBorderInitTask(CreateBorderInit(free, limits[free]), surfaces_, free, from, to));
    }
  if (inThreads) runner.Run();
  // The starts and atPoles_ are filled only in this loop, after the threads have run, so the tasks
  // need not share them. Without threads each task does its work here, just before it is read.
  for (runner.BeginningTask(); runner.NextTask();) {
    auto& task = static_cast<VekBorderInitTask&>(*runner.GetTask());
    if (!inThreads) task.DoWork();
    for (int k = 0; k < task.GetNumberOfInits(); ++k) {
      double x[kVekUnknowns];
      task.GetContacts(k, x);
      keepGood(x);
    }
  }
}

bool VekFilletComputer::IsGoodStart(const double* x) const {
  return VekConnectComputer::IsGoodStart(x) && GetStartTest().HasDirection(x);
}

// A ball that stands on the edge between the supports belongs to another blend.
bool VekFilletComputer::IsOnCommonEdge(const double* x) const {
  // Without a common edge, or below this level, no start is rejected.
  if (!commonEdge_ || GetOzmLevel(configuration_, "VekFilletComputer::CreateInitPoints") <
                          VekOzmVersionLevel_FilletComputer_RejectSysInitOnCC)
    return false;
  const Contacts contacts = GetContacts(x);
  VekCrvParam there;
  // One contact on the edge is enough.
  return commonEdge_->InvertPoint(contacts[0], there) || commonEdge_->InvertPoint(contacts[1], there);
}

/*
 * Finds and marches balls of one radius that touch two curves, with five unknowns x = (t1, t2,
 * centre). Starts come from small systems in two unknowns: FindBallsAt holds one contact fixed and
 * searches the other, while FindInnerStarts looks for places where a contact turns back. Their
 * roots are completed by a centre to make up x. ReportInit moves a given ball by the same
 * FindBallsAt, and calls SetupRun before it, because FindBallsAt reads the domain, the sides and
 * system_.
 */
#include "VekConstantFilletCrvCrvComputer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekArcInterpol.h"
#include "VekConnectSupport.h"
#include "VekConstantFilletCrvCrvEquation.h"
#include "VekConstantFilletCrvCrvInitSystem.h"
#include "VekConstantFilletCrvCrvTurnSystem.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathInterval2D.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConstantFilletTool.h"

VekConstantFilletCrvCrvComputer::VekConstantFilletCrvCrvComputer(const VekBlendInput& input)
    : VekConnectComputer(VekArcInterpol::kCrvCrv, input),
      edges_(input.edges),
      radius_(static_cast<const VekConstantFilletTool*>(input.tool)->GetRadius()) {
  CheckBall(radius_);
}

std::unique_ptr<VekConnectEquation> VekConstantFilletCrvCrvComputer::CreateEquation(double part) const {
  return std::make_unique<VekConstantFilletCrvCrvEquation>(
      configuration_, tolerance_, VekBallOnCurves{{sides_[0], sides_[1]}, part * radius_}, edges_);
}

// The centre stays within the radius of both curves.
void VekConstantFilletCrvCrvComputer::SetupDomain() {
  // Runs first, so that it cannot replace the bounds set below for the centre, the unknowns 2 to
  // 4.
  VekConnectComputer::SetupDomain();
  VekMathBox box;
  for (int i = 0; i < 2; ++i) {
    const VekCurve& curve = *supports_[i].curve;
    const VekMathBox own =
        curve.GetBoundingBox(supports_[i].marked ? curve.GetMaxLimits() : supports_[i].GetCrvLimits());
    box.AddInside(own);
  }
  box.Inflate(2 * radius_);
  double bounds[6];
  box.GetLimits(bounds);
  for (int k = 0; k < 3; ++k)
    for (VekMathIntervalND* domain : {&domain_, &extendedDomain_})
      domain->SetMin(2 + k, bounds[2 * k]), domain->SetMax(2 + k, bounds[2 * k + 1]);
}

VekMathSetOfPointsND VekConstantFilletCrvCrvComputer::FindBallsAt(int fixed, double t) const {
  VekConstantFilletCrvCrvInitSystem system(configuration_, sides_[fixed], t, sides_[1 - fixed], radius_, tolerance_);
  VekMathSetOfPointsND roots(2), balls(dimension_);
  // The centre circles the fixed contact once: with radius 2, its way goes from 0 to 12.57. A root
  // holds this way first, then the parameter on the other curve.
  system.Solve(VekMathInterval2D(VekMathInterval(0, Vek2PI * radius_), domain_.GetInterval(1 - fixed)), roots);
  for (int k = 0; k < roots.GetNumberOfPoints(); ++k) {
    double x[5];
    x[fixed] = t, x[1 - fixed] = roots[k][1];
    system.EvalCentre(roots[k][0]).GetCoord(x + 2);
    if (!system_->IsSingularPoint(x)) balls.AddPoint(x);
  }
  return balls;
}

void VekConstantFilletCrvCrvComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  for (int fixed = 0; fixed < 2; ++fixed)
    for (const double t : {domain.GetMin(fixed), domain.GetMax(fixed), domain.GetInterval(fixed).Middle()}) {
      const VekMathSetOfPointsND balls = FindBallsAt(fixed, t);
      for (int k = 0; k < balls.GetNumberOfPoints(); ++k)
        if (IsGoodStart(balls[k])) starts.AddPoint(balls[k]), KeepStart(kBySystems, balls[k]);
    }
}

// On a loop both contacts turn back. Only loops whose balls all contain a piece of an edge may have no such place.
void VekConstantFilletCrvCrvComputer::FindInnerStarts(const VekMathIntervalND& domain,
                                                      VekMathSetOfPointsND& places) const {
  constexpr int kMaxTurns = 10000;
  // On long curves short blends would lie between the samples of one search: each part gets its own.
  bool isWhole = true;
  // The first box is accepted as it stands, since std::exchange returns the old true and
  // NarrowToReach is skipped; later boxes go through NarrowToReach.
  const auto narrow = [&](VekMathIntervalND& part) { return std::exchange(isWhole, false) || NarrowToReach(part); };
  for (const VekMathIntervalND& part : CutForSamples(domain, narrow))
    for (int turning = 0; turning < 2; ++turning) {
      VekConstantFilletCrvCrvTurnSystem system(configuration_, sides_[turning], sides_[1 - turning], radius_,
                                               tolerance_);
      system.SetMaxNumberOfRoots(kMaxTurns);
      VekMathSetOfPointsND roots(2);
      system.Solve(VekMathInterval2D(part.GetInterval(turning), part.GetInterval(1 - turning)), roots);
      for (int k = 0; k < roots.GetNumberOfPoints(); ++k) {
        double x[5];
        x[turning] = roots[k][0], x[1 - turning] = roots[k][1];
        system.EvalCentre(roots[k][0], roots[k][1]).GetCoord(x + 2);
        // Taken as they come: unlike FindStarts, this applies neither IsGoodStart nor the test for
        // singular points.
        places.AddPoint(x);
      }
    }
}

// Cuts off the ends of both curves that no ball reaches from the other one. False where nothing is left.
bool VekConstantFilletCrvCrvComputer::NarrowToReach(VekMathIntervalND& part) const {
  constexpr double kLargestCut = 0.25, kLeastCut = 0.05;  // of what is left
  const auto measure = [&](int i, double low, double high) {
    const VekCurve& curve = *sides_[i].GetCurve();
    const double scale = sides_[i].GetParamScale();
    const VekMathBox box =
        curve.GetBoundingBox(VekCrvLimits(curve.CreateParam(low / scale), curve.CreateParam(high / scale)));
    return box;
  };
  // Contacts of one ball are at most a diameter apart: with radius 3, pieces whose boxes are
  // clearly more than 6 apart share no ball.
  const double reach = 2 * radius_ + tolerance_.Resolution();
  VekMathBox boxes[2];
  for (int i = 0; i < 2; ++i) boxes[i] = measure(i, part.GetMin(i), part.GetMax(i));
  if (!boxes[0].IsIntersecting(boxes[1], reach)) return false;
  // Tries shares of 0.25, 0.125 and 0.0625; the next half, 0.03125, ends the loop. A share is
  // tried again after a cut, because the smaller box of one curve may free an end of the other.
  for (double share = kLargestCut; share > kLeastCut;) {
    bool isNarrower = false;
    for (int i = 0; i < 2; ++i)
      for (const bool atEnd : {false, true}) {
        const double low = part.GetMin(i), high = part.GetMax(i), cut = std::lerp(low, high, atEnd ? 1 - share : share);
        // Measures only the piece to be cut off: of an interval from 0 to 8, share 0.25 first
        // tests 0 to 2. If its box is within reach of the other curve's box, this end stays.
        if (measure(i, atEnd ? cut : low, atEnd ? high : cut).IsIntersecting(boxes[1 - i], reach)) continue;
        part.SetInterval(i, atEnd ? VekMathInterval(low, cut) : VekMathInterval(cut, high));
        boxes[i] = measure(i, part.GetMin(i), part.GetMax(i));
        if (!boxes[i].IsIntersecting(boxes[1 - i], reach)) return false;
        isNarrower = true;
      }
    if (!isNarrower) share /= 2;
  }
  return true;
}

bool VekConstantFilletCrvCrvComputer::ReportInit(const VekCurve*, const VekCrvLimits&, int support, double* x, double&,
                                                 bool& isUnmoved) {
  SetupRun();
  const auto& equation = static_cast<const VekConstantFilletCrvCrvEquation&>(*system_);
  // A copy, since x takes the best ball so far while later ones are still measured against the
  // given one. Where no ball is found, x stays as it was.
  std::vector<double> given(x, x + dimension_);
  sides_.ToSides(given.data());
  const double resolution = factory_->GetResolution();
  double nearest = -1, nearestCentre = 0;
  for (const int moved : {0, 1}) {
    if (support == 1 - moved) continue;
    const VekMathVector from = sides_[moved].EvalPoint(&given[size_t(moved)]);
    const VekMathSetOfPointsND balls = FindBallsAt(1 - moved, given[size_t(1 - moved)]);
    for (int k = 0; k < balls.GetNumberOfPoints(); ++k) {
      const double distance = (sides_[moved].EvalPoint(balls[k] + moved) - from).Norm();
      const double centre = (VekMathVector(balls[k] + 2) - VekMathVector(&given[2])).Norm();
      // Two balls often touch at one place: then the centre shows which one is meant.
      if (!equation.CheckReportedInit(moved, balls[k]) ||
          (nearest >= 0 && distance > nearest - resolution &&
           (distance > nearest + resolution || centre >= nearestCentre)))
        continue;
      // Reached by the first valid ball, by one whose contact moves clearly less, or by one about
      // as near whose centre is closer to the given one: with resolution 0.001, moves of 0.5 and
      // 0.5004 count as equal.
      nearest = distance, nearestCentre = centre;
      std::copy_n(balls[k], dimension_, x);
      sides_.ToSupports(x);
    }
  }
  // Looks at the contact alone: the centre may lie elsewhere even when this is true.
  isUnmoved = nearest >= 0 && nearest < resolution;
  return nearest >= 0;
}

// Where marches begin between two smooth surfaces, for kinds that describe their sections. And single sections: at a
// given place, or through one.

#include <algorithm>
#include <cmath>

#include "VekBlendStartSystem.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekEdgeCurve.h"
#include "VekSectionPlane.h"
#include "VekSectionSearch.h"
#include "VekStartTest.h"
#include "VekTolerance.h"
#include "VekTrackCutter.h"

// Finds sections of a blend between two supports: starts for marches across the whole domain, and
// single sections near a given guess or through a given place. MarchSections answers each place
// that the search in VisitSections reports by marching from it, so `tracks_` grows while the
// search still runs, and the search is told of the new tracks. The functions for a given place
// rest on its signed distance from a section's plane: MoveIntoPlane shifts one section until that
// vanishes, while FindSectionsThrough looks for zeros along `tracks_`, which must be filled
// before.
int VekConnectComputer::GetPatience() const { return VekSectionSearch::kUsualPatience; }

// As `VekSectionSolver` does. Also returns false when the kind does not describe its sections well enough.
bool VekConnectComputer::VisitSections(const VekMathIntervalND& domain, const VekSectionSolver::Use& use) const {
  const VekSectionTest mayHold = TellSections();
  if (!mayHold) return false;
  const VekSectionKind kind = {mayHold, GetReach(), GetPatience(), [this](double* x) { CompleteFrom(4, x); },
                               [this](double* x) { return TurnRound(x); }};
  return VekSectionSolver(configuration_, *system_, sides_, kind, tolerance_).Visit(domain, use);
}

// A contact that should stand still follows the unevenness of the other support, and no march gets on. So the march
// holds this contact.
void VekConnectComputer::StartAtRest(const double* x) {
  constexpr double kLeastMove = 0.01, kStep = 0.05;  // of the other contact; of the reach
  double tangent[kVekUnknowns], ways[2];
  if (system_->EvalTangent(x, tangent) != VekMathOK) return;
  for (int i = 0; i < 2; ++i) {
    const VekBlendContact contact = sides_[i].Eval(x + 2 * i, false);
    ways[i] = contact.GetWay(tangent + 2 * i).Norm();
  }
  const int moving = ways[1] > ways[0];
  // Negated, so that a way that is not a number returns as well. Two contacts at rest return too,
  // since 0 < 0 fails.
  if (!(ways[1 - moving] < kLeastMove * ways[moving])) return;
  double next[kVekUnknowns];
  std::copy_n(x, dimension_, next);
  // Only the two parameters of the moving contact change, so the held one is the same in both
  // points. With a reach of 10 and a way of 2, the tangent is scaled by 0.05 * 10 / 2 = 0.25,
  // which moves the contact by about 0.5.
  for (int k = 2 * moving; k < 2 * moving + 2; ++k) next[k] += tangent[k] * (kStep * GetReach() / ways[moving]);
  VekBlendTrack track;
  track.rest = moving == 1 ? VekBlendFirstRests : VekBlendSecondRests;
  track.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
  track.points->AddPointWithVector(x, tangent), track.points->AddPointWithVector(next, tangent);
  if (!SetRestEquation(track)) return;
  tracks_.push_back(std::move(track));
  MarchAtRest(tracks_.size() - 1);
  // Still only the two points from above: the march got nowhere, and the track would be a mere
  // guess.
  if (tracks_.back().points->GetNumberOfPoints() == 2) tracks_.pop_back();
}

// Returns false when the kind, or a support, needs another search.
bool VekConnectComputer::MarchSections(VekMathSetOfPointsND& starts) {
  int triesAtRest = 3;  // they take long
  const KeptTable table(*this);
  return VisitSections(domain_, [&](const double* x, VekSectionSearch& search) {
    if (!domain_.ContainsPoint(x, tolerance_.Epsg())) {
      lostPlaces_.AddPoint(x);
      return false;
    }
    bool isKnown = false;
    // Tracks from earlier places must be in the table first, or their sections would be marched
    // again.
    table->Complete(tracks_);
    table->VisitHolding(x, [&](size_t i) { isKnown = isKnown || table->Holds(i, domain_, *tracks_[i].points, x); });
    if (isKnown) return true;
    const VekStartTest test = GetStartTest();
    KeepAtPole(x);
    if (!IsGoodStart(x) || !test.HasDirection(x) || test.IsTouching(x)) return false;
    VekMathSetOfPointsND left(dimension_);
    left.AddPoint(x);
    while (left.GetNumberOfPoints() > 0) {
      size_t known = tracks_.size();
      // A copy, because CrossSeams fills `left` with the next round's starts while this round's
      // are still in use.
      const VekMathSetOfPointsND now = left;
      left.Reset();
      March(now);
      if (tracks_.size() == known) {
        lostPlaces_.AddSet(now, 0);
        if (triesAtRest-- > 0) StartAtRest(now[0]);
      }
      known = RemoveRepeats(known);
      // Compared again, since StartAtRest may have added a track and RemoveRepeats may have taken
      // some away. Without a new track there are no more seams to cross.
      if (tracks_.size() == known) break;
      for (int k = 0; k < now.GetNumberOfPoints(); ++k) KeepStart(kBySystems, now[k]), starts.AddPoint(now[k]);
      for (size_t i = known; i < tracks_.size(); ++i) {
        search.AddKnown(*tracks_[i].points);
        CrossSeams(tracks_[i], left);
      }
    }
    return true;
  });
}

// --- Single sections

bool VekConnectComputer::FindSection(int held, bool isOnSpine, double* x, double* way) {
  // Takes `x` in the order of the supports; `x` and `way` are in that order again when it returns
  // true.
  SetupRun();
  sides_.ToSides(x);
  CompleteFrom(isOnSpine ? sides_.GetNumberOfParams() : sides_.GetParam(GetNumberOfSupports()), x);
  WidenDomains(x);
  // A failed correction is no obstacle if `x` solves the system anyway.
  if (!VekBlendStartSystem(configuration_, *system_, held, x[held], tolerance_).Reconverge(extendedDomain_, x) &&
      !IsSolution(x))
    return false;
  if (system_->EvalTangent(x, way) != VekMathOK) return false;
  sides_.ToSupports(x), sides_.ToSupports(way);
  return true;
}

double VekConnectComputer::MeasureFromSection(const double* x, const VekMathVector& place) const {
  VekBlendContact contacts[2];
  for (int i = 0; i < 2; ++i) sides_[i].Eval(x + 2 * i, false, contacts[i]);
  const VekSectionPlane plane(contacts[0], contacts[1]);
  const double sine = plane.normal.Norm();
  return sine > 0 ? plane.Measure(place) / sine : 0;
}

// A Newton iteration along the blend, with the slope of the distance taken from a tiny step.
bool VekConnectComputer::MoveIntoPlane(const VekMathVector& place, double* x) {
  constexpr int kSteps = 50;
  constexpr double kLongest = 0.25;  // step, in reaches: beyond that the plane turns too far
  SetupRun();
  sides_.ToSides(x);
  double lengths[kVekUnknowns], t[kVekUnknowns], y[kVekUnknowns];
  FindLengths(lengths);
  for (int step = 0; step < kSteps; ++step) {
    const double miss = MeasureFromSection(x, place);
    if (std::fabs(miss) <= tolerance_.Epsg()) {
      const bool isInside = domain_.ContainsPoint(x, tolerance_.Epsg());
      sides_.ToSupports(x);
      return isInside;
    }
    if (system_->EvalTangent(x, t) != VekMathOK) return false;
    double speed = 0, offset = 0;
    for (int k = 0; k < dimension_; ++k) speed += std::pow(t[k] * lengths[k], 2);
    speed = std::sqrt(speed);
    // Both are multiples of the tangent; dividing by the speed makes them lengths in space.
    const double little = tolerance_.Resolution() / speed, longest = kLongest * GetReach() / speed;
    for (int k = 0; k < dimension_; ++k) y[k] = x[k] + little * t[k];
    const double way = -miss * little / (MeasureFromSection(y, place) - miss);
    for (int k = 0; k < dimension_; ++k) {
      // With a reach of 4 and a speed of 1, a wanted way of -2 is cut to -1, and later steps do
      // the rest.
      x[k] += std::clamp(way, -longest, longest) * t[k];
      offset -= t[k] * x[k];
    }
    // The step along the tangent leaves the blend. This solves for a section again, in the
    // hyperplane through the new point across the tangent, so that the correction does not undo
    // the step.
    if (system_->SolveSafeOnHyperPlane(extendedDomain_, t, offset, x) != VekMathOK) return false;
  }
  return false;
}

void VekConnectComputer::FindSectionsThrough(const VekMathVector& place, VekMathSetOfPointsND& sections) const {
  const double least = tolerance_.Epsg();
  const VekTrackCutter cutter = GetCutter();
  const auto measure = [&](const double* x) { return MeasureFromSection(x, place); };
  const auto add = [&](const double* x) {
    int nearest;
    // A change of sign alone is not enough: the distance must really be small there. Sections
    // already found, as at a point shared by two pieces, are left out.
    if (std::fabs(measure(x)) <= least && sections.DistanceMin(x, nearest) > least) sections.AddPoint(x);
  };
  for (const VekBlendTrack& track : tracks_) {
    const VekMathSetOfPointsNDWithVectors& points = *track.points;
    add(points[0]);
    for (int k = 1; k < points.GetNumberOfPoints(); ++k) {
      double x[kVekUnknowns], tangent[kVekUnknowns];
      for (const double part : cutter.FindSignChanges(points, k - 1, measure))
        if (cutter.EvalBetween(points[k - 1], points[k], part, x, tangent)) add(x);
      // Points are tried themselves, since a distance that touches zero there need not change its
      // sign.
      add(points[k]);
    }
  }
}

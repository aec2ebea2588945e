// Where marches begin between two smooth surfaces, for kinds that describe their sections.

#include <algorithm>
#include <cmath>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekEdgeCurve.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekSectionSearch.h"
#include "VekStartTest.h"
#include "VekTolerance.h"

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
    VekBlendContact contact;
    sides_[i].Eval(x + 2 * i, false, contact);
    ways[i] = contact.GetWay(tangent + 2 * i).Norm();
  }
  const int moving = ways[1] > ways[0];
  if (!(ways[1 - moving] < kLeastMove * ways[moving])) return;
  double next[kVekUnknowns];
  std::copy_n(x, dimension_, next);
  for (int k = 2 * moving; k < 2 * moving + 2; ++k) next[k] += tangent[k] * (kStep * GetReach() / ways[moving]);
  VekBlendTrack track;
  track.rest = moving == 1 ? VekBlendFirstRests : VekBlendSecondRests;
  track.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
  track.points->AddPointWithVector(x, tangent), track.points->AddPointWithVector(next, tangent);
  if (!SetRestEquation(track)) return;
  tracks_.push_back(std::move(track));
  MarchAtRest(tracks_.size() - 1);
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
      const VekMathSetOfPointsND now = left;
      left.Reset();
      March(now);
      if (tracks_.size() == known) {
        lostPlaces_.AddSet(now, 0);
        if (triesAtRest-- > 0) StartAtRest(now[0]);
      }
      known = RemoveRepeats(known);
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

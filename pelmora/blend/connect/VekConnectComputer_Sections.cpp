// Where marches begin between two smooth surfaces, for kinds that tell what their sections are like.

#include <algorithm>
#include <cmath>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekEdgeCurve.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekSectionSearch.h"
#include "VekStartTest.h"
#include "VekTolerance.h"

constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;

int VekConnectComputer::GetPatience() const { return VekSectionSearch::kUsualPatience; }

// As `VekSectionSolver` does. Returns false also when the kind does not tell enough of its sections.
bool VekConnectComputer::VisitSections(const VekMathIntervalND& domain, const VekSectionSolver::Use& use) const {
  const VekSectionTest mayHold = TellSections();
  if (!mayHold) return false;
  const VekSectionKind kind = {mayHold, GetReach(), GetPatience(), [this](double* x) { CompleteFrom(4, x); },
                               [this](double* x) { return TurnRound(x); }};
  return VekSectionSolver(configuration_, *system_, sides_, kind, tolerance_).Visit(domain, use);
}

// A contact that should rest follows the unevenness of the other support, and no march gets on. It does when this
// contact is held.
void VekConnectComputer::StartAtRest(const double* x) {
  constexpr double kLeastMove = 0.01, kStep = 0.05;  // of the other contact; of the reach
  double tangent[kRoom], ways[2];
  if (system_->EvalTangent(x, tangent) != VekMathOK) return;
  for (int i = 0; i < 2; ++i) {
    VekBlendContact contact;
    sides_[i].Eval(x + 2 * i, false, contact);
    ways[i] = contact.GetWay(tangent + 2 * i).Norm();
  }
  const int moving = ways[1] > ways[0];
  if (!(ways[1 - moving] < kLeastMove * ways[moving])) return;
  double next[kRoom];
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

// False when the kind, or a support, asks for another search.
bool VekConnectComputer::MarchSections(VekMathSetOfPointsND& starts) {
  if (commonEdge_ && !researchLoop_) return false;
  int triesAtRest = 3;  // they take long
  return VisitSections(domain_, [&](const double* x, VekSectionSearch& search) {
    for (const VekBlendTrack& track : tracks_)
      if (system_->IsContaining(domain_, *track.points, x)) return true;
    const VekStartTest test = GetStartTest();
    if (!IsGoodStart(x) || !test.HasDirection(x) || test.IsTouching(x)) return false;
    VekMathSetOfPointsND left(dimension_);
    left.AddPoint(x);
    while (left.GetNumberOfPoints() > 0) {
      size_t known = tracks_.size();
      const VekMathSetOfPointsND now = left;
      left.Reset();
      March(now);
      if (tracks_.size() == known && triesAtRest-- > 0) StartAtRest(now[0]);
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

// Appends the places at which the blend goes on where a support, or a spine, ends in its own beginning.
void VekConnectComputer::CrossSeams(const VekBlendTrack& track, VekMathSetOfPointsND& starts) const {
  const VekMathSetOfPointsND& points = *track.points;
  for (const bool atEnd : {false, true}) {
    if ((atEnd ? track.endDiagnostic : track.startDiagnostic) != VekMathStopByDomain) continue;
    const double* const x = points[atEnd ? points.GetNumberOfPoints() - 1 : 0];
    double y[kRoom];
    std::copy_n(x, dimension_, y);
    bool isCrossing = false;
    for (int i = 0; i < sides_.GetNumber(); ++i)
      for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k) {
        const int param = sides_.GetParam(i) + k;
        const VekMathInterval range = domain_.GetInterval(param);
        const bool isLow = x[param] - range.GetMin() <= tolerance_.Epsg();
        if (!isLow && range.GetMax() - x[param] > tolerance_.Epsg()) continue;
        double other[kRoom];
        std::copy_n(x, dimension_, other);
        other[param] = isLow ? range.GetMax() : range.GetMin();
        if ((sides_.EvalPoint(i, x) - sides_.EvalPoint(i, other)).Norm() > tolerance_.Resolution()) continue;
        y[param] = other[param], isCrossing = true;
      }
    if (isCrossing && IsSolution(y)) starts.AddPoint(y);
  }
}

// Beside a closed edge all of the blend is wanted, also what lies between the seams of both supports.
void VekConnectComputer::MarchOverSeams() {
  if (!commonEdge_ || inputInits_ || !commonEdge_->IsClosed()) return;
  for (size_t i = 0; i < tracks_.size(); ++i) {
    VekMathSetOfPointsND next(dimension_);
    CrossSeams(tracks_[i], next);
    for (int k = 0; k < next.GetNumberOfPoints(); ++k) {
      if (std::any_of(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& track) {
            return system_->IsContaining(domain_, *track.points, next[k]);
          }))
        continue;
      VekMathSetOfPointsND start(dimension_);
      start.AddPoint(next[k]);
      March(start);
    }
  }
}

// Tracks of a ball that rests on a place of one support.

#include "VekFilletComputer.h"
#include "VekRestingBallEquation.h"

// The march of such a track takes the unevenness of the supports for bends, and its steps are as short as these. The
// sections need as many points as the contact that moves does.
void VekFilletComputer::LetContactsRest() {
  constexpr double kTurn = 0.4;  // of the moving contact, from point to point
  for (size_t i = 0; i < tracks_.size(); ++i) {
    VekBlendTrack& track = tracks_[i];
    if (!SetRestEquation(track)) continue;
    auto& equation = static_cast<VekRestingBallEquation&>(*track.equation);
    const int moving = track.configuration == VekBlendFirstRests ? 1 : 0, count = track.points->GetNumberOfPoints();
    auto kept = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
    int init = initIndex_;
    VekMathVector last;
    for (int k = 0; k < count && kept; ++k) {
      double x[VekMathImplicitSystem::kMaxUnknowns], tangent[VekMathImplicitSystem::kMaxUnknowns];
      track.points->GetPointWithVector(k, x, tangent);
      VekBlendContact contact;
      sides_[moving].Eval(x + 2 * moving, true, contact);
      const VekMathVector way = contact.Pu * tangent[2 * moving] + contact.Pv * tangent[2 * moving + 1];
      const bool isInit = initTrack_ == static_cast<int>(i) && initIndex_ == k;
      if (k > 0 && k + 1 < count && !isInit && way.GetAngleTo(last) < kTurn) continue;
      last = way;
      if (isInit) init = kept->GetNumberOfPoints();
      if (equation.Correct(extendedDomain_, x, tangent))
        kept->AddPointWithVector(x, tangent);
      else
        kept.reset();
    }
    if (!kept) {
      track.equation = nullptr;
      continue;
    }
    track.points = std::move(kept);
    if (initTrack_ == static_cast<int>(i)) initIndex_ = init;
  }
}

// The resting contact stands in the middle of where it has been.
bool VekFilletComputer::SetRestEquation(VekBlendTrack& track) const {
  if (track.configuration != VekBlendFirstRests && track.configuration != VekBlendSecondRests) return false;
  const int resting = track.configuration == VekBlendFirstRests ? 0 : 1, count = track.points->GetNumberOfPoints();
  double x[VekMathImplicitSystem::kMaxUnknowns];
  track.points->GetPoint(count / 2, x);
  for (int column = 2 * resting; column < 2 * resting + 2; ++column) {
    double sum = 0;
    for (int k = 0; k < count; ++k) sum += (*track.points)[k][column];
    x[column] = sum / count;
  }
  track.equation = CreateRestEquation(resting, x);
  return track.equation != nullptr;
}

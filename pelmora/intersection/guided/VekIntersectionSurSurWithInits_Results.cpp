// The queries of a caller about the curves through his starting points.

#include <algorithm>
#include <utility>
#include <vector>

#include "VekCrvLimits.h"
#include "VekEdgeCurve.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSetOfCrvParams.h"
#include "VekSurSurInits.h"
#include "VekSurSurState.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"
#include "pelmora/intersection/VekSurSurTgResultCurve.h"

namespace {

// The parameter on the edge curve of a place on the track.
VekCrvParam GetParam(VekSurSurResultCurve& curve, double position, const double* x) {
  const VekEdgeCurve* const edge = curve.GetEdgeCurve(1);
  VekCrvParam param;
  // Without an edge curve the caller gets a parameter as constructed, with no error raised.
  if (!edge) return param;
  const VekCrvLimits limits = edge->GetLimits();
  // A position counts points along the track: with 5 points, 0 gives the low limit, 4 the high
  // one, and 2.5 needs an inversion. Only the inversion uses x, which may therefore be null at the
  // ends.
  if (position <= 0) return limits.GetLow();
  if (position >= curve.GetDefinitionPoints()->GetNumberOfPoints() - 1) return limits.GetHigh();
  edge->InvertPoint(curve.GetPair().EvalPoint(x), limits, param);
  return param;
}

}  // namespace

VekSurSurResultCurve& VekIntersectionSurSurWithInits::RequireGuidedCurve(const char* getter) {
  CheckIndexCurve("GetEdgeCurve");
  if (!inits_->isGuided) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Numero errone", "GetExitPoint");
  // The caller gave starting points after a run without any.
  if (inits_->visits.size() != state_->curves.size()) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Run", getter);
  return *state_->curves[static_cast<size_t>(state_->curve)].Get();
}

VekMathSetOfLongs* VekIntersectionSurSurWithInits::GetExitNumero() {
  RequireGuidedCurve("GetExitNumero");
  // The set still belongs to inits_, and changes made through the pointer alter the stored result.
  return &inits_->visits[static_cast<size_t>(state_->curve)].numbers;
}

void VekIntersectionSurSurWithInits::GetExitPoint(int number, VekCrvParam& param) {
  VekSurSurResultCurve& curve = RequireGuidedCurve("GetExitPoint");
  if (curve.IsTangentResultCurve()) {
    static_cast<VekSurSurTgResultCurve&>(curve).GetExitPoint(number, param);
    return;
  }
  const VekSurSurInits::Visits& visits = inits_->visits[static_cast<size_t>(state_->curve)];
  const int i = visits.numbers.Find(number);
  if (i < 0) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Numero errone", "GetExitPoint");
  // Numbers from the count of places upwards have no entry there. They belong to ends of the
  // curve, where GetParam does not need x.
  const double* const x =
      number < inits_->places.GetNumberOfPoints() ? inits_->places[number] : nullptr;  // else an end
  param = GetParam(curve, visits.positions[static_cast<size_t>(i)], x);
}

void VekIntersectionSurSurWithInits::GetExitPoints(VekSetOfCrvParams*& params) {
  const VekMathSetOfLongs& numbers = *GetExitNumero();
  std::vector<std::pair<int, int>> sorted;  // with their place on the curve
  for (int i = 0; i < numbers.GetNumberOfElements(); ++i) sorted.emplace_back(numbers.GetElement(i), i);
  // The results follow the numbers, not the course of the curve. A closed curve with the numbers
  // 3, 0, 3 gives the pairs (0, 1), (3, 0), (3, 2).
  std::ranges::sort(sorted);
  const VekEdgeCurve* const edge = state_->curves[static_cast<size_t>(state_->curve)]->GetEdgeCurve(1);
  auto found = std::make_unique<VekSetOfCrvParams>();
  for (const auto& [number, i] : sorted) {
    VekCrvParam param;
    // The number alone cannot tell the two places of a repeated number apart. That is why i is
    // kept: in the example, the 3 with i = 2 is moved to the high limit below.
    GetExitPoint(number, param);
    // A closed curve ends at the number where it begins.
    if (edge && i > 0 && number == numbers.GetFirst()) param = edge->GetLimits().GetHigh();
    found->Add(param);
  }
  // The caller takes ownership of the new set.
  params = found.release();
}

void VekIntersectionSurSurWithInits::GetSingularPoints(VekSetOfCrvParams*& params) {
  VekSurSurResultCurve& curve = RequireGuidedCurve("GetSingularPoints");
  auto found = std::make_unique<VekSetOfCrvParams>();
  for (const bool isStart : {true, false}) {
    double end[4];
    curve.GetExtremity(isStart, end);
    // GetParam takes any position from the last index upwards as the end of the curve, so the
    // number of points serves as position for the end.
    if (IsSingularPoint(end))
      found->Add(GetParam(curve, isStart ? 0 : curve.GetDefinitionPoints()->GetNumberOfPoints(), end));
  }
  // If neither end is singular, params is left as it was, so the caller has to set it to null
  // beforehand. Otherwise he owns the new set.
  if (found->GetNumberOfParams() > 0) params = found.release();
}

bool VekIntersectionSurSurWithInits::AreThereSingularities() {
  double start[4], end[4];
  RequireGuidedCurve("AreThereSingularities").GetExtremities(start, end);
  return IsSingularPoint(start) || IsSingularPoint(end);
}

bool VekIntersectionSurSurWithInits::CheckStartOnNonInitSingularity() {
  if (!inits_->isGuided)
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Not valid for SSGen case", "CheckStartOnNonInitSingularity");
  double end[4];
  RequireGuidedCurve("CheckStartOnNonInitSingularity").GetExtremity(true, end);
  // A first number beyond the places means that the curve does not begin at one of them; the
  // singularity of that end is then tested on its own coordinates.
  return GetExitNumero()->GetFirst() >= inits_->places.GetNumberOfPoints() && IsSingularPoint(end);
}

bool VekIntersectionSurSurWithInits::CheckStopOnNonInitSingularity() {
  if (!inits_->isGuided)
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Not valid for SSGen case", "CheckStopOnSingularity");
  double end[4];
  RequireGuidedCurve("CheckStopOnNonInitSingularity").GetExtremity(false, end);
  return GetExitNumero()->GetLast() >= inits_->places.GetNumberOfPoints() && IsSingularPoint(end);
}

VekMathSetOfPointsND* VekIntersectionSurSurWithInits::GetInitPoints() {
  return inits_->isGuided ? &inits_->places : nullptr;
}

bool VekIntersectionSurSurWithInits::SwitchToCurve(const VekEdgeCurve* edge) {
  if (!inits_->isGuided) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "SetStartingPoints", "SwitchToCurve");
  // After a match, the getters that use state_->curve refer to the curve found; without one, the
  // earlier selection stays.
  for (size_t i = 0; i < state_->curves.size(); ++i)
    if (state_->curves[i]->IsOnEdgeCurve(edge)) {
      state_->curve = static_cast<int>(i);
      return true;
    }
  return false;
}

VekMathSetOfPointsNDWithVectors* VekIntersectionSurSurWithInits::GetResult() {
  // The index is checked here directly because this getter, unlike those through
  // RequireGuidedCurve, also serves unguided runs.
  if (state_->curve < 0 || state_->curve >= static_cast<int>(state_->curves.size()))
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Beginning and Next", "GetResult");
  const auto* track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(
      state_->curves[static_cast<size_t>(state_->curve)]->GetDefinitionPoints());
  // The copy belongs to the caller. Null means that the curve has no track with vectors.
  return track ? new VekMathSetOfPointsNDWithVectors(*track) : nullptr;
}

int VekIntersectionSurSurWithInits::GetMarchingDiagnostic() const { return RequireWidePair()->system->GetDiagnostic(); }

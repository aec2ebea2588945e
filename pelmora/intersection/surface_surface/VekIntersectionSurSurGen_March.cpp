// From starts to curves.

#include <algorithm>
#include <cmath>

#include "VekMathAttrDecomposition.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurSurState.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// Chord error of a track, in resolutions. Arcs are exact whatever the chords; this only keeps neighbours apart.
constexpr double kSag = 30, kSagBesideContacts = 5;

}  // namespace

int VekIntersectionSurSurGen::MaxNumTangents() const { return RequirePair().system->MaxNumTangents(); }

uchar VekIntersectionSurSurGen::IsSingularPoint(const double* uvrs) {
  return RequirePair().system->IsSingularPoint(uvrs) != 0;
}

void VekIntersectionSurSurGen::ComputeMarchingTangent(const double* uvrs, int& n, double* tangents) {
  ComputeMarchingTangent(uvrs, n, tangents, nullptr);
}

void VekIntersectionSurSurGen::ComputeMarchingTangent(const double* uvrs, int& n, double* tangents,
                                                      VekSurSurResultPointPoleTgtStatus* status) {
  if (status) *status = PoleNone;
  RequirePair().system->EvalTangents(uvrs, n, tangents);
}

uchar VekIntersectionSurSurGen::IsAPole(const double* uvrs, int flags[2]) const {
  const VekSurSurPair& pair = RequirePair();
  bool isPole = false;
  for (int k = 0; k < 4; ++k) {
    // The line of unknown k through the place is a point when no part of it leaves.
    double x[4];
    std::copy_n(uvrs, 4, x);
    const VekMathPoint here = pair.EvalPoint(k / 2, x);
    bool leaves = false;
    constexpr int kSamples = 4;
    for (int i = 0; i <= kSamples && !leaves; ++i) {
      x[k] = pair.domain.GetMin(k) + pair.domain.GetInterval(k).Length() * i / kSamples;
      leaves = pair.EvalPoint(k / 2, x).DistanceTo(here) > 0.1 * pair.resolution;
    }
    if (leaves) continue;
    flags[k / 2] += k % 2 ? 2 : 1;
    isPole = true;
  }
  return isPole;
}

void VekIntersectionSurSurGen::ReverseTangent(VekSurSurResultPoint* start, const double*, double* tangent) {
  start->SetTangent(tangent);
}

// Every start that lies on no curve yet gives one. Borders come first: their curves are found whole, and most turns lie
// on them.
void VekIntersectionSurSurGen::MultiMarching() {
  const size_t given = state_->points.size();
  for (size_t i = 0; i < given; ++i) {
    VekSurSurResultPoint* const start = state_->points[i].get();
    double x[4], tangents[4 * 3];
    int n = 0;
    start->GetUVRS(x);
    ComputeMarchingTangent(x, n, tangents);
    start->SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
    if (start->IsSingular() != 1) {
      if (n > 0) ReverseTangent(start, x, tangents);
      continue;
    }
    // Each branch through a contact starts there by itself, in both senses.
    for (int k = 0; k < 2 * n; ++k) {
      VekSurSurResultPoint* const copy = DuplicatePointSolution(start);
      copy->_Type = PtBranchCopy;
      copy->SetTangent(tangents + 4 * (k / 2));
      if (k % 2) copy->SetReverseFlag();
    }
    if (n > 0) state_->points[i]->SetStatus(VekSurSurResultPoint::Done);
  }
  std::vector<size_t> order(state_->points.size());
  for (size_t i = 0; i < order.size(); ++i) order[i] = i;
  const auto rank = [&](size_t i) {
    const VekSurSurResultPoint& start = *state_->points[i];
    return start._InitType == InitLoop ? 2 : start._Type == PtBranchCopy ? 1 : 0;
  };
  std::stable_sort(order.begin(), order.end(), [&](size_t a, size_t b) { return rank(a) < rank(b); });
  for (const size_t i : order) {
    VekSurSurResultPoint* const start = state_->points[i].get();
    if (start->HasAnyStatus()) continue;
    const bool isCopy = start->_Type == PtBranchCopy;
    const bool isCovered = std::any_of(state_->curves.begin(), state_->curves.end(), [&](VekSurSurCurveRef& curve) {
      return curve->EliminateInit(start, isCopy, isCopy) == 2;
    });
    if (!isCovered) SingleComponentMarching(start, isCopy, start->IsSingular() == 1);
  }
}

void VekIntersectionSurSurGen::SingleComponentMarching(VekSurSurResultPoint* start, uchar oneWay, uchar singular) {
  CheckInterrupt();
  const VekSurSurPair& pair = RequirePair();
  const double r = pair.resolution;
  double x[4], tangent[4];
  start->GetPointAndTangent(x, tangent);
  if (!start->HasTangent()) return;  // a point by itself

  // Steps are lengths in space, so a tenth of the smaller surface is a long one.
  double widths[2];
  for (int i = 0; i < 2; ++i)
    widths[i] = std::hypot(pair.domain.GetInterval(2 * i).Length() * pair.speed[2 * i],
                           pair.domain.GetInterval(2 * i + 1).Length() * pair.speed[2 * i + 1]);
  const int groups[2] = {2, 2};
  VekMathAttrString singularity("VekMathSingularity", 1), vectors("WithVectors", 1), notInverse("VekMathNotInverse", 1);
  VekMathAttrDecomposition decomposition(2, groups);
  VekMathAttrRepartition repartition((singular ? kSagBesideContacts : kSag) * r, 1e-3 * r,
                                     0.1 * std::min(widths[0], widths[1]));
  VekMathAttrDoubleArray distortion("VekMathParamDistortion", 4, pair.speed, 1);
  VekMathAttrList attributes;
  for (VekMathAttribute* attribute :
       {static_cast<VekMathAttribute*>(&singularity), static_cast<VekMathAttribute*>(&vectors),
        static_cast<VekMathAttribute*>(&decomposition), static_cast<VekMathAttribute*>(&repartition),
        static_cast<VekMathAttribute*>(&distortion)})
    attributes.AddAttribute(attribute);
  if (oneWay) attributes.AddAttribute(&notInverse);

  int nbBranches = 1, capacity = 1;
  auto* branches = new VekMathSetOfPointsND* [1] { nullptr };
  const VekMathDiagnostic done =
      pair.system->CleverSolve(pair.domain, nbBranches, capacity, x, tangent, branches, &attributes);
  std::vector<std::unique_ptr<VekMathSetOfPointsND>> tracks;
  for (int i = 0; i < nbBranches; ++i) tracks.emplace_back(branches[i]);
  delete[] branches;
  if (done != VekMathOK) return;  // the curve leaves the domain at once: a point by itself
  start->SetStatus(VekSurSurResultPoint::Done);
  for (auto& track : tracks)
    if (track && track->GetNumberOfPoints() > 1)
      for (auto& curve : VekSurSurResultCurve::MakeCurves(state_->pair, std::move(track), CurveMarched))
        StoreCurveSolution(curve.release());
}

#include "VekConnectComputer.h"

#include <algorithm>

#include "VekConnectEquation.h"
#include "VekGeoFactory.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRaiseInput.h"

VekConnectComputer::VekConnectComputer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int unknowns,
                                       const VekMathSetOfPointsND* inits, const VekConnectTool* tool)
    : factory_(factory),
      configuration_(configuration),
      tolerance_(factory ? factory->GetToleranceObject() : VekGetDefaultTolerance()),
      tool_(tool),
      dimension_(unknowns),
      inputInits_(inits),
      computedInits_{VekMathSetOfPointsND(unknowns), VekMathSetOfPointsND(unknowns), VekMathSetOfPointsND(unknowns)},
      domain_(unknowns),
      extendedDomain_(unknowns) {}

VekConnectComputer::~VekConnectComputer() = default;

VekMathSetOfPointsND VekConnectComputer::GetComputedInit(short kind) const {
  if (kind != kAllInits) return computedInits_[std::clamp<int>(kind, kByContinuation, kByResearch) - 1];
  VekMathSetOfPointsND all(dimension_);
  for (const VekMathSetOfPointsND& some : computedInits_) all.AddSet(some, 0);
  return all;
}

const VekBlendTrack& VekConnectComputer::GetResult() const {
  if (current_ < 0 || current_ >= GetNumberOfResults())
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Beginning and Next", "GetResult");
  return tracks_[static_cast<size_t>(current_)];
}

void VekConnectComputer::GetContacts(const double* x, VekMathPoint contacts[2]) const {
  for (int i = 0; i < 2; ++i) contacts[i] = surfaces_[i]->EvalPoint(surfaces_[i]->CreateParam(x[2 * i], x[2 * i + 1]));
}

bool VekConnectComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  const double resolution = factory_->GetResolution();
  double lengths[2] = {0, 0};
  bool isApart = false, isRegular = false;
  VekMathPoint last[2];
  for (int k = 0; k < track.GetNumberOfPoints(); ++k) {
    VekMathPoint contacts[2];
    GetContacts(track[k], contacts);
    for (int i = 0; i < 2 && k > 0; ++i) lengths[i] += contacts[i].DistanceTo(last[i]);
    std::copy_n(contacts, 2, last);
    isApart = isApart || contacts[0].DistanceTo(contacts[1]) > resolution;
    isRegular = isRegular || !system_->IsSingularPoint(track[k]);
  }
  return isApart && isRegular && std::max(lengths[0], lengths[1]) > resolution;
}

/*
 * Carries a single vertex over with the tool and records it as a straight track in (u, v, time).
 * The place does not depend on time, so Run writes the start and the end point itself. It fills
 * place_ before anything else is set up, because CreateEquation copies those coordinates into the
 * equations.
 */
#include "VekVertexMapping.h"

#include <algorithm>

#include "VekConnectSupport.h"
#include "VekFormulaEquation.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekCurveMappingOpeTool.h"
#include "pelmora/blend/VekSurTo2DMapping.h"

namespace {

// (u, v, time)
struct Rest {
  static constexpr int kUnknowns = 3;
  double u, v;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    // Two equations for three unknowns leave the time free, so the solutions form a line along it.
    f[0] = x[0] - Real(u), f[1] = x[1] - Real(v);
  }
};

}  // namespace

std::unique_ptr<VekConnectEquation> VekVertexMapping::CreateEquation(double) const {
  return std::make_unique<VekFormulaEquation<Rest>>(configuration_, tolerance_, Rest{place_[0], place_[1]});
}

void VekVertexMapping::SetupDomain() {
  VekConnectComputer::SetupDomain();
  domain_.SetInterval(2, {0, tolerance_.Scale()}), extendedDomain_.SetInterval(2, {0, tolerance_.Scale()});
}

int VekVertexMapping::Run() {
  constexpr double kStill[2] = {0, 0}, kWay[3] = {0, 0, 1};
  const auto& tool = *static_cast<const VekCurveMappingOpeTool*>(tool_);
  const VekSurface* source = nullptr;
  if (tool.GetMappingIn()) tool.GetMappingIn()->GetReference(source);
  VekSurParam at;
  double way[2];
  // On the seam of a closed surface only the vertex knows at which end it lies.
  if (!source || !supports_[0].point->GetSurParam(source, at)) return 0;
  const double from[2] = {at.GetParamU(), at.GetParamV()};
  // The direction is zero because a vertex does not move along anything, and way is not read
  // afterwards.
  if (!tool.Carry(from, kStill, place_, way)) return 0;
  SetupRun();
  // The early exits return 0 like a full run, so a failure shows only in the track that is not
  // added.
  if (!domain_.ContainsPoint(place_, tolerance_.Epsg())) return 0;
  VekBlendTrack& track = tracks_.emplace_back();
  track.rest = VekBlendSecondRests;
  track.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
  // The end keeps u and v and takes the upper bound that SetupDomain sets for the time. Both
  // points share the tangent along time.
  double end[3] = {place_[0], place_[1], tolerance_.Scale()};
  track.points->AddPointWithVector(place_, kWay), track.points->AddPointWithVector(end, kWay);
  return 0;
}

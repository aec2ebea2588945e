/*
 * Seeks one starting section of a fillet that touches three surfaces, near four given places on
 * edges. The constructor takes the edges, places, limits and sides, and `Run` turns them into a
 * first guess that a connect computer then solves. Guess and result share `start_`, which the
 * getters read, while `isFound_` tells whether the last run succeeded. So `Run` has to come before
 * the getters, and again after `SetPCurveAndParam`.
 */
#include "pelmora/blend/VekTriTangentFilletInit.h"

#include <algorithm>

#include "VekBlendKind.h"
#include "VekConnectComputer.h"
#include "VekConnectSupport.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

VekTriTangentFilletInit::VekTriTangentFilletInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekPCurve* const* edges, const VekCrvParam* places,
                                                 const VekSurLimits* limits, const int* sides,
                                                 const VekTritangentFilletTool* tool)
    : factory_(factory), configuration_(configuration), tool_(tool), edges_{}, surfaces_{}, sides_{} {
  if (VekReportIf(!edges || !places || !limits || !sides)) return;
  SetPCurveAndParam(edges, places);
  std::copy_n(limits, 3, limits_), std::copy_n(sides, 3, sides_);
  for (int i = 0; i < 3; ++i) {
    // Gives 0, 1 and 3 for i = 0, 1, 2: edges 1 and 2 both belong to the second support, so edge 2
    // is passed over.
    const VekPCurve* const edge = edges[i + i / 2];
    surfaces_[i] = VekIsGiven(edge) ? edge->GetSurface() : nullptr;
  }
}

// Drops the former result but leaves `surfaces_` as the constructor set it, so new edges must lie
// on the same surfaces as the old ones.
void VekTriTangentFilletInit::SetPCurveAndParam(const VekPCurve* const* edges, const VekCrvParam* places) {
  if (!edges || !places) return VekOzmnull();
  std::copy_n(edges, 4, edges_), std::copy_n(places, 4, places_);
  isFound_ = false;
}

// Starts at the edges themselves, and on the second support in the middle between them. The fillet reaches as far as
// from there to each edge.
void VekTriTangentFilletInit::Run() {
  isFound_ = false;
  const auto isGiven = [](const VekGeometry* object) { return VekIsGiven(object); };
  if (!factory_ || !std::all_of(edges_, edges_ + 4, isGiven) || !std::all_of(surfaces_, surfaces_ + 3, isGiven))
    return VekOzmnull();
  double on[4][2];
  for (int i = 0; i < 4; ++i) {
    const VekSurParam place = edges_[i]->GetSurParam(places_[i]);
    place.GetParams(on[i][0], on[i][1]);
  }
  // Two parameters for each support, then the reach at index 6. The mean of `on[1]` and `on[2]`
  // makes sense only because both are parameters of one surface: (0, 0) and (4, 2) give (2, 1).
  for (int k = 0; k < 2; ++k)
    start_[k] = on[0][k], start_[2 + k] = 0.5 * (on[1][k] + on[2][k]), start_[4 + k] = on[3][k];
  start_[6] = 0.5 * edges_[1]->EvalPoint(places_[1]).DistanceTo(edges_[2]->EvalPoint(places_[2]));
  VekConnectSupport supports[3];
  for (int i = 0; i < 3; ++i) {
    supports[i].SetSurface(surfaces_[i], sides_[i]);
    supports[i].surLimits = limits_[i], supports[i].hasLimits = 1;
  }
  // Stands in when no tool was given. The computer gets its address, so it is declared first and
  // outlives the computer.
  const VekTritangentFilletTool oneArc(configuration_.Get());
  const std::unique_ptr<VekConnectComputer> computer = CreateConnectComputer(
      VekBlendSupports::SurfaceSurfaceSurface, {factory_, configuration_.Get(), supports, tool_ ? tool_ : &oneArc});
  isFound_ = computer->FindStartNear(start_);
  // In a corner of all three surfaces there is no fillet.
  const auto evalContact = [this](int i) { return surfaces_[i]->EvalPoint(GetSurfaceParam(surfaces_[i])); };
  const VekMathPoint first = evalContact(0);
  // The larger distance decides: if just two contacts coincide, the section is kept.
  if (std::max(first.DistanceTo(evalContact(1)), first.DistanceTo(evalContact(2))) <= factory_->GetResolution())
    isFound_ = false;
}

// Copies without looking at `isFound_`; the seven numbers are a solution only after a successful
// run.
void VekTriTangentFilletInit::GetStartPoint(double* unknowns) const {
  if (!unknowns) return VekOzmnull();
  std::copy_n(start_, 7, unknowns);
}

// Compares pointers, and takes whatever is neither of the first two for the third, so callers must
// pass one of the supports.
int VekTriTangentFilletInit::FindSupport(const VekSurface* surface) const {
  return surface == surfaces_[0] ? 0 : surface == surfaces_[1] ? 1 : 2;
}

VekSurParam VekTriTangentFilletInit::GetSurfaceParam(const VekSurface* support) const {
  const int i = FindSupport(support);
  return surfaces_[i]->CreateParam(start_[2 * i], start_[2 * i + 1]);
}

VekPointOnSurface* VekTriTangentFilletInit::GetPointOnSurface(const VekSurface* support) const {
  return isFound_ ? factory_->CreatePointOnSurface(GetSurfaceParam(support), surfaces_[FindSupport(support)]) : nullptr;
}

// The caller owns the returned object. Unless `skill` is `VekSkillRunNow`, `Run` is left to the
// caller, and until then there is no point to get.
VekTriTangentFilletInit* CreateConnectTriTangent(VekGeoFactory* factory, const VekPCurve* const* edges,
                                                 const VekCrvParam* places, const VekSurLimits* limits,
                                                 const int* sides, VekSkillValue skill) {
  if (VekReportMissingItems(4, edges, places, limits, sides)) return nullptr;
  auto start = std::make_unique<VekTriTangentFilletInit>(factory, edges, places, limits, sides);
  if (skill == VekSkillRunNow) start->Run();
  return start.release();
}

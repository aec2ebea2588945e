/*
 * Adapts the swept-surface solver to surfaces of revolution by handing it the profile and the
 * axis, and rebuilds such a solver from a replay record. The search itself is left to
 * VekPtSurSwept.
 */
#include "pelmora/distance/VekPtSurRevol.h"

#include "VekIdOf.h"
#include "VekMathAxis.h"
#include "VekPtSurRecord.h"
#include "VekRevolutionSurface.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekReplayLoader.h"

VekPtSurRevol::VekPtSurRevol(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                             const VekSurface* surface)
    : VekPtSurSwept(factory, configuration, point, surface) {
  tellsVersions_ = true;
}

void VekPtSurRevol::ReadProfile() {
  // The type test guards the static_cast below; for a missing surface or one of another type
  // SetProfile is not called.
  if (!basicSurface_ || !basicSurface_->IsATypeOf(VekRevolutionSurface::kType)) return;
  const auto* revolution = static_cast<const VekRevolutionSurface*>(basicSurface_);
  const VekMathAxis axis = revolution->GetAxis();
  SetProfile(revolution->GetProfile(), axis, true);
}

const VekString* VekPtSurRevol::GetOperatorId() { return VekIdOf<"VekPtSurRevol">(); }
VekGeoOpTimer* VekPtSurRevol::GetTimer() { return VekTimerOf<"VekPtSurRevol">(); }

// Gives null when the record holds no surface; otherwise the new solver has already read its
// input.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPtSurRevol(VekOzmStream& stream, short, short version) {
  return VekLoadPtSurSolver(stream, version, [](const VekPtSur::CommonInput& input) {
    return new VekPtSurRevol(input.Factory, input.Configuration, input.Point, input.Surface);
  });
}
// Constructed during static initialization, which ties the name to the load function without an
// explicit call.
static const VekReplayLoader loader("VekPtSurRevol", &VekLoadVekPtSurRevol);

/*
 * Lets the platform offer two operators whose code is registered at run time. Each create call
 * passes its arguments unchanged to the registered function and, while there is none, calls
 * VekOzmnull and returns null.
 */
#include "VekOzmObjectBuilder.h"

#include <atomic>

#include "VekOzmnull.h"

namespace {

// Initialised at compile time, so a registration made during static initialisation cannot be
// overwritten by a later initialiser here.
constinit std::atomic<decltype(&VekCreateCloneAndMovePCurve)> cloneAndMove{nullptr};
constinit std::atomic<decltype(&VekCreateCrvQuinticInterpolation)> quinticInterpolation{nullptr};

}  // namespace

void VekRegisterOzmObjectBuilder(const VekOzmObjectBuilder& builder) {
  // The fields are exchanged one by one, so another thread may see the first new and the second
  // still old.
  if (builder.cloneAndMovePCurve) cloneAndMove = builder.cloneAndMovePCurve;
  if (builder.crvQuinticInterpolation) quinticInterpolation = builder.crvQuinticInterpolation;
}

VekCloneAndMovePCurve* VekCreateCloneAndMovePCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekPCurve* curve, const VekCrvLimits& limits, VekSurface* target,
                                                   double tolerance) {
  // Loaded once, so that the test and the call use the same pointer even if another thread
  // registers meanwhile.
  if (const auto make = cloneAndMove.load()) return make(factory, configuration, curve, limits, target, tolerance);
  VekOzmnull();
  return nullptr;
}

VekQuinticInterpolation* VekCreateCrvQuinticInterpolation(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekMathSetOfPointsND* points, const double* params,
                                                          VekMathSetOfPointsND* d1, VekMathSetOfPointsND* d2,
                                                          const int* flags, VekSkillValue runNow) {
  if (const auto make = quinticInterpolation.load())
    return make(factory, configuration, points, params, d1, d2, flags, runNow);
  VekOzmnull();
  return nullptr;
}

/*
 * Sets the three coordinates of a surface equal to those of a curve and solves the resulting 3x3
 * system by Newton steps from a guess inside a domain.
 */
#include "VekMeetingSystem.h"

#include <algorithm>

#include "VekCurve.h"
#include "VekMapX.h"
#include "VekSurface.h"

VekMeetingSystem::VekMeetingSystem(VekSoftwareConfiguration* configuration, const VekSurface& surface,
                                   const VekCurve& curve, const VekTolerance& tolerance, const VekMapX* map) {
  surface.GetEquation(surface_[0], surface_[1], surface_[2]);
  curve.GetEquation(curve_[0], curve_[1], curve_[2]);
  for (int i = 0; map && i < 3; ++i) {
    // composed_ owns the compositions, and system_, declared after it, is destroyed first.
    composed_[i].reset(VekMathFunctionX::CreateCompositionX(curve_[i], map));
    curve_[i] = composed_[i].get();
  }
  system_.emplace(configuration, tolerance, surface_[0], surface_[1], surface_[2], curve_[0], curve_[1], curve_[2]);
}

bool VekMeetingSystem::Solve(const VekMathIntervalND& domain, double* x) {
  double at[3] = {x[0], x[1], x[2]};
  if (!system_->SolveSafeNewton(domain, at)) return false;
  std::copy_n(at, 3, x);
  return true;
}

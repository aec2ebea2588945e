/*
 * Solves one system of equations for the starts of a blend, within a four-dimensional domain made
 * from the limits of both surfaces. Run fills points_ afresh, Reconverge moves one given point
 * onto a solution, and both share the system that the first call builds.
 */
#include "VekFilletInit.h"

#include <algorithm>

#include "VekConnectUtilities.h"
#include "VekMathSystem.h"
#include "VekOzmnull.h"

VekFilletInit::VekFilletInit(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                             const VekSurLimits& firstLimits, const VekBlendSide& second,
                             const VekSurLimits& secondLimits)
    : VekConnectInit(4, configuration),
      sides_{first, second},
      domain_(VekConnectUtilities::MakeDomain(firstLimits, secondLimits)) {}

VekFilletInit::~VekFilletInit() = default;

VekMathSystem* VekFilletInit::GetInitSystem() {
  if (!system_) system_ = CreateInitSystem();
  if (!system_) VekOzmnull();
  return system_.get();
}

void VekFilletInit::Run() {
  points_.Reset();
  if (VekMathSystem* const system = GetInitSystem()) system->Solve(domain_, points_);
}

bool VekFilletInit::Reconverge(double* point) {
  VekMathSystem* const system = GetInitSystem();
  // Newton works on a copy, so a failed search leaves the caller's point as it was.
  double x[4];
  std::copy_n(point, 4, x);
  if (!system || !system->SolveSafeNewton(domain_, x)) return false;
  std::copy_n(x, 4, point);
  return true;
}

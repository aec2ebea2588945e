/*
 * Finds start sections of a blend between two surfaces as solutions of one system with four
 * unknowns, two per support, within the limits of both. The full search and the correction of a
 * single point share that system, which is made at first need and then kept.
 */
#include "VekFilletInit.h"

#include <algorithm>

#include "VekMathSystem.h"
#include "VekOzmnull.h"
#include "VekSurLimits.h"

static VekMathIntervalND MakeDomain(const VekSurLimits& first, const VekSurLimits& second) {
  double bounds[8];
  // The first support fills places 0 to 3, the second 4 to 7; within each, the second and third
  // results swap places.
  first.GetExtremities(bounds[0], bounds[2], bounds[1], bounds[3]);
  second.GetExtremities(bounds[4], bounds[6], bounds[5], bounds[7]);
  return VekMathIntervalND(4, bounds);
}

VekFilletInit::VekFilletInit(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                             const VekSurLimits& firstLimits, const VekBlendSide& second,
                             const VekSurLimits& secondLimits)
    : VekConnectInit(4, configuration), sides_{first, second}, domain_(MakeDomain(firstLimits, secondLimits)) {}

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
  // The solver works on a copy, so a failed attempt leaves the caller's point as it was.
  double x[4];
  std::copy_n(point, 4, x);
  if (!system || !system->SolveSafeNewton(domain_, x)) return false;
  std::copy_n(x, 4, point);
  return true;
}

/*
 * Makes a VekSurfaceToCanonic usable through the VekIPGMSurfaceToCanonic interface. Limits, the
 * choice of searches and the results are handed to the operator one call at a time, and nothing is
 * remembered here. A new method of the interface needs one forwarding line, through To if the
 * operator has a single method of that name and through Call otherwise.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMSurfaceToCanonic.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/recognition/VekSurfaceToCanonic.h"

class VekIPGMSurfaceToCanonicImpl
    : public VekForwarding<VekIPGMSurfaceToCanonicImpl, VekIPGMSurfaceToCanonic, IID_VekIPGMSurfaceToCanonic,
                           VekSurfaceToCanonic, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetLimits(const VekSurLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetListOfLimits(const VekListPtrVekSurLimits& limits) override { To(&Op::SetListOfLimits, limits); }
  void SetBilinearMapping() override { To(&Op::SetBilinearMapping); }
  void SetCylinderRecognition() override { To(&Op::SetCylinderRecognition); }
  void SearchIsoCylinder() override { To(&Op::SearchIsoCylinder); }
  void SearchIsoCone() override { To(&Op::SearchIsoCone); }
  void SearchIsoPlane() override { To(&Op::SearchIsoPlane); }
  void SearchIsoSphere() override { To(&Op::SearchIsoSphere); }
  void SearchPlane() override { To(&Op::SearchPlane); }
  void SearchNoIsoCylinder() override { To(&Op::SearchNoIsoCylinder); }
  void SearchNoIsoTore() override { To(&Op::SearchNoIsoTore); }
  void SearchCylinder() override { To(&Op::SearchCylinder); }
  void SearchTorus() override { To(&Op::SearchTorus); }
  VekSurface* GetSurface(VekSurLimits& limits) override { return To(&Op::GetSurface, limits); }
  /* The bool is the operator's own answer; map is not reset here when it is false. */
  bool GetBilinearMappingToCanonic(VekMathTransformation2D& map) const override {
    return To(&Op::GetBilinearMappingToCanonic, map);
  }
  VekIsoParameter GetRuleDirection() const override { return To(&Op::GetRuleDirection); }
  int SearchRuleDirection(int request) override { return To(&Op::SearchRuleDirection, request); }
  /* CheckResult exists with and without a gap, so a lambda picks the one meant. */
  int CheckResult() override {
    return Call([&](Op& op) { return op.CheckResult(); });
  }
  /* The return inside the lambda matters: without it the lambda would yield nothing, and there
     would be no int to hand back. */
  int CheckResult(double& maxGap) override {
    return Call([&](Op& op) { return op.CheckResult(maxGap); });
  }
};

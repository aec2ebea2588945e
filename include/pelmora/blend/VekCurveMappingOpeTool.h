#pragma once

#include "pelmora/blend/VekConnectTool.h"

class VekSurTo2DMapping;

// Carries a curve on one surface, or a point, to another surface: by the first mapping onto a plane, by the second one
// from there. Both are borrowed. It is not recorded.
class PELMORA_EXPORT VekCurveMappingOpeTool : public VekConnectTool {
 public:
  VekCurveMappingOpeTool(VekSoftwareConfiguration* configuration, const VekSurTo2DMapping* in,
                         const VekSurTo2DMapping* out)
      : VekConnectTool(configuration), in_(in), out_(out) {}
  int GetType() const override { return VekCurveMappingOpeToolType; }
  const VekSurTo2DMapping* GetMappingIn() const { return in_; }
  const VekSurTo2DMapping* GetMappingOut() const { return out_; }
  // Maps the place `from` (u, v) on the first surface, and the derivatives `way` of a move there, to the second. False
  // when a mapping fails.
  bool Carry(const double from[2], const double way[2], double to[2], double wayThere[2]) const;

 private:
  const VekSurTo2DMapping *const in_, *const out_;
};

#pragma once

#include "pelmora/blend/VekConnectTool.h"

class VekSurTo2DMapping;

// Maps a curve or a point on one surface to another surface: the first mapping leads onto a plane, the second one from
// there to the other surface. Both are borrowed. It is not recorded.
class PELMORA_EXPORT VekCurveMappingOpeTool : public VekConnectTool {
 public:
  VekCurveMappingOpeTool(VekSoftwareConfiguration* configuration, const VekSurTo2DMapping* in,
                         const VekSurTo2DMapping* out)
      : VekConnectTool(configuration), in_(in), out_(out) {}
  int GetType() const override { return VekCurveMappingOpeToolType; }
  const VekSurTo2DMapping* GetMappingIn() const { return in_; }
  const VekSurTo2DMapping* GetMappingOut() const { return out_; }
  // Maps a place (u, v) and a direction there from the first surface to the second. Returns false when a mapping
  // fails.
  bool Carry(const double from[2], const double way[2], double to[2], double wayThere[2]) const;

 private:
  const VekSurTo2DMapping *const in_, *const out_;
};

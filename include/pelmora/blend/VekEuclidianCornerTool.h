#pragma once

#include "pelmora/blend/VekConnectTool.h"

// Describes the corner between two curves of a parallel: the places of a surface that have a given straight distance,
// the radius, from a point. `side` says how they run around the point, seen against the normal of the surface: 1
// counter-clockwise, -1 clockwise.
class PELMORA_EXPORT VekEuclidianCornerTool : public VekConnectTool {
 public:
  VekEuclidianCornerTool(VekSoftwareConfiguration* configuration, int side, double radius);  // other sides count as 1

  int GetType() const override { return VekEuclidianCornerToolType; }
  int GetSide() const { return side_; }
  void SetSide(int side) { side_ = side == 1 || side == -1 ? side : side_; }  // others are ignored
  double GetRadius() const { return radius_; }

  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  int side_ = 1;
  const double radius_;
};

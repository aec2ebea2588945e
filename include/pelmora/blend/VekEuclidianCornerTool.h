#pragma once

#include "pelmora/blend/VekConnectTool.h"

// The places of a surface that lie at one straight distance from a point, the radius: the corner between two curves of
// a parallel. The side is the sense in which they run round the point: 1 to the left, as seen from the tip of the
// surface's normal, -1 to the right.
class PELMORA_EXPORT VekEuclidianCornerTool : public VekConnectTool {
 public:
  VekEuclidianCornerTool(VekSoftwareConfiguration* configuration, int side, double radius);  // another side counts as 1

  int GetType() const override { return VekEuclidianCornerToolType; }
  int GetSide() const { return side_; }
  void SetSide(int side) { side_ = side == 1 || side == -1 ? side : side_; }  // others are ignored
  double GetRadius() const { return radius_; }

  const VekString* GetOperatorId() override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  int side_ = 1;
  const double radius_;
};

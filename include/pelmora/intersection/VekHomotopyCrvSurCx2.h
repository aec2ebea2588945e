#pragma once

#include "pelmora/intersection/VekHomotopyCrvSur.h"

class VekEdgeCurve;
class VekPCurve;
class VekPoint;
class VekSurface;

// The surface moves along its normal; the edge moves along that of a support on which it has a curve, turned by the
// support's orientation.
class PELMORA_EXPORT VekHomotopyCrvSurCx2 : public VekHomotopyCrvSur {
 public:
  // `initial`: the point common to both at the start. `option` is only recorded.
  VekHomotopyCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                       double startOffset, double endOffset, VekEdgeCurve* edge, VekSurface* support1,
                       VekSurface* support2, int orientation1, int orientation2, double edgeStartOffset,
                       double edgeEndOffset, const VekPoint* initial, int option = 0);
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void WriteInput(VekOzmStream& stream) override;

 protected:
  int RunOperator() override;  // 0; 1 after a null fault

 private:
  void FollowAlong(const VekPCurve* curve, int orientation);  // keeps what leads farther
  VekSurface* const surface_;
  VekEdgeCurve* const edge_;
  VekSurface* const supports_[2];
  const int orientations_[2];
  const double offsets_[2], edgeOffsets_[2];
  const VekPoint* const initial_;
  const int option_;
};

#pragma once

#include "pelmora/intersection/VekHomotopy3Sur.h"

class VekPoint;
class VekSurface;

class PELMORA_EXPORT VekHomotopy3SurCx2 : public VekHomotopy3Sur {
 public:
  // Each surface with its offsets at the start and at the end; the initial point is common to them at the start.
  VekHomotopy3SurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface1,
                     double start1, double end1, VekSurface* surface2, double start2, double end2, VekSurface* surface3,
                     double start3, double end3, const VekPoint* initial);
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void WriteInput(VekOzmStream& stream) override;

 protected:
  int RunOperator() override;  // 0; 1 after a null fault

 private:
  VekSurface* const surfaces_[3];
  const double offsets_[6];  // start and end of each
  const VekPoint* const initial_;
};

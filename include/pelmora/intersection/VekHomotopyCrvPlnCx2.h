#pragma once

#include "pelmora/intersection/VekHomotopyCrvSur.h"

class VekEdgeCurve;
class VekSurface;

// The plane moves along its normal from a place of the edge to where it really lies.
class PELMORA_EXPORT VekHomotopyCrvPlnCx2 : public VekHomotopyCrvSur {
 public:
  // `side`: -1, 1: the edge may be followed beyond its start or end; 0: it may not.
  VekHomotopyCrvPlnCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* plane,
                       VekEdgeCurve* edge, const VekCrvParam& start, short side);
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;

 protected:
  VekExtOzmReplay* IsRecordable(short&, short&) override { return nullptr; }  // it has no record
  int RunOperator() override;                                                 // 0; 1 after a null fault

 private:
  VekSurface* const plane_;
  VekEdgeCurve* const edge_;
  const VekCrvParam start_;
  const short side_;
};

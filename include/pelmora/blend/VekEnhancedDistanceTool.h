#pragma once

#include "pelmora/blend/VekDistanceToolProtected.h"

class VekCrvParam;
class VekEdgeCurve;
class VekPCurve;
class VekSurParam;

// A distance tool that decides itself on which side of the curve a place lies. It is needed when the curve lies on none
// of the faces of its parallel. Its type is odd and above 4.
class PELMORA_EXPORT VekEnhancedDistanceTool : public VekDistanceToolProtected {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekEnhancedDistanceTool_MetaClass() { return StaticMetaClass(); }

  // Returns 1 when a place of the surface, which lies across the curve at the distance, is on the wanted side, else 0.
  // With a negative result, the normal of the surface decides. Blends pass null for `shift` and `value`.
  virtual int ValidateInitSide(VekCurve* guide, VekCrvParam& onGuide, VekSurface* surface, VekSurParam& place,
                               double distance, double* shift, double* value) = 0;

  // --- For the host's own use: no blend calls them.
  // Finds the curve on its original face. Returns 0, or -1.
  virtual int ProjectOnOriginalSurface(VekCurve* guide, VekCrvParam& onGuide, VekSurface*& face, VekPCurve*& curve,
                                       VekCrvParam& onCurve, VekSurParam& place) = 0;
  virtual VekEdgeCurve* GetMaps2DCurve(VekCurve* guide, VekCrvParam& onGuide) = 0;
  virtual void GetNewSmoothing(int& smoothing) = 0;

 protected:
  VekEnhancedDistanceTool(VekSoftwareConfiguration*, VekGeoFactory* factory, VekCompositeLaw* law)
      : VekDistanceToolProtected(factory, law) {}
  VekEnhancedDistanceTool(VekSoftwareConfiguration*, VekGeoFactory* factory, VekLaw* law)
      : VekDistanceToolProtected(factory, law) {}
};

#pragma once

#include <memory>

#include "VekOzmVirtual.h"

class VekCompositeLaw;
class VekCrvLimits;
class VekCurve;
class VekGeoFactory;
class VekLaw;
class VekMathSetOfPointsND;
class VekParallelComputer;
class VekParallelConnectTool;
class VekSurLimits;
class VekSurface;

// How far a parallel lies from its curve, and on which side of it. Hosts derive their own from it.
class PELMORA_EXPORT VekDistanceTool : public VekOzmVirtual {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekDistanceTool_MetaClass() { return StaticMetaClass(); }

  // Odd: distances are straight. Even: they are the tool's own matter, such as ways along the surface, and so is where
  // the parallel lies.
  virtual short GetType() const = 0;
  // What knows that, for the given curve and surface; the caller's. An input error unless the tool has such a thing.
  virtual VekParallelComputer* GetParallelComputer(VekCurve* curve, VekCrvLimits& onCurve, int curveOrientation,
                                                   unsigned char isCurveMarked, VekSurface* surface,
                                                   VekSurLimits& onSurface, int surfaceOrientation,
                                                   unsigned char isSurfaceMarked, VekParallelConnectTool* tool,
                                                   VekMathSetOfPointsND* inits, unsigned char creationFlag);

  VekCompositeLaw* GetCompositeLaw() const { return law_.get(); }  // null for none
  VekCompositeLaw* GetLaw() const { return law_.get(); }
  short GetSide() const { return side_; }  // 1 on the left of the curve, -1 on the right; 0, at first: both
  void SetSide(short side) { side_ = side; }

 protected:
  // The law is borrowed. Of one that is not composite the tool makes a composite one in the factory, or without it in
  // that of the law, and removes it again with its last copy.
  VekDistanceTool(VekGeoFactory* factory, VekCompositeLaw* law);
  VekDistanceTool(VekGeoFactory* factory, VekLaw* law);

 private:
  std::shared_ptr<VekCompositeLaw> law_;
  short side_ = 0;
};
